#pragma once
// The code browser: it keeps the files of a project parsed and linked, and answers the editor's questions.

#include "common/model/excluded_files.h"
#include "sybra/job.h"
#include "sybra/workers.h"
#include "system/events.h"
#include "system/message_loop.h"

#include <unordered_map>

namespace sybra {

constexpr bool isCodeAssist(EKvCodeAssist kind) { return ULONG(kind) < EKvCodeAssist__Count; }
std::string knownPath(BSTR path); // the one spelling under which a file is known

// Three kinds of thread, and one owner for each thing:
// - The client's thread, which made the browser, owns all of its state and its files. The others reach it only by
//   PostReq, and it serves them whenever its loop runs, and inside every wait.
// - A job owns its parser, its module and its copy of the settings until it has posted its completion. From then on the
//   module is only read, but for its reparse points, which are the client's.
// - The link thread changes the super-module.
// A job that asks for an include always gets its answer, since neither Reset nor the destructor returns before all jobs
// have ended. An event may call anything and release everything: it is fired last, when the state is complete.
class CKvBrowser final
    : public com::Object<IKvBrowserSettingsImpl, IKvIncludeMgr, IKvExcludedFiles, com::ConnectionPoints> {
public:
    CKvBrowser();
    ~CKvBrowser() override;

    HRESULT Wait(LONG milliseconds, VARIANT_BOOL* isIdle) override;
    HRESULT get_WorkerWindow(ULONG_PTR* result) override { return returnValue(ULONG_PTR(this), result); }
    HRESULT Reset() override;
    HRESULT get_SuperModule(IKvSuperModule** result) override;
    HRESULT AddFile(EKvLang language, BSTR path, LONG flags, IKvBrowserFile** result) override;
    HRESULT InvalidateAllFiles() override;
    HRESULT AsyncCodeAssist(EKvLang language, EKvCodeAssist kind, BSTR source, LONG line, LONG column,
                            VARIANT context) override;
    HRESULT CancelCodeAssist(EKvCodeAssist kind) override;
    HRESULT CancelAllCodeAssist() override;
    HRESULT GetQuickInfo(EKvLang language, BSTR source, LONG line, LONG column, IKvQuickInfo** result) override;
    HRESULT GetArgumentTip(EKvLang language, BSTR source, LONG line, LONG column, IKvArgumentTip** result) override;
    HRESULT GetAutoComplete(EKvLang language, BSTR source, LONG line, LONG column, IKvAutoComplete** result) override;
    HRESULT GetSnippet(EKvLang language, BSTR source, LONG line, LONG column, IKvSnippet** result) override;

    HRESULT get_IncludeDirList(IKvFileNameList** result) override;
    HRESULT Include(EKvLang language, BSTR path, IKvModule** module, IKvBuffer** source) override;

    HRESULT put_ExcludedFileList(IKvFileNameList* paths) override;

    // For its files.
    void InvalidateFile(CKvBrowserFile& file, LONG startLine);
    void RemoveFile(CKvBrowserFile& file);
    void WaitForParse(CKvBrowserFile& file, EKvParse kind);
    Ref<IKvCodeAssist> Ask(CKvBrowserFile& file, TQuestion question); // null unless it is synchronous

    struct TIncludeReq {
        const TJob* job = nullptr;
        CKvBrowserFile* includer = nullptr; // null when no link is to be recorded
        bool wantsText = false;
    };
    HRESULT RequestInclude(TIncludeReq request, BSTR path, IKvModule** module, IKvBuffer** source); // on any thread

private:
    using TJobList = std::list<std::shared_ptr<TJob>>;
    static constexpr EKvParse fileParses[] = {EKvParse_Module, EKvParse_Delimiters};

    // browser.cpp
    Ref<IUnknown> KeepAlive() { return ownUnknown(); }
    void PostReq(std::function<void()> request);
    void Serve(const std::function<void()>& request);
    void Fire(DISPID event, std::initializer_list<Variant> arguments = {});
    CKvBrowserFile& AddFileObject(EKvLang language, const std::string& path, LONG flags);
    void ForgetFile(CKvBrowserFile& file);

    // scheduling.cpp
    void QueueFile(CKvBrowserFile& file);
    void Unqueue(CKvBrowserFile& file, EKvParse kind);
    void CancelFileJobs(CKvBrowserFile& file);
    void Schedule();
    void BeginParse(CKvBrowserFile& file, EKvParse kind);
    void SubmitJob(const std::shared_ptr<TJob>& job);
    void OnJobComplete(TJobList::iterator place);
    void OnModuleParsed(const TJob& job);
    void OnDelimitersParsed(const TJob& job);
    bool WaitIdle(loop::Milliseconds limit = loop::Milliseconds::max());

    // includes.cpp
    struct TIncluded {
        Ref<IKvModule> module = {};
        Ref<IKvBuffer> source = {};
    };
    TIncluded ServeInclude(TIncludeReq request, const std::string& path);
    TIncluded ServeIncludeOnClientThread(TIncludeReq request, const std::string& path);

    // linking.cpp
    void QueueModuleSwap(Ref<IKvModule> old, Ref<IKvModule> fresh);
    void QueueUpdateRequest();
    void QueueLinkReq(std::function<void()> change, bool isUpdate);
    void OnLinked(bool wasUpdate);
    void UpdateWhenAllIsParsed();
    bool HasModuleWork() const;

    // code_assist.cpp
    template <class Answer>
    HRESULT GetAnswer(EKvLang language, EKvCodeAssist kind, BSTR source, LONG line, LONG column, Answer** result);
    Ref<IKvCodeAssist> Ask(const std::shared_ptr<TJob>& job);
    void OnCodeAssistParsed(TJob& job);

    loop::MessageLoop& loop_ = loop::MessageLoop::current();
    const std::thread::id clientThread_ = std::this_thread::get_id();
    loop::Timer timer_{this}; // runs while files are queued
    com::SinkList sinks_{_IKvBrowserEvents::iid};
    bool isBeingDestroyed_ = false;

    std::vector<Ref<CKvBrowserFile>> files_; // in the order of their adding
    std::unordered_map<std::string_view, CKvBrowserFile*> byPath_;
    TFileQueue queues_[2]; // by EKvParse; the oldest file is first
    TJobList jobs_;        // started, and not yet seen to be complete

    struct TAssistance {
        TJob* job = nullptr;   // the newest
        Ref<IKvModule> module; // of the last answer
    } assistance_[EKvCodeAssist__Count];

    const Ref<IKvSuperModule> superModule_;
    size_t pendingLinks_ = 0;
    bool owesParseComplete_ = false;

    // Last, so that their threads end before anything else goes.
    Workers parseThreads_{processorCount()};
    Workers assistThreads_{Workers::unlimited};
    Workers linkThread_{1};
};

}
