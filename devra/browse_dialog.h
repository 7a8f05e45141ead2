#pragma once
// The device explorer as its host sees it. Each showing has a window of its own; settings and passwords last as long as
// the object.

#include "devra/dialog_object.h"
#include "devra/explorer/operations.h"

class CDv170BrowseDlg : public CKvDialogImpl<CDv170BrowseDlg> {
public:
    explicit CDv170BrowseDlg(Equipment equipment = {});
    ~CDv170BrowseDlg() override;

    LONG run();

private:
    const Equipment equipment_;
    ExplorerMemory memory_;
};
