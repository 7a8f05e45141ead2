#pragma once

#include "vexa/core/notification.h"
#include "vexa/debugger/lists/row_list.h"
#include "vexa/shell/services.h"

#include <set>

namespace vexa {

// All instructions of the last build. Those of one source line share a shade.
class CDisassemblyView : public RowList, public Disassembly {
public:
    CDisassemblyView();
    ~CDisassemblyView() override;

    void ShowInDisassembly(uint32_t address) override;

protected:
    QString textOf(int row, int column) const override;
    QIcon iconOf(int row) const override;
    QColor backgroundOf(int row) const override;
    void activate(int row) override;
    void showEvent(QShowEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Line {
        uint32_t address;
        bool isShaded;
    };

    void ClearLines();
    void fill();
    int rowOf(uint32_t address) const;
    QStringList disassemble(uint32_t address) const;
    void SetCurrentAddress();
    void showBreakpoints();
    void copySelection() const;

    std::vector<Line> lines_;
    std::set<uint32_t> breakpoints_;
    mutable QHash<int, QStringList> texts_; // of the rows that were shown
    Listening listening_;
};

}
