#pragma once
// A straight run of three-address code with one address, and the label that names one.

#include "modra/items/item.h"

namespace modra {

class CKvAddress;
class CKvCodeGenSection;
class CKvTac;
class Listing;

class CKvBasicBlock final : public Part<IKvBasicBlock> {
public:
    CKvBasicBlock(Owner& owner, CKvAddress& address, uint32_t number)
        : Part(owner), ownAddress(address), number(number) {}

    CKvAddress& ownAddress;
    const uint32_t number; // from 1, in the order of creation
    bool hasReturn = false;
    bool isScratch = false; // made while emission was locked

private:
    bool isReachable_ = false;

public:
    CKvCodeGenSection* section = nullptr; // null once that is cleared
    CKvBasicBlock* previous = nullptr;
    CKvBasicBlock* next = nullptr;

    // A proxy has no code. It stands for a block that was not known yet when the jumps to it were made: in
    // `if (a && b)`, a jumps to the chain's block, which turns out to be the "else".
    bool isProxy() const { return proxyTarget_; }
    void becomeProxyOf(CKvBasicBlock& target);
    // Where a jump to this block goes.
    CKvBasicBlock& destination();
    CKvAddress& address() { return destination().ownAddress; }

    bool isReachable() const { return isReachable_; }
    // With all that it leads to.
    void markReachable();
    // Null for a return.
    void link(CKvBasicBlock* successor);

    CKvTac* firstTac() const { return firstTac_; }
    CKvTac* lastTac() const { return lastTac_; }
    // E_INVALIDARG when it has none of that number.
    CKvTac& findTac(ULONG_PTR serial) const;
    CKvTac* insertionPoint = nullptr; // new instructions go before it; null is the end
    void insertBefore(CKvTac* successor, CKvTac& tac);
    // Its variables lose a use, and it is deleted.
    void remove(CKvTac& tac);
    void deleteTacs();

    void list(Listing& listing);

    HRESULT get_Address(IKvAddress** result) override;
    HRESULT get_ProxyTargetBlock(IKvBasicBlock** result) override;
    HRESULT put_ProxyTargetBlock(IKvBasicBlock* target) override;
    HRESULT ToString(IKvLangFormatter* formatter, BSTR* result) override;
    HRESULT Compile(EKvTacStage stage) override;
    HRESULT get_IsEmpty(VARIANT_BOOL* result) override;
    HRESULT get_IsReachable(VARIANT_BOOL* result) override;
    HRESULT put_IsReachable(VARIANT_BOOL argument) override;
    HRESULT get_HasReturn(VARIANT_BOOL* result) override;
    HRESULT get_LastTac(ULONG_PTR* result) override;
    HRESULT Link(IKvBasicBlock* successor) override;

private:
    void deleteTac(CKvTac& tac);

    CKvBasicBlock* proxyTarget_ = nullptr;
    Sequence<CKvBasicBlock*> successors_;
    CKvTac* firstTac_ = nullptr;
    CKvTac* lastTac_ = nullptr;
};

// A client's argument: E_POINTER for null, E_INVALIDARG for another module's block.
CKvBasicBlock& blockOf(CKvModule& module, IKvBasicBlock* argument);

class CKvLabel final : public IKvSrcItemImpl<IKvLabel, EKvSrcItem_Label> {
public:
    CKvLabel(Owner& owner, Text name, CKvBasicBlock& block) : IKvSrcItemImpl(owner, name, nullptr), block(block) {
        declaringModule = nullptr;
    }

    CKvBasicBlock& block;

    HRESULT get_BasicBlock(IKvBasicBlock** result) override { return give(&block, result); }
};
inline CKvLabel* own(IKvLabel* label) { return static_cast<CKvLabel*>(label); }

}
