#include "sybra/job.h"

#include "system/properties.h"

namespace sybra {
namespace {

Ref<CKvBuffer> MakeSourceBuffer(BSTR text) {
    const std::string utf8 = bstrUtf8(text);
    return com::make<CKvBuffer>(std::vector<BYTE>(utf8.begin(), utf8.end()));
}

void inherit(IKvModule& module, IKvModule& base) {
    com::check(module.Import(&base));
    const Ref<IKvMacroList> macros = com::get(*com::get(base, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
    com::check(com::get(module, &IKvModule::get_MacroMgr)->AddMacros(macros.get()));
}

}

TJob::TJob(EKvParse kind, CKvBrowserFile& file, TQuestion question)
    : kind(kind), language(file.language), file(&file), path(file.path), source(file.ReadSource()),
      question(std::move(question)) {}

TJob::TJob(EKvLang language, BSTR text, TQuestion question)
    : kind(EKvParse_CodeAssist), language(language), path("<SRC>"), source(MakeSourceBuffer(text)),
      question(std::move(question)) {}

// Code assistance starts at the last reparse point before its marker, and takes what lies above from the file's module.
// A page is always read from its top.
void TJob::Prepare(JobBrowser& view) {
    const bool isPage = language == EKvLang_Html || language == EKvLang_HtmlC;
    const bool mayStartLater = kind == EKvParse_CodeAssist && !isPage && file && file->module;
    const LONG startLine = mayStartLater ? com::get(*file->module, &IKvModule::FindReparsePoint, question.line) : 0;
    base = startLine != 0 ? file->module : view.settings.platformModule;

    browser = &view;
    parser = view.settings.createParser(language);
    com::check(parser->put_Browser(&view));
    com::check(parser->put_IncludeMgr(&view));
    com::check(parser->put_DoDetectDelimiterComments(view.settings.detectsDelimiterComments[language]));
    com::check(parser->put_CodeAssist(question.kind));
    com::check(parser->put_StartLine(startLine));
    com::check(parser->put_MarkerLine(question.line));
    com::check(parser->put_MarkerCol(question.column));
    if (language == EKvLang_Html) com::check(parser->SetEmbeddedLanguage(EKvLang_Basic));
    if (language == EKvLang_HtmlC) com::check(parser->SetEmbeddedLanguage(EKvLang_C));
}

// Whatever the parser has made up to a failure counts as its result.
void TJob::Run() const {
    com::guard([&] {
        const Ref<IKvModule> module = browser->settings.createEmptyModule();
        com::check(module->put_FilePath(path));
        com::check(parser->put_Module(module.get()));
        if (base) inherit(*module, *base);

        const std::vector<BYTE>& text = source->bytes();
        parser->Parse(kind, path, text.empty() ? "" : reinterpret_cast<const char*>(text.data()), text.size());
    });
}

void TJob::Cancel() {
    isCancelled = true;
    parser->Cancel();
}

}
