#pragma once
// Modal messages and questions over the window that is in front. Their texts are never taken for markup.

#include <QString>
#include <functional>

class QWidget;

namespace look {

// What a new modal dialog belongs to: the modal one that is open, else the active window, else none.
QWidget* frontWindow();

enum class Sign { none, information, question, warning, error };

void tell(Sign sign, const QString& caption, const QString& text);
bool confirm(Sign sign, const QString& caption, const QString& text); // Yes or No
// The same with a warning, and "No" for whoever just presses Enter. What the question is about stands behind it: a
// stranger may have written that, so it is one short line in which nothing is hidden, and can't pass for our words.
bool trusts(const QString& caption, const QString& question, const QString& subject);

// The edge of a command, behind which Qt must not see an exception: one that comes is told as an error.
bool attempt(const std::function<void()>& command);

}
