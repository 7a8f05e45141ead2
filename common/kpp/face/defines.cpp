// The macros that a parse finds defined, and those that it leaves to later ones.

#include "common/tools/defines.h"
#include "common/kpp/face/parser_impl.h"
#include "system/path.h"

namespace {

constexpr std::string_view projectDefinesName = "PROJECT_DEFINES";
constexpr std::string_view customDefinesName = "CUSTOM_DEFINES";
constexpr std::string_view moduleMacrosName = "MODULE_MACROS";

void push(kpp::CPreProcessor& preprocessor, std::string_view name, std::string_view lines) {
    if (!lines.empty()) preprocessor.PushSource(name, lines);
}

// "N=2" becomes "#define N 2". The empty line behind it is for a value that ends with a backslash.
std::string lineOf(std::string define) {
    if (const size_t equals = define.find('='); equals != define.npos) define[equals] = ' ';
    return text::format("#define %s\n\n", define);
}

bool isOfASource(const kpp::CMacro& macro) {
    return macro.predefined == kpp::userMacro && !macro.isForeign && !macro.definedIn.IsEmpty() &&
           macro.definedIn != projectDefinesName && macro.definedIn != customDefinesName;
}

}

// Of one kind, without its letter: "N=2", "WITH_LOG" for "d"
std::vector<std::string> IKvParserImpl::GetProjectOptions(const char* letter) const {
    std::vector<std::string> values;
    if (!browser) return values;
    const std::string switches = com::get(*browser, &IKvBrowser::get_ProjectDefines);
    for (const std::string& option : harmlessOptions(splitOptions(switches), letter))
        values.push_back(option.substr(2));
    return values;
}

std::vector<std::string> IKvParserImpl::GetProjectDefines() const {
    std::vector<std::string> defines = GetProjectOptions("d");
    if (browser && com::get(*browser, &IKvBrowser::get_IsDebugMode)) defines.push_back("DEBUG=1");
    return defines;
}

// Those that the project's options name, as the source would include them behind the platform's header. A parse that
// begins below the top has them from the module.
std::string IKvParserImpl::GetProjectIncludes() {
    Ref<IKvModule> platform;
    if (browser) browser->get_PlatformModule(platform.put());
    if (startLine != 0 || !platform || com::get(*platform, &IKvModule::get_FilePath) == filePath.GetView()) return {};
    std::string lines;
    const auto include = [&](const char* letter, const char* directive) {
        for (const std::string& header : GetProjectOptions(letter))
            lines += text::format("%s \"%s\"\n", directive, path::slashes(header));
    };
    const bool isC = com::get(*this, &IKvParser::get_Language) == EKvLang_C;
    include("p", isC ? "#includeb" : "Include");
    if (isC) include("f", "#include");
    return lines;
}

void IKvParserImpl::InjectProjectDefines(kpp::CPreProcessor& preprocessor) {
    std::string lines;
    for (const std::string& define : GetProjectDefines())
        lines += lineOf(define);
    push(preprocessor, projectDefinesName, lines + GetProjectIncludes());
}

void IKvParserImpl::InjectCustomDefines(kpp::CPreProcessor& preprocessor) const {
    push(preprocessor, customDefinesName, customDefines);
}

void IKvParserImpl::DefineModuleMacros(kpp::CPreProcessor& preprocessor) const {
    DefineModuleMacros(com::get(*macroMgr, &IKvMacroMgr::get_Macros).get(), preprocessor);
}

void IKvParserImpl::DefineModuleMacros(IKvMacroList* macros, kpp::CPreProcessor& preprocessor, std::string lines) {
    for (const Ref<IKvMacro>& macro : itemsOf(macros))
        lines += text::format("#define %s %s\n", com::get(*macro, &IKvMacro::get_Name),
                              com::get(*macro, &IKvMacro::get_Value));
    push(preprocessor, moduleMacrosName, lines);
}

void IKvParserImpl::ReportMacros(const kpp::CMacroProcessor& macros, IKvMacroMgr& manager, EReportedMacros which) {
    for (const auto& entry : macros.GetMacros()) {
        const kpp::CMacro& macro = entry.value;
        if (which == macrosOfSources && !isOfASource(macro)) continue;
        com::check(manager.AddMacro(Bstr(macro.GetHead().GetView()), Bstr(macro.GetBodyText().GetView())));
    }
    if (const auto context = Ref(&manager).as<IKvMacroContext>())
        for (const std::string& name : macros.GetOpenNames())
            com::check(context->AddOpenName(Bstr(name)));
}

// A parse that begins in the middle of the text finds the module's macros and the project's: these two are not the ones
// of the text's end when it has undefined any, or has changed one of the project's.
bool IKvParserImpl::CanBeResumed(const kpp::CMacroProcessor& macros) const {
    for (const std::string& define : GetProjectDefines()) {
        const kpp::CMacro* macro = macros.FindMacro(define.substr(0, define.find('=')));
        if (!macro || macro->definedIn != projectDefinesName) return false;
    }
    for (const Ref<IKvMacro>& macro : itemsOf(com::get(*macroMgr, &IKvMacroMgr::get_Macros))) {
        const std::string name = com::get(*macro, &IKvMacro::get_Name);
        if (macros.GetOpenNames().contains(name) && !macros.FindMacro(name)) return false;
    }
    return true;
}
