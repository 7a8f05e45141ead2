#include "wexo/watch.h"

#include "wexo/preparation.h"

namespace wexo {

namespace {

constexpr HRESULT cancelled = HRESULT_FROM_WIN32(errors::cancelled);

// Both the sink and the caller of Fetch find the failure's text in the error object, whatever the sink does with it.
HRESULT tellFailure(const Ref<IKvOnWatchComplete>& sink, HRESULT failure) {
    com::ErrorObject error;
    com::takeErrorObject(error);
    if (sink) sink->OnWatchComplete(com::fail(failure, error.description, error.source), nullptr);
    return com::fail(failure, error.description, error.source);
}

}

HRESULT CKvWatch::put_LangFormatter(IKvLangFormatter* formatter) {
    formatter_ = formatter;
    return S_OK;
}

HRESULT CKvWatch::get_IsIncompatibleLanguage(VARIANT_BOOL* is) {
    return returnValue(variantBool(isIncompatibleLanguage_), is);
}

HRESULT CKvWatch::Clear() {
    const Ref<IKvWatch> alive(this);
    becomeIdle();
    nodes_.clear();
    program_.reset();
    return S_OK;
}

HRESULT CKvWatch::add(WatchNode node) {
    return com::guard([&] { nodes_.push_back(std::move(node)); });
}

HRESULT CKvWatch::addNamed(Node kind, BSTR name) {
    return com::guard([&] { return add({kind, terminatedText(name)}); });
}

HRESULT CKvWatch::Prepare(IKvModule* module, ULONG_PTR codeAddress, IKvWatchValue** value) {
    const Ref<IKvWatch> alive(this);
    if (value) *value = nullptr;
    becomeIdle();
    isIncompatibleLanguage_ = false;
    program_.reset();
    if (!module) return com::fail(E_POINTER);
    if (!formatter_) return ReportError(errors::invalidData, "watch has no language formatter");
    return com::guard([&] {
        const Database database(*module);
        const Names names(database, codeAddress, com::get(*formatter_, &IKvLangFormatter::get_Language));
        try {
            auto [result, instructions] = prepare(nodes_, database, names);
            program_ = std::make_shared<Program>(Program{database, result.type, std::move(instructions)});
            if (value) *value = com::make<CKvWatchValue>(std::move(result)).detach();
        } catch (const IncompatibleLanguage&) {
            isIncompatibleLanguage_ = true;
            throw;
        }
    });
}

HRESULT CKvWatch::Fetch(IKvMemoryReader* reader, IKvOnWatchComplete* onComplete) {
    if (refusesFetch_) return com::fail(cancelled);
    const Ref<IKvWatch> alive(this);
    return com::guard([&] {
        // The evaluation that is cancelled may hold the only references to them.
        const Ref<IKvMemoryReader> heldReader(reader);
        const Ref<IKvOnWatchComplete> heldSink(onComplete);
        becomeIdle();
        if (!program_)
            return ReportError(errors::invalidState,
                               "watch lo-level program is empty, maybe IKvWatch::Prepare() was not called?");
        fetching_ = std::make_shared<Fetching>(Fetching{Evaluation(program_), heldReader, heldSink});
        return resume();
    });
}

// Runs until a read is pending or the sink has been told.
HRESULT CKvWatch::resume() {
    const std::shared_ptr<Fetching> fetching = fetching_;
    Ref<IKvWatchValue> value;
    const HRESULT result = com::guard([&] {
        if (const std::optional<Read> read = fetching->evaluation.run()) return request(*read, *fetching);
        value = com::make<CKvWatchValue>(fetching->evaluation.result());
        return S_OK;
    });
    const bool hasEndedMeanwhile = fetching_ != fetching;
    if (hasEndedMeanwhile || (SUCCEEDED(result) && !value)) return S_OK;

    fetching_.reset();
    if (FAILED(result)) return tellFailure(fetching->sink, result);
    if (fetching->sink) fetching->sink->OnWatchComplete(S_OK, value.get());
    return S_OK;
}

HRESULT CKvWatch::request(const Read& read, Fetching& fetching) {
    IKvMemoryReader* const reader = fetching.reader.get();
    ULONG_PTR* const handle = &fetching.pendingRead;
    if (!reader) return com::fail(E_POINTER);
    if (read.getter)
        return read.isString ? reader->ReadStringProperty(*read.getter, read.address, this, handle)
                             : reader->ReadProperty(*read.getter, read.address, read.size, this, handle);
    return read.isString ? reader->ReadString(read.address, this, handle)
                         : reader->ReadMemory(read.address, read.size, this, handle);
}

HRESULT CKvWatch::OnMemoryReadComplete(ULONG_PTR read, HRESULT result, ULONG_PTR, const BYTE* bytes, ULONG_PTR size) {
    if (!fetching_ || read == 0 || read != fetching_->pendingRead) return S_FALSE;
    const Ref<IKvWatch> alive(this);
    fetching_->pendingRead = 0;
    result = result != S_OK ? com::fail(result)
                            : com::guard([&] { fetching_->evaluation.takeAnswer({bytes, bytes ? size : 0}); });
    if (result != S_OK) {
        tellFailure(std::exchange(fetching_, nullptr)->sink, result);
        return S_FALSE;
    }
    resume();
    return S_OK;
}

// The watch is idle first: a reader may answer from within its Cancel.
HRESULT CKvWatch::Cancel() {
    const std::shared_ptr<Fetching> fetching = std::exchange(fetching_, nullptr);
    if (!fetching) return S_OK;
    const Ref<IKvWatch> alive(this);
    if (fetching->pendingRead) fetching->reader->Cancel(fetching->pendingRead);
    tellFailure(fetching->sink, com::fail(cancelled));
    return S_OK;
}

// A sink that hears of the cancelling may fetch again. That is cancelled too, and then it has to stop.
void CKvWatch::becomeIdle() {
    Cancel();
    const bool refused = std::exchange(refusesFetch_, true);
    Cancel();
    refusesFetch_ = refused;
}

}
