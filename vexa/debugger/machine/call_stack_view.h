#pragma once

#include "vexa/core/notification.h"
#include "vexa/debugger/lists/row_list.h"

#include <span>

namespace vexa {

// The device keeps the addresses that open calls return to one behind the other, the oldest first. Gives the newest
// first.
std::vector<uint32_t> returnAddresses(std::span<const uint8_t> stack, unsigned addressSize, uint32_t callDepth);

// Where the program stands, and the calls that led there.
class CCallStackView : public RowList {
public:
    CCallStackView();

protected:
    QString textOf(int row, int) const override { return frames_[size_t(row)].name; }
    QIcon iconOf(int row) const override { return frames_[size_t(row)].icon; }
    QColor backgroundOf(int row) const override;
    void activate(int row) override;
    bool showTip(const QModelIndex& cell) override;

private:
    struct Frame {
        uint32_t address;
        QString name;
        QIcon icon;
    };

    void clear();
    void Fill();
    void showFrames(const std::vector<uint32_t>& callers);
    void AddFrame(uint32_t address);

    std::vector<Frame> frames_;
    Listening listening_, reading_;
};

}
