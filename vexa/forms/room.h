#pragma once

namespace vexa {

class CVEXAApp;

// Configuration files that are edited in a form.
void installForms(CVEXAApp& application);

}
