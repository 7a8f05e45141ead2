#include "common/look/look.h"

#include "common/look/flat_style.h"

#include <QApplication>
#include <QToolTip>

namespace look {
namespace {

QPalette silverPalette() {
    QPalette palette(colours::window, colours::window);
    palette.setColor(QPalette::Base, colours::paper);
    palette.setColor(QPalette::AlternateBase, colours::window.lighter(103));
    palette.setColor(QPalette::Mid, colours::line);
    palette.setColor(QPalette::Midlight, colours::faintLine);
    palette.setColor(QPalette::Highlight, colours::selection);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, colours::faintLine);
    palette.setColor(QPalette::Disabled, QPalette::Base, colours::window.lighter(103));
    palette.setColor(QPalette::ToolTipBase, colours::paper);
    palette.setColor(QPalette::PlaceholderText, colours::quietText);
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText,
                      QPalette::ToolTipText}) {
        palette.setColor(role, colours::text);
        palette.setColor(QPalette::Disabled, role, colours::disabledText);
    }
    for (auto role : {QPalette::Link, QPalette::LinkVisited}) {
        palette.setColor(role, colours::accent);
        palette.setColor(QPalette::Disabled, role, colours::disabledText);
    }
    return palette;
}

}

void apply() {
    // Each component has its own copy of this code, so the application is what remembers.
    constexpr char isApplied[] = "kavorLook";
    if (qApp->property(isApplied).toBool()) return;
    qApp->setProperty(isApplied, true);

    QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() << "/usr/share/icons"); // unknown without a screen
    QIcon::setThemeName("breeze");
    QApplication::setStyle(new FlatStyle);
    QApplication::setPalette(silverPalette());
    QToolTip::setPalette(QApplication::palette());
}

QIcon icon(const char* name) { return QIcon::fromTheme(name); }

}
