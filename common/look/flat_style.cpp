#include "common/look/flat_style.h"

#include "common/look/border.h"
#include "common/look/look.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QPainter>
#include <QStyleOption>
#include <QTreeView>

namespace look {
namespace {

constexpr qreal cornerRadius = 3;
constexpr int iconGap = 7;

// The outline is one pixel wide and lies just inside the area.
void drawBox(QPainter& painter, const QRect& area, const QColor& outline, const QBrush& fill,
             qreal radius = cornerRadius) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(outline);
    painter.setBrush(fill);
    painter.drawRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.restore();
}

// On a dark desktop, newer versions of Qt give check boxes a white one. A darker one stays: that of the focus.
void darkenOutline(QPainter& painter, const QRect& area) {
    painter.save();
    painter.setCompositionMode(QPainter::CompositionMode_Darken);
    drawBox(painter, area, colours::line, Qt::NoBrush, 0);
    painter.restore();
}

QColor outlineOf(const QStyleOption& option, bool isMarked) {
    if (!(option.state & QStyle::State_Enabled)) return colours::faintLine;
    return isMarked ? colours::accent : colours::line;
}

void drawButton(QPainter& painter, const QStyleOption& option) {
    auto* button = qstyleoption_cast<const QStyleOptionButton*>(&option);
    bool isDefault = button && button->features & QStyleOptionButton::DefaultButton;
    bool hasFocus = option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange;
    QColor fill = !(option.state & QStyle::State_Enabled)                    ? colours::window
                  : option.state & (QStyle::State_Sunken | QStyle::State_On) ? colours::selection
                  : option.state & QStyle::State_MouseOver || hasFocus       ? colours::activeCaption
                                                                             : colours::paper;
    drawBox(painter, option.rect, outlineOf(option, isDefault || hasFocus), fill);
}

bool hasIconAndText(const QStyleOptionButton& button) { return !button.icon.isNull() && !button.text.isEmpty(); }

// At the left, so that those of a column of buttons stand one below the other.
void drawIconAndText(QPainter& painter, const QStyleOptionButton& button) {
    const QRect area = button.rect.adjusted(iconGap, 0, 0, 0);
    button.icon.paint(&painter, QRect(area.topLeft(), QSize(button.iconSize.width(), area.height())), Qt::AlignCenter,
                      button.state & QStyle::State_Enabled ? QIcon::Normal : QIcon::Disabled);
    painter.save();
    painter.setPen(button.palette.color(QPalette::ButtonText));
    painter.drawText(area.adjusted(button.iconSize.width() + iconGap, 0, 0, 0), Qt::AlignVCenter | Qt::TextShowMnemonic,
                     button.text);
    painter.restore();
}

void drawHeaderSection(QPainter& painter, const QStyleOption& option) {
    const QRect& area = option.rect;
    painter.fillRect(area, option.state & QStyle::State_MouseOver ? colours::activeCaption
                                                                  : option.palette.alternateBase().color());
    painter.fillRect(area.left(), area.bottom(), area.width(), 1, colours::faintLine);
    auto* header = qstyleoption_cast<const QStyleOptionHeader*>(&option);
    if (header && header->position != QStyleOptionHeader::End && header->position != QStyleOptionHeader::OnlyOneSection)
        painter.fillRect(area.right(), area.top() + 4, 1, area.height() - 8, colours::faintLine);
}

// Points up, unless it is turned clockwise.
void drawArrow(QPainter& painter, const QRect& area, int degrees, const QColor& colour) {
    constexpr QPointF corners[] = {{-4, 2}, {0, -2}, {4, 2}};
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(area).center());
    painter.rotate(degrees);
    painter.setPen(QPen(colour, 1.3));
    painter.drawPolyline(corners, std::size(corners));
    painter.restore();
}

// Points up when the smallest value is first, which Qt calls SortDown.
void drawSortArrow(QPainter& painter, const QStyleOptionHeader& header) {
    drawArrow(painter, header.rect, header.sortIndicator == QStyleOptionHeader::SortDown ? 0 : 180, colours::quietText);
}

void drawProgress(QPainter& painter, const QStyleOptionProgressBar& bar) {
    QRect done = bar.rect;
    done.setWidth(int(done.width() * (qint64(bar.progress) - bar.minimum) / (qint64(bar.maximum) - bar.minimum)));
    if (done.width() > 1) drawBox(painter, done, colours::accent, colours::accent);
}

// The chosen tab is white, with a line at its outer edge; the others are only their names.
void drawTab(QPainter& painter, const QStyleOptionTab& tab) {
    const QRect& area = tab.rect;
    if (tab.state & QStyle::State_Selected) {
        painter.fillRect(area, colours::paper);
        painter.fillRect(area.left(), tab.shape == QTabBar::RoundedSouth ? area.bottom() - 1 : area.top(), area.width(),
                         2, colours::accent);
    } else if (tab.state & QStyle::State_MouseOver) {
        painter.fillRect(area, colours::activeCaption);
    }
    painter.fillRect(area.right(), area.top(), 1, area.height(), colours::faintLine);
}

void drawTabCloser(QPainter& painter, const QStyleOption& option) {
    const bool isHot = option.state & (QStyle::State_Raised | QStyle::State_Sunken);
    if (isHot) drawBox(painter, option.rect.adjusted(1, 1, -1, -1), colours::faintLine, colours::faintLine);
    static const QIcon cross = glyph(Glyph::close); // each new one would leave its picture in Qt's cache
    if (isHot || option.state & QStyle::State_Selected) cross.paint(&painter, option.rect.adjusted(3, 3, -3, -3));
}

void drawToolButton(QPainter& painter, const QStyleOption& option) {
    if (!(option.state & QStyle::State_AutoRaise)) return drawButton(painter, option);
    const QColor fill =
        option.state & (QStyle::State_Sunken | QStyle::State_On) ? colours::selection : colours::faintLine;
    if (option.state & QStyle::State_Enabled) drawBox(painter, option.rect, fill, fill);
}

// Qt's own widths cut off sizes and dates, and the desktop takes our files for those of other programs.
void fitColumns(QFileDialog& dialog) {
    const auto* files = dialog.findChild<QTreeView*>("treeView");
    if (!files) return; // the desktop has a dialog of its own
    constexpr int nameColumn = 0, typeColumn = 2;
    files->header()->hideSection(typeColumn);
    files->header()->setStretchLastSection(false);
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    files->header()->setSectionResizeMode(nameColumn, QHeaderView::Stretch);
    dialog.setMinimumWidth(dialog.fontMetrics().height() * 52);
}

}

void FlatStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    if (auto* dialog = qobject_cast<QFileDialog*>(widget)) fitColumns(*dialog);
}

void FlatStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const {
    switch (element) {
    case PE_PanelButtonCommand: return drawButton(*painter, *option);
    case PE_FrameLineEdit:
        return drawBox(*painter, option->rect, outlineOf(*option, option->state & State_HasFocus), Qt::NoBrush);
    case PE_Frame: return ThemedBorderHooks::DrawBorder(*painter, *option);
    case PE_FrameGroupBox: // below the title, where only newer versions of Qt let the area begin
        return drawBox(*painter, {QPoint(0, option->fontMetrics.height() + 4), option->rect.bottomRight()},
                       colours::faintLine, option->palette.alternateBase());
    case PE_PanelTipLabel:
        painter->fillRect(option->rect, colours::line);
        return painter->fillRect(option->rect.adjusted(1, 1, -1, -1), option->palette.toolTipBase());
    case PE_PanelButtonTool:
    case PE_IndicatorButtonDropDown: return drawToolButton(*painter, *option);
    case PE_IndicatorTabClose: return drawTabCloser(*painter, *option);
    case PE_FrameTabBarBase:
    case PE_IndicatorDockWidgetResizeHandle:
    case PE_FrameStatusBarItem: return;
    case PE_IndicatorCheckBox:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        return darkenOutline(*painter, option->rect);
    case PE_FrameFocusRect:
        if (widget && widget->inherits("QPushButton")) return; // its panel shows the focus
        break;
    case PE_IndicatorHeaderArrow:
        if (auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option))
            return drawSortArrow(*painter, *header);
        break;
    default: break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

void FlatStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                            const QWidget* widget) const {
    switch (element) {
    case CE_PushButtonLabel:
        if (auto* button = qstyleoption_cast<const QStyleOptionButton*>(option); button && hasIconAndText(*button))
            return drawIconAndText(*painter, *button);
        break;
    case CE_TabBarTabShape:
        if (auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option)) return drawTab(*painter, *tab);
        break;
    case CE_ToolBar:
    case CE_Splitter: return;
    case CE_HeaderSection:
    case CE_HeaderEmptyArea: return drawHeaderSection(*painter, *option);
    case CE_ProgressBarGroove: return drawBox(*painter, option->rect, colours::line, colours::paper);
    case CE_ProgressBarContents:
        if (auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option); bar && bar->maximum > bar->minimum)
            return drawProgress(*painter, *bar);
        break;
    default: break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

// Fusion's slider is lighter than its groove, and one is taken for the other.
void FlatStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                   const QWidget* widget) const {
    auto* bar = control == CC_ScrollBar ? qstyleoption_cast<const QStyleOptionSlider*>(option) : nullptr;
    if (!bar) return QProxyStyle::drawComplexControl(control, option, painter, widget);
    const auto areaOf = [&](SubControl part) { return subControlRect(control, bar, part, widget); };
    const auto colourOf = [&](SubControl part) {
        if (bar->minimum == bar->maximum) return colours::faintLine;
        const bool isHot = bar->activeSubControls & part && bar->state & (State_MouseOver | State_Sunken);
        return isHot ? colours::quietText : colours::line;
    };
    const int back = bar->orientation == Qt::Vertical ? 0 : 270;
    painter->fillRect(bar->rect, bar->palette.alternateBase());
    drawArrow(*painter, areaOf(SC_ScrollBarSubLine), back, colourOf(SC_ScrollBarSubLine));
    drawArrow(*painter, areaOf(SC_ScrollBarAddLine), back + 180, colourOf(SC_ScrollBarAddLine));
    const QColor slider = colourOf(SC_ScrollBarSlider);
    drawBox(*painter, areaOf(SC_ScrollBarSlider).adjusted(3, 3, -3, -3), slider, slider);
}

QSize FlatStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                  const QWidget* widget) const {
    QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    switch (type) {
    case CT_PushButton: return size + QSize(2 * iconGap, 4);
    case CT_MenuItem: return size + QSize(iconGap, 2); // the longest menu must fit a small screen
    case CT_ComboBox:
    case CT_LineEdit:
    case CT_HeaderSection:
    case CT_ItemViewItem: return size + QSize(0, 4);
    default: return size;
    }
}

int FlatStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
    case PM_MessageBoxIconSize: return 32;
    case PM_ToolTipLabelFrameWidth:
    case PM_DockWidgetSeparatorExtent: return 4;
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabOverlap: return 0;
    default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int FlatStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* result) const {
    switch (hint) {
    case SH_DialogButtonLayout: return QDialogButtonBox::WinLayout; // OK, then Cancel
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_EtchDisabledText:
    case SH_ComboBox_Popup:
    case SH_ItemView_ActivateItemOnSingleClick: return false;
    case SH_LineEdit_PasswordCharacter: return '*';
    default: return QProxyStyle::styleHint(hint, option, widget, result);
    }
}

// What is disabled fades: turning a dark icon grey would hardly change it.
QPixmap FlatStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap& picture, const QStyleOption*) const {
    if (mode != QIcon::Disabled) return picture;
    QPixmap faded(picture.size());
    faded.setDevicePixelRatio(picture.devicePixelRatio());
    faded.fill(Qt::transparent);
    QPainter painter(&faded);
    painter.setOpacity(0.3);
    painter.drawPixmap(0, 0, picture);
    painter.end();
    return faded;
}

QIcon FlatStyle::standardIcon(StandardPixmap standard, const QStyleOption* option, const QWidget* widget) const {
    switch (standard) {
    case SP_MessageBoxInformation: return icon("dialog-information");
    case SP_MessageBoxWarning: return icon("dialog-warning");
    case SP_MessageBoxCritical: return icon("dialog-error");
    case SP_MessageBoxQuestion: return icon("dialog-question");
    default: return QProxyStyle::standardIcon(standard, option, widget);
    }
}

}
