#include "vexa/panes/output/output_window.h"

#include "common/look/look.h"
#include "system/text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/corner_buttons.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QScrollBar>
#include <bit>

namespace vexa {

namespace {

enum Style { plainStyle = 0, resultStyle = 2, linkStyle = 3 };
constexpr QColor resultText{0xFF, 0xDB, 0xA3}, resultBackground{0, 0, 0x80};
constexpr std::string_view settingsLink = "Project Settings Dialog";

// The first line of a text, with its line feed; the text keeps the rest.
std::string_view takeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
    text.remove_prefix(line.size());
    return line;
}

bool showsLines(const OutputLines::File& file) {
    const Ref<IPlixItem> item = app().project ? app().project->FindItem(file.fullPath) : nullptr;
    if (!item) return false;
    const CVexaDocTemplate& kind = app().documents.GetTemplateByKind(typeOf(*item));
    return kind.hasText() || kind.kind == "xtext";
}

}

COutput& outputWindow() { return *static_cast<COutput*>(app().frame().pane(Command::outputPane).content()); }

COutput::COutput() : predecessor_(std::exchange(app().output, this)) {
    app().addSettings([this](CSettingsHelper& preferences) { settings_.exchange(preferences); });
    setFrameShape(StyledPanel);
    send(SCI_SETUNDOCOLLECTION, false);
    SetReadOnly(true);
    defineStyles();
    applyColours();
    addCommands();
    addCornerButtons(this, PreferencesPage::output, Command::stickToBottom);

    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] {
        app().attempt([this] { showWaiting(); });
        app().commands.update();
    });
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this,
            [this](int value) { isAtBottom_ = value >= verticalScrollBar()->maximum(); });
    connect(this, &COutput::SCN_UPDATEUI, this, [this] { colourCaret(); });
    connect(this, &COutput::SCN_HOTSPOTRELEASECLICK, this, [] { app().commands.post(Command::projectSettings); });
}

COutput::~COutput() { app().output = predecessor_; }

void COutput::defineStyles() {
    setStyleFont(STYLE_DEFAULT, look::fixedFont());
    send(SCI_SETSELFORE, true, look::colours::text);
    send(SCI_SETMARGINTYPEN, 0, SC_MARGIN_BACK);
    send(SCI_SETMARGINWIDTHN, 0, 16);
    send(SCI_SETMARGINCURSORN, 0, SC_CURSORARROW);
    for (int marker = 0; marker <= resultMarker; ++marker)
        send(SCI_MARKERDEFINE, marker, SC_MARK_BACKGROUND);
    send(SCI_MARKERSETBACK, resultMarker, resultBackground);
}

void COutput::applyColours() {
    send(SCI_STYLESETBACK, STYLE_DEFAULT, settings_.colours[OutputSettings::background]);
    send(SCI_STYLESETFORE, STYLE_DEFAULT, settings_.colours[OutputSettings::foreground]);
    send(SCI_STYLECLEARALL);
    send(SCI_STYLESETFORE, resultStyle, resultText);
    send(SCI_STYLESETFORE, linkStyle, QColor(Qt::blue));
    send(SCI_STYLESETUNDERLINE, linkStyle, true);
    send(SCI_STYLESETHOTSPOT, linkStyle, true);
    for (int stripe = 0; stripe < OutputSettings::stripeCount; ++stripe)
        send(SCI_MARKERSETBACK, stripe, settings_.colourOfStripe(stripe));
}

void COutput::addCommands() {
    CommandRouter& commands = app().commands;
    commands.on(this, Command::copy, [this] { Copy(); }).enabledIf([this] { return hasSelection(); });
    commands.on(this, Command::selectAll, [this] { SelectAll(); });
    commands.on(this, Command::stickToBottom, [this] { stickToBottom(); });
    commands.on(this, Command::jumpToLocation, [this] { JumpToLocation(GetCurrentLine()); }).enabledIf([this] {
        return lines_[GetCurrentLine()].isTarget();
    });
    commands.on(this, Command::contextHelp, [this] {
        const std::string keyword = helpKeyword();
        if (keyword.empty())
            ShowPaneHelp(HelpTopic::output);
        else
            ShowHelpKeyword(keyword, isFromC() ? EKvLang_C : EKvLang_Basic);
    });
    const auto togglePaths = [this] {
        OutputSettings changed = settings_;
        changed.showsShortPaths = !changed.showsShortPaths;
        apply(changed);
    };
    commands.on(this, Command::showShortPath, togglePaths).checkedIf([this] { return settings_.showsShortPaths; });

    commands.on(Command::nextResult, [this] { NextResult(); }).enabledIf([this] {
        showWaiting();
        return lines_.holdsTargets();
    });
    commands.on(Command::clearOutput, [this] { Clear(); }).enabledIf([this] {
        return app().frame().pane(Command::outputPane).IsVisible() && !IsEmpty();
    });
}

void COutput::apply(const OutputSettings& settings) {
    showWaiting();
    const bool hadShortPaths = std::exchange(settings_, settings).showsShortPaths;
    applyColours();
    if (settings_.showsShortPaths != hadShortPaths) renderAgain();
}

void COutput::Print(std::string_view text, OutputCategory category) {
    lines_.add(text, category);
    showSoon();
}

void COutput::AppendText(std::string_view text, std::function<bool()> show) {
    lines_.add(text, OutputCategory::plain, std::move(show));
    showSoon();
}

void COutput::PrintTransportHint(std::string_view message) {
    Print(text::format("%s\nTry switching to 'UDP broadcast transport' in the %s", message, settingsLink));
    linkLines_.push_back(lines_.count() - 1);
}

void COutput::EnsureTrailingNewline() {
    lines_.endLine();
    showSoon();
}

void COutput::Clear() {
    timer_.stop();
    lines_ = {};
    linkLines_.clear();
    resultLine_ = -1;
    nextLine_ = 0;
    SetText({});
    send(SCI_MARKERDELETEALL, -1);
    isAtBottom_ = true;
    app().commands.update();
}

std::string COutput::text() {
    showWaiting();
    return GetText();
}

// However slow painting is, most of the time is left to whoever prints.
void COutput::showSoon() {
    using namespace std::chrono_literals;
    if (!timer_.isActive()) timer_.start(15ms + std::min(4 * paintingTime_, 1000ms));
}

void COutput::showWaiting() {
    timer_.stop();
    const auto [firstLine, waiting] = lines_.takeWaiting();
    if (waiting.empty()) return;
    const bool wasCaretAtEnd = isCaretAtEnd();

    std::string_view rest = waiting;
    continueLine(firstLine, takeLine(rest));
    std::string shown;
    for (int line = firstLine + 1; !rest.empty(); ++line) {
        const std::string_view text = takeLine(rest);
        lines_.locate(line, text, app().project);
        lines_.render(line, text, settings_.showsShortPaths, shown);
    }
    send(SCI_ALLOCATE,
         long(std::bit_ceil(size_t(GetLength()) + shown.size() + 1))); // by itself it grows in small steps
    InsertText(GetLength(), shown);
    decorate(firstLine);

    if (wasCaretAtEnd) send(SCI_SETEMPTYSELECTION, GetLength());
    follow();
}

// The window's last line, whose beginning may be there already.
void COutput::continueLine(int line, std::string_view text) {
    const int start = PositionFromLine(line);
    const std::string begun = GetLine(line), whole = begun + std::string(text);
    std::string shown;
    lines_.locate(line, whole, app().project);
    lines_.render(line, whole, settings_.showsShortPaths, shown);
    const size_t kept = shown.starts_with(begun) ? begun.size() : 0;
    ReplaceRange({start + int(kept), GetLength()}, std::string_view(shown).substr(kept));
}

// Gives the lines their stripes and styles. Only the first one can have had any before.
void COutput::decorate(int firstLine) {
    send(SCI_MARKERDELETE, firstLine, -1);
    for (int line = firstLine; line < lines_.count(); ++line)
        if (lines_[line].stripe != OutputLines::Line::noStripe) MarkerAdd(line, lines_[line].stripe);
    for (auto line = std::ranges::lower_bound(linkLines_, firstLine); line != linkLines_.end(); ++line) {
        const int start = PositionFromLine(*line) + int(GetLine(*line).find(settingsLink));
        SetStyling({start, start + int(settingsLink.size())}, linkStyle);
    }
    if (resultLine_ >= firstLine) highlight(resultLine_);
}

// With the paths in their other form. The user's place is kept.
void COutput::renderAgain() {
    const auto placeOf = [this](int position) {
        const int line = LineFromPosition(position);
        return std::pair(line, GetLineEndPosition(line) - position);
    };
    const auto positionOf = [this](std::pair<int, int> place) {
        return std::max(GetLineEndPosition(place.first) - place.second, PositionFromLine(place.first));
    };
    const auto anchor = placeOf(GetAnchor()), caret = placeOf(GetCurrentPos());
    const int firstVisible = GetFirstVisibleLine();

    std::string shown;
    std::string_view rest = textView();
    for (int line = 0; !rest.empty(); ++line)
        lines_.render(line, takeLine(rest), settings_.showsShortPaths, shown);
    send(SCI_MARKERDELETEALL, -1); // or they would all move to the first line
    SetText(shown);
    decorate(0);

    SetSel(positionOf(anchor), positionOf(caret));
    scrollToLine(firstVisible);
}

// The window shows the end for as long as the user has neither scrolled away nor put the caret elsewhere.
void COutput::follow() {
    if (isAtBottom_ && isCaretAtEnd()) send(SCI_SETFIRSTVISIBLELINE, GetLineCount());
}

void COutput::stickToBottom() {
    showWaiting();
    MoveCaret(GetLength());
    isAtBottom_ = true;
    follow();
}

bool COutput::JumpToLocation(int line) {
    showWaiting();
    if (line < 0 || line >= lines_.count()) return false;
    const OutputLines::Line target = lines_[line]; // a script that is told of the jump may clear the window
    if (!showTarget(target)) return false;
    showWaiting();
    if (line >= lines_.count() || !lines_[line].isTarget()) return true;

    send(SCI_SETEMPTYSELECTION, GetCurrentPos());
    highlight(line);
    nextLine_ = line + 1;
    if (const int row = line - GetFirstVisibleLine(); row < 0 || row >= LinesOnScreen()) CentreLine(line);
    return true;
}

bool COutput::showTarget(const OutputLines::Line& line) {
    if (line.action) return (*line.action)();
    return line.file && app().documents.ShowSourceLine(line.file->fullPath, lines_.sourceLineNow(line).number,
                                                       {.centre = true, .mark = true, .animate = true});
}

void COutput::NextResult() {
    showWaiting();
    for (int attempts = lines_.count(); attempts > 0; --attempts) {
        if (nextLine_ >= lines_.count()) nextLine_ = 0;
        const int line = nextLine_++;
        const OutputLines::Line& target = lines_[line];
        const bool isThere = target.file && showsLines(*target.file) && !lines_.sourceLineNow(target).isDeleted;
        if ((target.action || isThere) && JumpToLocation(line)) return;
    }
}

void COutput::highlight(int line) {
    if (resultLine_ >= 0) {
        MarkerDelete(resultLine_, resultMarker);
        SetStyling(rangeOfLine(resultLine_), plainStyle);
    }
    resultLine_ = line;
    MarkerAdd(line, resultMarker);
    SetStyling(rangeOfLine(line), resultStyle);
    colourCaret();
}

void COutput::colourCaret() {
    const QColor colour = GetCurrentLine() == resultLine_ ? resultText : settings_.colours[OutputSettings::foreground];
    if (std::exchange(caretColour_, colour) != colour) send(SCI_SETCARETFORE, colour);
}

// "main.kbs(34): error C1013: undeclared identifier 'zz'"
std::string COutput::helpKeyword() const {
    constexpr std::string_view introduction = "error ";
    const std::string line = GetLine(GetCurrentLine());
    if (line.starts_with("Linker error:")) return "Messages of the linker"; // which have no numbers
    const auto location = ParseOutputLocation(line);                        // whose path may have the word, too
    const std::string_view message = location ? location->text : line;
    const size_t start = message.find(introduction), end = message.find(':', start);
    if (end == message.npos) return {};
    return std::string(message.substr(0, end).substr(start + introduction.size()));
}

// The C compiler writes "main.kc(12) : error C1002", the other one no blank.
bool COutput::isFromC() const {
    const std::string line = GetLine(GetCurrentLine());
    const auto location = ParseOutputLocation(line);
    return location && std::string_view(line.data(), location->text.data()).ends_with(" :");
}

void COutput::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return CScintillaCtrl::keyPressEvent(event);
    app().commands.run(Command::jumpToLocation, this);
}

// The first click has put the caret there.
void COutput::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !app().commands.run(Command::jumpToLocation, this))
        CScintillaCtrl::mouseDoubleClickEvent(event);
}

void COutput::contextMenuEvent(QContextMenuEvent* event) {
    const QPoint point = event->pos();
    if (event->reason() == QContextMenuEvent::Mouse && !hasSelection())
        send(SCI_SETEMPTYSELECTION, send(SCI_POSITIONFROMPOINT, point.x(), point.y()));
    const Menu menu{
        Command::copy, {Command::clearOutput, "Clear"}, {}, Command::jumpToLocation, Command::showShortPath};
    app().commands.showContextMenu(this, menu, event->globalPos());
}

void COutput::paintEvent(QPaintEvent* event) {
    QElapsedTimer clock;
    clock.start();
    CScintillaCtrl::paintEvent(event);
    paintingTime_ = std::chrono::milliseconds(clock.elapsed());
}

void COutput::resizeEvent(QResizeEvent* event) {
    const bool wasAtBottom = isAtBottom_;
    CScintillaCtrl::resizeEvent(event);
    isAtBottom_ |= wasAtBottom;
    follow();
}

}
