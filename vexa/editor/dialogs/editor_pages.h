#pragma once
// The preference pages Editor "General" and Colors "Editor".

namespace vexa {

class CVEXAApp;

void installEditorPages(CVEXAApp& application);

}
