#pragma once
// HTML from the network, made fit for a label. A label would read any local file that a picture, a background or a
// style sheet names, also one that never ends; so no tag gets through as it was written.

#include <QString>

namespace vexa {

QString shortened(const QString& text, qsizetype length); // ends in "…" when it was longer

QString cleanSnippet(QString html);     // keeps only bold letters
QString cleanPage(const QString& html); // keeps the tags without their attributes, and where the links lead

}
