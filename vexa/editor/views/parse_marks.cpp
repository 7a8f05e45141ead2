#include "vexa/editor/views/parse_marks.h"

#include "common/model/lists.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/views/markers.h"
#include "vexa/editor/views/sci_reader.h"
#include "vexa/shell/application.h"

namespace vexa {

using Editor = CSourceEditCtrlBase;

ParseMarks::ParseMarks(Editor& editor, IPlixItem& item)
    : editor_(editor), item_(item), reader_(com::make<CSciReader>(editor)),
      errorMarks_(new CScrollBarOverlay(editor, Qt::red)) {}

void ParseMarks::attach(bool isSameAsFile) {
    editor_.edited.listen(listening_, [this](int firstLine) {
        if (const auto file = readFromEditor()) com::check(file->Invalidate(firstLine));
    });
    app().browser.delimitersParsed.listen(listening_, [this](IKvBrowserFile& file) {
        if (browserFileOf(item_).get() == &file) MarkDelimiters();
    });
    const auto markModule = [this](IKvBrowserFile& file) {
        if (browserFileOf(item_).get() != &file) return;
        MarkExcludedCode(file);
        MarkSyntaxErrors(file);
    };
    app().browser.moduleParsed.listen(listening_, markModule);
    // These give the item a new browser file.
    app().projectEvents.settingsChanged.listen(listening_, [this] { readFromEditor(); });
    app().projectEvents.itemChanged.listen(listening_, [this](IPlixItem&) { readFromEditor(); });

    const auto file = browserFileOf(item_);
    if (!file) return;
    com::check(file->put_Reader(reader_.get()));
    if (!isSameAsFile) return void(com::check(file->Invalidate(0))); // the events of its parses will come
    MarkDelimiters();
    if (com::get(*file, &IKvBrowserFile::get_IsModuleReady)) markModule(*file); // or its event will come
}

void ParseMarks::detach(bool isSameAsFile) {
    listening_.end();
    const auto file = browserFileOf(item_);
    if (!file) return;
    file->put_Reader(nullptr);
    if (!isSameAsFile) file->Invalidate(0);
}

Ref<IKvBrowserFile> ParseMarks::readFromEditor() {
    const auto file = browserFileOf(item_);
    if (file && com::get(*file, &IKvBrowserFile::get_Reader).get() != reader_.get()) {
        com::check(file->put_Reader(reader_.get()));
        com::check(file->Invalidate(0));
    }
    return file;
}

void ParseMarks::MarkDelimiters() {
    const auto file = browserFileOf(item_);
    if (!file) return;
    std::vector<int> lines;
    if (assistanceFor(*editor_.language()).ProcedureDelimiters != CodeAssistSettings::never)
        lines = itemsOf(com::get(*file, &IKvBrowserFile::get_DelimiterList));
    if (editor_.isPage()) return markCodeBlocks(lines);
    editor_.MarkerDeleteAll(marker::delimiter);
    for (const int line : lines)
        editor_.MarkerAdd(line, marker::delimiter);
}

// The lines come in pairs: where a block opens, and where it closes.
void ParseMarks::markCodeBlocks(const std::vector<int>& lines) {
    editor_.send(Editor::SCI_MARGINTEXTCLEARALL);
    const int lastLine = editor_.GetLineCount() - 1;
    for (size_t index = 0; index < lines.size(); index += 2) {
        const int last = index + 1 < lines.size() ? std::min(lines[index + 1], lastLine) : lastLine;
        for (int line = std::max(lines[index], 0); line <= last; ++line)
            editor_.send(Editor::SCI_MARGINSETSTYLE, line, margin::codeStripStyle);
    }
}

void ParseMarks::MarkExcludedCode(IKvBrowserFile& file) {
    const auto ranges = itemsOf(com::get(file, &IKvBrowserFile::get_UndefinedCodeList));
    editor_.MarkerDeleteAll(marker::excludedCode);
    for (const auto& range : ranges) {
        const int end = std::min(com::get(*range, &IKvSourceCodeRange::get_FinalLine), editor_.GetLineCount());
        for (int line = com::get(*range, &IKvSourceCodeRange::get_StartLine); line < end; ++line)
            editor_.MarkerAdd(line, marker::excludedCode);
    }
}

void ParseMarks::MarkSyntaxErrors(IKvBrowserFile& file) {
    const auto errors = itemsOf(com::get(file, &IKvBrowserFile::get_ErrorList));
    editor_.IndicatorClear(indicator::error);
    std::vector<int> lines;
    for (const auto& error : errors) {
        lines.push_back(com::get(*error, &IKvError::get_Line));
        const int start = editor_.PositionFromLine(lines.back()) + com::get(*error, &IKvError::get_Col);
        editor_.IndicatorFillRange(indicator::error, {start, start + com::get(*error, &IKvError::get_Length)});
    }
    errorMarks_->SetMarks(std::move(lines));
}

}
