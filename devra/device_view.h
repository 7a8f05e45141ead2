#pragma once
// Shows the list of devices, and tells it which rows the user has selected.

#include "devra/explorer/device_list.h"

#include <QTreeWidget>
#include <functional>

class DeviceView : public QTreeWidget, private DeviceList::Observer {
public:
    DeviceView(DeviceList& list, std::function<void()> chooseInterface);
    ~DeviceView() override;

    void showNoDevices(bool isShown);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

private:
    void makeColumns();
    void fill(QTreeWidgetItem& item, const DeviceListEntry& entry) const;
    void changeRows(const std::function<void()>& change);
    void selectRows(const std::function<bool(int row)>& isSelected);
    int rowForDrag(int y) const;

    void rowAdded() override;
    void rowChanged(size_t row) override;
    void rowRemoved(size_t row) override;
    void rowsSorted() override;

    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;

    DeviceList& list_;
    QWidget* noDevices_;
    QPersistentModelIndex dragAnchor_;
    QPoint pressedAt_;
    bool isDragging_ = false;
};
