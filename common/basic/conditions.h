#pragma once
// The conditions of "#if" and "#elif": integers of 32 bits, the operators of expressions, and no parentheses.

#include "common/basic/constants.h"

#include <vector>

namespace basic {

// The tokens come from a Source:
//   Operator nextOperator();       none when the next token is no operator
//   Token take();                  the next token
//   int32_t primary();             takes a number or a name; whatever else stands there counts as 0
//   void failDivision(Token);      throws
//   void checkPrefixes(size_t);    may throw when an operand has so many
template <class Source> class Condition {
public:
    explicit Condition(Source& source) : source_(source) {}

    // Operators at this level and tighter, up to the first token that doesn't continue the condition.
    int32_t evaluate(int loosest = orLevel) {
        int32_t left = prefixed();
        for (int tightest = productLevel;;) {
            const Operator operation = source_.nextOperator();
            const int level = levelInCondition(operation);
            if (level < loosest || level > tightest) return left;
            const auto token = source_.take();
            const std::optional<int64_t> result = calculate(operation, left, evaluate(level + 1));
            if (!result) source_.failDivision(token);
            left = int32_t(*result);
            tightest = level == comparisonLevel ? level - 1 : level;
        }
    }

    // - Not 5
    int32_t prefixed() {
        std::vector<Operator> operations;
        for (; isPrefix(source_.nextOperator()); source_.take()) {
            operations.push_back(source_.nextOperator());
            source_.checkPrefixes(operations.size());
        }
        int64_t value = source_.primary();
        for (; !operations.empty(); operations.pop_back())
            value = foldPrefix(operations.back(), value);
        return int32_t(value);
    }

private:
    // And binds tighter than Xor, unlike in expressions.
    static int levelInCondition(Operator operation) {
        return operation == Operator::bitAnd ? xorLevel : operation == Operator::bitXor ? andLevel : levelOf(operation);
    }

    static std::optional<int64_t> calculate(Operator operation, int64_t left, int64_t right) {
        if (levelOf(operation) == comparisonLevel) return foldComparison(operation, left, right);
        return foldIntegers(operation, left, levelOf(operation) == shiftLevel ? right & 31 : right);
    }

    Source& source_;
};

}
