#pragma once
// A kind of document. The shell knows the kinds; the room that has a kind's view says how to make its documents.

#include "vexa/shell/documents/document.h"

#include <memory>

namespace vexa {

class CVexaDocTemplate {
public:
    struct Format {
        std::string text, key; // "Turkish Windows-1254", "1254"
    };

    std::string kind; // the items' type: "basic"
    std::string description;
    std::vector<std::string> extensions; // the first one is given to new files
    std::string rememberedFormat = {};   // that the user chose last

    // Null when the item won't do.
    std::function<std::unique_ptr<CVexaDocument>(IPlixItem&)> createDocument = {};
    // For a file of this name; none when the kind has no formats.
    std::function<std::vector<Format>(const std::string& fileName)> formats = {};
    // The one to preselect, where the file's name tells.
    std::function<std::string(const std::string& fileName)> defaultFormat = {};
    // In place of an empty file.
    std::function<bool(const std::string& path, const std::string& format)> createContent = {};

    bool hasText() const { return kind == "text" || languageOfType(kind); } // which an editor shows
    bool offersFormat(std::string_view key, const std::string& fileName) const;
    std::string preferredFormat(const std::string& fileName) const; // the default, else the remembered one

    // Appends the extension to a name without one. A file that exists is taken as it is.
    bool CreateNewFile(std::string& path, const std::string& format) const;
};

// In the order in which dialogs list them.
std::vector<CVexaDocTemplate> RegisterTemplates();

}
