#pragma once
// The search service and the documentation site, as the settings' key "Web" names them. The request holds the service's
// key: it is never shown or logged.

#include "vexa/assistant/answers/chat_text.h"

#include <string>

class QObject;

namespace vexa {

bool hasSearchService();

// Answers later and once, with at least one text; not at all when the receiver has gone. "debug:page.htm" fetches that
// page of the documentation.
void searchTheWeb(const QString& line, QObject& receiver, std::function<void(const std::vector<ChatText>&)> answer);

// One that the user has entered as plain text is stored again, encrypted.
std::string searchKey();

// The site's folders.
constexpr const char *documentationFolder = "norik", *searchResultsFolder = "vexa-google";
QString siteAddress(const char* folder, const QString& page); // empty without a site

}
