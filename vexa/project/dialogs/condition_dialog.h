#pragma once

#include "common/platforms/description.h"
#include "vexa/project/dialogs/project_dialog.h"

class QListWidget;

namespace vexa {

// The expression that decides whether a file is compiled, typed or put together from three lists.
class CFileConditionDlg : public ProjectDialog {
public:
    CFileConditionDlg(std::string_view fileName, std::string_view condition, const CPlatformDesc& platform);
    std::string condition() const;

private:
    bool takeInput() override;
    QListWidget* newList(const QString& name, int width);
    void addName(const CPlatformDefine& definition);
    void insertWord(QString word);

    QLineEdit* const condition_;
    QListWidget *const names_, *const operators_, *const values_;
};

}
