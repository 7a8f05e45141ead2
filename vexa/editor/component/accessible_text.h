#pragma once

#include <QAccessible>

namespace vexa {

// What screen readers and magnifiers are told about an editor's text. The component's own answers say of every
// character that it is where the first one is, and write beyond their memory when asked for the end of the text.
QAccessibleInterface* answerReaders(const QString& className, QObject* object);

}
