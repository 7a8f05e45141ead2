#pragma once
// The rows of the explorer, in the order in which they are shown. New ones go to the top; only sort() sorts.

#include "devra/explorer/device_entry.h"

#include <deque>
#include <vector>

class DeviceList {
public:
    // Hears of each change after it was made.
    class Observer {
    public:
        virtual void rowAdded() = 0;
        virtual void rowChanged(size_t row) = 0;
        virtual void rowRemoved(size_t row) = 0;
        virtual void rowsSorted() = 0;

    protected:
        ~Observer() = default;
    };
    void setObserver(Observer* observer) { observer_ = observer; }

    const std::deque<DeviceListEntry>& rows() const { return rows_; }
    std::optional<size_t> find(DeviceKind kind, LONG key) const;

    void add(DeviceListEntry entry);
    void readAgain(size_t row); // throws a ComError
    void remove(size_t row);
    void makeStale();

    void select(size_t row, bool isSelected) { rows_.at(row).isSelected = isSelected; }
    std::vector<DeviceListEntry> selected() const; // copies: a refresh may remove a row at any time
    size_t countSelected(DeviceKind kind) const;
    std::string selectionSummary() const;

    void sort(int column); // by the same column again: the other way round
    int sortColumn() const { return sortColumn_; }
    bool isAscending() const { return isAscending_; }

private:
    std::deque<DeviceListEntry> rows_;
    int sortColumn_ = -1;
    bool isAscending_ = true;
    Observer* observer_ = nullptr;
};
