#include "modra/module/lines.h"

#include "modra/module/module.h"
#include "modra/parts/search.h"

namespace modra {

void CKvLineInfo::LinePosition::moveTo(const Place& place) {
    Position::moveTo(place);
    module().lines.indexAgain(*this);
}

HRESULT CKvLineInfo::get_SrcPos(IKvSrcPos** result) { return give(&position, result); }
HRESULT CKvLineInfo::get_Address(ULONG_PTR* result) { return returnValue(address_, result); }
HRESULT CKvLineInfo::put_Address(ULONG_PTR argument) {
    address_ = uint32_t(argument);
    return com::guard([&] { module().lines.indexAgain(position); });
}
HRESULT CKvLineInfo::get_Prev(IKvLineInfo** result) { return give(previous, result); }
HRESULT CKvLineInfo::get_Next(IKvLineInfo** result) { return give(next, result); }

CKvLineInfo& CKvLineInfoMgr::create(const Place& place, uint32_t address, bool startsChain) {
    auto& record = owner().make<CKvLineInfo>(place, address);
    if (CKvLineInfo* last = list_.last(); last && !startsChain) {
        last->next = &record;
        record.previous = last;
    }
    list_.add(&record);
    index(list_.size() - 1);
    return record;
}

void CKvLineInfoMgr::makeRoom(size_t count) {
    list_.makeRoom(count);
    addressPeaks_.makeRoom(memory(), count);
}

void CKvLineInfoMgr::index(uint32_t record) {
    const CKvLineInfo& info = *list_[record];
    addressPeaks_.add(memory(), record ? std::max(addressPeaks_.back(), info.address()) : info.address());
    LinePeaks& peaks = linePeaks_.of(memory(), info.position.path());
    const LONG line = info.position.line();
    peaks.add(memory(), {peaks.empty() ? line : std::max(peaks.back().line, line), record});
    peaksOfLastRecord_ = &peaks;
}

// The code generator often moves the last record, when a line has brought no code.
void CKvLineInfoMgr::indexAgain(const Position& changed) {
    if (!list_.empty() && &changed == &list_.last()->position) {
        addressPeaks_.removeLast();
        peaksOfLastRecord_->removeLast();
    } else {
        forgetPeaks();
    }
    while (addressPeaks_.size() < list_.size())
        index(addressPeaks_.size());
}

void CKvLineInfoMgr::forgetPeaks() {
    addressPeaks_.clear();
    linePeaks_.forEach([](LinePeaks& peaks) { peaks.clear(); });
}

CKvLineInfo* CKvLineInfoMgr::findByAddress(uint32_t address) const {
    const size_t count = firstAbove(addressPeaks_, address) - addressPeaks_.begin();
    return count ? list_[count - 1] : nullptr;
}

CKvLineInfo* CKvLineInfoMgr::findByLine(TextView path, LONG line) const {
    const LinePeaks* peaks = linePeaks_.find(path);
    if (!peaks || peaks->empty()) return nullptr;
    return list_[std::min(firstAbove(*peaks, int64_t(line) - 1, &LinePeak::line), &peaks->back())->record];
}

HRESULT CKvLineInfoMgr::Clear() {
    list_.clear();
    forgetPeaks();
    return S_OK;
}

HRESULT CKvLineInfoMgr::get_LineInfoList(IKvLineInfoList** result) { return give(&list_, result); }

HRESULT CKvLineInfoMgr::CreateLineInfo(BSTR path, LONG line, LONG col, ULONG_PTR address, IKvLineInfo** result) {
    return com::guard(
        [&] { return giveIfWanted(&create({terminatedText(path), line, col}, uint32_t(address)), result); });
}

HRESULT CKvLineInfoMgr::FindLineInfoByAddress(ULONG_PTR address, IKvLineInfo** result) {
    return give(findByAddress(uint32_t(address)), result);
}

HRESULT CKvLineInfoMgr::FindLineInfoBySrcPos(BSTR path, LONG line, LONG, IKvLineInfo** result) {
    return give(findByLine(terminatedText(path), line), result);
}

}
