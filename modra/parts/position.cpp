#include "modra/parts/position.h"

namespace modra {

void Position::moveTo(const Place& place) {
    path_ = owner().path(place.path);
    line_ = place.line;
    col_ = place.col;
}

HRESULT Position::Setup(BSTR path, LONG line, LONG col) {
    return com::guard([&] { moveTo({terminatedText(path), line, col}); });
}

}
