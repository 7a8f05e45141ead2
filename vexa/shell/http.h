#pragma once

#include <functional>
#include <optional>
#include <string>

class QObject;

namespace vexa {

// Fetches a page while the IDE goes on, and hands over its lines joined into one; none for a failure, a status from
// 400, more than 4 MB, or no answer within 30 seconds. With the receiver the request goes, unanswered.
void HttpGetToString(const std::string& address, QObject& receiver,
                     std::function<void(std::optional<std::string>)> done);

}
