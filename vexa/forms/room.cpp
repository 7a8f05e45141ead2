#include "vexa/forms/room.h"

#include "vexa/forms/document.h"
#include "vexa/forms/handlers.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

std::string handlerRoot() { return app().preferences.platforms.GetConfiguratorsFolder(); }

std::vector<CVexaDocTemplate::Format> handlersByDescription(const std::string& /*fileName*/) {
    std::vector<CVexaDocTemplate::Format> formats;
    for (const XTextHandler& handler : ScanHandlers(handlerRoot()))
        formats.push_back({handler.description, handler.name});
    std::ranges::stable_sort(formats, {}, &CVexaDocTemplate::Format::text);
    return formats;
}

std::string defaultHandler(const std::string& lastChosen) {
    const std::vector<XTextHandler> handlers = ScanHandlers(handlerRoot());
    return handlers.empty() || std::ranges::count(handlers, lastChosen, &XTextHandler::name) ? lastChosen
                                                                                             : handlers.front().name;
}

}

void installForms(CVEXAApp& application) {
    CVexaDocTemplate& kind = application.documents.GetTemplateByKind("xtext");
    kind.createDocument = CXTextDoc::create;
    kind.formats = handlersByDescription;
    kind.defaultFormat = [&kind](const std::string&) { return defaultHandler(kind.rememberedFormat); };
    kind.createContent = [](const std::string& path, const std::string& handler) {
        return CreateFromTemplate(app().user, path, ReadXTextHandlerIni(handlerRoot(), handler));
    };
}

}
