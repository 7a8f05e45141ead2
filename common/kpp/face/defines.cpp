// The macros that a parse finds defined, and those that it leaves to later ones.

#include "common/tools/defines.h"
#include "common/kpp/face/parser_impl.h"

namespace {

constexpr std::string_view projectDefinesName = "PROJECT_DEFINES";
constexpr std::string_view customDefinesName = "CUSTOM_DEFINES";
constexpr std::string_view moduleMacrosName = "MODULE_MACROS";

void push(kpp::CPreProcessor& preprocessor, std::string_view name, std::string_view lines) {
    if (!lines.empty()) preprocessor.PushSource(name, lines);
}

// "/dN=2" becomes "#define N 2". The empty line behind it is for a value that ends with a backslash.
std::string lineOfOption(std::string option) {
    if (const size_t equals = option.find('='); equals != option.npos) option[equals] = ' ';
    return text::format("#define %s\n\n", option.substr(2));
}

bool isOfASource(const kpp::CMacro& macro) {
    return macro.predefined == kpp::userMacro && !macro.definedIn.IsEmpty() && macro.definedIn != projectDefinesName &&
           macro.definedIn != customDefinesName;
}

}

void IKvParserImpl::InjectProjectDefines(kpp::CPreProcessor& preprocessor) const {
    if (!browser) return;
    std::string lines;
    for (const std::string& option : definesOnly(splitOptions(com::get(*browser, &IKvBrowser::get_ProjectDefines))))
        lines += lineOfOption(option);
    if (com::get(*browser, &IKvBrowser::get_IsDebugMode)) lines += "#define DEBUG 1\n";
    push(preprocessor, projectDefinesName, lines);
}

void IKvParserImpl::InjectCustomDefines(kpp::CPreProcessor& preprocessor) const {
    push(preprocessor, customDefinesName, customDefines);
}

void IKvParserImpl::DefineModuleMacros(kpp::CPreProcessor& preprocessor) const {
    DefineModuleMacros(com::get(*macroMgr, &IKvMacroMgr::get_Macros).get(), preprocessor);
}

void IKvParserImpl::DefineModuleMacros(IKvMacroList* macros, kpp::CPreProcessor& preprocessor) {
    std::string lines;
    for (const Ref<IKvMacro>& macro : itemsOf(macros))
        lines += text::format("#define %s %s\n", com::get(*macro, &IKvMacro::get_Name),
                              com::get(*macro, &IKvMacro::get_Value));
    push(preprocessor, moduleMacrosName, lines);
}

void IKvParserImpl::ReportMacros(const kpp::CMacroProcessor& macros, IKvMacroMgr& manager) {
    for (const auto& entry : macros.GetMacros()) {
        const kpp::CMacro& macro = entry.value;
        if (!isOfASource(macro)) continue;
        com::check(manager.AddMacro(Bstr(macro.GetHead().GetView()), Bstr(macro.GetBodyText().GetView())));
    }
}
