// How a type of one module comes into another.

#include "modra/module/module.h"
#include "modra/scopes/declaration.h"
#include "modra/types/type_manager.h"

namespace modra {

// A structure is entered without its members, which follow at the end: they may lead back to it, or on through any
// number of other structures.
class CKvTypeMgr::Copier {
public:
    explicit Copier(CKvTypeMgr& target) : target_(target), lock_(target.mutex_) {}

    CKvTypeRoot& bring(CKvTypeRoot& type) {
        if (type.manager == &target_) return type;
        if (auto* derived = type.as<CKvDerivedTypeRoot>()) return bring(*derived);
        if (auto* named = type.as<CKvNamedTypeRoot>()) return bring(*named);
        return target_.simple(type.kind);
    }

    CKvTypeRoot& clone(CKvTypeRoot& type) {
        if (auto* named = type.as<CKvNamedTypeRoot>()) return copyOf(*named);
        std::vector<CKvTypeRoot*> operands;
        CKvTypeRoot& copy = isSimple(type.kind)
                                ? static_cast<CKvTypeRoot&>(target_.owner().make<CKvSimpleType>(&target_, type.kind))
                                : target_.create(bring(type.as<CKvDerivedTypeRoot>()->shape(), operands));
        copy.size = type.size;
        return copy;
    }

    void fillStructures() {
        for (size_t next = 0; next < unfilled_.size(); ++next) {
            const auto [source, copy] = unfilled_[next];
            CKvDeclMgr& decls = target_.module().decls;
            if (source->item) decls.cloneDecls(*copy->item, *source->item);
            for (const CKvStructMember* member : source->members) {
                CKvTypeRoot* type = member->type ? &bring(*member->type) : nullptr;
                decls.cloneDecls(copy->restoreMember(member->name, type, member->offset).item, member->item);
            }
        }
    }

private:
    CKvTypeRoot& bring(CKvDerivedTypeRoot& type) {
        std::vector<CKvTypeRoot*> operands;
        const Shape shape = bring(type.shape(), operands);
        if (CKvDerivedTypeRoot* known = target_.find(shape)) return *known;
        CKvDerivedTypeRoot& copy = target_.create(shape);
        target_.enter(copy);
        return copy;
    }

    Shape bring(Shape shape, std::vector<CKvTypeRoot*>& operands) {
        if (shape.base) shape.base = &bring(*shape.base);
        operands.reserve(shape.operands.size());
        for (CKvTypeRoot* operand : shape.operands)
            operands.push_back(&bring(*operand));
        shape.operands = operands;
        return shape;
    }

    CKvTypeRoot& bring(CKvNamedTypeRoot& type) {
        if (CKvNamedTypeRoot* same = target_.byIdentity_.find(type.identity)) return *same;
        CKvNamedTypeRoot* namesake = target_.bySignature_.find(type.signature().view());
        if (namesake && canStandFor(*namesake, type)) return *namesake;

        CKvNamedTypeRoot& copy = copyOf(type);
        target_.enter(copy);
        if (!namesake) target_.RegisterSignature(copy);
        if (auto* structure = type.as<CKvStructType>()) unfilled_.emplace_back(structure, copy.as<CKvStructType>());
        return copy;
    }

    static bool canStandFor(const CKvNamedTypeRoot& namesake, const CKvNamedTypeRoot& type) {
        return namesake.kind == type.kind && (namesake.size == type.size || !namesake.isComplete || !type.isComplete);
    }

    CKvNamedTypeRoot& copyOf(const CKvNamedTypeRoot& type) {
        CKvNamedTypeRoot& copy = target_.create(type.kind, type.name, type.tag);
        copy.item = &target_.createItem(type.name, &copy);
        copy.identity = type.identity;
        copy.size = type.size;
        copy.isComplete = type.isComplete;
        if (auto* enumeration = copy.as<CKvEnumType>()) {
            const CKvEnumType& source = *type.as<CKvEnumType>();
            enumeration->base = &target_.simple(source.base->kind);
            for (const CKvEnumMember* member : source.members)
                enumeration->restoreMember(member->name, member->value);
        } else {
            const CKvStructType& source = *type.as<CKvStructType>();
            CKvStructType& structure = *copy.as<CKvStructType>();
            structure.alignment = source.alignment;
            structure.needsConstruction = source.needsConstruction;
            structure.holdsHeader = source.holdsHeader;
        }
        return copy;
    }

    CKvTypeMgr& target_;
    const Lock lock_;
    std::vector<std::pair<const CKvStructType*, CKvStructType*>> unfilled_;
};

CKvTypeRoot& CKvTypeMgr::registerType(CKvTypeRoot& type) {
    if (type.manager == this) return type;
    Copier copier(*this);
    CKvTypeRoot& registered = copier.bring(type);
    copier.fillStructures();
    return registered;
}

CKvTypeRoot& CKvTypeMgr::clone(CKvTypeRoot& type) {
    Copier copier(*this);
    CKvTypeRoot& copy = copier.clone(type);
    copier.fillStructures();
    return copy;
}

}
