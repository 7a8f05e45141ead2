#pragma once
// The rows of the watches or the locals, without their window. Each is a CVariableContext.

#include "vexa/core/core.h"
#include "vexa/debugger/lists/tree_list_items.h"

namespace vexa {

class CVariableContext;

class VariableRows : public CTreeListCtrlImpl {
public:
    enum Column { name, language, type, value };

    ~VariableRows() override { Clear(); }

    CVariableContext& contextAt(const QModelIndex& cell) const;
    QVariant data(const QModelIndex& cell, int role) const override;
    void Clear() { top().DeleteChildItems(); }

    // The machine goes on. The rows keep their texts, but their bytes aren't the device's any more.
    void endStop() { stop_.end(); }
    std::weak_ptr<void> stop() const { return stop_.token(); } // expires then

    // Of the stop before the last step. An edit, or a look at a caller, reads the same stop again, perhaps in new rows,
    // which takes no mark away.
    std::vector<BYTE>& bytesBefore(const std::string& name, uint32_t address);

    bool areOld = false; // they are those of the last stop, which is over

    Core& core;
    IKvMemoryReader& reader;

    // What "Value" says of a row without bytes.
    const char *const unknownText, *const readingText;

protected:
    VariableRows(Core& core, IKvMemoryReader& reader, const char* firstColumn, const char* unknownText,
                 const char* readingText);

    std::map<std::pair<std::string, uint32_t>, std::vector<BYTE>> before_;

private:
    Listening stop_;
    int resumes_ = 0; // before the last read
};

}
