#pragma once
// The builder of a module's code. A front end makes blocks and fills them with three-address code; `compile` lowers
// that in three stages, of which the last emits P-code. Lowering uses the same methods: what it creates follows the
// instruction that is being compiled.

#include "modra/codegen/section.h"
#include "modra/codegen/tac_memory.h"
#include "modra/codegen/value.h"
#include "modra/parts/position.h"

#include <unordered_map>

namespace modra {

class BinaryOperator;
class CKvAddress;
class CKvCallTac;
class CKvFunction;
class CKvLabel;
class CKvRData;
class CKvTac;
class FixupList;
class Mover;
class RelationalOperator;
class UnaryOperator;

class CKvCodeGenMgr final : public Part<IKvCodeGenMgr> {
public:
    explicit CKvCodeGenMgr(Owner& owner) : Part(owner) {}
    ~CKvCodeGenMgr();

    bool isDebug() const { return isDebug_; }
    CKvCodeGenSection& section() { return sectionOf(sectionNumber_); }
    CKvCodeGenSection& sectionOf(ULONG_PTR number) { return number == 1 ? init_ : code_; }

    // Blocks and the ways between them. None may be created while code is compiled: it would land behind all others.
    CKvBasicBlock& createBlock(TextView name);
    CKvBasicBlock& currentBlock();                          // E_UNEXPECTED without one
    void setCurrentBlock(CKvBasicBlock& block, LONG flags); // EKvSetCurrentBlock
    void jump(CKvBasicBlock& target);
    void jumpIf(bool truth, const Value& condition, CKvBasicBlock& target);
    void leave(CKvFunction* function, const Value* result);

    // A condition as 0 or 1 in a Bool temporary; any other value as it is.
    Value settled(const Value& value);
    // The value's variable. A literal gets a temporary, and so does a constant pointer or reference.
    CKvVariable& placeOf(const Value& value);
    // A member or element as a variable of its own, at a known address. `whole` is no reference.
    CKvVariable& partOf(CKvVariable& whole, uint32_t offset, CKvTypeRoot& type);
    // Gives the strings, BASIC arrays and BASIC structures in a variable their headers.
    void construct(CKvVariable& variable, CKvTypeRoot& type);
    // Before a variable is written as a whole: a temporary is constructed, once in each block that writes it.
    void prepareForWriting(CKvVariable& variable);

    // Each puts one instruction into the current block.
    void createMove(Mover& mover, CKvVariable& target, const Value& source);
    void createUnOp(UnaryOperator& op, CKvVariable& target, const Value& operand);
    void createBinOp(BinaryOperator& op, CKvVariable& target, const Value& left, const Value& right);
    void createRelOp(RelationalOperator& op, const Value& left, const Value& right);
    void createStrCat(CKvVariable& target, const Value& left, const Value& right);
    void createOffs(CKvVariable& target, const Value& base, const Value& offset);
    void createCall(CKvFunction& function, CKvVariable* target, std::vector<Value> arguments = {});
    void createStdCall(EKvStdFunc function, CKvVariable* target, std::vector<Value> arguments = {});
    void createLoadRData(EKvStdFunc function, CKvVariable& target, CKvRData& data);
    void createReturn(CKvFunction* function, const Value* result);
    void createAlloc(CKvVariable& variable);
    void createOpcode(BYTE opcode);
    void createInvoke(CKvFunction& function);
    void createCallShadow(const CKvCallTac& call);
    void createRegLoad(const Value& value, EKvReg reg);
    void createRegCommLoad(const Value& one, const Value& other);
    void createRegLoadAddrOffs(CKvVariable& variable, const Value& offset);
    void createRegLoadRData(CKvRData& data, EKvReg reg);
    void createRegLoadVariable(CKvVariable& variable, EKvReg reg, EKvIndir mode);
    void createRegStoreVariable(CKvVariable& variable, EKvIndir mode);
    void createRegSetResult(CKvVariable& variable);
    // A holds an address; the parameter is a standard function's.
    void storeAddressIn(CKvVariable& parameter);

    // "std function '!fadd' not found", or 87 when it has fewer parameters.
    CKvFunction& stdFunction(EKvStdFunc function, uint32_t parameterCount = 0);

    // For blocks and instructions while they are compiled.
    void compile(CKvBasicBlock& block, EKvTacStage stage);
    void destroy(CKvTac& tac);
    void EmitAddress(CKvAddress& address);
    // The same in every run.
    uint32_t listedNumberOf(const CKvScope& scope);

    HRESULT Clear() override;
    HRESULT Compile(EKvTacStage stage) override;
    HRESULT get_ErrorSrcPos(IKvSrcPos** result) override;
    HRESULT ToString(IKvLangFormatter* formatter, BSTR* result) override;
    HRESULT get_CodeAddressSize(ULONG_PTR* result) override;
    HRESULT put_CodeAddressSize(ULONG_PTR size) override;
    HRESULT get_DataAddressSize(ULONG_PTR* result) override;
    HRESULT put_DataAddressSize(ULONG_PTR size) override;
    HRESULT get_Section(ULONG_PTR* result) override;
    HRESULT put_Section(ULONG_PTR number) override;
    HRESULT get_IsSectionEmpty(ULONG_PTR number, VARIANT_BOOL* result) override;
    HRESULT ClearSection(ULONG_PTR number) override;
    HRESULT ReadSection(ULONG_PTR number, IKvBuffer* buffer) override;
    HRESULT get_CurrentBlock(IKvBasicBlock** result) override;
    HRESULT SetCurrentBlock(IKvBasicBlock* block, LONG flags, IKvBasicBlock** previous) override;
    HRESULT LinkBlockRangeToTail(IKvBasicBlock* first, IKvBasicBlock* end) override;
    HRESULT CreateBasicBlock(BSTR name, IKvBasicBlock** result) override;
    HRESULT CreateFunctionBlock(IKvFunction* function, IKvBasicBlock** result) override;
    HRESULT CreateLabel(BSTR name, IKvLabel** result) override;
    HRESULT CreateValue(IKvCodeGenValue** result) override;
    HRESULT CreateVariableValue(IKvVariable* variable, IKvCodeGenValue** result) override;
    HRESULT CreateValueList(IKvCodeGenValueList** result) override;
    HRESULT Return(IKvFunction* function, IKvCodeGenValue* value) override;
    HRESULT get_HasReturn(VARIANT_BOOL* result) override;
    HRESULT ClearHasReturn() override;
    HRESULT Jump(IKvBasicBlock* block) override;
    HRESULT TrueJump(IKvCodeGenValue* condition, IKvBasicBlock* block) override;
    HRESULT FalseJump(IKvCodeGenValue* condition, IKvBasicBlock* block) override;
    HRESULT CreateMoveTac(IKvMove* mover, IKvVariable* target, IKvCodeGenValue* source) override;
    HRESULT CreateUnOpTac(IKvUnaryOperator* op, IKvVariable* target, IKvCodeGenValue* operand) override;
    HRESULT CreateBinOpTac(IKvBinaryOperator* op, IKvVariable* target, IKvCodeGenValue* left,
                           IKvCodeGenValue* right) override;
    HRESULT CreateRelOpTac(IKvRelationalOperator* op, IKvCodeGenValue* left, IKvCodeGenValue* right) override;
    HRESULT CreateStrCatTac(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) override;
    HRESULT CreateOffsTac(IKvVariable* target, IKvCodeGenValue* base, ULONG_PTR offset) override;
    HRESULT CreateOffsTacEx(IKvVariable* target, IKvCodeGenValue* base, IKvCodeGenValue* offset) override;
    HRESULT CreateCallTac(IKvFunction* function, IKvVariable* target, IKvCodeGenValue* first, IKvCodeGenValue* second,
                          IKvCodeGenValue* third, IKvCodeGenValue* fourth) override;
    HRESULT CreateCallTacEx(IKvFunction* function, IKvVariable* target, IKvCodeGenValueList* arguments) override;
    HRESULT CreateStdCallTac(EKvStdFunc function, IKvVariable* target, IKvCodeGenValue* first, IKvCodeGenValue* second,
                             IKvCodeGenValue* third, IKvCodeGenValue* fourth) override;
    HRESULT CreateLoadRDataTac(EKvStdFunc function, IKvVariable* target, IKvRData* data) override;
    HRESULT CreateReturnTac(IKvFunction* function, IKvCodeGenValue* value) override;
    HRESULT CreateAllocTac(IKvVariable* variable) override;
    HRESULT CreateBeginScopeTac(IKvScope* scope) override;
    HRESULT CreateEndScopeTac(IKvScope* scope) override;
    HRESULT CreateLineInfoTac(BSTR path, LONG line, LONG column) override;
    HRESULT CreateOpcodeTac(BYTE opcode) override;
    HRESULT CreateJmpTac(EKvJmp jump, IKvBasicBlock* block) override;
    HRESULT CreateHtmlLabelAddressTac(IKvBasicBlock* block, ULONG_PTR afterTac, IKvLabel* label) override;
    HRESULT CreateInvokeTac(IKvFunction* function) override;
    HRESULT CreateRegLoadTac(IKvCodeGenValue* value, EKvReg reg) override;
    HRESULT CreateRegCommLoadTac(IKvCodeGenValue* first, IKvCodeGenValue* second) override;
    HRESULT CreateRegLoadAddrOffsTac(IKvVariable* variable, IKvCodeGenValue* offset) override;
    HRESULT CreateRegLoadRDataTac(IKvRData* data, EKvReg reg) override;
    HRESULT CreateRegLoadVariableTac(IKvVariable* variable, EKvReg reg, EKvIndir mode) override;
    HRESULT CreateRegStoreVariableTac(IKvVariable* variable, EKvIndir mode) override;
    HRESULT CreateRegSetResultTac(IKvVariable* variable) override;
    HRESULT CreateSwitchTac(IKvRData* table, ULONG_PTR caseCount, const LONG* caseValues,
                            IKvBasicBlock* const* caseBlocks, IKvBasicBlock* firstCaseBlock,
                            IKvBasicBlock* defaultBlock) override;
    HRESULT CreateCallShadowTac(void* callTac) override;
    HRESULT Emit(const void* bytes, ULONG_PTR size) override;
    HRESULT get_IsEmissionLocked(VARIANT_BOOL* result) override;
    HRESULT LockEmission() override;
    HRESULT UnlockEmission() override;
    HRESULT get_IsDebug(VARIANT_BOOL* result) override { return returnValue(variantBool(isDebug_), result); }
    HRESULT put_IsDebug(VARIANT_BOOL value) override { return isDebug_ = value != VARIANT_FALSE, S_OK; }

private:
    CKvBasicBlock& createBlock(CKvAddress& address);
    Text blockName(TextView name);
    void moveRangeToTail(CKvBasicBlock& first, CKvBasicBlock& end);
    void endBlock(CKvBasicBlock* successor);
    void jumpOn(EKvJmp condition, CKvBasicBlock& target);
    void jumpOnChain(bool truth, const Value& chain, CKvBasicBlock& target);

    template <class Tac, class... Arguments>
    void insert(CKvBasicBlock& block, CKvTac* successor, Arguments&&... arguments);
    template <class Tac, class... Arguments> void add(Arguments&&... arguments);
    void createJmp(EKvJmp jump, CKvBasicBlock& target);
    void createBeginScope(CKvScope& scope);
    void createEndScope(CKvScope& scope);
    void createLineInfo(Place place);
    void createHtmlLabelAddress(CKvBasicBlock& block, ULONG_PTR afterTac, CKvLabel& label);
    void createSwitch(CKvRData& table, std::span<const LONG> values, IKvBasicBlock* const* blocks,
                      CKvBasicBlock* firstCase, CKvBasicBlock* defaultCase);
    void createRegLoadTypeRecord(CKvTypeRoot& type, FixupList& uses);

    void constructAt(CKvVariable& variable, CKvTypeRoot& type, uint32_t depth);
    void createInitObject(CKvVariable& variable, CKvTypeRoot& type, FixupList& recordUses);

    void follow(CKvTac& tac);

    // Gives a field another value for as long as it lives.
    template <class T> class Changed {
    public:
        Changed(T& field, std::type_identity_t<T> value) : field_(field), former_(std::exchange(field, value)) {}
        ~Changed() { field_ = former_; }

    private:
        T& field_;
        T former_;
    };

    CKvCodeGenSection code_{EKvFixup_Code};
    CKvCodeGenSection init_{EKvFixup_Init};
    ULONG_PTR sectionNumber_ = 0;
    bool hasReturn_ = false;
    bool isCompiling_ = false;
    bool isDebug_ = false;
    uint32_t chainDepth_ = 0;
    Place errorPlace_;

    struct {
        uint32_t count = 0;
        ULONG_PTR sectionNumber = 0;
        CKvBasicBlock* block = nullptr;
    } lock_;

    TacMemory tacMemory_{memory()};
    ULONG_PTR tacCount_ = 0;
    uint32_t blockCount_ = 0;
    NameIndex<const Text> blockNames_;
    std::unordered_map<const CKvScope*, uint32_t> listedScopes_;
};
inline CKvCodeGenMgr* own(IKvCodeGenMgr* generator) { return static_cast<CKvCodeGenMgr*>(generator); }

}
