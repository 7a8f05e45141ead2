#pragma once
// Alt and an underlined letter lead to a field or press a button.

class QWidget;

namespace look {

// Underlines a letter that no other has in each caption and button that the window shows, at a word's beginning if it
// can. OK and Cancel have Enter and Esc.
void giveAltKeys(QWidget& window);

}
