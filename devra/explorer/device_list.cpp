#include "devra/explorer/device_list.h"

#include "system/text.h"

#include <algorithm>

namespace {

// By their pictures: programmable devices by their state, then the servers that can be reached, then the others.
bool comesBefore(const DeviceListEntry& a, const DeviceListEntry& b, int column) {
    if (column != pictureColumn) return text::compareNames(a.text(column), b.text(column)) < 0;
    if (a.kind != b.kind) return a.kind < b.kind;
    return a.isServer() ? a.isReachable > b.isReachable : a.state < b.state;
}

}

std::optional<size_t> DeviceList::find(DeviceKind kind, LONG key) const {
    auto found = std::ranges::find_if(rows_, [&](auto& row) { return row.kind == kind && row.key == key; });
    return found == rows_.end() ? std::nullopt : std::optional<size_t>(found - rows_.begin());
}

void DeviceList::add(DeviceListEntry entry) {
    rows_.push_front(std::move(entry));
    if (observer_) observer_->rowAdded();
}

void DeviceList::readAgain(size_t row) {
    rows_.at(row).read();
    if (observer_) observer_->rowChanged(row);
}

void DeviceList::remove(size_t row) {
    rows_.erase(rows_.begin() + ptrdiff_t(row));
    if (observer_) observer_->rowRemoved(row);
}

void DeviceList::makeStale() {
    for (size_t row = 0; row < rows_.size(); ++row) {
        rows_[row].makeStale();
        if (observer_) observer_->rowChanged(row);
    }
}

std::vector<DeviceListEntry> DeviceList::selected() const {
    std::vector<DeviceListEntry> copies;
    std::ranges::copy_if(rows_, std::back_inserter(copies), &DeviceListEntry::isSelected);
    return copies;
}

size_t DeviceList::countSelected(DeviceKind kind) const {
    return size_t(std::ranges::count_if(rows_, [&](auto& row) { return row.isSelected && row.kind == kind; }));
}

std::string DeviceList::selectionSummary() const {
    size_t devices = countSelected(DeviceKind::programmable), servers = countSelected(DeviceKind::server);
    if (devices && servers)
        return text::format("%d devices selected (%d KvOS Devices, %d \"fixed firmware\" Device Servers)",
                            devices + servers, devices, servers);
    if (devices > 1) return text::format("%d KvOS Devices selected", devices);
    if (servers > 1) return text::format("%d \"fixed firmware\" Device Servers selected", servers);
    if (devices) return "This is a programmable KvOS Device.";
    if (servers) return "This is a \"fixed firmware\" Device Server. This Device is not programmable.";
    return "No devices selected";
}

void DeviceList::sort(int column) {
    if (column == sortColumn_) isAscending_ = !isAscending_;
    sortColumn_ = column;
    std::ranges::stable_sort(rows_, [&](const DeviceListEntry& a, const DeviceListEntry& b) {
        return isAscending_ ? comesBefore(a, b, column) : comesBefore(b, a, column);
    });
    if (observer_) observer_->rowsSorted();
}
