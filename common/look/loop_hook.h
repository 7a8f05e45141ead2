#pragma once

namespace look {

// From now on Qt's event loops, those of modal dialogs too, also dispatch the message loop of the windows' thread.
// Nothing happens when the program or one of its components has done this before.
void hookMessageLoop();

}
