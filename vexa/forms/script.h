#pragma once
// A file as its handler's script has understood it: the engine, the decoded data, and the `external` that script and
// page share. Each reading of the file has one of its own, so that the old one serves until the new one stands.

#include "vexa/forms/automation/external.h"

namespace vexa {

class XTextScript {
public:
    // Null after telling the user why. Without a document it serves only to read the data.
    static std::shared_ptr<XTextScript> LoadWithDecode(IPlixItem& item, CXTextDoc* document);
    static bool isBeingDecoded(IPlixItem& item);
    static XTextHandler handlerOf(IPlixItem& item);

    XTextScript(IPlixItem& item, CXTextDoc* document);
    ~XTextScript();
    XTextScript(const XTextScript&) = delete;
    XTextScript& operator=(const XTextScript&) = delete;

    // Ends its dialog. A call that still runs finds its data, but no document any more.
    void retire();

    CVexaXTextExternal& external() const { return *external_; }
    const Variant& data() const { return file_->data; }

    // None after telling the user why.
    std::optional<Bstr> page() const;
    std::optional<std::string> Encode() const;

private:
    bool LoadXTextScript();
    bool Decode();
    bool tellError(std::string_view heading) const; // gives false

    const std::shared_ptr<XTextFile> file_ = std::make_shared<XTextFile>();
    const Ref<CVexaXTextExternal> external_ = com::make<CVexaXTextExternal>(file_);
    Ref<IWevoScript> engine_;
};

}
