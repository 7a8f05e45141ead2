#pragma once
// Looks at files and their documents between any two steps of a user. The IDE may write into a file only what its
// document shows, and a document may call itself saved only when its file has just that.

#include "system/files.h"
#include "vexa/core/code_pages.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/hex/binary_document.h"
#include "vexa/shell/application.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace vexa {

class FileWitness {
public:
    void changedOutside(const std::string& path) {
        File& file = files_[path];
        file.stored = storedIn(path);
        file.isDocumentBehind = true;
    }

    void look() {
        for (auto& [path, file] : files_) {
            const auto stored = storedIn(path);
            const CVexaDocument* document = documentOf(path);
            const auto shown = document ? shownBy(*document) : std::nullopt;
            if (stored && stored != file.stored) {
                ++saves;
                EXPECT_THAT(stored, testing::AnyOf(shown, file.shown)) << path; // it may have been closed since
            }
            // Undo may lead to the same text, and Redo back to what the document takes for saved.
            if (!shown || (shown == stored && !document->IsModified())) file.isDocumentBehind = false;
            if (shown && stored && !document->IsModified() && !file.isDocumentBehind) {
                EXPECT_EQ(*stored, *shown) << path;
            }
            file.stored = stored, file.shown = shown;
        }
    }

    int saves = 0;

private:
    struct File {
        std::optional<std::string> stored, shown;
        bool isDocumentBehind = false; // the user may have declined to reload it
    };

    static std::optional<std::string> storedIn(const std::string& path) {
        return files::isFile(path) ? std::optional(files::readText(path)) : std::nullopt;
    }

    // The IDE reaches the platforms through a link, and the file may just be missing.
    static const CVexaDocument* documentOf(const std::string& path) {
        for (const CVexaDocument* document : app().documents.all())
            if (document->path() == path ||
                (path::fileNameOf(document->path()) == path::fileNameOf(path) &&
                 std::filesystem::weakly_canonical(document->path()) == std::filesystem::weakly_canonical(path)))
                return document;
        return nullptr;
    }

    static std::optional<std::string> shownBy(const CVexaDocument& document) {
        if (CSourceEditCtrlBase* editor = editorOf(&document))
            return encodeText(editor->textView(), document.GetCodePage()).bytes;
        if (auto* view = dynamic_cast<CBinaryView*>(document.view()))
            return std::string(view->buffer().bytes().begin(), view->buffer().bytes().end());
        return std::nullopt;
    }

    std::map<std::string, File> files_;
};

}
