#pragma once
// Shows the manual: a folder of pages with "index.htm" as its contents and "keywords.txt" as its index, whose lines are
// like "C1006=errors.htm#C1006", or "C1006 (C)=..." for what it means in C only.

#include <QDialog>

class QLineEdit;
class QListWidget;
class QTextBrowser;

namespace vexa {

class HelpWindow : public QDialog {
public:
    HelpWindow(const std::string& folder, QWidget* parent);

    void showPage(const QString& page);                   // the contents when there is no such page
    void showKeyword(const QString& keyword, bool isOfC); // the index at that word when it has no page

private:
    QWidget* newButtons();
    void readIndex();
    void scrollIndexTo(const QString& word);

    const QString folder_;
    QLineEdit* word_;
    QListWidget* index_;
    QTextBrowser* page_;
};

}
