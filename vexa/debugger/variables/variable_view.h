#pragma once
// What the views of watches and locals share: they read at every stop, but not while nobody can see them.

#include "vexa/debugger/lists/tree_list.h"
#include "vexa/debugger/variables/variable_rows.h"

namespace vexa {

class VariableView : public CTreeListCtrl {
protected:
    VariableView(std::unique_ptr<VariableRows> rows, const QString& hint);

    VariableRows& rows() const { return static_cast<VariableRows&>(*model()); }
    void refreshWhenShown();
    virtual void Refresh() = 0; // while the machine stands

    void activateCell(const QModelIndex& cell) override;
    bool showTip(const QModelIndex& cell) override;
    void showEvent(QShowEvent* event) override;

    Listening listening_;

private:
    void showAge(bool areOld);

    bool isRefreshDue_ = false;
};

}
