// Objects and properties, as a platform declares them.

#include "celko/parser/parser.h"

namespace kc {

// object lamp, keypad;
bool CParser::ParseObjects() {
    Take();
    do {
        const TToken name = GetToken();
        if (!Expect(tokenIdentifier)) return false;
        DeclareObject(name, EKvDecl_Definition);
    } while (Accept(','));
    return Expect(';');
}

// An imported object can't get more members, so one of this module takes its place.
Ref<IKvObject> CParser::DeclareObject(const TToken& name, EKvDecl kind) {
    Ref<IKvObject> object = com::call(*functionMgr, &IKvFunctionMgr::FindObject, NameOf(name));
    if (object) {
        OfferQuickInfo(*object, name);
        return object;
    }
    object = com::call(*functionMgr, &IKvFunctionMgr::CreateObject, NameOf(name));
    const Ref<IKvSrcItem> namesake = FindItem(name);
    if (const Ref<IKvObject> imported = namesake.as<IKvObject>()) {
        com::check(declMgr->CloneDeclList(object.get(), imported.get()));
        for (const Ref<IKvSrcItem>& member : itemsOf(com::get(*imported, &IKvObject::get_MemberList)))
            com::check(object->AddMember(member.get()));
    } else if (namesake && kind == EKvDecl_Declaration) {
        return object; // `int o; int o::f();` leaves the variable its name
    }
    kind == EKvDecl_Definition ? CreateDecl(kind, *object, globalScope.get(), name)
                               : CreateBareDecl(kind, *object, globalScope.get(), name);
    return object;
}

// property lamp::level { int __syscall(7) get(); void __syscall(8) set(int level); }
bool CParser::ParseProperty() {
    Take();
    CDeclarator declarator;
    if (!ParseDeclarator(declarator, false) || !declarator.HasName()) return false;
    const size_t gapBehindName = GetConsumedCount();
    if (!Expect('{')) return false;

    Ref<IKvFunction> getter, setter;
    for (const int depth = braceDepth_; Peek() != '}' && HasTokensLeft();)
        if (!Accept(';') && !ParseAccessor(getter, setter)) SkipTo({';'}, depth);

    if (getter || setter) {
        const auto property = com::call(*functionMgr, &IKvFunctionMgr::CreateProperty, NameOf(declarator.name),
                                        getter.get(), setter.get());
        if (declarator.object) com::check(declarator.object->AddMember(property.get()));
        IKvScope* scope = declarator.object ? nullptr : nameScope_.get();
        comments_.Await(CreateBareDecl(EKvDecl_Definition, *property, scope, declarator.name), declarator.name.row,
                        gapBehindName, nullptr);
    }
    return Expect('}');
}

bool CParser::ParseAccessor(Ref<IKvFunction>& getter, Ref<IKvFunction>& setter) {
    TDeclSpec specifiers;
    CDeclarator declarator;
    if (!ParseTypeSpecifiers(specifiers) || !ParseTypedDeclarator(specifiers, declarator) ||
        KindOf(declarator.type) != EKvType_Function)
        return false;
    UseNamedType(specifiers.type);
    if (declarator.name.text == "get") getter = CreateFunction(declarator);
    if (declarator.name.text == "set") setter = CreateFunction(declarator);
    return Expect(';');
}

}
