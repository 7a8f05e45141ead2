// The compiler is the judge: what it takes gets no mark, and has the numbers and sizes of its object file.

#include "basko/test/parsing.h"
#include "common/tools/defines.h"
#include "system/path.h"
#include "system/process.h"
#include "testing/code/browser_stand_in.h"
#include "testing/code/include_stand_in.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <set>

namespace {

using Facts = std::set<std::string>;

const std::string& headerPath() {
    static const std::string path = sourcePath("platforms/simulator/simulator.kph");
    return path;
}
std::string libraryFolder() { return sourcePath("platforms/src/1.0"); }

Ref<IKvModule> compile(const std::string& source, const Words& options = {"-a32"}) {
    const TemporaryFolder folder;
    Words command{programPath("bevo"), source, "-o" + (folder / "o.obj"), "-p" + headerPath(), "-i" + libraryFolder()};
    command.insert(command.end(), options.begin(), options.end());
    const process::Result result = process::run(command);
    if (result.exitCode != 0) throw std::runtime_error(result.output);
    return loadObject(folder / "o.obj");
}

std::string nameOf(auto item) { return com::get(*item, &std::remove_reference_t<decltype(*item)>::get_Name); }
size_t sizeOf(const Ref<IKvType>& type) { return com::get(*type, &IKvType::get_Size); }

// Of system calls, properties and handlers. The compiler also lists the accessors, under names of its own.
void addNumbers(IKvModule& module, Facts& facts) {
    const auto functions = com::get(module, &IKvModule::get_FunctionMgr);
    for (const auto& function : itemsOf(com::get(*functions, &IKvFunctionMgr::get_FunctionList))) {
        const std::string name = com::get(*function, &IKvSrcItem::get_FullName), own = nameOf(function);
        const bool isAccessor = own == "get" || own == "set" || name.starts_with("get_") || name.starts_with("set_");
        if (const LONG number = com::get(*function, &IKvFunction::get_Syscall); number != -1 && !isAccessor)
            facts.insert(text::format("syscall %s %d", name, number));
        const LONG event = com::get(*function, &IKvFunction::get_Event);
        if (event != -1 && com::get(*function, &IKvFunction::get_Scope))
            facts.insert(text::format("handler %s %d", name, event));
    }
    const auto numberOf = [](const Ref<IKvFunction>& one) {
        return one ? com::get(*one, &IKvFunction::get_Syscall) : -1;
    };
    for (const auto& property : itemsOf(com::get(*functions, &IKvFunctionMgr::get_PropertyList))) {
        const auto type = com::get(*property, &IKvSrcItem::get_Type).as<IKvPropertyType>();
        facts.insert(text::format("property %s %d %d, %d bytes", com::get(*property, &IKvSrcItem::get_FullName),
                                  numberOf(com::get(*property, &IKvProperty::get_Getter)),
                                  numberOf(com::get(*property, &IKvProperty::get_Setter)),
                                  sizeOf(com::get(*type, &IKvPropertyType::get_ValueType))));
    }
}

void addLayouts(IKvModule& module, Facts& facts) {
    for (const auto& type : itemsOf(com::get(*com::get(module, &IKvModule::get_TypeMgr), &IKvTypeMgr::get_TypeList))) {
        if (!type.as<IKvNamedType>()) continue;
        std::string fact = text::format("%s, %d bytes:", formatType(type), sizeOf(type));
        if (const auto structure = type.as<IKvStructType>())
            for (const auto& member : itemsOf(com::get(*structure, &IKvStructType::get_MemberList)))
                fact += text::format(" %s@%d", nameOf(member), com::get(*member, &IKvStructMember::get_Offset));
        if (const auto enumeration = type.as<IKvEnumType>())
            for (const auto& member : itemsOf(com::get(*enumeration, &IKvEnumType::get_MemberList)))
                fact += text::format(" %s=%d", nameOf(member), com::get(*member, &IKvEnumMember::get_Value));
        facts.insert(fact);
    }
}

// Not the compiler's temporaries, nor a function's result, which is a variable only there.
void addVariables(IKvModule& module, Facts& facts) {
    const auto functions = com::get(module, &IKvModule::get_FunctionMgr);
    for (const auto& decl : itemsOf(com::get(*com::get(module, &IKvModule::get_DeclMgr), &IKvDeclMgr::get_DeclList))) {
        const auto variable = com::get(*decl, &IKvDecl::get_SrcItem).as<IKvVariable>();
        if (!variable || com::get(*decl, &IKvDecl::get_Kind) != EKvDecl_Definition) continue;
        const std::string name = nameOf(variable);
        if (name.starts_with("_tmp_") || com::call(*functions, &IKvFunctionMgr::FindFunctionByName, Bstr(name)))
            continue;
        const Ref<IKvType> type = com::get(*variable, &IKvSrcItem::get_Type);
        facts.insert(text::format("variable %s as %s, %d bytes", name, formatType(type), sizeOf(type)));
    }
}

Facts factsOf(std::initializer_list<Ref<IKvModule>> modules) {
    Facts facts;
    for (const Ref<IKvModule>& module : modules) {
        addNumbers(*module, facts);
        addLayouts(*module, facts);
        addVariables(*module, facts);
    }
    return facts;
}

// Lines that divide by zero unless the compiler has the same constants.
std::string checksOfConstants(const Parsing& parsing) {
    std::string checks;
    const auto scope = com::get(*com::get(*parsing.module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
    for (const auto& decl : itemsOf(com::call(*scope, &IKvScope::get_DeclListEx, EKvSrcItem_Const))) {
        const Ref<IKvSrcItem> item = com::get(*decl, &IKvDecl::get_SrcItem);
        const std::string value = valueOf(item);
        if (value.find('\\') == value.npos) // the compiler compares escapes as they are written
            checks += text::format("Const checked_%s = 1 / (%s = %s)\n", nameOf(item), nameOf(item), value);
    }
    return checks;
}

Words missingIn(const Facts& facts, const Facts& expected) {
    Words missing;
    std::ranges::set_difference(expected, facts, std::back_inserter(missing));
    return missing;
}

// With a browser the defines are the project's, else they are custom ones.
void expectAgreement(const std::string& source, const Words& defines, bool withBrowser) {
    SCOPED_TRACE(source);
    Parsing parsing(platformModule(), source);
    const auto includes = com::make<IncludeStandIn>();
    includes->folders->Add(Bstr(libraryFolder()));
    parsing.parser->put_IncludeMgr(includes.get());
    const auto browser = com::make<BrowserStandIn>();
    std::string lines;
    for (const std::string& define : defines) {
        for (const char c : define + " ")
            browser->projectDefines += c == '"' ? "\\\"" : std::string(1, c);
        lines += "#define " + join(text::split(define.substr(2), '=')) + "\n";
    }
    com::check(withBrowser ? parsing.parser->put_Browser(browser.get())
                           : parsing.parser->put_CustomDefines(Bstr(lines)));
    EXPECT_EQ(parsing.parse(files::readText(source)).marks(), "");

    const TemporaryFolder folder;
    files::replace(folder / "checked.kbs", "Include \"" + source + "\"\n" + checksOfConstants(parsing));
    Words options = defines;
    options.push_back("-a32");
    const Facts expected = factsOf({compile(folder / "checked.kbs", options)});
    const Facts found = factsOf({platformModule(), parsing.module});
    EXPECT_THAT(missingIn(found, expected), testing::IsEmpty());
    EXPECT_THAT(missingIn(expected, found), testing::IsEmpty());
}

void expectAgreementOnText(const std::string& text) {
    const TemporaryFolder folder;
    files::replace(folder / "main.kbs", text);
    expectAgreement(folder / "main.kbs", {}, false);
}

Words definesOfProjectIn(const std::string& folder) {
    const Words projects = files::list(folder + "/", "*.kpr");
    if (projects.empty()) return {};
    for (std::string line : text::split(files::readText(path::join(folder, projects[0])), '\n'))
        if (line.starts_with("defines=")) return harmlessOptions(splitOptions(line.substr(line.find('=') + 1)), "d");
    return {};
}

}

TEST(CompilerAgrees, OnThePlatformHeader) {
    for (const size_t addressSize : {4, 2}) {
        Parsing header(nullptr, headerPath(), addressSize);
        if (addressSize == 2) header.parser->put_Browser(com::make<BrowserStandIn>().get());
        EXPECT_EQ(header.parse(files::readText(headerPath())).marks(), "");

        // An event's number is written only with its handler.
        std::string handlers;
        const auto functions = com::get(*header.module, &IKvModule::get_FunctionMgr);
        for (const auto& function : itemsOf(com::get(*functions, &IKvFunctionMgr::get_FunctionList)))
            if (com::get(*function, &IKvFunction::get_Event) != -1) handlers += formatItem(function) + "\nend sub\n";
        const TemporaryFolder folder;
        files::replace(folder / "main.kbs", handlers + checksOfConstants(header));
        const Ref<IKvModule> compiled = compile(folder / "main.kbs", {addressSize == 4 ? "-a32" : "-a16"});

        const Facts expected = factsOf({compiled});
        EXPECT_GT(expected.size(), 400u);
        EXPECT_THAT(expected, testing::Contains("handler on_key 20"));
        EXPECT_EQ(factsOf({header.module, Parsing(header.module).parse(handlers).module}), expected);
        const auto platformSize = [](const Ref<IKvModule>& module) {
            return com::get(*com::get(*module, &IKvModule::get_AllocInfo), &IKvAllocInfo::get_PlatformSize);
        };
        EXPECT_EQ(platformSize(header.module), platformSize(compiled));
    }
}

TEST(CompilerAgrees, OnEveryFileOfTheRepository) {
    int count = 0;
    for (const char* folder : {"samples", "tests/language", "platforms"}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(sourcePath(folder))) {
            if (entry.path().extension() != ".kbs" && entry.path().extension() != ".kbh") continue;
            ++count;
            for (const bool withBrowser : {false, true})
                expectAgreement(entry.path(), definesOfProjectIn(entry.path().parent_path()), withBrowser);
        }
    }
    EXPECT_GE(count, 12);
}

TEST(CompilerAgrees, OnEveryConstruct) { expectAgreementOnText(everyConstruct); }

TEST(CompilerAgrees, OnWhatThePlatformMayAllow) {
    expectAgreementOnText(R"(#define __optparenthes
#define __noelseif
Function half(n As Word) As Word
  half = n / 2
End Function
Const letter = chr 66
Sub run
  Dim a As Word
  If a Then
    display.print "x", 1, half a
  Else If a = 2 Then
      Dim b As Byte
    End If
    a = half half 8
  End If
  Dim last As Byte
  last = a
End Sub
)");
}

TEST(CompilerAgrees, OnConstantsAndConditions) {
    const Words operands{"0", "7", "200", "-250", "70000", "True", "False", "(Not False)", "(2 < 1)", "\"12\"", "`\\`"};
    std::string text;
    int count = 0;
    for (const std::string& left : operands) {
        for (const char* operation : {"+", "-", "*", "/", "Mod", "And", "Or", "Xor", "Shr", "=", "<>", "<", ">="}) {
            for (const std::string& right : operands) {
                const std::string expression = join({left, operation, right});
                if (valueOf(Parsing().parse("Const c = " + expression).item("c")) == "none") continue;
                ++count;
                text += text::format("Const c%d = %s\n", count, expression);
                if (expression != "\"12\" + \"12\"") text += text::format("Const not%d = Not c%d\n", count, count);
                if (expression.find_first_of("(\"") != expression.npos) continue;
                text += text::format("#if %s Xor 6 And 3 - 1\nDim yes%d As Byte\n#else\nDim no%d As Byte\n#endif\n",
                                     expression, count, count);
            }
        }
    }
    EXPECT_GT(count, 1300);
    expectAgreementOnText(text + "Const r = -1.5 * 3 / 7 + 2.5\nConst n = val(\"&h1F\") + val(str(12) + stri(3))\n");
}
