#pragma once
// The markers of an editor's lines. A higher one is painted over a lower one.

class QIcon;

namespace vexa {

class CSourceEditCtrlBase;

namespace marker {
enum {
    bookmark = 1,
    breakpoint,
    executionArrow,
    executionLine,
    callerLine,
    jumpTarget,
    delimiter,
    excludedCode,
    currentLine,
    flash,
};
}

// For the editor's present look, font and screen.
void defineMarkers(CSourceEditCtrlBase& editor);

// The pictures of the margin, for lists.
QIcon breakpointIcon();
QIcon executionArrowIcon();

}
