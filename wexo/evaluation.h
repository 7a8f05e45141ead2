#pragma once
// One run of a watch's instructions. It knows no reader: it stops at each read and says what it wants.

#include "common/model/value.h"
#include "wexo/database.h"
#include "wexo/programs.h"
#include "wexo/watch_value.h"

#include <memory>
#include <optional>

namespace wexo {

struct Program {
    Database database;
    Instructions instructions;
};

struct Read {
    ULONG_PTR address, size;
    bool isString;
    std::optional<LONG> getter; // the system call that puts a property's value at the address
};

class Evaluation {
public:
    explicit Evaluation(std::shared_ptr<const Program> program) : program_(std::move(program)) {}

    // Goes on to the next read, or to the end. A failure is thrown.
    std::optional<Read> run();
    void takeAnswer(std::span<const BYTE> bytes);
    const WatchValue& result() const { return stack_.back(); }

private:
    std::optional<Read> execute(const WatchInstr& instruction);
    Ref<IKvValue> compute(const WatchInstr& instruction);
    Ref<IKvValue> unary(const WatchInstr& instruction, const Ref<IKvValue>& operand) const;
    Ref<IKvValue> binary(EKvBinOp op, Ref<IKvValue> left, Ref<IKvValue> right) const;
    Ref<IKvValue> asText(const Ref<IKvValue>& value) const;
    Read startRead(WatchValue value, const Ref<IKvType>& type);
    Read startPropertyRead(const WatchInstr& instruction);
    const Ref<IKvValue>& top() const;
    Ref<IKvValue> pop();

    const std::shared_ptr<const Program> program_;
    const Database& database_ = program_->database;
    IKvOperatorMgr& operators_ = *database_.operators;
    size_t cursor_ = 0;
    std::vector<WatchValue> stack_; // during a read, the value under read is on top
};

}
