// The editor's questions. Of each kind only the newest is answered.

#include "sybra/browser.h"
#include "system/properties.h"

namespace sybra {
namespace {

constexpr DISPID answerEvents[EKvCodeAssist__Count] = {_IKvBrowserEvents::OnQuickInfo, _IKvBrowserEvents::OnArgumentTip,
                                                       _IKvBrowserEvents::OnAutoComplete, _IKvBrowserEvents::OnSnippet};

Ref<IKvCodeAssist> answerOf(IKvParser& parser, EKvCodeAssist kind) {
    switch (kind) {
    case EKvCodeAssist_QuickInfo: return com::get(parser, &IKvParser::get_QuickInfo);
    case EKvCodeAssist_ArgumentTip: return com::get(parser, &IKvParser::get_ArgumentTip);
    case EKvCodeAssist_AutoComplete: return com::get(parser, &IKvParser::get_AutoComplete);
    default: return com::get(parser, &IKvParser::get_Snippet);
    }
}

}

HRESULT CKvBrowser::AsyncCodeAssist(EKvLang language, EKvCodeAssist kind, BSTR source, LONG line, LONG column,
                                    VARIANT context) {
    if (!isCodeAssist(kind)) return com::fail(E_INVALIDARG);
    return com::guard(
        [&] { Ask(std::make_shared<TJob>(language, source, TQuestion{kind, line, column, false, context})); });
}

template <class Answer>
HRESULT CKvBrowser::GetAnswer(EKvLang language, EKvCodeAssist kind, BSTR source, LONG line, LONG column,
                              Answer** result) {
    return com::guard([&] {
        const auto job = std::make_shared<TJob>(language, source, TQuestion{kind, line, column, true});
        return returnProperty(Ask(job).as<Answer>(), result);
    });
}

HRESULT CKvBrowser::GetQuickInfo(EKvLang language, BSTR source, LONG line, LONG column, IKvQuickInfo** result) {
    return GetAnswer(language, EKvCodeAssist_QuickInfo, source, line, column, result);
}

HRESULT CKvBrowser::GetArgumentTip(EKvLang language, BSTR source, LONG line, LONG column, IKvArgumentTip** result) {
    return GetAnswer(language, EKvCodeAssist_ArgumentTip, source, line, column, result);
}

HRESULT CKvBrowser::GetAutoComplete(EKvLang language, BSTR source, LONG line, LONG column, IKvAutoComplete** result) {
    return GetAnswer(language, EKvCodeAssist_AutoComplete, source, line, column, result);
}

HRESULT CKvBrowser::GetSnippet(EKvLang language, BSTR source, LONG line, LONG column, IKvSnippet** result) {
    return GetAnswer(language, EKvCodeAssist_Snippet, source, line, column, result);
}

Ref<IKvCodeAssist> CKvBrowser::Ask(CKvBrowserFile& file, TQuestion question) {
    const auto alive = KeepAlive(); // the file's reader is the client's
    return Ask(std::make_shared<TJob>(EKvParse_CodeAssist, file, std::move(question)));
}

Ref<IKvCodeAssist> CKvBrowser::Ask(const std::shared_ptr<TJob>& job) {
    const auto alive = KeepAlive();
    SubmitJob(job);
    TAssistance& assistance = assistance_[job->question.kind];
    if (assistance.job) CancelCodeAssist(job->question.kind);
    assistance.job = job.get();

    if (job->question.isSynchronous) loop_.waitFor(this, [&] { return job->isComplete; });
    return job->answer;
}

void CKvBrowser::OnCodeAssistParsed(TJob& job) {
    const TQuestion& question = job.question;
    TAssistance& assistance = assistance_[question.kind];
    assistance.job = nullptr;
    job.answer = answerOf(*job.parser, question.kind);
    assistance.module = job.answer ? com::get(*job.parser, &IKvParser::get_Module) : nullptr;
    if (!question.isSynchronous) Fire(answerEvents[question.kind], {job.answer.get(), question.context});
}

HRESULT CKvBrowser::CancelCodeAssist(EKvCodeAssist kind) {
    if (!isCodeAssist(kind)) return com::fail(E_INVALIDARG);
    if (TJob* job = std::exchange(assistance_[kind], {}).job) job->Cancel();
    return S_OK;
}

HRESULT CKvBrowser::CancelAllCodeAssist() {
    for (LONG kind = 0; kind < EKvCodeAssist__Count; ++kind)
        CancelCodeAssist(EKvCodeAssist(kind));
    return S_OK;
}

}
