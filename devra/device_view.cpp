#include "devra/device_view.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "devra/device_pictures.h"

#include <QApplication>
#include <QBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QToolTip>

namespace {

constexpr int tipTime = 30'000; // milliseconds

class CNoDeviceInfoWnd : public QWidget {
public:
    CNoDeviceInfoWnd(QWidget* list, std::function<void()> chooseInterface) : QWidget(list) {
        auto* heading = new QLabel("No devices were found.");
        QFont font = heading->font();
        font.setBold(true);
        heading->setFont(font);
        auto* advice = new QLabel("Make sure that:\n\n"
                                  "    - Your programmable device is connected to your Ethernet LAN\n\n"
                                  "    - Your firewall is not blocking UDP comms on port 65535\n\n"
                                  "No device on your desk? Close this, and choose Debug > Start KvOS Simulator.\n\n"
                                  "You may also need to select a different network interface:");
        auto* button = new QPushButton("Select Network Interface...");
        connect(button, &QPushButton::clicked, this, std::move(chooseInterface));

        auto* layout = new QVBoxLayout(this);
        layout->setSpacing(fontMetrics().height());
        layout->addStretch();
        for (QWidget* part : std::initializer_list<QWidget*>{heading, advice, button})
            layout->addWidget(part, 0, Qt::AlignHCenter);
        layout->addStretch();
    }
};

// "Version\t\t<SIMULATOR-3.60.94>\r\n" becomes a row of two cells.
QString asTable(const QString& tip) {
    QString rows;
    for (const QString& line : tip.trimmed().toHtmlEscaped().split("\r\n")) {
        if (line.contains('\t'))
            rows +=
                QString("<tr><td style='color:%1; padding-right:16px'>%2</td><td>%3</td></tr>")
                    .arg(look::colours::quietText.name(), line.section('\t', 0, 0), line.section('\t', 1).trimmed());
        else if (line.isEmpty())
            rows += "<tr><td style='font-size:4px'>&nbsp;</td></tr>";
        else
            rows += "<tr><td colspan=2>" + line + "</td></tr>";
    }
    return "<table style='white-space:pre'>" + rows + "</table>";
}

}

DeviceView::DeviceView(DeviceList& list, std::function<void()> chooseInterface)
    : list_(list), noDevices_(new CNoDeviceInfoWnd(viewport(), std::move(chooseInterface))) {
    setAccessibleName("Devices");
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setSelectionMode(ExtendedSelection);
    setIconSize(devicePictureSize);
    makeColumns();
    (new QVBoxLayout(viewport()))->addWidget(noDevices_);
    noDevices_->hide();
    list_.setObserver(this);
}

DeviceView::~DeviceView() { list_.setObserver(nullptr); }

void DeviceView::makeColumns() {
    setHeaderLabels({"", "MAC", "IP", "Version", "Application"});
    auto widthFor = [this](const char* text) { return fontMetrics().horizontalAdvance(text) + 16; };
    setColumnWidth(pictureColumn, devicePictureSize.width() + 12);
    setColumnWidth(macColumn, std::max(120, widthFor("200.200.200.200.200.200")));
    setColumnWidth(ipColumn, std::max(95, widthFor("192.168.200.200")));
    setColumnWidth(versionColumn, std::max(125, widthFor("<SIMULATOR-3.60.94>")));
    header()->setSectionsMovable(false);
    header()->setSectionsClickable(true);
    header()->setSortIndicator(-1, Qt::AscendingOrder);
    header()->setSortIndicatorShown(true);
    connect(header(), &QHeaderView::sectionClicked, this, [this](int column) { list_.sort(column); });
}

QSize DeviceView::sizeHint() const {
    int application = fontMetrics().horizontalAdvance("the name of an application");
    return {columnViewportPosition(applicationColumn) + application, 24 * fontMetrics().height()};
}

QSize DeviceView::minimumSizeHint() const { return noDevices_->sizeHint() + QSize(24, 48); }

void DeviceView::showNoDevices(bool isShown) { noDevices_->setVisible(isShown); }

void DeviceView::fill(QTreeWidgetItem& item, const DeviceListEntry& entry) const {
    item.setIcon(pictureColumn, iconOf(entry.picture(), entry.isCurrent));
    item.setData(pictureColumn, Qt::AccessibleTextRole, descriptionOf(entry.picture(), entry.isCurrent));
    for (int column = macColumn; column < deviceColumnCount; ++column)
        item.setText(column, toQt(entry.text(column)).replace('\n', ' '));
}

// Qt would tell of a new selection beforehand, while its rows are not yet those of the list.
void DeviceView::changeRows(const std::function<void()>& change) {
    const QSignalBlocker quiet(selectionModel());
    change();
}

void DeviceView::rowAdded() {
    const DeviceListEntry& entry = list_.rows().front();
    auto* item = new QTreeWidgetItem;
    fill(*item, entry);
    changeRows([&] { insertTopLevelItem(0, item); });
    if (entry.isSelected) setCurrentItem(item, pictureColumn, QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

void DeviceView::rowChanged(size_t row) { fill(*topLevelItem(int(row)), list_.rows()[row]); }

void DeviceView::rowRemoved(size_t row) {
    QTreeWidgetItem* item = topLevelItem(int(row));
    bool wasSelected = item->isSelected();
    changeRows([&] {
        if (currentItem() == item) selectionModel()->clearCurrentIndex(); // or Qt would select a neighbour
        delete item;
    });
    if (wasSelected) emit itemSelectionChanged();
}

void DeviceView::rowsSorted() {
    header()->setSortIndicator(list_.sortColumn(), list_.isAscending() ? Qt::AscendingOrder : Qt::DescendingOrder);
    for (size_t row = 0; row < list_.rows().size(); ++row)
        rowChanged(row);
    const QSignalBlocker quiet(this); // the same devices are selected as before
    selectRows([this](int row) { return list_.rows()[size_t(row)].isSelected; });
}

void DeviceView::selectRows(const std::function<bool(int row)>& isSelected) {
    QItemSelection selection;
    for (int row = 0; row < topLevelItemCount(); ++row) {
        int first = row;
        while (row < topLevelItemCount() && isSelected(row))
            ++row;
        if (row > first) selection.select(model()->index(first, 0), model()->index(row - 1, deviceColumnCount - 1));
    }
    selectionModel()->clearCurrentIndex();
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

void DeviceView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    for (int row = 0; row < topLevelItemCount(); ++row)
        list_.select(size_t(row), selectionModel()->isSelected(model()->index(row, 0)));
    QTreeWidget::selectionChanged(selected, deselected);
}

// Qt's arrows select only a row that they move to, so never the only one.
void DeviceView::keyPressEvent(QKeyEvent* event) {
    const bool isArrow = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
    if (!isArrow || selectionModel()->hasSelection()) return QTreeWidget::keyPressEvent(event);
    setCurrentItem(topLevelItem(0), pictureColumn, QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

void DeviceView::mousePressEvent(QMouseEvent* event) {
    pressedAt_ = event->pos();
    dragAnchor_ = event->button() == Qt::LeftButton ? indexAt(pressedAt_) : QModelIndex();
    isDragging_ = false;
    QTreeWidget::mousePressEvent(event);
}

void DeviceView::mouseMoveEvent(QMouseEvent* event) {
    if (!dragAnchor_.isValid() || !(event->buttons() & Qt::LeftButton)) return QTreeWidget::mouseMoveEvent(event);
    isDragging_ |= (event->pos() - pressedAt_).manhattanLength() >= QApplication::startDragDistance();
    if (!isDragging_) return;
    auto [first, last] = std::minmax({dragAnchor_.row(), rowForDrag(event->pos().y())});
    selectRows([=](int row) { return row >= first && row <= last; });
}

int DeviceView::rowForDrag(int y) const {
    if (y < 0) return 0;
    QModelIndex index = y < viewport()->height() ? indexAt({10, y}) : QModelIndex();
    return index.isValid() ? index.row() : topLevelItemCount() - 1;
}

void DeviceView::mouseReleaseEvent(QMouseEvent* event) {
    dragAnchor_ = QModelIndex();
    if (!std::exchange(isDragging_, false)) QTreeWidget::mouseReleaseEvent(event);
}

bool DeviceView::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QTreeWidget::viewportEvent(event);
    auto* request = static_cast<QHelpEvent*>(event);
    QModelIndex index = indexAt(request->pos());
    std::string tip = index.isValid() ? list_.rows()[size_t(index.row())].tooltip() : "";
    QRect row(0, visualRect(index).top(), viewport()->width(), visualRect(index).height());
    QToolTip::showText(request->globalPos(), tip.empty() ? QString() : asTable(toQt(tip)), viewport(), row, tipTime);
    return true;
}
