#pragma once
// How all windows of the system look: calm, light and flat, in silver, and the same on every desktop.

#include <QColor>
#include <QFont>
#include <QIcon>

namespace look {

namespace colours {
constexpr QColor window{240, 242, 245};
constexpr QColor paper{255, 255, 255}; // behind lists and text fields
constexpr QColor text{35, 38, 41};
constexpr QColor quietText{104, 112, 123};
constexpr QColor disabledText{158, 164, 173};
constexpr QColor line{186, 193, 202}; // frames, and the captions of inactive panes
constexpr QColor faintLine{219, 223, 229};
constexpr QColor activeCaption{233, 238, 247};
constexpr QColor captionText{70, 70, 70};
constexpr QColor accent{47, 116, 200}; // focus, progress and links
constexpr QColor selection{205, 225, 249};
constexpr QColor good{39, 158, 88};
constexpr QColor waiting{232, 140, 16};
constexpr QColor bad{218, 68, 83};
}

// Called before the application is made. Under Wayland no program may place its windows, or keep one behind another and
// away from the keyboard. So where X11 is there too, it is taken, unless the user has chosen what can be loaded.
// A terminal in VS Code's snap names modules of the snap, with which GTK, where a desktop's theme brings it, would end
// the program.
void adaptEnvironment();
// Qt's platform that is taken where none of those before it can be loaded; also before the application is made.
void fallBackTo(const QByteArray& platform);

// Gives the application its style, palette and icons, unless the program or one of its components has done that.
void apply();

// One of the Breeze theme: "view-refresh".
QIcon icon(const char* name);
QIcon icon(const char* name, const QColor& colour); // all in that colour

// One whose characters are equally wide; this family if it is installed.
QFont fixedFont(const QString& family = {}, int points = 10);

// The small signs of captions and tabs.
enum class Glyph { close, window, pin };
QIcon glyph(Glyph which);

}
