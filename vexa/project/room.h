#pragma once

namespace vexa {

class CVEXAApp;

// Opens, saves and closes projects, and carries out the commands that change them.
void installProject(CVEXAApp& application);

}
