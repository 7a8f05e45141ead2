#pragma once

#include "vexa/debugger/variables/variable_view.h"

namespace vexa {

class CLocalsView : public VariableView {
public:
    CLocalsView();

private:
    void Refresh() override;
};

}
