#pragma once

#include "vexa/debugger/variables/variable_rows.h"

namespace vexa {

// The user's expressions. Each is tried in the language of the place where the program stands, then in the other one.
class WatchRows : public VariableRows {
public:
    WatchRows(Core& core, IKvMemoryReader& reader)
        : VariableRows(core, reader, "Name or Expression", "<?>", "<Reading value...>") {}

    // The text may have several. They are evaluated at once if the stop of the last refresh still lasts.
    void AddExpression(std::string_view text);
    void editExpression(size_t row, std::string_view text); // the first takes the row, further ones are added
    std::string expressions() const;                        // "a, b"

    void Refresh(ULONG_PTR codeAddress, const LanguageDefinition& language);
    void ClearHighlighting();
    void forgetProgram(); // whose types the compiled watches and the rows hold

private:
    void insert(size_t row, const std::vector<std::string>& expressions);

    std::weak_ptr<void> refreshedAt_;
    ULONG_PTR codeAddress_ = 0;
    const LanguageDefinition* language_ = nullptr;
};

}
