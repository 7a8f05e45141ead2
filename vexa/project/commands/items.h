#pragma once
// Changes to the open project's list of files. Each tells the user when it can't be made.

#include "vexa/project/document/project_file.h"

namespace vexa {

class CVexaDocTemplate;

// Opens it, too; one that can't be opened is not added.
bool AddFileToProject(ItemRecord record);
// "a.kbs; b.txt". Without a kind each file gets that of its extension.
void AddFileList(const CVexaDocTemplate* kind, const std::string& location, const std::string& names,
                 const std::string& format);
// The same after the dialog, which starts with these.
void addDroppedFiles(const std::string& location, const std::string& names);

bool RemoveItem(IPlixItem& item); // false when its document won't close
// A text without one is UTF-8.
std::string formatOf(const ItemRecord& record);
bool changeItemType(IPlixItem& item, const CVexaDocTemplate& kind, const std::string& format);
bool RenameItem(IPlixItem& item, const std::string& newName); // with its file, which stays in its folder

}
