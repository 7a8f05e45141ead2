#pragma once
// Turns a reply of the search service into messages. Of its markup only bold letters get through.

#include "vexa/assistant/answers/chat_text.h"

#include <string>

namespace vexa {

// The promotions if there are any, then the results or why there are none.
std::vector<ChatText> renderReply(const std::string& json, const QString& line);

}
