#include "vexa/core/languages.h"

#include "interfaces/basko.h"
#include "interfaces/celko.h"
#include "system/text.h"

#include <stdexcept>

namespace vexa {

namespace {

const std::string basicWords =
    "#if #ifdef #ifndef #endif #elif #else #define #undef #message #error doevents const dim as goto if then else "
    "declare include includepp function sub end exit for to next step while wend do loop until public true false "
    "boolean char byte integer short word long dword real float string byref byval byptr select case enum type ref "
    "sizeof countof library mod xor or and not shl shr event get object property set syscall";
const std::string cWords =
    "doevents pack message once defined int struct structb bool break else long switch case enum typedef char extern "
    "return union float short unsigned continue for signed void default goto sizeof do if static while guid uuid "
    "string variant event property object true false __enum __int64 __syscall __event __pcall __basic #include "
    "#includeb #includepp #pragma #message #error #if #elif #else #endif #ifdef #ifndef #define #undef ";
const std::string htmlWords =
    "public a abbr acronym address applet area b base basefont bdo big blockquote body br button caption center cite "
    "code col colgroup dd del dfn dir div dl dt em fieldset font form frame frameset h1 h2 h3 h4 h5 h6 head hr html i "
    "iframe img input ins isindex kbd label legend li link map menu meta noframes noscript object ol optgroup option p "
    "param pre q s samp script select small span strike strong style sub sup table tbody td textarea tfoot th thead "
    "title tr tt u ul var xml xmlns article aside calendar canvas card command commandset datagrid datatree footer "
    "gauge header m menubar menulabel nav progress section switch tabbox abbr accept-charset accept accesskey action "
    "align alink alt archive axis background bgcolor border cellpadding cellspacing char charoff charset checked cite "
    "class classid clear codebase codetype color cols colspan compact content coords data datafld dataformatas "
    "datapagesize datasrc datetime declare defer dir disabled enctype event face for frame frameborder headers height "
    "href hreflang hspace http-equiv id ismap label lang language leftmargin link longdesc marginwidth marginheight "
    "maxlength media method multiple name nohref noresize noshade nowrap object onblur onchange onclick ondblclick "
    "onfocus onkeydown onkeypress onkeyup onload onmousedown onmousemove onmouseover onmouseout onmouseup onreset "
    "onselect onsubmit onunload profile prompt readonly rel rev rows rowspan rules scheme scope selected shape size "
    "span src standby start style summary tabindex target text title topmargin type usemap valign value valuetype "
    "version vlink vspace width text password checkbox radio submit reset file hidden image active command "
    "contenteditable ping ";
const std::string javaScriptWords =
    "abstract boolean break byte case catch char class const continue debugger default delete do double else enum "
    "export extends final finally float for function goto if implements import in instanceof int interface long native "
    "new package private protected public return short static super switch synchronized this throw throws transient "
    "try typeof var void volatile while with ";
const std::string vbScriptWords =
    "addressof alias and as attribute base begin binary boolean byref byte byval call case compare const currency date "
    "decimal declare defbool defbyte defint deflng defcur defsng defdbl defdec defdate defstr defobj defvar dim do "
    "double each else elseif empty end enum eqv erase error event exit explicit false for friend function get gosub "
    "goto if imp implements in input integer is len let lib like load lock long loop lset me mid midb mod new next not "
    "nothing null object on option optional or paramarray preserve print private property public raiseevent randomize "
    "redim rem resume return rset seek select set single static step stop string sub then time to true type typeof "
    "unload until variant wend while with withevents xor ";

constexpr bool bold = true;
constexpr StyleRow basicStyles[] = {{39, 0x008000}, {40, 0x800080}, {42, 0x800080},       {41, 0x800080},
                                    {43, 0x800080}, {44, 0x800080}, {45, 0x800080, bold}, {50, 0x0000FF},
                                    {53, 0x008080}, {51, 0x008080}, {52, 0x008080},       {54, 0x008080},
                                    {55, 0x800000}, {56, 0x808000}, {57, 0x808000}};
constexpr StyleRow cStyles[] = {{1, 0x008000},  {2, 0x008000},       {3, 0x800080},  {4, 0x800080, bold},
                                {5, 0x800080},  {6, 0x800080, bold}, {8, 0x800080},  {7, 0x800080},
                                {9, 0x000000},  {10, 0x0000FF},      {11, 0x0000FF}, {12, 0x800080},
                                {20, 0x008080}, {19, 0x008080},      {18, 0x008080}, {21, 0x008080},
                                {22, 0x800000}, {23, 0x808000},      {24, 0x808000}};
constexpr StyleRow htmlStyles[] = {
    {39, 0x0000FF},  {49, 0x0000FF},  {41, 0x0000FF},  {43, 0x800080},  {44, 0x800080},  {45, 0x800080},
    {47, 0x008000},  {56, 0x808080},  {60, 0x0000FF},  {64, 0xFF0000},  {62, 0x800080},  {63, 0x800080},
    {67, 0x008000},  {72, 0x008000},  {73, 0x008000},  {74, 0x008000},  {75, 0x800080},  {78, 0x800080},
    {79, 0x800080},  {81, 0x800080},  {77, 0x0000FF},  {86, 0x008000},  {87, 0x800080},  {89, 0x800080},
    {90, 0x800080},  {88, 0x0000FF},  {95, 0x000000},  {101, 0x000000}, {96, 0x008000},  {97, 0x800080},
    {99, 0x800080},  {98, 0x800080},  {100, 0x800080}, {105, 0x0000FF}, {94, 0x808080},  {108, 0xFF8080},
    {106, 0x008080}, {107, 0x008080}, {109, 0x008080}, {110, 0x800000}, {111, 0x808000}, {112, 0x808000}};
constexpr StyleRow htmlCStyles[] = {
    {1, 0x008000},  {2, 0x008000},  {3, 0x800080},  {4, 0x800080, bold}, {5, 0x800080},  {6, 0x800080, bold},
    {8, 0x800080},  {7, 0x800080},  {9, 0x000000},  {10, 0x0000FF},      {11, 0x0000FF}, {12, 0x800080},
    {13, 0x000000}, {14, 0x000000}, {15, 0x0000FF}, {16, 0x800080},      {17, 0x008000}, {20, 0x008080},
    {19, 0x008080}, {18, 0x008080}, {21, 0x008080}, {22, 0x800000},      {23, 0x808000}, {24, 0x808000}};

void createServices(LanguageDefinition& language, const GUID& watchCompiler, const GUID& formatter, const char* name) {
    try {
        com::check(com::getClassObject(watchCompiler, language.watchCompilers));
        language.formatter = com::create<IKvLangFormatter>(formatter);
    } catch (const com::ComError&) {
        throw std::runtime_error(text::format("Unable to create Kavor %s support objects", name));
    }
}

}

Languages::Languages()
    : records_{{
          {EKvLang_Basic, "kavor_basic", {basicWords}, basicStyles, {}, {}},
          {EKvLang_C, "kavor_c", {cWords, ""}, cStyles, {}, {}},
          {EKvLang_Html,
           "kavor_html",
           {"ELEMENT DOCTYPE ATTLIST ENTITY NOTATION ", htmlWords, javaScriptWords, vbScriptWords, basicWords},
           htmlStyles,
           {},
           {}},
          {EKvLang_HtmlC,
           "kavor_htmlc",
           {cWords, "element doctype attlist entity notation " + htmlWords},
           htmlCStyles,
           {},
           {}},
      }} {
    setPlatformWords({});
}

void Languages::CreateServices() {
    createServices(records_[EKvLang_Basic], CLSID_KvBasicWatchCompiler, CLSID_KvBasicLangFormatter, "Basic");
    createServices(records_[EKvLang_C], CLSID_KvCWatchCompiler, CLSID_KvCLangFormatter, "C");
    for (LanguageDefinition* page : {&records_[EKvLang_Html], &records_[EKvLang_HtmlC]}) {
        page->watchCompilers = records_[codeLanguageOf(page->kind)].watchCompilers;
        page->formatter = records_[codeLanguageOf(page->kind)].formatter;
    }
}

void Languages::setPlatformWords(const PlatformWords& words) {
    constexpr size_t ownLists[] = {1, 2, 5, 2};
    for (LanguageDefinition& language : records_) {
        const bool isBasic = codeLanguageOf(language.kind) == EKvLang_Basic; // whose lexers look words up in lower case
        language.keywordLists.resize(ownLists[language.kind]);
        for (const std::string* list : {&words.events, &words.syscalls, &words.objects, &words.objectMethods,
                                        &words.objectProperties, &words.types, &words.constants})
            language.keywordLists.push_back(isBasic ? text::lower(*list) : *list);
    }
    keywordsChanged();
}

std::optional<EKvLang> languageOfType(std::string_view itemType) {
    constexpr std::pair<std::string_view, EKvLang> types[] = {
        {"basic", EKvLang_Basic}, {"header", EKvLang_Basic}, {"c", EKvLang_C},
        {"cheader", EKvLang_C},   {"html", EKvLang_Html},    {"htmlc", EKvLang_HtmlC},
    };
    for (const auto& [type, language] : types)
        if (text::sameName(type, itemType)) return language;
    return std::nullopt;
}

}
