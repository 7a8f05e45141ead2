#pragma once

namespace vexa {

class CVEXAApp;

// Output, searching, bookmarks, the trees of files and names, the hex editor and the page setup.
void installPanes(CVEXAApp& application);

}
