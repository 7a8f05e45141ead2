#include "vexa/editor/control/source_edit_ctrl.h"

namespace vexa {

CSourceEditCtrl::CSourceEditCtrl(const LanguageDefinition& language, IPlixItem* item)
    : CSourceEditCtrlBase(&language, item ? Place::view : Place::embedded), item_(item) {}

}
