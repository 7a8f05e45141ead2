#include "modra/codegen/listing.h"

#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/opcodes.h"
#include "modra/codegen/operators/operator.h"
#include "modra/codegen/tac.h"
#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/items/function_manager.h"
#include "modra/module/module.h"
#include "modra/types/type.h"

namespace modra {

using std::u16string;
using text::formatWide;

u16string Listing::of(CKvBasicBlock& block) {
    return formatWide("%s %x", block.address().tag.view(), block.destination().number);
}

u16string Listing::of(const Value& value) {
    return formatted(&IKvLangFormatter::FormatCodeGenValue, com::make<CKvCodeGenValue>(module_, value).get());
}

u16string Listing::of(std::span<const Value> values) {
    u16string list;
    for (const Value& value : values)
        list += (&value == values.data() ? u"" : u", ") + of(value);
    return list;
}

u16string Listing::of(CKvRData& data) { return formatted(&IKvLangFormatter::FormatValue, &data.value); }
u16string Listing::of(CKvTypeRoot* type) { return formatted(&IKvLangFormatter::FormatType, required(type).face()); }
uint32_t Listing::numberOf(const CKvScope& scope) { return module_.generator.listedNumberOf(scope); }

static TextView nameOf(const SrcItem* item) { return item->name; }

u16string CKvMoveTac::ToString(Listing& listing) const {
    return formatWide("Move\t%s = %s", nameOf(destination_), listing.of(operands_[0]));
}

u16string CKvUnOpTac::ToString(Listing& listing) const {
    return formatWide("UnOp\t%s = %s %s", nameOf(destination_), listing.of(operator_.kind), listing.of(operands_[0]));
}

u16string CKvBinOpTac::ToString(Listing& listing) const {
    return formatWide("BinOp\t%s = %s %s %s", nameOf(destination_), listing.of(operands_[0]),
                      listing.of(operator_.kind), listing.of(operands_[1]));
}

u16string CKvRelOpTac::ToString(Listing& listing) const {
    return formatWide("RelOp\t%s %s %s", listing.of(operands_[0]), listing.of(operator_.kind),
                      listing.of(operands_[1]));
}

u16string CKvStrCatTac::ToString(Listing& listing) const {
    return formatWide("StrCat\t%s = strcat(%s)", nameOf(destination_), listing.of(operands_));
}

u16string CKvOffsTac::ToString(Listing& listing) const {
    return formatWide("Offset\t%s = %s + %s", nameOf(destination_), listing.of(operands_[0]), listing.of(operands_[1]));
}

static u16string callText(TextView word, const CKvVariable* result, const CKvFunction& function, TextView arguments) {
    if (result) return formatWide("%s\t%s = %s(%s)", word, nameOf(result), nameOf(&function), arguments);
    return formatWide("%s\t%s(%s)", word, nameOf(&function), arguments);
}

u16string CKvCallTac::ToString(Listing& listing) const {
    return callText(u"Call", destination_, function, listing.of(operands_));
}

u16string CKvCallShadowTac::ToString(Listing& listing) const {
    return callText(u"CallShadow", destination_, function_, listing.of(operands_));
}

u16string CKvInvokeTac::ToString(Listing&) const { return formatWide("Invoke\t%s", nameOf(&function_)); }

u16string CKvLoadRDataTac::ToString(Listing& listing) const {
    return formatWide("LoadRD\t%s(%s, %s)", stdFunctionName(function_), nameOf(destination_), listing.of(data_));
}

u16string CKvReturnTac::ToString(Listing& listing) const {
    if (!function_) return u"Return";
    if (!hasResult()) return formatWide("Return\t%s", nameOf(function_));
    return formatWide("Return\t%s (%s)", nameOf(function_), listing.of(result_));
}

u16string CKvAllocTac::ToString(Listing&) const { return formatWide("Alloc\t%s", nameOf(destination_)); }

template <> u16string CKvBeginScopeTac::ToString(Listing& listing) const {
    return formatWide("+Scope\t%08x", listing.numberOf(scope));
}

template <> u16string CKvEndScopeTac::ToString(Listing& listing) const {
    return formatWide("-Scope\t%08x", listing.numberOf(scope));
}

u16string CKvLineInfoTac::ToString(Listing&) const { return formatWide("@ %s(%d)", place.path, ULONG(place.line) + 1); }

u16string CKvOpcodeTac::ToString(Listing&) const {
    const char* name = ListingName(opcode_);
    return formatWide("Opcode\t%S", name ? name : "(null)");
}

u16string CKvJmpTac::ToString(Listing& listing) const {
    return formatWide("Jmp\t%S -> %s", ListingName(JumpOpcode(jump_)), listing.of(target_));
}

u16string CKvRegLoadTac::ToString(Listing& listing) const {
    return formatWide("Load\t%S, %s", RegisterName(register_), listing.of(operands_[0]));
}

u16string CKvRegCommLoadTac::ToString(Listing& listing) const { return u"LoadAB\t" + listing.of(operands_); }

u16string CKvRegLoadAddrOffsTac::ToString(Listing& listing) const {
    return formatWide("LoadA+O\t%s, %s", nameOf(destination_), listing.of(operands_[0]));
}

u16string CKvRegLoadRDataTac::ToString(Listing& listing) const {
    return formatWide("LoRData\t%S, %s", RegisterName(register_), listing.of(data_));
}

u16string RegLoadTypeRecordTac::ToString(Listing& listing) const { return u"LoRData\tA, " + listing.of(&type_); }

static u16string accessText(TextView word, EKvIndir mode, const CKvVariable& variable, Listing& listing) {
    return formatWide("%s %S\t%s %s (refs: %d)", word, IndirName(mode), listing.of(variable.type), nameOf(&variable),
                      variable.tacRefCount);
}

u16string CKvRegLoadVariableTac::ToString(Listing& listing) const {
    return accessText(u"Load", mode_, *destination_, listing);
}

u16string CKvRegStoreVariableTac::ToString(Listing& listing) const {
    return accessText(u"Store", mode_, *destination_, listing);
}

u16string CKvRegSetResultTac::ToString(Listing&) const { return formatWide("SetRes\t%s", nameOf(destination_)); }
u16string CKvSwitchTac::ToString(Listing&) const { return u"Switch"; }
u16string CKvHtmlLabelAddressTac::ToString(Listing&) const { return u"HtmlLabelAddress"; }

}
