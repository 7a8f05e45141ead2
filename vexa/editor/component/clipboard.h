#pragma once

namespace vexa {

// The clipboard's format beside the plain text, which can't hold every byte.
constexpr const char* exactBytes = "application/x-vexa-bytes";

}
