#pragma once
// One call of one parser, on a thread of its own.

#include "common/model/buffer.h"
#include "sybra/browser_file.h"
#include "sybra/job_browser.h"

namespace sybra {

// What code assistance wants to know, and where.
struct TQuestion {
    EKvCodeAssist kind = EKvCodeAssist_None;
    LONG line = -1, column = -1;
    bool isSynchronous = false;
    Variant context = {};
};

// The client's thread makes it and destroys it, and changes only the last three fields meanwhile.
struct TJob {
    TJob(EKvParse kind, CKvBrowserFile& file, TQuestion question = {}); // reads the file
    TJob(EKvLang language, BSTR text, TQuestion question);

    void Prepare(JobBrowser& browser);
    void Run() const; // on the job's thread
    void Cancel();

    const EKvParse kind;
    const EKvLang language;
    const Ref<CKvBrowserFile> file; // null for a given text
    const Bstr path;
    const Ref<CKvBuffer> source;
    const TQuestion question;

    Ref<JobBrowser> browser;
    Ref<IKvParser> parser;
    Ref<IKvModule> base; // what is known before the first line that is parsed, or null

    bool isCancelled = false; // its results will be dropped
    bool isComplete = false;
    Ref<IKvCodeAssist> answer;
};

}
