#pragma once
// The main window: it holds bars, panes and documents, and keeps their layout from one run to the next.

#include "vexa/shell/bars/key_bar.h"
#include "vexa/shell/bars/menu_bar.h"
#include "vexa/shell/bars/status_bar.h"
#include "vexa/shell/panes/panes.h"

namespace vexa {

class CMainFrame : public QMainWindow {
public:
    CMainFrame();
    ~CMainFrame() override;
    void LoadFrame(); // once the rooms are installed: restores the layout, and shows the window

    CVexaDockablePane& pane(Command command) const { return (*panes_)[command]; }
    CVexaStatusBar& status() const { return *status_; }
    CVexaMenuBar& menus() const { return *menus_; }
    QToolBar& searchBar() const { return *searchBar_; } // for its room to fill
    // Its floating panes and bars are windows of their own, but the keys go from one to the other as if they were
    // docked.
    void focus(QWidget& part);
    void turnBack(); // to the window that the user was in, when the help closes
    // The button of a command on a tool bar, which is shown for this.
    QWidget* showButton(Command command) const;

    // As closing the window asks; false stops the logout. Nothing is asked again when the window closes then.
    bool agreeToLogout(bool canAsk);

    Notification<> moved; // or resized

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    QMenu* createPopupMenu() override;

private:
    std::vector<std::pair<Command, QWidget*>> bars() const;
    void addCommands();
    void exchangeLayout(CSettingsHelper::Direction direction);
    void resetLayout();
    void restoreLargeLayout();
    void stateChanged(State old);
    void updateTitle();
    bool isActive() const;
    void activated();
    void focusMoved(QWindow* now);
    void forgetAsker();
    bool endsRightClick(const QObject& target, const QMouseEvent& event);
    bool mayClose();

    CVexaMenuBar* const menus_ = new CVexaMenuBar;
    CVexaStatusBar* const status_ = new CVexaStatusBar(this);
    CVexaKeyBar* const keyBar_ = new CVexaKeyBar;
    QToolBar *projectBar_, *debugBar_, *searchBar_;
    QByteArray largeLayout_; // until the window has been maximized
    std::optional<Panes> panes_;
    QByteArray defaultLayout_;
    std::string label_; // of the last state that had one
    bool isClosing_ = false;
    // The user has agreed to a logout, and then to the closing that is its next step.
    bool hasAgreedToLogout_ = false, isLoggedOut_ = false;
    QPointer<QWindow> writtenIn_, asker_; // the asker gets the focus back when its dialog closes
    QPointF rightPress_;
    quint64 rightPressTime_ = 0;
    Listening listening_;
};

}
