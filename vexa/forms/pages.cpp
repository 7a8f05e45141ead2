#include "vexa/forms/pages.h"

#include "system/properties.h"
#include "system/text.h"
#include "vexa/shell/application.h"

namespace vexa {

Ref<IWevoProcessor> createProcessor(IDispatch* external) {
    const auto processor = com::create<IWevoProcessor>(CLSID_WevoProcessor);
    com::check(processor->AddNamedItem(Bstr("external"), external));
    return processor;
}

std::optional<Bstr> processPage(IWevoProcessor& processor, const std::string& fileName) {
    Bstr html;
    if (processor.ProcessHtmlFile(Bstr(fileName), html.put()) == S_OK && !html.view().empty()) return html;
    const std::string faultyFile = com::get(processor, &IWevoProcessor::get_ErrorFileName);
    app().user.tell(text::format("Error processing HTML file\n%S(%d)\n%S\n", faultyFile.empty() ? fileName : faultyFile,
                                 com::get(processor, &IWevoProcessor::get_ErrorLine) + 1,
                                 com::get(processor, &IWevoProcessor::get_ErrorDescription)));
    return {};
}

}
