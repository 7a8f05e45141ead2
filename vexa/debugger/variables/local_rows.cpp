#include "vexa/debugger/variables/local_rows.h"

#include "common/model/lists.h"
#include "common/model/passed_arrays.h"
#include "system/calls.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/variables/contexts.h"

namespace vexa {

namespace {

class CLocalVariableContext : public CRootVariableContext {
public:
    CLocalVariableContext(VariableRows& rows, const Ref<IKvVariable>& variable, const LanguageDefinition& language)
        : CRootVariableContext(rows, nullptr, com::get(*variable, &IKvVariable::get_Name), nullptr), variable(variable),
          language_(language) {}

    const LanguageDefinition& language() const override { return language_; }
    CodeImage image() const override { return CodeImage::variable; }

    virtual void refresh() {
        SetTypeAndAddress(ownType(), ownAddress());
        Read();
    }

    const Ref<IKvVariable> variable;

protected:
    Ref<IKvType> ownType() const { return com::get(*variable, &IKvVariable::get_Type); }
    uint32_t ownAddress() const {
        return uint32_t(com::get(*com::get(*variable, &IKvVariable::get_Address), &IKvAddress::get_Address));
    }

private:
    const LanguageDefinition& language_;
};

// Shows what it refers to. Its bytes stay until it refers to something else.
class CReferenceVariableContext : public CLocalVariableContext {
public:
    using CLocalVariableContext::CLocalVariableContext;

    void refresh() override {
        const Ref<IKvType> parameterType = baseTypeOf(ownType().get());
        if (!type()) setType(parameterType);
        readBytes(ownAddress(), sizeOf(ownType().get()), [=, this](Data bytes) {
            const uint32_t address = numberOf(bytes);
            if (KindOf(parameterType) != EKvType_ArrayB) return read(parameterType, address);
            readBytes(address, headerSize, [=, this](Data header) {
                read(TypeOfPassedArray(*rows_.core.database.module(), parameterType, uint16_t(numberOf(header))),
                     address);
            });
        });
    }

    // What was passed may have more room than the parameter says.
    size_t capacityOf(Data string) const override { return string[1]; }

private:
    void read(const Ref<IKvType>& type, uint32_t address) {
        if (type) {
            SetTypeAndAddress(type, address);
            return Read();
        }
        cancelRead();
        Invalidate();
    }
};

// Unlike that of a C function's result, "f:2".
bool isIdentifier(std::string_view name) {
    const auto isLetter = [](unsigned char code) {
        return std::isalnum(code) || code == '_' || code == '$' || code == '~' || code >= 128;
    };
    return !name.empty() && std::ranges::all_of(name, isLetter);
}

// The innermost first.
std::vector<Ref<IKvVariable>> localsAt(IKvModule& module, uint32_t codeAddress) {
    std::vector<Ref<IKvVariable>> locals;
    Ref<IKvScope> scope =
        com::call(*com::get(module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::FindScopeByAddress, codeAddress);
    for (; scope; scope = com::get(*scope, &IKvScope::get_Parent)) {
        const auto variables = itemsOf(com::get(*scope, &IKvScope::get_VariableList));
        std::copy_if(variables.rbegin(), variables.rend(), std::back_inserter(locals),
                     [](const Ref<IKvVariable>& variable) {
                         const EKvVariable kind = com::get(*variable, &IKvVariable::get_VariableKind);
                         return (kind == EKvVariable_Local || kind == EKvVariable_Arg) &&
                                isIdentifier(com::get(*variable, &IKvVariable::get_Name));
                     });
    }
    return locals;
}

CLocalVariableContext& localOf(const std::unique_ptr<TreeListItem>& row) {
    return static_cast<CLocalVariableContext&>(*row);
}

}

void LocalRows::Fill(uint32_t codeAddress, const LanguageDefinition& language) {
    endStop();
    const TreeListItem::Items& rows = top().children();
    std::vector<Ref<IKvVariable>> missing = localsAt(*core.database.module(), codeAddress);
    for (size_t place = rows.size(); place-- > 0;)
        if (!std::erase(missing, localOf(rows[place]).variable)) top().DeleteItems(place, 1);

    for (const Ref<IKvVariable>& variable : missing) {
        auto row = KindOf(com::get(*variable, &IKvVariable::get_Type).get()) == EKvType_Reference
                       ? std::make_unique<CReferenceVariableContext>(*this, variable, language)
                       : std::make_unique<CLocalVariableContext>(*this, variable, language);
        const auto greater =
            std::ranges::find_if(rows, [&](const auto& other) { return localOf(other).name() > row->name(); });
        top().InsertItem(size_t(greater - rows.begin()), std::move(row));
    }
    for (const auto& row : rows)
        localOf(row).refresh();
}

}
