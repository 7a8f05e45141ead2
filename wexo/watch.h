#pragma once
// The watch object. Reader and sink may do anything from within its calls to them: answer, cancel, change the watch,
// fetch again or release it.

#include "wexo/evaluation.h"

namespace wexo {

class CKvWatch final : public com::Object<IKvWatch, IKvWatchProgram, IKvOnMemoryReadComplete> {
public:
    HRESULT get_LangFormatter(IKvLangFormatter** result) override { return returnObject(formatter_.get(), result); }
    HRESULT put_LangFormatter(IKvLangFormatter* formatter) override;
    HRESULT get_IsIncompatibleLanguage(VARIANT_BOOL* is) override;
    HRESULT Prepare(IKvModule* database, ULONG_PTR codeAddress, IKvWatchValue** value) override;
    HRESULT Fetch(IKvMemoryReader* reader, IKvOnWatchComplete* onComplete) override;
    HRESULT Cancel() override;

    HRESULT Clear() override;
    HRESULT AddPushConst(IKvValue* value) override { return add({.kind = Node::PushConst, .constant = value}); }
    HRESULT AddPushIdentifier(BSTR identifier) override { return addNamed(Node::PushIdentifier, identifier); }
    HRESULT AddPushType(IKvType* type) override { return add({.kind = Node::PushType, .type = type}); }
    HRESULT AddUnaryOperator(EKvUnOp op) override { return add(Node::Unary, op); }
    HRESULT AddBinaryOperator(EKvBinOp op) override { return add(Node::Binary, op); }
    HRESULT AddRelationalOperator(EKvRelOp op) override { return add(Node::Relational, op); }
    HRESULT AddCastOperator() override { return add({Node::Cast}); }
    HRESULT AddPreSizeofOperator() override { return add({Node::PreSizeof}); }
    HRESULT AddSizeofOperator() override { return add({Node::Sizeof}); }
    HRESULT AddLogicalOrOperator() override { return add(Node::LogicalOr, EKvBinOp_Or); }
    HRESULT AddLogicalAndOperator() override { return add(Node::LogicalAnd, EKvBinOp_And); }
    HRESULT AddConditionalOperator() override { return add({Node::Conditional}); }
    HRESULT AddMemberOperator(BSTR member) override { return addNamed(Node::Member, member); }
    HRESULT AddArrayElementCountOperator(EKvType kind) override { return add(Node::ArrayElementCount, kind); }
    HRESULT AddStringMaxLengthOperator() override { return add({Node::StringMaxLength}); }

    HRESULT OnMemoryReadComplete(ULONG_PTR read, HRESULT result, ULONG_PTR address, const BYTE* bytes,
                                 ULONG_PTR size) override;

private:
    using Node = WatchNodeKind;

    // From Fetch to its completion.
    struct Fetching {
        Evaluation evaluation;
        Ref<IKvMemoryReader> reader;
        Ref<IKvOnWatchComplete> sink;
        ULONG_PTR pendingRead = 0;
    };

    HRESULT add(WatchNode node);
    HRESULT add(Node kind, LONG argument) { return add({.kind = kind, .argument = argument}); }
    HRESULT addNamed(Node kind, BSTR name);

    HRESULT resume();
    HRESULT request(const Read& read, Fetching& fetching);
    void becomeIdle();

    Nodes nodes_;
    std::shared_ptr<const Program> program_; // none unless the last Prepare succeeded
    std::shared_ptr<Fetching> fetching_;     // none while the watch is idle
    Ref<IKvLangFormatter> formatter_;
    bool isIncompatibleLanguage_ = false;
    bool refusesFetch_ = false;
};

}
