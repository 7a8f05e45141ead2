#include "vexa/assistant/answers/web_search.h"

#include "common/look/qt_text.h"
#include "common/passwords/secrets.h"
#include "vexa/assistant/answers/foreign_html.h"
#include "vexa/assistant/answers/replies.h"
#include "vexa/core/preferences.h"
#include "vexa/shell/http.h"

#include <QTimer>

namespace vexa {
namespace {

std::string formValue(const std::string& text) {
    return QByteArray::fromStdString(text).toPercentEncoding(" ").replace(' ', '+').toStdString();
}

std::string requestFor(const std::string& service, const QString& line) {
    return text::format("%s?key=%s&cx=%s&num=5&q=%s", service, formValue(searchKey()),
                        formValue(webSetting("SearchEngine")), formValue(fromQt(line)));
}

}

bool hasSearchService() { return !webSetting("SearchService").empty(); }

void searchTheWeb(const QString& line, QObject& receiver, std::function<void(const std::vector<ChatText>&)> answer) {
    using Page = std::optional<std::string>;
    if (const QString prefix = "debug:"; line.startsWith(prefix)) {
        const QString address = siteAddress(documentationFolder, line.sliced(prefix.size()));
        return HttpGetToString(fromQt(address), receiver, [answer](const Page& page) {
            answer({page ? cleanPage(toQt(*page)) : "<i>Debug query failed</i>"});
        });
    }
    if (!hasSearchService())
        return QTimer::singleShot(0, &receiver, [answer] {
            answer(
                {"<i>No search service is set up.<br>Press <b>F1</b> on a word in the editor to read about it, or open "
                 "<b>Help &gt; Manual</b>.</i>"});
        });
    HttpGetToString(requestFor(webSetting("SearchService"), line), receiver, [answer, line](const Page& page) {
        if (!page) return answer({"<i>Kavor is not answering.<br>Please try again later.</i>"});
        answer(renderReply(*page, line));
    });
}

std::string searchKey() {
    if (std::string plain = webSetting("SearchKey"); !plain.empty()) {
        storeSettings([&] { settingsKey("Web").set("SearchKey", secrets::encrypt(plain)); });
        return plain;
    }
    const auto encrypted = settingsKey("Web").binary("SearchKey");
    return encrypted ? secrets::decrypt(*encrypted).value_or("") : "";
}

QString siteAddress(const char* folder, const QString& page) {
    const QString site = toQt(webSetting("Documentation"));
    return site.isEmpty() ? site : site + (site.endsWith('/') ? "" : "/") + folder + "/" + page;
}

}
