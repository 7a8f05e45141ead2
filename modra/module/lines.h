#pragma once
// Line information: from a code address to its line, and from a line to the address of its breakpoint.

#include "modra/parts/list.h"
#include "modra/parts/position.h"

namespace modra {

class CKvLineInfo final : public Part<IKvLineInfo> {
public:
    CKvLineInfo(Owner& owner, const Place& place, uint32_t address)
        : Part(owner), position(owner, place), address_(address) {}

    // Tells the manager when it is moved.
    struct LinePosition final : Position {
        using Position::Position;
        void moveTo(const Place& place) override;
    } position;
    CKvLineInfo* previous = nullptr;
    CKvLineInfo* next = nullptr;

    uint32_t address() const { return address_; }

    HRESULT get_SrcPos(IKvSrcPos** result) override;
    HRESULT get_Address(ULONG_PTR* result) override;
    HRESULT put_Address(ULONG_PTR argument) override;
    HRESULT get_Prev(IKvLineInfo** result) override;
    HRESULT get_Next(IKvLineInfo** result) override;

private:
    uint32_t address_;
};

class CKvLineInfoMgr final : public Part<IKvLineInfoMgr> {
public:
    explicit CKvLineInfoMgr(Owner& owner) : Part(owner) {}

    const List<IKvLineInfoList, CKvLineInfo>& list() const { return list_; }
    // The first record of each loaded group starts a new chain of `previous` and `next`.
    CKvLineInfo& create(const Place& place, uint32_t address, bool startsChain = false);
    void makeRoom(size_t count);
    // The record before the first one that lies behind the address.
    CKvLineInfo* findByAddress(uint32_t address) const;
    // The file's first record that reaches the line, else its last.
    CKvLineInfo* findByLine(TextView path, LONG line) const;

    HRESULT Clear() override;
    HRESULT get_LineInfoList(IKvLineInfoList** result) override;
    HRESULT CreateLineInfo(BSTR path, LONG line, LONG col, ULONG_PTR address, IKvLineInfo** result) override;
    HRESULT FindLineInfoByAddress(ULONG_PTR address, IKvLineInfo** result) override;
    HRESULT FindLineInfoBySrcPos(BSTR path, LONG line, LONG col, IKvLineInfo** result) override;

private:
    friend class CKvLineInfo;

    // Neither lines nor addresses need ascend, but the highest one so far does, and so can be searched: the
    // first record that exceeds a number is the first whose peak does.
    struct LinePeak {
        LONG line;
        uint32_t record;
    };
    using LinePeaks = Sequence<LinePeak>;

    void index(uint32_t record);
    void indexAgain(const Position& changed);
    void forgetPeaks();

    List<IKvLineInfoList, CKvLineInfo> list_{owner()};
    Sequence<uint32_t> addressPeaks_;
    FileIndex<LinePeaks> linePeaks_;
    LinePeaks* peaksOfLastRecord_ = nullptr;
};

}
