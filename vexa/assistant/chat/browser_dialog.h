#pragma once
// A page of the documentation, or one that a search has found, in a modal dialog.

class QString;

namespace vexa {

enum class PageKind { ordinary, codeSample }; // a sample can be copied

// Does nothing unless the address is an http or https one.
void showDocumentation(const QString& title, const QString& address, PageKind kind = PageKind::ordinary);

}
