#pragma once
// The documents of sources and of plain text. Encodings are converted when they are read and written, and nowhere else.

namespace vexa {

class CVEXAApp;

void installTextDocuments(CVEXAApp& application);

}
