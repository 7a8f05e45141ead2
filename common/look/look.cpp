#include "common/look/look.h"

#include "common/look/flat_style.h"
#include "common/look/painted_icon.h"

#include <QApplication>
#include <QFontDatabase>
#include <QPainter>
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

// KDE puts a style of its own on every running program when its user changes the desktop's look. It would leave traces
// on all widgets, so ours takes its place as soon as the application owns it, before it has polished one.
class StyleKeeper : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* parent, QEvent* event) override {
        if (parent != qApp || event->type() != QEvent::ChildAdded) return false;
        QObject* style = static_cast<QChildEvent*>(event)->child();
        const bool isWrapper = style->inherits("QStyleSheetStyle"); // Qt's, around whatever style there is
        if (isWrapper || style != QApplication::style() || dynamic_cast<FlatStyle*>(style)) return false;
        style->setParent(nullptr); // or Qt would delete it here, while it still needs it
        style->deleteLater();
        QApplication::setStyle(new FlatStyle);
        return false;
    }
};

}

void fallBackTo(const QByteArray& platform) {
    const QByteArray chosen = qgetenv("QT_QPA_PLATFORM");
    if (chosen.contains(platform)) return; // a device that restarts keeps its environment
    qputenv("QT_QPA_PLATFORM", chosen.isEmpty() ? platform : chosen + ';' + platform);
}

void adaptEnvironment() {
    if (!qEnvironmentVariableIsEmpty("DISPLAY"))
        for (const char* platform : {"xcb", "wayland"})
            fallBackTo(platform);
    for (const char* name : {"GDK_PIXBUF_MODULEDIR", "GDK_PIXBUF_MODULE_FILE", "GIO_MODULE_DIR", "GSETTINGS_SCHEMA_DIR",
                             "GTK_EXE_PREFIX", "GTK_IM_MODULE_FILE", "GTK_PATH", "LOCPATH"})
        if (qgetenv(name).contains("/snap/")) qunsetenv(name);
}

void apply() {
    // Each component has its own copy of this code, so the application is what remembers.
    constexpr char isApplied[] = "kavorLook";
    if (qApp->property(isApplied).toBool()) return;
    qApp->setProperty(isApplied, true);

    // KDE loads Qt's own translation, and a Hebrew one would mirror English windows and the brackets in source code.
    QApplication::setLayoutDirection(Qt::LeftToRight);
    QIcon::setThemeSearchPaths(QIcon::themeSearchPaths() << "/usr/share/icons"); // unknown without a screen
    QIcon::setThemeName("breeze");
    QApplication::setStyle(new FlatStyle);
    qApp->installEventFilter(new StyleKeeper(qApp));
    // KDE changes the colours, too, unless the program names a scheme, which its title bars and file dialogs follow.
    qApp->setProperty("KDE_COLOR_SCHEME_PATH", "/usr/share/color-schemes/BreezeLight.colors");
    QApplication::setPalette(silverPalette());
    QToolTip::setPalette(QApplication::palette());
}

QIcon icon(const char* name) { return QIcon::fromTheme(name); }

QIcon icon(const char* name, const QColor& colour) {
    QIcon tinted;
    for (const auto& [size, scale] : {std::pair(16, 1), {22, 1}, {16, 2}, {22, 2}}) {
        QPixmap picture = icon(name).pixmap(QSize(size, size), scale);
        if (picture.isNull()) continue;
        picture.setDevicePixelRatio(1);
        QPainter painter(&picture);
        painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
        painter.fillRect(picture.rect(), colour);
        painter.end();
        tinted.addPixmap(picture);
    }
    return tinted;
}

QFont fixedFont(const QString& family, int points) {
    QFont font(QFontDatabase::hasFamily(family) ? family : "DejaVu Sans Mono", points);
    font.setStyleHint(QFont::Monospace);
    return font;
}

QIcon glyph(Glyph which) {
    const QList<QLine> strokes[] = {
        {{3, 3, 10, 10}, {10, 3, 3, 10}},
        {{2, 3, 11, 3}, {2, 4, 11, 4}, {2, 3, 2, 10}, {11, 3, 11, 10}, {2, 10, 11, 10}},
        {{4, 2, 8, 2}, {4, 2, 4, 8}, {8, 2, 8, 8}, {2, 8, 10, 8}, {6, 8, 6, 12}},
    };
    return paintedIcon(14, [&](QPainter& painter) {
        painter.translate(0.5, 0.5);
        painter.setPen(colours::captionText);
        painter.drawLines(strokes[int(which)]);
    });
}

}
