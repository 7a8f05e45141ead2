#pragma once
// For whoever guides a newcomer through the dialog "New Project": app().one<NewProjectEvents>()

#include "vexa/core/notification.h"

class QWidget;

namespace vexa {

struct NewProjectEvents {
    // With the controls that a newcomer needs, in the order in which they are used.
    Notification<QWidget& /*dialog*/, std::vector<QWidget*>> shown;
    Notification<bool> covered; // by a dialog of its own, or no longer
    Notification<> ended;       // OK was pressed, or the dialog has closed
};

}
