#include "wevo/engine/engine.h"

#include "wevo/engine/watchdog.h"
#include "wevo/sharing/values.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace {

constexpr char engineScript[] =
#include "engine.js.inc"
    ;

// Tells the user's script from ours in a stack trace.
const QString scriptName = "user-script";

// A frame is "function:line:column:file", the innermost one first.
int lineIn(const QStringList& trace) {
    for (const QString& frame : trace)
        if (frame.endsWith(scriptName)) return std::abs(frame.section(':', 1, 1).toInt());
    return 0;
}

// Half of a surrogate pair would stop a search.
QString searchable(const QString& script) { return QString::fromLatin1(script.toLatin1()); }

// Those that may be the names of members.
QJsonArray wordsOf(const QString& script) {
    static const QRegularExpression word(R"(\b[A-Za-z_]\w*)");
    QSet<QString> words;
    for (const QRegularExpressionMatch& match : word.globalMatch(searchable(script)))
        words.insert(match.captured());
    return QJsonArray::fromStringList(words.values());
}

// "function external::OnFileChanged(name)" becomes "function external$$OnFileChanged(name)". Gives the item, the event
// and the new name of each.
QList<QJsonArray> renameHandlers(QString& script, const QStringList& itemNames) {
    static const QRegularExpression head(R"(\bfunction\s+(\w+)([ \t]*::[ \t]*)(\w+)\s*\()");
    QList<QJsonArray> handlers;
    for (const QRegularExpressionMatch& match : head.globalMatch(searchable(script))) {
        if (!itemNames.contains(match.captured(1))) continue;
        const QString joint(match.capturedLength(2), '$');
        script.replace(match.capturedStart(2), joint.size(), joint);
        handlers.append({match.captured(1), match.captured(3), match.captured(1) + joint + match.captured(3)});
    }
    return handlers;
}

}

Engine& Engine::create() {
    if (!QCoreApplication::instance()) throw com::ComError(E_UNEXPECTED, u"Scripts need a program with windows.");
    const std::shared_ptr<Engine> engine(new Engine);
    Table::one().join(engine);
    return *engine;
}

Engine::Engine() {
    gate_.answer = [this](const QString& request, bool hasNews) { return answer(request, hasNews); };
    QJSEngine::setObjectOwnership(&gate_, QJSEngine::CppOwnership);
    side_ = engine_.evaluate(engineScript).call({engine_.evaluate(sharedScript()), number, engine_.newQObject(&gate_)});
}

void Engine::addNamedItem(const QString& name, IUnknown* object, bool hasGlobalMembers) {
    perform("addNamedItem", {name, fromVariant(Variant(object)), hasGlobalMembers && object});
    itemNames_.append(name);
    hasGlobalMembers_ |= hasGlobalMembers;
}

void Engine::run(QString script) {
    const Table::Use use(*this);
    const QList<QJsonArray> handlers = renameHandlers(script, itemNames_);
    if (hasGlobalMembers_) perform("borrowMembers", {listValue(wordsOf(script))});
    prepareToRun({});
    evaluate(script, scriptName);
    for (const QJsonArray& handler : handlers)
        perform("bind", handler);
}

bool Engine::hasFunction(const QString& name) { return perform("hasFunction", {name}).toBool(); }

Variant Engine::call(const QString& function, const VARIANT& argument) {
    return toVariant(perform("call", {function, fromVariant(argument)}));
}

QJsonValue Engine::apply(const QJsonValue& function, const QJsonValue& self, const QJsonArray& values) {
    return perform("apply", {function, self, listValue(values)});
}

void Engine::raise(Event event) {
    try {
        perform("raise", {event.toValue()});
    } catch (const ScriptError&) {
        // The source of an event takes no results.
    }
}

// Runs one of the tasks of engine.js.
QJsonValue Engine::perform(const char* task, const QJsonArray& values) {
    const Table::Use use(*this);
    prepareToRun(listValue(values));
    gate_.nextTask = toJson({{"task", task}, {"values", listValue(values)}});
    const QJsonValue result = fromJson(evaluate("$perform()", {}).toString()).value("value");
    if (result.isArray()) Table::one().receive(*this, collectNews(false));
    return result;
}

QJSValue Engine::evaluate(const QString& program, const QString& fileName) {
    QStringList trace;
    bool isInterrupted = false;
    const QJSValue result = watched([&] {
        const QJSValue result = engine_.evaluate(program, fileName, 1, &trace);
        isInterrupted = engine_.isInterrupted();
        return result;
    });
    const bool isUnparsable =
        result.errorType() == QJSValue::SyntaxError && trace.isEmpty() && result.property("stack").toString().isEmpty();
    if (trace.isEmpty() && !isUnparsable && !(isInterrupted && result.isError())) return result;

    ScriptError error{"Error", "The script has run for too long"};
    if (!isInterrupted) {
        watched([&] { // the texts may come from the script's functions
            if (result.isError()) error.name = result.property("name").toString();
            error.message = (result.isError() ? result.property("message") : result).toString();
            return QJSValue();
        });
    }
    error.line = std::max((isUnparsable ? result.property("lineNumber").toInt() : lineIn(trace)) - 1, 0);
    throw error;
}

QString Engine::answer(const QString& request, bool hasNews) {
    const Watchdog::Pause pause(*watchdog_);
    if (hasNews) Table::one().receive(*this, collectNews(false));
    const QJsonObject answer = carryOut(fromJson(request));
    prepareToRun(answer["value"]);
    return toJson(answer);
}

// The news go in by a call of their own, which the script's deadline can't cut off in the middle.
void Engine::prepareToRun(const QJsonValue& value) {
    const QJsonObject news = Table::one().newsFor(*this, value);
    if (!news.isEmpty()) watched([&] { return side_.property("takeNews").call({toJson(news)}); });
    Table::one().willRun(*this);
}

QJsonObject Engine::collectNews(bool ofAll) {
    return fromJson(watched([&] { return side_.property("collectNews").call({ofAll}); }).toString());
}

template <class Run> QJSValue Engine::watched(const Run& run) {
    Watchdog watchdog(engine_);
    const QScopedValueRollback innermost(watchdog_, &watchdog);
    return run();
}
