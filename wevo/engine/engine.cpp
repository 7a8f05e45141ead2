#include "wevo/engine/engine.h"

#include "wevo/engine/watchdog.h"
#include "wevo/sharing/values.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace {

constexpr char safetyScript[] =
#include "safety.js.inc"
    ;
constexpr char gapsScript[] =
#include "gaps.js.inc"
    ;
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
    engine_.evaluate(safetyScript);
    side_ =
        engine_.evaluate(engineScript)
            .call({engine_.evaluate(sharedScript()), number, engine_.newQObject(&gate_), engine_.evaluate(gapsScript)});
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
    const Variant result = toVariant(perform("call", {function, fromVariant(argument)}));
    if (failure_) throw *std::exchange(failure_, {});
    return result;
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
    const QJSValue result = watched([&] { return engine_.evaluate(program, fileName, 1, &trace); });
    const bool isStopped = wasStopped_ && result.isError();
    const bool isUnparsable =
        result.errorType() == QJSValue::SyntaxError && trace.isEmpty() && result.property("stack").toString().isEmpty();
    if (trace.isEmpty() && !isUnparsable && !isStopped) return result;

    ScriptError error = errorOf(result);
    // Where the engine was interrupted it has no line, and newer ones give any number.
    const int line = isUnparsable ? result.property("lineNumber").toInt() : wasStopped_ ? 0 : lineIn(trace);
    if (line) error.line = line - 1;
    throw error;
}

ScriptError Engine::errorOf(const QJSValue& thrown) {
    ScriptError error{"Error", "The script has run for too long", ScriptError::unknownLine};
    if (wasStopped_) return error;
    watched([&] { // the texts may come from the script's functions
        if (thrown.isError()) error.name = thrown.property("name").toString();
        error.message = (thrown.isError() ? thrown.property("message") : thrown).toString();
        return QJSValue();
    });
    return error;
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
    Table::one().willRun(*this);
    if (!news.isEmpty()) exchange("takeNews", toJson(news));
}

QJsonObject Engine::collectNews(bool ofAll) { return fromJson(exchange("collectNews", ofAll)); }

// It runs the script's getters and setters, and often for somebody who can't take a failure. So that is kept until
// the next call from outside, for then a result is wanted that may lack something.
QString Engine::exchange(const char* task, const QJSValue& argument) {
    const QJSValue answer = watched([&] { return side_.property(task).call({argument}); });
    if (answer.isString()) return answer.toString();
    if (!failure_) failure_ = errorOf(answer);
    return {};
}

template <class Run> QJSValue Engine::watched(const Run& run) {
    Watchdog watchdog(engine_);
    const QScopedValueRollback innermost(watchdog_, &watchdog);
    const QJSValue result = run();
    wasStopped_ = engine_.isInterrupted();
    return result;
}
