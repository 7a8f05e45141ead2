#pragma once

#include "testing/random_c/expression.h"
#include "testing/random_c/random_program.h"

#include <bit>
#include <deque>
#include <functional>
#include <optional>
#include <random>
#include <utility>

namespace random_c {

struct Variable {
    Expression value;
    bool isOutside = false; // lives on when the function has returned
    bool isProperty = false;
    bool isCounter = false;  // only its loop changes it
    bool isPrivate = false;  // nothing points to it, so an expression can change it in passing
    bool isSetAside = false; // for that, in the expression that is being made
    bool isChanged = false;
};

struct Parameter {
    const Type* type;
    bool isReference;
    std::optional<Expression> usual = {};
};

struct Function {
    std::string name;
    const Type* result = nullptr;
    // It changes nothing outside but the count of its calls, so the order of such calls doesn't matter.
    bool isQuiet = false;
    std::vector<Parameter> parameters = {};
    int cost = 0; // statements that one call may run
};

class Generator {
public:
    explicit Generator(uint32_t seed) : random_(seed) {}
    RandomProgram program();

private:
    using Wish = std::function<bool(const Type&)>;
    enum class Use { read, write, pointTo };

    // Only the engine is the same in every standard library, its distributions are not.
    int below(size_t limit) { return int(random_() % limit); }
    int between(int least, int most) { return least + below(size_t(most - least + 1)); }
    bool oneIn(size_t cases) { return below(cases) == 0; }
    template <class T> T oneOf(std::initializer_list<T> choices) { return choices.begin()[below(choices.size())]; }
    template <class T> T oneOf(const std::vector<T>& choices) { return choices[size_t(below(choices.size()))]; }

    std::string newName(const char* stem) { return stem + std::to_string(++names_); }
    void line(const Text& text);

    // declarations.cpp
    const Type& keep(Type type) { return types_.emplace_back(std::move(type)); }
    const Type& numberType();
    const Type& valueType();
    const Type& storedType();
    void enumeration();
    void structure();
    void overlay();
    Text initialiser(const Type& type);
    void global();
    void property();
    void local();
    void pointerVariable(bool isGlobal);
    void function();
    Text parameter(Function& function, bool isLast);
    void start();
    void noteAll(const Expression& value);

    // places.cpp
    std::optional<Expression> place(const Wish& wish, Use use, int depth);
    Expression partOf(const Expression& whole, const Wish& wish, int depth);
    Expression followed(const Expression& pointer, int depth);
    Expression index(int least, int most, int depth);
    std::optional<Expression> address(const Type& pointer, int depth);
    std::optional<Expression> twoAddresses(int depth);

    // values.cpp
    void beginExpression();
    Expression literal();
    Expression realLiteral();
    Expression stringLiteral();
    Expression leaf(int depth);
    Expression number(int depth);
    Expression wholeNumber(int depth);
    Expression operation(int depth);
    Expression rightOperand(const Expression& left, const std::string& sign, int depth);
    Expression condition(int depth);
    Expression text(int depth);
    std::optional<Expression> valueFor(const Type& type, int depth);
    Expression change(const Expression& place, int depth);
    std::optional<Expression> changeInPassing(int depth);
    std::optional<Expression> resultOfCall(const Wish& wish, int depth);
    std::optional<Expression> call(const Function& callee, int depth);

    // statements.cpp
    void statements(int count);
    void block(const Text& head, const Text& tail = "}");
    void statement();
    void simpleStatement();
    void assignmentStatement();
    void pointerStatement();
    void callStatement();
    void jumpStatement();
    void returnStatement();
    void ifStatement();
    void loop();
    void walk();
    void loopBody(int rounds, const Text& head, const Text& tail);
    void switchStatement();
    void gotoStatement();
    Text test();

    // aliases.cpp
    void shortSteps(const std::vector<Expression>& places);
    void stepsThroughPointer();
    Text stepsThroughReferences();

    std::mt19937 random_;
    Text program_;
    int names_ = 0, nesting_ = 0;

    std::deque<Type> types_;
    std::vector<const Type*> numberTypes_, stringTypes_, recordTypes_;
    std::vector<Expression> enumerators_;
    std::vector<Variable> variables_; // those in sight, the oldest first
    size_t addressable_ = SIZE_MAX;   // so many of them outlive the pointer that is being set
    std::vector<Function> functions_;
    std::vector<std::string> callCounters_;
    std::string lateInitialisations_; // what standard C can't do at file level

    Function current_;
    int rounds_ = 1;                 // how often the statement at hand may run in one call
    std::vector<std::string> jumps_; // "break", "continue" and "goto ..." that are possible here
};

}
