#pragma once
// Turns the selected lines of a source into comments, and back. In C, a part of one line gets "/*" and "*/".

namespace vexa {

class CSourceEditCtrlBase;

void Comment(CSourceEditCtrlBase& editor);
void Uncomment(CSourceEditCtrlBase& editor);

}
