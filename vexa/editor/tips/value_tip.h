#pragma once
// Fetches the value of an expression from the program that stands, and words it for a tip.

#include "interfaces/wexo.h"
#include "vexa/editor/items/code_items.h"

#include <functional>

namespace vexa {

bool liesBetween(const SourcePlace& place, const SourcePlace& begin, const SourcePlace& end);

class ValueTip {
public:
    using Show = std::function<void(const std::string& html)>;
    ~ValueTip() { cancel(); }

    // `show` is called when the value is there, which may be at once, and never after a failure.
    bool start(const std::string& expression, const std::optional<SourcePlace>& place,
               const LanguageDefinition& language, Show show);
    void cancel();

private:
    struct Evaluation {
        std::string expression;
        std::optional<SourcePlace> place;
        const LanguageDefinition& language;
        Show show;
        std::string pointer = {}; // the tip for the pointer whose target this is
    };

    bool start(const Evaluation& evaluation);
    void OnWatchComplete(const Evaluation& evaluation, IKvWatchValue& result);

    Ref<IKvWatch> watch_;
};

}
