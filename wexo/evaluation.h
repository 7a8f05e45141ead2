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
    Ref<IKvType> type; // of the expression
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
    WatchValue result() const;

private:
    // A failure counts only once its value is needed: not in "i < 4 ? a[i] : 0".
    struct Operand : WatchValue {
        const Ref<IKvValue>& value() const;
        std::optional<com::ComError> failure = {};
    };
    using Operands = std::span<const Operand>;

    std::optional<Read> execute(const WatchInstr& instruction);
    Operand compute(const WatchInstr& instruction);
    Ref<IKvValue> valueOf(const WatchInstr& instruction, Operands operands) const;
    Ref<IKvValue> unary(const WatchInstr& instruction, const Ref<IKvValue>& operand) const;
    Ref<IKvValue> binary(EKvBinOp op, Ref<IKvValue> left, Ref<IKvValue> right) const;
    Ref<IKvValue> element(const Ref<IKvValue>& whole, const Ref<IKvValue>& index) const;
    Ref<IKvValue> passedArray(const Ref<IKvValue>& reference, const Ref<IKvType>& parameterType,
                              const Ref<IKvValue>& header) const;
    Ref<IKvType> typeBehind(const Ref<IKvValue>& reference, const WatchInstr& instruction) const;
    Ref<IKvValue> integers(const WatchInstr& instruction, const Ref<IKvValue>& left, const Ref<IKvValue>& right) const;
    bool compare(const WatchInstr& instruction, const Ref<IKvValue>& left, const Ref<IKvValue>& right) const;
    uint32_t inRegister(const Ref<IKvValue>& value, const Ref<IKvType>& type) const;
    Ref<IKvValue> asText(const Ref<IKvValue>& value, bool endsAtZero) const;
    Read startRead(WatchValue value, const Ref<IKvType>& type);
    Read startPropertyRead(const WatchInstr& instruction);
    Operand& top();

    const std::shared_ptr<const Program> program_;
    const Database& database_ = program_->database;
    IKvOperatorMgr& operators_ = *database_.operators;
    size_t cursor_ = 0;
    bool tellsCapacity_ = false; // the string under read
    std::vector<Operand> stack_; // during a read, the value under read is on top
};

}
