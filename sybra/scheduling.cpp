// The way of a parse: queued, started, complete; and the waits for it.

#include "sybra/browser.h"
#include "system/host.h"
#include "system/properties.h"

namespace sybra {

constexpr loop::Milliseconds timerPeriod{1000};

static uint32_t tickCount() { return uint32_t(Host::current().steadyTime() / 1'000'000); }

void CKvBrowser::QueueFile(CKvBrowserFile& file) {
    file.queueTime = tickCount();
    for (const EKvParse kind : fileParses)
        file.parses[kind].placeInQueue = queues_[kind].insert(queues_[kind].end(), &file);
    if (!timer_.active()) timer_.startRepeating(timerPeriod, [this] { Serve([this] { Schedule(); }); });
}

void CKvBrowser::Unqueue(CKvBrowserFile& file, EKvParse kind) {
    if (const auto place = std::exchange(file.parses[kind].placeInQueue, {})) queues_[kind].erase(*place);
}

void CKvBrowser::CancelFileJobs(CKvBrowserFile& file) {
    for (const EKvParse kind : fileParses) {
        Unqueue(file, kind);
        if (TJob* job = std::exchange(file.parses[kind].job, nullptr)) job->Cancel();
    }
}

// A negative delay never elapses.
void CKvBrowser::Schedule() {
    const uint32_t now = tickCount();
    for (const EKvParse kind : fileParses) {
        const TFileQueue& queue = queues_[kind];
        while (jobs_.size() < settings.maxThreadCount && !queue.empty() &&
               now - queue.front()->queueTime >= uint32_t(settings.parseDelay[kind]))
            BeginParse(*queue.front(), kind);
    }
    if (std::ranges::all_of(fileParses, [this](EKvParse kind) { return queues_[kind].empty(); })) timer_.stop();
    UpdateWhenAllIsParsed();
}

// Of a queued file. When it can't be started, the file stays as it is until it is invalidated again.
void CKvBrowser::BeginParse(CKvBrowserFile& file, EKvParse kind) {
    Unqueue(file, kind);
    com::guard([&] {
        const auto job = std::make_shared<TJob>(kind, file);
        // The reader is the client's, and may have done anything.
        if (!file.IsKnown() || file.parses[kind].isDue()) return;
        SubmitJob(job);
        file.parses[kind].job = job.get();
    });
}

void CKvBrowser::SubmitJob(const std::shared_ptr<TJob>& job) {
    const TIncludeReq asker{job.get(), job->kind == EKvParse_Module ? job->file.get() : nullptr};
    job->Prepare(*com::make<JobBrowser>(*this, std::bind_front(&CKvBrowser::RequestInclude, this, asker)));

    Workers& threads = job->kind == EKvParse_CodeAssist ? assistThreads_ : parseThreads_;
    TJobList started{job}; // joins the others once nothing can fail any more
    const auto run = [this, &work = *job, place = started.begin()] {
        work.Run();
        PostReq([this, place] { OnJobComplete(place); });
    };
    threads.run(run, job.get());
    jobs_.splice(jobs_.end(), started);
}

void CKvBrowser::OnJobComplete(TJobList::iterator place) {
    const std::shared_ptr<TJob> job = *place;
    jobs_.erase(place);
    job->isComplete = true;
    if (!job->isCancelled) {
        switch (job->kind) {
        case EKvParse_Module: OnModuleParsed(*job); break;
        case EKvParse_Delimiters: OnDelimitersParsed(*job); break;
        default: OnCodeAssistParsed(*job);
        }
    }
    Schedule();
}

void CKvBrowser::OnModuleParsed(const TJob& job) {
    CKvBrowserFile& file = *job.file;
    file.parses[job.kind].complete();
    file.standsAlone = job.browser->standsAlone;
    file.errors = com::get(*job.parser, &IKvParser::get_ErrorList);
    file.undefinedCode = com::get(*job.parser, &IKvParser::get_UndefinedCodeList);
    const Ref<IKvModule> fresh = com::get(*job.parser, &IKvParser::get_Module);
    QueueModuleSwap(std::exchange(file.module, fresh), fresh);
    Fire(_IKvBrowserEvents::OnParseModuleComplete, {static_cast<IKvBrowserFile*>(&file)});
}

void CKvBrowser::OnDelimitersParsed(const TJob& job) {
    CKvBrowserFile& file = *job.file;
    file.parses[job.kind].complete();
    file.delimiters = com::get(*job.parser, &IKvParser::get_DelimiterList);
    Fire(_IKvBrowserEvents::OnParseDelimitersComplete, {static_cast<IKvBrowserFile*>(&file)});
}

// A parse that a handler calls off is started again. One that has completed ends the wait, whatever a handler does
// then: it might invalidate the file each time.
void CKvBrowser::WaitForParse(CKvBrowserFile& file, EKvParse kind) {
    const auto alive = KeepAlive();
    const TParseState& parse = file.parses[kind];
    for (const unsigned before = parse.completions; parse.isDue() && parse.completions == before;) {
        if (parse.placeInQueue) BeginParse(file, kind);
        loop_.waitFor(this, [&] { return !parse.job; });
    }
}

bool CKvBrowser::WaitIdle(loop::Milliseconds limit) {
    const auto isIdle = [&] { return jobs_.empty() && pendingLinks_ == 0; };
    return loop_.waitFor(this, isIdle, limit);
}

HRESULT CKvBrowser::Wait(LONG milliseconds, VARIANT_BOOL* result) {
    const auto alive = KeepAlive();
    return com::guard([&] {
        for (const EKvParse kind : fileParses)
            while (!queues_[kind].empty())
                BeginParse(*queues_[kind].front(), kind);
        UpdateWhenAllIsParsed();

        const bool isIdle = milliseconds < 0 ? WaitIdle() : WaitIdle(loop::Milliseconds(milliseconds));
        if (result) *result = variantBool(isIdle);
        return isIdle ? S_OK : S_FALSE;
    });
}

}
