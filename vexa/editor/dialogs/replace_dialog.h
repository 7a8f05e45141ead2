#pragma once

namespace vexa {

// It is not modal: each of its buttons works on the editor that is active then.
void ShowReplaceDialog();

}
