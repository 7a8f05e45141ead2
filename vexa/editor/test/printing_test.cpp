#include "vexa/editor/test/editing.h"
#include "vexa/editor/views/printing.h"

#include <QComboBox>
#include <QPaintEngine>
#include <QPrintEngine>
#include <QPrinter>
#include <QRadioButton>
#include <QSpinBox>

using namespace vexa;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

namespace {

// A printer that notes the texts of each page, and leaves all measures to one that makes a PDF file.
class NotingPrinter : public QPrinter {
public:
    NotingPrinter() { setEngines(&engine_, &engine_); }

    struct Engine : QPrintEngine, QPaintEngine {
        Engine() : QPaintEngine(AllFeatures) { measures.setOutputFormat(PdfFormat); }
        void setProperty(PrintEnginePropertyKey key, const QVariant& value) override {
            if (key == serverOptions) options = value;
            measures.printEngine()->setProperty(key, value);
        }
        QVariant property(PrintEnginePropertyKey key) const override {
            return key == serverOptions ? options : measures.printEngine()->property(key);
        }
        int metric(PaintDeviceMetric which) const override { return measures.printEngine()->metric(which); }
        PrinterState printerState() const override { return isActive() ? Active : Idle; }
        bool abort() override { return true; }
        bool newPage() override { return pages.emplace_back(), true; }
        bool begin(QPaintDevice*) override { return newPage(); }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState&) override {}
        void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
        void drawPath(const QPainterPath&) override {}
        void drawPolygon(const QPointF*, int, PolygonDrawMode) override {}
        void drawTextItem(const QPointF&, const QTextItem& item) override {
            EXPECT_EQ(painter()->pen().color(), Qt::black);
            pages.back() += item.text().trimmed().toStdString() + "|";
        }

        static constexpr auto serverOptions = PrintEnginePropertyKey(0xfe00);
        QVariant options;
        QPrinter measures{HighResolution};
        std::vector<std::string> pages;
    };
    const std::vector<std::string>& pages() const { return engine_.pages; }

private:
    Engine engine_;
};

}

using Printing = Editing;

TEST_F(Printing, PagesHaveTheirNumbersAndTheirShareOfTheText) {
    open({{"main.kbs", lines(300)}});
    NotingPrinter all, some;
    print(editor(), document().path(), all);
    ASSERT_GT(all.pages().size(), 4u);
    EXPECT_THAT(all.pages().back(), HasSubstr("' line 300|"));
    some.setPrintRange(QPrinter::PageRange);
    some.setFromTo(3, 4);
    some.printEngine()->setProperty(NotingPrinter::Engine::serverOptions, QStringList{"page-ranges", "3-4", "a", "b"});
    print(editor(), document().path(), some);
    EXPECT_THAT(some.pages(), ElementsAre(AllOf(all.pages()[2], StartsWith("main.kbs|3|")), all.pages()[3]));
    EXPECT_EQ(some.printEngine()->property(NotingPrinter::Engine::serverOptions), QStringList({"a", "b"}));

    QPrinter pdf(QPrinter::HighResolution);
    pdf.setOutputFileName(QString::fromStdString(ide.home / "main.pdf"));
    print(editor(), document().path(), pdf);
    EXPECT_THAT(files::readText(ide.home / "main.pdf"), HasSubstr(text::format("/Count %d", all.pages().size())));
}

TEST_F(Printing, ALineGoesOnOverPages) {
    std::string words;
    for (int word = 1; word <= 9999; ++word)
        words += text::format("w%d ", word);
    open({{"notes.txt", "first\n" + words + "\nlast"}});
    NotingPrinter printer;
    print(editor(), document().path(), printer);
    EXPECT_GT(printer.pages().size(), 10u);
    std::string printed;
    for (const std::string& page : printer.pages())
        for (const std::string& piece : text::split(page, '|'))
            if (piece.starts_with('w')) printed += piece + " ";
    EXPECT_EQ(printed, words);
    EXPECT_THAT(printer.pages().back(), HasSubstr("|last|"));
}

TEST_F(Printing, APageOfTinyLettersHasEachOnce) {
    app().preferences.font.EditorFontSize = 2;
    std::string letters;
    for (int letter = 0; letter < 50000; ++letter)
        letters += "€";
    open({{"notes.txt", letters}});
    NotingPrinter printer;
    print(editor(), document().path(), printer);
    std::string printed;
    for (const std::string& page : printer.pages())
        for (const std::string& piece : text::split(page, '|'))
            if (piece.starts_with("€")) printed += piece;
    EXPECT_EQ(printed.size(), letters.size());
}

TEST_F(Printing, ASelectionPrintsAlone) {
    open({{"notes.txt", ""}});
    set("one\ntwo^three\nfour|five\n");
    app().preferences.pageSetup.header.format = "L%cC%rR";
    app().preferences.pageSetup.footer.format = "";
    NotingPrinter printer;
    printer.setPrintRange(QPrinter::Selection);
    print(editor(), document().path(), printer);
    EXPECT_THAT(printer.pages(), ElementsAre("L|C|R|2|three|3|four|"));
}

TEST_F(Printing, AWordThatWasSearchedForIsNotMeantAlone) {
    open({{"notes.txt", ""}});
    DialogAnswers dialogs;
    for (const auto& [text, choice] : {std::pair("one ^two|\n", "printAll"), {"^one\ntwo|\n", "printSelection"}}) {
        set(text);
        dialogs.expect("Print", [choice = choice](QWidget& dialog) {
            EXPECT_TRUE(dialog.findChild<QRadioButton*>(choice)->isChecked());
            click(dialog, "Cancel");
        });
        ide.run(Command::print);
    }
}

TEST_F(Printing, CopiesAreForOneFile) {
    open({{"notes.txt", "text"}});
    DialogAnswers dialogs;
    for (const char* button : {"Print", "Cancel"}) {
        dialogs.expect("Print", [button](QWidget& dialog) {
            auto& printers = *dialog.findChild<QComboBox*>("printers");
            printers.setCurrentIndex(printers.count() - 1); // a PDF file
            dialog.findChild<QLineEdit*>("filename")->setText("notes.pdf");
            auto& copies = *dialog.findChild<QSpinBox*>("copies");
            EXPECT_EQ(copies.value(), 1);
            copies.setValue(3);
            click(dialog, button);
        });
        ide.run(Command::print);
    }
}

TEST_F(Printing, MarginsThatLeaveNoRoomPrintNothing) {
    open({{"notes.txt", "text"}});
    for (const std::array margins : {std::array{12, 150, 12, 150}, {999, 12, 12, 12}}) {
        app().preferences.pageSetup.margins = margins;
        NotingPrinter printer;
        print(editor(), document().path(), printer);
        EXPECT_THAT(printer.pages(), IsEmpty());
    }
    EXPECT_THAT(ide.user.heard, AllOf(SizeIs(2), Each("Can not start printer document.")));
}
