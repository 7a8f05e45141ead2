#include "vexa/editor/views/printing.h"

#include "common/look/qt_text.h"
#include "system/path.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/wait_cursor.h"
#include "vexa/shell/widgets/colours.h"
#include "vexa/shell/widgets/stored_font.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPushButton>

namespace vexa {

namespace {

using Editor = CSourceEditCtrlBase;

// It remembers the user's choices until the IDE ends.
struct ApplicationPrinter : QPrinter {
    ApplicationPrinter() : QPrinter(HighResolution) {}
};

// The header or the footer. It takes two lines: its text, and a gap with the outline.
class Band {
public:
    Band(const PageSetup::Line& line, const QPrinter& printer)
        : line_(line), font_(toQFont(line.font), &printer),
          height_(line.format.empty() ? 0 : QFontMetrics(font_, &printer).lineSpacing()) {}

    int height() const { return height_; }

    void draw(QPainter& painter, const QRect& body, int top, int outline, const std::string& path, int page) const {
        if (!height_) return;
        const QColor colour = toQColor(line_.colour);
        painter.setFont(font_);
        painter.setPen(QPen(colour, painter.device()->logicalDpiY() / 144.0));
        const PageHeader texts = FormatPageHeader(line_.format, path, page);
        const QRect band(body.left(), top, body.width(), height_);
        painter.drawText(band, Qt::AlignLeft | Qt::TextDontClip, toQt(texts.left));
        painter.drawText(band, Qt::AlignHCenter | Qt::TextDontClip, toQt(texts.centre));
        painter.drawText(band, Qt::AlignRight | Qt::TextDontClip, toQt(texts.right));
        if (line_.isOutlined) painter.drawLine(body.left(), outline, body.right(), outline);
    }

private:
    const PageSetup::Line& line_;
    const QFont font_;
    const int height_;
};

// Qt has the print server choose from a list of pages, too, but only the chosen ones get there.
void dropServersChoice(QPrintEngine& engine) {
    constexpr auto serverOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00); // names and values
    QStringList options = engine.property(serverOptions).toStringList();
    const qsizetype pages = options.indexOf("page-ranges");
    if (pages < 0) return;
    options.remove(pages, 2);
    engine.setProperty(serverOptions, options);
}

class PrintJob {
public:
    PrintJob(const Editor& editor, const std::string& path, QPrinter& printer)
        : printer_(printer), path_(path), copy_(editor.language()) {
        printer.setFullPage(true);
        printer.setDocName(toQt(path));
        body_ = insideMargins().adjusted(0, 2 * header_.height(), 0, -2 * footer_.height());
        copyText(editor);
    }

    bool run() {
        QPainter painter;
        if (!hasRoom() || !painter.begin(&printer_)) return false;
        painter.setLayoutDirection(Qt::LeftToRight); // also of lines that begin with Hebrew or Arabic
        const QPageRanges pages = printer_.printRange() == QPrinter::PageRange ? printer_.pageRanges() : QPageRanges();
        if (!pages.isEmpty()) dropServersChoice(*printer_.printEngine());
        bool isFirst = true;
        for (int page = 1; start_ < copy_.GetLength() && (pages.isEmpty() || page <= pages.lastPage()); ++page) {
            const bool isPrinted = pages.isEmpty() || pages.contains(page);
            if (isPrinted && !std::exchange(isFirst, false)) printer_.newPage();
            if (isPrinted) drawBands(painter, page);
            if (!formatPage(painter, isPrinted)) {
                printer_.abort();
                return false;
            }
        }
        return painter.end();
    }

private:
    // The margins are never less than what the printer can't reach.
    QRect insideMargins() const {
        QPageLayout layout = printer_.pageLayout();
        layout.setUnits(QPageLayout::Millimeter);
        const QMarginsF least = layout.minimumMargins();
        const auto pixels = [this](size_t side, qreal unreachable) {
            const qreal millimetres = std::clamp<qreal>(setup_.margins[side], unreachable, 9999);
            return qRound(millimetres * printer_.resolution() / 25.4);
        };
        return layout.fullRectPixels(printer_.resolution()) - QMargins(pixels(0, least.left()), pixels(1, least.top()),
                                                                       pixels(2, least.right()),
                                                                       pixels(3, least.bottom()));
    }

    // The editor itself would print its markers and matches, and only whole lines. The lines before a selection stay,
    // so that its lines have their numbers.
    void copyText(const Editor& editor) {
        std::string text = editor.GetText();
        if (printer_.printRange() == QPrinter::Selection) {
            const TextRange selection = editor.selection();
            start_ = editor.PositionFromLine(editor.LineFromPosition(selection.start));
            text = editor.GetText({0, start_}) + editor.GetSelText();
        }
        copy_.load(text);
        copy_.styleUpTo(copy_.GetLength());
        QObject::disconnect(&copy_, &Editor::SCN_STYLENEEDED, nullptr, nullptr); // pieces of lines keep their styles
        copy_.send(Editor::SCI_SETUNDOCOLLECTION, false);
        copy_.send(Editor::SCI_SETPRINTCOLOURMODE, Editor::SC_PRINT_BLACKONWHITE);
        copy_.send(Editor::SCI_SETPRINTWRAPMODE, Editor::SC_WRAP_WORD);
        copy_.send(Editor::SCI_SETEXTRADESCENT, leading());
    }

    // Without it the paper of the next line covers underscores.
    int leading() const { return printer_.resolution() / 72; }

    bool hasRoom() const {
        const QFontMetrics metrics(editorFont(), &printer_);
        return body_.height() > metrics.lineSpacing() + leading() &&
               body_.width() > metrics.horizontalAdvance("99999 WW");
    }

    void drawBands(QPainter& painter, int page) const {
        const int top = body_.top(), bottom = body_.bottom() + 1;
        header_.draw(painter, body_, top - 2 * header_.height(), top - header_.height() / 2, path_, page);
        footer_.draw(painter, body_, bottom + footer_.height(), bottom + footer_.height() / 2, path_, page);
    }

    // False when the page takes no text. For each page the component lays out all of a line, so of a huge one it gets
    // no more than a page can take.
    bool formatPage(QPainter& painter, bool isDrawn) {
        constexpr int most = 1 << 15;
        const int line = copy_.LineFromPosition(start_), lineStart = copy_.PositionFromLine(line);
        if (start_ - lineStart >= most) {
            copy_.DeleteRange({lineStart, start_});
            start_ = lineStart;
        }
        const auto cut = int(copy_.send(Editor::SCI_POSITIONAFTER, start_ + most - 1)); // in no character
        const bool isHuge = copy_.GetLineEndPosition(line) > cut;
        if (isHuge) copy_.InsertText(cut, "\n");
        const int end = format(painter, isDrawn, {start_, isHuge ? cut : copy_.GetLength()});
        if (isHuge) copy_.DeleteRange({cut, cut + 1});
        const int next = isHuge ? std::min(end, cut) : end;
        return std::exchange(start_, next) < next;
    }

    // Gives the end of what the page takes. In a line that goes on before and behind the page, the component adds what
    // stands before it once more. That shows when it begins a character later.
    int format(QPainter& painter, bool isDrawn, TextRange range) {
        const auto endFrom = [&](int start, bool draws) {
            painter.save();
            const long end = copy_.SendScintilla(Editor::SCI_FORMATRANGE, draws, &painter, body_, start, range.end);
            painter.restore();
            return int(end);
        };
        const int end = endFrom(range.start, isDrawn);
        const int before = range.start - copy_.PositionFromLine(copy_.LineFromPosition(range.start));
        return before && endFrom(range.start + 1, false) != end ? end - before : end;
    }

    QPrinter& printer_;
    const std::string& path_;
    const PageSetup& setup_ = app().preferences.pageSetup;
    const Band header_{setup_.header, printer_}, footer_{setup_.footer, printer_};
    QRect body_;
    Editor copy_;
    int start_ = 0; // of the next page
};

}

void print(const Editor& editor, const std::string& path, QPrinter& printer) {
    const bool isPrinted = [&] {
        const WaitCursor waiting;
        return PrintJob(editor, path, printer).run();
    }();
    if (!isPrinted) app().user.tell("Can not start printer document.", User::Sign::error);
}

void askAndPrint(const Editor& editor, const std::string& path) {
    QPrinter& printer = app().one<ApplicationPrinter>();
    const QFileInfo last(printer.outputFileName()), source(toQt(path));
    if (!last.filePath().isEmpty() && printer.docName() != toQt(path))
        printer.setOutputFileName(last.path() + '/' + source.completeBaseName() + ".pdf");
    printer.setDocName(source.fileName()); // of which the dialog makes the name of a PDF file
    printer.setFromTo(1, 1);
    // The dialog hides this choice behind "Options", and a word may be selected because it was searched for.
    printer.setPrintRange(editor.SelectionSpansLines() ? QPrinter::Selection : QPrinter::AllPages);
    QPrintDialog dialog(&printer, &app().frame());
    dialog.setOption(QPrintDialog::PrintSelection, editor.hasSelection());
    const QPointer isOpen(&editor);
    if (dialog.exec() != QDialog::Accepted || !isOpen) return;
    print(editor, path, printer);
    printer.setCopyCount(1); // for the next file
}

void showPrintSetup() {
    QPrintDialog dialog(&app().one<ApplicationPrinter>(), &app().frame());
    dialog.setWindowTitle("Print Setup");
    dialog.setOption(QPrintDialog::PrintPageRange, false);
    if (auto* buttons = dialog.findChild<QDialogButtonBox*>({}, Qt::FindDirectChildrenOnly))
        buttons->button(QDialogButtonBox::Ok)->setText("OK");
    dialog.exec();
}

}
