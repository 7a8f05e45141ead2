#pragma once
// A handler gives a kind of file its form. It is a folder below the handler root, described by its first "*.ini":
//   [xtext]
//   description=Application constants
//   script=constants.js
//   html=form.html
//   template=new.xtxt

#include "vexa/core/user.h"

#include <vector>

namespace vexa {

struct XTextHandler {
    std::string name, description;
    std::string script, html, templateFile; // full paths; empty when there is no such file
    std::string folder;
    std::string error; // why it is not usable

    bool isUsable() const { return error.empty(); }
    std::string complaint() const;
};

XTextHandler ReadXTextHandlerIni(const std::string& root, const std::string& name);
std::vector<XTextHandler> ScanHandlers(const std::string& root); // the usable ones, in the folder's order

// Asks before it replaces a file, and tells of a failure.
bool CreateFromTemplate(User& user, const std::string& path, const XTextHandler& handler);

// Up to the first zero byte, and without a byte-order mark. Throws a SystemError.
std::string readDataFile(std::string_view path);

}
