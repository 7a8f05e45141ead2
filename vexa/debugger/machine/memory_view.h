#pragma once

#include "vexa/core/notification.h"
#include "vexa/debugger/machine/memory_dump.h"

#include <QPlainTextEdit>

namespace vexa {

// Reads its range again at every stop.
class CMemoryView : public QPlainTextEdit {
public:
    CMemoryView();
    void DumpMemory(uint32_t address, uint32_t length);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent*) override;

private:
    void askRange();
    void Refresh();
    void Render();

    MemoryDump dump_;
    std::string shown_;
    bool isRefreshDue_ = false; // because the pane was hidden
    Listening listening_, reading_;
};

}
