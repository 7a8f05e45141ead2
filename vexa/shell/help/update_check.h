#pragma once

namespace vexa {

class CVEXAApp;

// Asks for the newest version's number when the user wants it, and from then on every hour.
void installUpdateCheck(CVEXAApp& application, bool checksAtOnce);

}
