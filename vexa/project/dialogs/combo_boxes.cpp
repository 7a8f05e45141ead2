#include "vexa/project/dialogs/combo_boxes.h"

#include "common/look/qt_text.h"
#include "interfaces/norpak.h"
#include "vexa/project/dialogs/icon_file.h"
#include "vexa/project/document/project_doc.h"
#include "vexa/project/platforms/installed.h"
#include "vexa/project/platforms/library_sets.h"
#include "vexa/shell/application.h"

namespace vexa {

// A long entry must not make the dialog wide.
NamedComboBox::NamedComboBox() { setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon); }

std::string NamedComboBox::GetSelectedName() const { return fromQt(currentData().toString()); }

bool NamedComboBox::SelectByName(std::string_view name) {
    setCurrentIndex(findData(toQt(name), Qt::UserRole, Qt::MatchFixedString));
    return currentIndex() >= 0;
}

void NamedComboBox::add(std::string_view text, std::string_view name) { addItem(toQt(text), toQt(name)); }

CPlatformComboBox::CPlatformComboBox() : platforms_(listPlatforms(app().preferences.platforms.GetCurrent())) {
    setIconSize({32, 32});
    for (const CPlatformDesc& platform : platforms_) {
        add(platform.name + (platform.description.empty() ? "" : " - " + platform.description), platform.name);
        if (!platform.icon.empty()) setItemIcon(count() - 1, readIcon(platform.icon));
    }
}

const CPlatformDesc* CPlatformComboBox::selected() const {
    return currentIndex() < 0 ? nullptr : &platforms_[size_t(currentIndex())];
}

void CPlatformTransportComboBox::Fill(const CPlatformDesc* platform, bool keepSelection) {
    const std::string before = GetSelectedName();
    const QSignalBlocker quiet(this);
    clear();
    transports_ = platform ? platform->transports : std::vector<CPlatformTransport>();
    for (const CPlatformTransport& transport : transports_)
        add(transport.description.empty() ? transport.name : transport.description, transport.name);
    if (!keepSelection || !SelectByName(before)) setCurrentIndex(0);
}

const CPlatformTransport* CPlatformTransportComboBox::selected() const {
    return currentIndex() < 0 ? nullptr : &transports_[size_t(currentIndex())];
}

bool CPlatformTransportComboBox::takesAddress(const std::string& address) const {
    Ref<IKvConnection> device;
    if (selected() && !address.empty())
        com::guard([&] { device = com::create<IUnknown>(text::widen(selected()->device)).as<IKvConnection>(); });
    if (!device || SUCCEEDED(device->put_Address(Bstr(address)))) return true;
    app().user.tell(text::format("'%s' is not a valid target address.", address));
    return false;
}

std::optional<std::string> CPlatformTransportComboBox::browse(const std::string& presentAddress) const {
    if (!canBrowse()) return std::nullopt;
    const Ref<IKvDialog> dialog = createExplorer(selected()->browseDialog);
    com::check(dialog->put_Input(browseDialogInput(presentAddress, *selected())));
    LONG result = 0;
    Variant chosen;
    if (SUCCEEDED(dialog->DoModal(&result)) && result == 1) com::check(dialog->get_Output(&chosen));
    return chosen.vt == VT_BSTR ? std::optional(bstrUtf8(chosen.bstrVal)) : std::nullopt;
}

CSrcLibVersionComboBox::CSrcLibVersionComboBox() {
    const auto sets = ListSrcLibVersions(app().preferences.platforms.GetSourceLibraryFolder());
    for (const CSrcLibVersion& set : sets)
        add(set.text + (&set == &sets.back() ? " (the latest)" : ""), set.folderName);
    setCurrentIndex(count() - 1);
}

}
