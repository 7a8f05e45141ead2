#pragma once

namespace vexa {

class CVEXAApp;

void installEditor(CVEXAApp& application);

}
