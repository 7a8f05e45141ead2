#include "modra/codegen/registers.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/opcodes.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/derived_types.h"

namespace modra {

using namespace pcode;

namespace {

[[noreturn]] void refuseLoad() { ThrowError(errors::invalidParameter, "cannot load value into register"); }

CKvTypeRoot& accessedType(const CKvVariable& variable, EKvIndir mode) {
    CKvTypeRoot& type = required(variable.type);
    return mode == EKvIndir_Indirect ? type.modify(EKvModifyType_Dereference) : type;
}

BYTE specificationOf(const CKvBitFieldType& field) { return bitField(field.bitCount, field.bitOffset); }

uint32_t firstBytesOf(const Constant& constant) {
    uint32_t bits = 0;
    constant.bytes.copy(reinterpret_cast<char*>(&bits), sizeof bits);
    return bits;
}

}

bool CKvRegisterMgr::Variables::contains(const CKvVariable& variable) const {
    return std::find(latest_, latest_ + count_, &variable) != latest_ + count_;
}

void CKvRegisterMgr::Variables::add(const CKvVariable& variable) {
    if (contains(variable)) return;
    if (count_ == std::size(latest_)) std::copy(latest_ + 1, latest_ + count_--, latest_);
    latest_[count_++] = &variable;
}

void CKvRegisterMgr::Variables::removeOverlapping(const CKvVariable& written, const CKvVariable* spared) {
    const auto changes = [&](const CKvVariable* held) { return held != spared && overlap(*held, written); };
    count_ = size_t(std::remove_if(latest_, latest_ + count_, changes) - latest_);
}

bool CKvRegisterMgr::Content::holds(const CKvVariable& variable, EKvIndir mode) const {
    return mode == EKvIndir_Indirect ? pointer == &variable : variables.contains(variable);
}

void CKvRegisterMgr::Content::note(const CKvVariable& variable, EKvIndir mode) {
    if (mode == EKvIndir_Indirect)
        pointer = &variable;
    else
        variables.add(variable);
}

void CKvRegisterMgr::Content::forget() {
    number.reset();
    address = nullptr;
    pointer = nullptr;
    variables.clear();
}

std::optional<CKvRegisterMgr::Number> CKvRegisterMgr::numberOf(const Constant& constant) {
    const CKvTypeRoot& type = required(constant.type);
    if (!type.isNumeric() && type.kind != EKvType_Pointer) return std::nullopt;
    uint32_t bits = firstBytesOf(constant);
    if (type.isSigned() && type.size < 4) bits = uint32_t(type.size == 1 ? int8_t(bits) : int16_t(bits));
    return Number{bits, type.kind == EKvType_Float && bits != 0};
}

bool CKvRegisterMgr::isWide() const { return module().dataAddressSize == 4; }
uint32_t CKvRegisterMgr::widthOf(EKvReg reg) const { return module().dataAddressSize * (reg == EKvReg_AB ? 2 : 1); }

// Of anything larger than the register, its first bytes.
BYTE CKvRegisterMgr::loadOpcode(EKvReg reg, uint32_t size, bool isSigned) const {
    const auto choose = [&](Opcode intoA, Opcode intoB) { return reg == EKvReg_B ? intoB : intoA; };
    switch (size) {
    case 1: return isSigned ? choose(LOA8I, LOB8I) : choose(LOA8, LOB8);
    case 2: return isSigned && isWide() ? choose(LOA16I, LOB16I) : choose(LOA16, LOB16);
    case 3: refuseLoad();
    default: return reg == EKvReg_AB ? LOAB32 : isWide() ? choose(LOA32, LOB32) : choose(LOA16, LOB16);
    }
}

void CKvRegisterMgr::emit(BYTE opcode, EKvIndir mode, const CKvVariable& variable) {
    CKvAddress& address = required(variable.address);
    module().generator.section().emit(opcode | IndirBits(mode));
    module().generator.EmitAddress(address);
}

void CKvRegisterMgr::extendToPair(const CKvTypeRoot& type) {
    CKvCodeGenSection& section = module().generator.section();
    if (type.isSigned()) return section.emit(EXT32I);
    section.emit(LOB8 | Immediate);
    section.emit(0);
}

// Makes the register free for something new, and gives its empty record.
CKvRegisterMgr::Content& CKvRegisterMgr::overwrite(EKvReg reg) {
    if (reg != EKvReg_B) {
        storeResult();
        contents_[EKvReg_A].forget();
    }
    if (reg != EKvReg_A) contents_[EKvReg_B].forget();
    contents_[EKvReg_AB].forget();
    return contents_[reg];
}

bool CKvRegisterMgr::holds(EKvReg reg, const Value& value) const {
    const Content& content = contents_[reg];
    if (value.isConstant()) return content.number && content.number == numberOf(value.constant);
    const CKvVariable* variable = value.variable();
    return variable && content.holds(*variable, valueMode(*variable));
}

void CKvRegisterMgr::load(const Value& value, EKvReg reg) {
    if (value.isConstant()) return load(value.constant, reg);
    CKvVariable* variable = value.variable();
    if (!variable) refuseLoad();
    load(*variable, reg, valueMode(*variable));
}

void CKvRegisterMgr::load(const Constant& constant, EKvReg reg) {
    const std::optional<Number> number = numberOf(constant);
    if (number && contents_[reg].number == number) return;
    const CKvTypeRoot& type = *constant.type;
    const BYTE opcode = loadOpcode(reg, type.size, type.isSigned());
    const bool isShort = type.size == 1 || type.size == 2;

    overwrite(reg).number = number;
    CKvCodeGenSection& section = module().generator.section();
    section.emit(opcode | Immediate);
    section.emit(firstBytesOf(constant), isShort ? type.size : reg == EKvReg_AB ? 4 : widthOf(reg));
    if (reg == EKvReg_AB && isShort) extendToPair(type);
}

void CKvRegisterMgr::LoadAddress(CKvAddress& address, EKvReg reg) {
    if (contents_[reg].address == &address) return;
    overwrite(reg).address = &address;
    module().generator.section().emit(loadOpcode(reg, module().dataAddressSize, false) | Immediate);
    module().generator.EmitAddress(address);
}

void CKvRegisterMgr::loadLinkedPlace(FixupList& uses) {
    overwrite(EKvReg_A);
    CKvCodeGenSection& section = module().generator.section();
    section.emit(loadOpcode(EKvReg_A, widthOf(EKvReg_A), false) | Immediate);
    uses.add(memory(), {section.fixupKind, section.offset()});
    section.emit(0, widthOf(EKvReg_A));
}

void CKvRegisterMgr::load(CKvVariable& variable, EKvReg reg, EKvIndir mode) {
    if (mode != EKvIndir_Immediate && contents_[reg].holds(variable, mode)) return;
    if (&variable == pending_) storeResult();
    if (mode == EKvIndir_Immediate) return LoadAddress(required(variable.address), reg);

    const CKvTypeRoot& type = accessedType(variable, mode);
    if (auto* field = type.as<CKvBitFieldType>()) {
        overwrite(reg);
        const Opcode opcode = reg == EKvReg_B ? (type.isSigned() ? LOBBFI : LOBBF) : (type.isSigned() ? LOABFI : LOABF);
        CKvCodeGenSection& section = module().generator.section();
        section.emit(opcode | IndirBits(mode));
        section.emit(specificationOf(*field));
        module().generator.EmitAddress(required(variable.address));
        if (reg == EKvReg_AB) extendToPair(type);
        return;
    }
    const BYTE opcode = loadOpcode(reg, type.size, type.isSigned());
    Content& content = overwrite(reg);
    emit(opcode, mode, variable);
    if (reg == EKvReg_AB && (type.size == 1 || type.size == 2)) extendToPair(type);
    if (type.size == widthOf(reg)) content.note(variable, mode);
}

void CKvRegisterMgr::store(CKvVariable& variable, EKvIndir mode) {
    if (mode == EKvIndir_Immediate) throw com::ComError(E_INVALIDARG);
    if (&variable == pending_ && mode == EKvIndir_Indirect) storeResult();
    if (&variable == pending_) pending_ = nullptr;

    const CKvTypeRoot& type = accessedType(variable, mode);
    if (auto* field = type.as<CKvBitFieldType>()) return storeBitField(variable, mode, *field);
    const uint32_t size = type.kind == EKvType_String ? 2 : type.size; // only its header
    if (size == 3) ThrowError(errors::invalidParameter, "cannot store value from register");
    const Opcode opcode = size == 1 ? STO8 : size == 2 ? STO16 : isWide() ? STO32 : STOAB32;
    const EKvReg source = opcode == STOAB32 ? EKvReg_AB : EKvReg_A;

    emit(opcode, mode, variable);
    forgetWhatChanges(variable, mode, source);
    if (size == type.size && size == widthOf(source)) contents_[source].note(variable, mode);
}

// The word is read into B, gets the field from A, and is written back.
void CKvRegisterMgr::storeBitField(const CKvVariable& variable, EKvIndir mode, const CKvBitFieldType& field) {
    overwrite(EKvReg_AB);
    emit(field.size == 1 ? LOB8 : LOB16, mode, variable);
    CKvCodeGenSection& section = module().generator.section();
    section.emit(MRGBF);
    section.emit(specificationOf(field));
    emit(field.size == 1 ? STO8 : STO16, mode, variable);
}

// A pointer may point to anything. Only the register that was stored stays right about what it has loaded through one:
// that is another place, or has got its own value again. Not so when a piece of it may have been hit.
void CKvRegisterMgr::forgetWhatChanges(const CKvVariable& written, EKvIndir mode, EKvReg source) {
    for (Content& content : contents_) {
        const bool isSource = &content == &contents_[source];
        if (mode == EKvIndir_Indirect)
            content.variables.clear();
        else
            content.variables.removeOverlapping(written, isSource ? &written : nullptr);
        if (mode == EKvIndir_Indirect || !isSource || written.isPart || content.pointer == &written)
            content.pointer = nullptr;
    }
}

void CKvRegisterMgr::setResult(CKvVariable& variable) {
    overwrite(EKvReg_A);
    if (!isTemporary(variable)) return store(variable, EKvIndir_Direct);
    Content& b = contents_[EKvReg_B];
    if (b.pointer == &variable || b.variables.contains(variable)) b.forget();
    contents_[EKvReg_A].variables.add(variable);
    pending_ = &variable;
}

void CKvRegisterMgr::storeResult(uint32_t idleUses) {
    CKvVariable* result = std::exchange(pending_, nullptr);
    if (result && result->tacRefCount > idleUses) store(*result, EKvIndir_Direct);
}

void CKvRegisterMgr::prepareFor(BYTE opcode) {
    const bool isArithmetic = opcode > CMP;
    if (opcode != CMP) overwrite(isArithmetic ? EKvReg_A : EKvReg_AB);
}

void CKvRegisterMgr::forgetAll() {
    pending_ = nullptr;
    overwrite(EKvReg_AB);
}

HRESULT CKvRegisterMgr::Clear() { return forgetAll(), S_OK; }

HRESULT CKvRegisterMgr::IsLoaded(IKvCodeGenValue* value, EKvReg reg, VARIANT_BOOL* result) {
    return com::guard([&] { return returnValue(variantBool(holds(checked(reg), required(own(value)))), result); });
}

HRESULT CKvRegisterMgr::Load(IKvCodeGenValue* value, EKvReg reg) {
    return com::guard([&] { load(required(own(value)), checked(reg)); });
}

HRESULT CKvRegisterMgr::LoadConst(IKvValue* value, EKvReg reg) {
    return com::guard([&] { load(Constant(required(value)), checked(reg)); });
}

HRESULT CKvRegisterMgr::LoadRDataAddress(IKvRData* data, EKvReg reg) {
    return com::guard([&] { LoadAddress(required(own(data)).address, checked(reg)); });
}

HRESULT CKvRegisterMgr::LoadVariable(IKvVariable* variable, EKvReg reg, EKvIndir mode) {
    return com::guard([&] { load(required(owner().link(own(variable))), checked(reg), checked(mode)); });
}

HRESULT CKvRegisterMgr::StoreVariable(IKvVariable* variable, EKvIndir mode) {
    return com::guard([&] { store(required(owner().link(own(variable))), checked(mode)); });
}

HRESULT CKvRegisterMgr::SetResult(IKvVariable* variable) {
    return com::guard([&] { setResult(required(owner().link(own(variable)))); });
}

}
