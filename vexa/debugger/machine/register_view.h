#pragma once

#include "vexa/core/notification.h"
#include "vexa/core/running/state.h"
#include "vexa/debugger/lists/row_list.h"

namespace vexa {

class CRegisterView : public RowList {
public:
    enum Row { status, a, b, pc, sp, flags, timer, rowCount };

    CRegisterView();
    // "?" for the registers of a machine that doesn't stand.
    static std::string valueOf(Row row, const KAVOR_PCODE_MACHINE_STATE& machine, bool stands);

protected:
    QString textOf(int row, int column) const override;
    void activate(int row) override;

private:
    static unsigned sizeOf(Row row); // in bytes

    Listening listening_;
};

}
