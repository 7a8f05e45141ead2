#include "vexa/project/dialogs/add_file_dialog.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/project/document/project_file.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QFileDialog>
#include <QLineEdit>

namespace vexa {

namespace {

const std::pair<const char*, HelpTopic> forms[] = {
    {"Add New File to Project", HelpTopic::addNewFile},
    {"Add Existing File to Project", HelpTopic::addExistingFile},
    {"Change File Type", HelpTopic::changeType},
};

struct LastLocation {
    int index = 0;
};

}

CAddFileToProjectDlg::CAddFileToProjectDlg(Form form, std::string_view names)
    : ProjectDialog(forms[form].first), names_(new QLineEdit(toQt(names))) {
    setHelpTopic(this, forms[form].second);
    if (form == existingFiles) {
        addLocations();
        addRow("Filename(s):", names_, newButton("Browse", [this] { browse(); }));
    } else {
        addRow("Filename:", names_);
    }
    addTypes();
    addRow("Format:", format_);
    names_->setEnabled(form != changeType);
    firstFocus = form == changeType ? static_cast<QWidget*>(type_) : names_;
    if (form == existingFiles) namesChanged();

    connect(names_, &QLineEdit::textChanged, this, [this] { app().attempt([this] { namesChanged(); }); });
    connect(type_, &QComboBox::activated, this, [this] {
        chosenKind_ = kind();
        app().attempt([this] { refreshFormats(); });
    });
    connect(format_, &QComboBox::activated, this, [this] {
        if (kind()) kind()->rememberedFormat = format();
    });
}

void CAddFileToProjectDlg::addLocations() {
    location_ = new NamedComboBox;
    location_->add("Project Folder", "project");
    if (files::exists(app().preferences.platforms.GetSourceLibraryFolder()))
        location_->add("Source Library Set Folder", "commonlib");
    location_->setCurrentIndex(std::min(app().one<LastLocation>().index, location_->count() - 1));
    connect(location_, &QComboBox::activated, this, [this](int index) {
        areNamesUnchecked_ = true;
        app().one<LastLocation>().index = index;
    });
    addRow("Base location:", location_);
}

void CAddFileToProjectDlg::addTypes() {
    for (const CVexaDocTemplate& kind : app().documents.templates())
        type_->add(kind.description, kind.kind);
    type_->model()->sort(0);
    type_->setCurrentIndex(-1);
    addRow("Type:", type_);
}

void CAddFileToProjectDlg::SetKind(const CVexaDocTemplate& kind) {
    type_->SelectByName(kind.kind);
    refreshFormats();
}

void CAddFileToProjectDlg::setFormat(std::string_view format) {
    if (format_->isEnabled() && !format_->SelectByName(format)) format_->SelectByName(kind()->rememberedFormat);
}

void CAddFileToProjectDlg::setLocation(std::string_view location) {
    if (!location_->SelectByName(location)) location_->setCurrentIndex(0);
}

bool CAddFileToProjectDlg::runUntilKindIsChosen() {
    for (; run(); firstFocus = type_)
        if (kind()) return true;
    return false;
}

std::string CAddFileToProjectDlg::names() const { return fromQt(names_->text().trimmed()); }

CVexaDocTemplate* CAddFileToProjectDlg::kind() const {
    return type_->currentIndex() < 0 ? nullptr : &app().documents.GetTemplateByKind(type_->GetSelectedName());
}

std::string CAddFileToProjectDlg::location() const { return location_ ? location_->GetSelectedName() : "project"; }

void CAddFileToProjectDlg::namesChanged() {
    areNamesUnchecked_ = true;
    const std::string typed = names();
    if (typed.find_first_of(";,") != typed.npos) return type_->setCurrentIndex(-1);
    const std::string extension = text::lower(path::extensionOf(typed));
    if (extension.size() < 2) return;
    const bool fitsChosen = chosenKind_ && std::ranges::count(chosenKind_->extensions, extension);
    const CVexaDocTemplate& fitting = fitsChosen ? *chosenKind_ : app().documents.templateForFile(typed);
    if (&fitting != kind()) SetKind(fitting);
}

void CAddFileToProjectDlg::refreshFormats() {
    const CVexaDocTemplate& chosen = *kind();
    const std::string before = format();
    format_->clear();
    if (chosen.formats)
        for (const auto& [text, key] : chosen.formats(names()))
            format_->add(text, key);
    format_->setEnabled(format_->count() > 0);
    if (!format_->isEnabled()) return format_->add("N/A", "");
    if (!format_->SelectByName(before)) format_->SelectByName(chosen.preferredFormat(names()));
}

void CAddFileToProjectDlg::browse() {
    std::string base = folderOfLocation(app().project->file(), location());
    QStringList chosen = QFileDialog::getOpenFileNames(this, "Open", toQt(path::full(base)), "All Files (*)");
    if (chosen.isEmpty()) return;
    // The library may just be where the last files were, and one from elsewhere would be locked as a part of it.
    const auto withLinksFollowed = [](std::string_view folder) { return files::target(folder) + '/'; };
    if (!withLinksFollowed(path::folderOf(fromQt(chosen.first()))).starts_with(withLinksFollowed(base))) {
        location_->setCurrentIndex(app().one<LastLocation>().index = 0);
        base = folderOfLocation(app().project->file(), location());
    }
    for (QString& name : chosen)
        name = toQt(path::relative(fromQt(name), base));
    names_->setText(chosen.join("; "));
    names_->selectAll();
    names_->setFocus();
    areNamesUnchecked_ = false;
}

bool CAddFileToProjectDlg::takeInput() {
    if (names().empty()) return refuse(names_);
    if (!location_ || !areNamesUnchecked_) return true;
    const std::string base = folderOfLocation(app().project->file(), location());
    for (const std::string& name : splitFileList(names(), base)) {
        if (files::exists(path::full(name, base))) continue;
        app().user.tell(name + "\nFile not found.\nCheck the file name and try again.");
        return refuse(names_);
    }
    return true;
}

std::vector<std::string> splitFileList(std::string_view list, const std::string& folder) {
    std::vector<std::string> names;
    for (const std::string& part : text::split(list, ';')) {
        const bool isName = files::exists(path::full(text::trim(part), folder));
        for (const std::string& piece : isName ? std::vector{part} : text::split(part, ','))
            if (const std::string_view name = text::trim(piece); !name.empty()) names.emplace_back(name);
    }
    return names;
}

}
