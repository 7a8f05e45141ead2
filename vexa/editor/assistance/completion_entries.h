#pragma once
// What a parser's answer offers: members, types, headers, or all that is in scope.

#include "interfaces/sybra.h"
#include "vexa/editor/assistance/completion_list.h"

namespace vexa {

struct LanguageDefinition;

std::vector<CompletionEntry> entriesFor(IKvAutoComplete& answer, const LanguageDefinition& language);

// What else may stand there as it is: macros, and words of the language.
std::vector<std::string> otherWordsFor(IKvAutoComplete& answer, EKvLang language);

}
