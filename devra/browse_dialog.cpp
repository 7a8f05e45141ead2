#include "devra/browse_dialog.h"

#include "common/look/look.h"
#include "common/look/loop_hook.h"
#include "devra/explorer_window.h"
#include "system/text.h"

#include <QApplication>

namespace {

enum DialogResult : LONG { chosen = 1, closed = 2 };

std::string addressIn(const VARIANT& input) {
    if (input.vt == VT_BSTR) return bstrUtf8(input.bstrVal);
    if (input.vt != (VT_ARRAY | VT_BSTR)) return {};
    std::vector<std::u16string> texts = safeArrayTexts(input.parray);
    return texts.size() >= 2 ? text::narrow(texts.front()) : "";
}

constexpr com::ComponentClass classes[] = {
    {CLSID_Dv170BrowseDlg, "Devra.BrowseDlg", 1, "Dv170BrowseDlg Class", com::createObject<CDv170BrowseDlg>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }

CDv170BrowseDlg::CDv170BrowseDlg(Equipment equipment) : equipment_(std::move(equipment)) {
    memory_.passwords.Open(CPasswordCache::devices);
    memory_.settings.load(equipment_.canCapture);
}

CDv170BrowseDlg::~CDv170BrowseDlg() { memory_.settings.save(); }

LONG CDv170BrowseDlg::run() {
    if (!qobject_cast<QApplication*>(QCoreApplication::instance()))
        throw com::ComError(E_UNEXPECTED, u"The device explorer needs a program with windows.");
    look::apply();
    look::hookMessageLoop();
    ExplorerWindow window(memory_, equipment_, canonicalMac(addressIn(input_)).value_or(""),
                          flags_ & DBDF_STANDALONE_MODE);
    if (window.exec() != QDialog::Accepted) return closed;
    output_ = Variant(Bstr(window.chosenAddress()));
    return chosen;
}
