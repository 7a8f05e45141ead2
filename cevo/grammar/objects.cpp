// The platform's kind of things, declared in C:
//
//   object lamp;
//   void __syscall(7) lamp::blink(int times);
//   property lamp::level { int __syscall(8) get(); void __syscall(9) set(int level); }

#include "cevo/compiler.h"

namespace cevo {

using namespace kc;

Ref<IKvObject> CCompiler::FindOrCreateObject(BSTR name) {
    const Ref<IKvObject> object = com::get(*functions_, &IKvFunctionMgr::FindObject, name);
    return object ? object : com::get(*functions_, &IKvFunctionMgr::CreateObject, name);
}

// object a, b;
void CCompiler::ParseObjectDecl() {
    NextToken();
    do {
        const TToken& token = Expect(tokenIdentifier);
        const Bstr name = token.text.GetView();
        const Item found = FindItem(name, false);
        if (found && kindOf(*found) != EKvSrcItem_Object) Raise(errorRedefinition, token.text);
        if (!found) AddDeclaration(EKvDecl_Definition, *FindOrCreateObject(name), token.pos);
        NextToken();
    } while (Accept(','));
    Take(';');
}

void CCompiler::ParseProperty() {
    NextToken();
    TDeclarator declarator;
    ParseDeclarator(declarator, true);
    if (!declarator.name) Raise(errorInvalidProperty);
    if (FindRedeclared(declarator, false)) Raise(errorRedefinition, declarator.name.utf8());

    Take('{');
    Function getter, setter;
    while (Peek() != '}') {
        if (Accept(';')) continue;
        const Function accessor = ParseAccessor();
        const std::string name = nameOf(*accessor);
        if (name != "get" && name != "set") Raise(errorInvalidProperty);
        if (std::exchange(name == "get" ? getter : setter, accessor)) Raise(errorRedefinition, name);
    }
    if (!getter) Raise(errorInvalidProperty);

    const Ref<IKvProperty> property =
        call(*functions_, &IKvFunctionMgr::CreateProperty, declarator.name.get(), getter.get(), setter.get());
    if (declarator.object)
        check(declarator.object->AddMember(property.get()));
    else
        AddDeclaration(EKvDecl_Definition, *property, declarator.pos);
    NextToken();
}

Function CCompiler::ParseAccessor() {
    const TDeclarator declarator = ParseDeclarator(ParseDeclSpecifiers());
    Take(';');
    if (kindOf(*declarator.type) != EKvType_Function) Raise(errorNotAFunction);
    return CreateFunction(declarator);
}

}
