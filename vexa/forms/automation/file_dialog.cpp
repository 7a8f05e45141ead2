#include "vexa/forms/automation/file_dialog.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "system/dual.h"

#include <QFileDialog>
#include <QRegularExpression>

namespace vexa {

namespace {

// "Texts|*.txt;*.log|All (*.*)|*.*||" gives "Texts (*.txt *.log)" and "All (*)".
QStringList nameFilters(const QString& filter) {
    static const QRegularExpression patternsAtTheEnd(R"(\s*\([^()]*\*[^()]*\)$)");
    const QStringList parts = filter.split('|');
    QStringList filters;
    for (qsizetype at = 0; at + 1 < parts.size() && !parts[at + 1].isEmpty(); at += 2) {
        const QString patterns = QString(parts[at + 1]).replace(';', ' ').replace("*.*", "*").simplified();
        filters << QString(parts[at]).remove(patternsAtTheEnd) + " (" + patterns + ")";
    }
    return filters;
}

}

std::span<const com::Member<CVexaFileDlg>> CVexaFileDlg::members() {
    using Self = CVexaFileDlg;
    using Face = IVexaFileDlg;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Face::get_IsOpen>(1),      com::setter<Self, &Face::put_IsOpen>(1),
        com::getter<Self, &Face::get_Title>(2),       com::setter<Self, &Face::put_Title>(2),
        com::getter<Self, &Face::get_BaseFolder>(3),  com::setter<Self, &Face::put_BaseFolder>(3),
        com::getter<Self, &Face::get_Filter>(5),      com::setter<Self, &Face::put_Filter>(5),
        com::getter<Self, &Face::get_FilterIndex>(6), com::setter<Self, &Face::put_FilterIndex>(6),
        com::getter<Self, &Face::get_DefaultExt>(7),  com::setter<Self, &Face::put_DefaultExt>(7),
        com::getter<Self, &Face::get_FileName>(8),    com::setter<Self, &Face::put_FileName>(8),
        com::getter<Self, &Face::get_Folder>(4),      com::method<Self, &Face::Show>(9),
    };
    return table;
}

HRESULT CVexaFileDlg::put_Filter(BSTR filter) {
    return com::guard([&] {
        filter_ = bstrView(filter);
        while (!filter_.empty() && !filter_.ends_with(u"||"))
            filter_ += u'|';
    });
}

HRESULT CVexaFileDlg::Show(VARIANT_BOOL* isConfirmed) {
    if (!isConfirmed) return com::fail(E_POINTER);
    return com::guard([&] {
        const Ref<IVexaFileDlg> held(this);
        *isConfirmed = variantBool(ask());
        return *isConfirmed ? S_OK : S_FALSE;
    });
}

bool CVexaFileDlg::ask() {
    QFileDialog dialog(look::frontWindow(), toQt(title_), toQt(folder_->GetFolder()));
    dialog.setOption(QFileDialog::DontUseNativeDialog, !isOpen_); // GNOME's overwrites where it adds an extension
    dialog.setAcceptMode(isOpen_ ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
    dialog.setFileMode(isOpen_ ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setDefaultSuffix(toQt(defaultExtension_));
    if (const QStringList filters = nameFilters(toQt(filter_)); !filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(filterIndex_, filters.front()));
    }
    dialog.selectFile(toQt(fileName_).replace('\\', '/'));
    if (dialog.exec() != QDialog::Accepted) return false;
    fileName_ = dialog.selectedFiles().value(0).toStdU16String();
    return true;
}

}
