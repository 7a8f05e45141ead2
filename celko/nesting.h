#pragma once

namespace kc {

// How deep a rule stands inside itself. No text may decide how much stack a parse takes.
class CNesting {
public:
    static constexpr int maxDepth = 500;

    // Gives what the rule gives, or false without trying it.
    bool Enter(auto rule) {
        if (depth_ == maxDepth) return false;
        ++depth_;
        const bool succeeded = rule();
        --depth_;
        return succeeded;
    }

private:
    int depth_ = 0;
};

}
