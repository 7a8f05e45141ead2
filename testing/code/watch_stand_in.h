#pragma once
// A watch program that writes down what is added to it: "rec .field i16:2 Idx".

#include "common/model/value.h"
#include "interfaces/wexo.h"
#include "system/properties.h"
#include "system/text.h"

#include <bit>
#include <cstring>

class WatchStandIn : public com::Object<IKvWatchProgram> {
public:
    std::string steps;
    HRESULT answer = S_OK; // to every step

    HRESULT Clear() override { return steps.clear(), S_OK; }
    HRESULT AddPushConst(IKvValue* value) override { return add(describe(*value)); }
    HRESULT AddPushIdentifier(BSTR name) override { return add(bstrUtf8(name)); }
    HRESULT AddPushType(IKvType* type) override { return add("<" + nameOf(*type) + ">"); }
    HRESULT AddUnaryOperator(EKvUnOp op) override { return add(word("Minus Not Addr Indir Ref Deref", op)); }
    HRESULT AddBinaryOperator(EKvBinOp op) override {
        return add(word("Add Sub Mul Div Mod Shl Shr And Xor Or Idx", op));
    }
    HRESULT AddRelationalOperator(EKvRelOp op) override { return add(word("Eq Ne Lt Le Gt Ge", op)); }
    HRESULT AddCastOperator() override { return add("Cast"); }
    HRESULT AddPreSizeofOperator() override { return add("PreSizeof"); }
    HRESULT AddSizeofOperator() override { return add("Sizeof"); }
    HRESULT AddLogicalOrOperator() override { return add("LogicalOr"); }
    HRESULT AddLogicalAndOperator() override { return add("LogicalAnd"); }
    HRESULT AddConditionalOperator() override { return add("Conditional"); }
    HRESULT AddMemberOperator(BSTR member) override { return add("." + bstrUtf8(member)); }
    HRESULT AddArrayElementCountOperator(EKvType kind) override {
        return add(kind == EKvType_ArrayB ? "ArrayB" : "Array");
    }
    HRESULT AddStringMaxLengthOperator() override { return add("StringMaxLength"); }

private:
    HRESULT add(const std::string& step) { return steps += (steps.empty() ? "" : " ") + step, answer; }
    static std::string word(std::string_view words, LONG index) { return text::split(words, ' ').at(size_t(index)); }

    static std::string nameOf(IKvType& type) {
        const EKvType kind = com::get(type, &IKvType::get_Type);
        if (kind < EKvType__CountSimple) return word("void bool i8 u8 i16 u16 i32 u32 float", kind);
        if (kind == EKvType_String) return text::format("string%d", com::get(type, &IKvType::get_Size) - 2);
        return com::get(type, &IKvType::get_Signature);
    }

    // "i32:100000", "float:1.5", "string3:0303616263"
    static std::string describe(IKvValue& value) {
        const Ref<IKvType> type = com::get(value, &IKvValue::get_Type);
        const EKvType kind = com::get(*type, &IKvType::get_Type);
        const std::span<BYTE> bytes = bytesOf(value);
        std::string text = nameOf(*type) + ":";
        if (kind >= EKvType__CountSimple) {
            for (const BYTE byte : bytes)
                text += text::format("%02x", byte);
            return text;
        }
        uint32_t bits = 0;
        std::memcpy(&bits, bytes.data(), bytes.size());
        return text + (kind == EKvType_Float ? text::format("%g", std::bit_cast<float>(bits)) : std::to_string(bits));
    }
};
