#pragma once
// Finds widgets as a user does, by what they say, and plays the user in modal dialogs.

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QLabel>
#include <QTest>
#include <QTimer>
#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <stdexcept>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

// A button by its text, anything else by its accessible name.
template <class Widget = QAbstractButton> Widget& widgetNamed(const QWidget& window, const QString& name) {
    for (QWidget* child : window.findChildren<QWidget*>()) {
        auto* widget = dynamic_cast<Widget*>(child); // of a class without meta-object too
        auto* button = qobject_cast<QAbstractButton*>(child);
        QString caption = button ? button->text().remove('&') : child->accessibleName();
        if (widget && caption == name && child->window() == window.window()) return *widget;
    }
    throw std::runtime_error("\"" + window.windowTitle().toStdString() + "\" has no \"" + name.toStdString() + "\"");
}

inline void click(const QWidget& window, const QString& button) {
    QAbstractButton& found = widgetNamed(window, button);
    if (!found.isEnabled() || !found.isVisible()) throw std::runtime_error(button.toStdString() + " can't be clicked");
    QTest::mouseClick(&found, Qt::LeftButton, {}, QPoint(8, found.height() / 2));
}

// The texts of all labels that are shown, with "|" between them.
inline QString labelsOf(const QWidget& window) {
    QStringList texts;
    for (QLabel* label : window.findChildren<QLabel*>())
        if (label->isVisible() && label->window() == window.window() && !label->text().isEmpty())
            texts << label->text();
    return texts.join('|');
}

constexpr std::chrono::seconds patience(30);

// Unlike Qt Test's own, it does not sleep between two events.
inline bool eventually(const std::function<bool()>& condition) {
    QDeadlineTimer end(patience);
    QTimer tick;
    tick.start(5);
    while (!condition()) {
        if (end.hasExpired()) return false;
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

// Answers the modal dialogs that a test expects, in their order. One that never comes fails the test, and so does one
// that stays open unexpectedly.
class DialogAnswers {
public:
    using Answer = std::function<void(QWidget& dialog)>;

    DialogAnswers() {
        timer_.callOnTimeout([this] { answerNext(); });
        timer_.start(2);
    }
    ~DialogAnswers() {
        for (const Expected& dialog : expected_)
            ADD_FAILURE() << "\"" << dialog.title.toStdString() << "\" was not shown";
    }

    // The answer may itself expect further dialogs, and open them.
    void expect(const QString& title, Answer answer) { expected_.push_back({title, std::move(answer)}); }
    // A dialog with these labels, which is left by this button.
    void expect(const QString& title, const QString& labels, const QString& button) {
        expect(title, [=](QWidget& dialog) {
            EXPECT_EQ(labelsOf(dialog), labels);
            click(dialog, button);
        });
    }
    bool areGiven() const { return expected_.empty(); }

private:
    struct Expected {
        QString title;
        Answer answer;
    };

    // A timer does not fire again while its call runs, so the answer is given in a call of its own.
    void answerNext() {
        QWidget* dialog = QApplication::activeModalWidget();
        if (!dialog || answering_.contains(dialog)) return unanswered_.setRemainingTime(patience);
        if (expected_.empty() || dialog->windowTitle() != expected_.front().title) return closeIfLeft(*dialog);
        answering_.append(dialog);
        QTimer::singleShot(0, dialog, [this, dialog, answer = std::move(expected_.front().answer)] {
            try {
                answer(*dialog);
            } catch (const std::exception& error) {
                ADD_FAILURE() << error.what();
                dialog->close();
            }
            answering_.removeOne(dialog);
        });
        expected_.pop_front();
    }

    void closeIfLeft(QWidget& dialog) {
        if (!unanswered_.hasExpired()) return;
        ADD_FAILURE() << "unexpected: " << (dialog.windowTitle() + ", " + labelsOf(dialog)).toStdString();
        dialog.close();
    }

    std::deque<Expected> expected_;
    QDeadlineTimer unanswered_{patience};
    QList<QWidget*> answering_;
    QTimer timer_;
};
