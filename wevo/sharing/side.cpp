#include "wevo/sharing/side.h"

#include "common/look/qt_text.h"
#include "interfaces/wevo.h"
#include "wevo/sharing/values.h"

#include <QJsonDocument>

namespace {

// A member of an automation object.
class NamedMember {
public:
    NamedMember(const Ref<IUnknown>& object, const QString& name) : object_(object.as<IDispatch>()), name_(name) {
        std::u16string written = name.toStdU16String();
        char16_t* names = written.data();
        if (!object_ || FAILED(object_->GetIDsOfNames({}, &names, 1, 0, &id_))) id_ = DISPID_UNKNOWN;
    }

    bool exists() const { return id_ != DISPID_UNKNOWN; }

    // A property with an index is called like a method.
    QJsonObject get() const {
        if (!exists()) return {};
        Variant result;
        const HRESULT outcome = invoke(DISPATCH_PROPERTYGET, {}, result);
        if (outcome == DISP_E_BADPARAMCOUNT || (outcome == DISP_E_MEMBERNOTFOUND && isMethod()))
            return {{"isMethod", true}};
        return answer(outcome, result);
    }

    QJsonObject call(WORD flags, const QJsonArray& values) const {
        if (!exists()) throw ScriptError{"TypeError", "The object has no member " + name_};
        std::vector<Variant> arguments;
        for (const QJsonValue& value : values)
            arguments.push_back(toVariant(value));
        for (;;) {
            Variant result;
            UINT place = UINT(-1);
            const HRESULT outcome = invoke(flags, arguments, result, &place);
            QJsonObject answered = answer(outcome, result);
            if (outcome != DISP_E_TYPEMISMATCH || place >= arguments.size()) return answered;
            const int misfit = int(arguments.size() - 1 - place);
            const bool isUntried = arguments[misfit].vt == VT_UNKNOWN;
            if (isUntried && (arguments[misfit] = currentArray(values[misfit])).vt != VT_EMPTY) continue;
            if (arguments[misfit].vt != VT_DISPATCH) answered["misfit"] = misfit;
            return answered;
        }
    }

private:
    static Variant currentArray(const QJsonValue& value) {
        const Entry* entry = Table::one().entryIn(value);
        if (!entry || entry->kind != u"array") return {};
        Table::one().readEngine();
        return toSafeArray(value);
    }

    // With more arguments than any method takes, it is not run.
    bool isMethod() const {
        Variant result;
        return invoke(DISPATCH_METHOD, std::vector<Variant>(32), result) == DISP_E_BADPARAMCOUNT;
    }

    HRESULT invoke(WORD flags, const std::vector<Variant>& arguments, Variant& result, UINT* misfit = nullptr) const {
        std::vector<VARIANT> reversed(arguments.rbegin(), arguments.rend());
        DISPPARAMS params{reversed.data(), nullptr, UINT(reversed.size()), 0};
        com::fail(S_OK); // an older failure's text must not be taken for this one's
        return object_->Invoke(id_, {}, 0, flags, &params, &result, nullptr, misfit);
    }

    QJsonObject answer(HRESULT outcome, const Variant& result) const {
        if (SUCCEEDED(outcome)) return {{"value", fromVariant(result)}};
        com::ErrorObject error;
        com::takeErrorObject(error);
        const QString reason = toQt(com::ComError(outcome, error.description).what());
        return ScriptError{"Error", name_ + ": " + reason}.toAnswer();
    }

    Ref<IDispatch> object_;
    QString name_;
    DISPID id_ = DISPID_UNKNOWN;
};

}

QJsonObject ScriptError::toAnswer() const { return {{"error", QJsonObject{{"name", name}, {"message", message}}}}; }

QString Side::sharedScript() {
    return
#include "side.js.inc"
        ;
}

QString Side::toJson(const QJsonObject& message) { return QJsonDocument(message).toJson(QJsonDocument::Compact); }

QJsonObject Side::fromJson(const QString& text) { return QJsonDocument::fromJson(text.toUtf8()).object(); }

void Side::close() {
    subscriptions_.clear();
    Table::one().leave(*this);
}

QJsonObject Side::carryOut(const QJsonObject& request) {
    try {
        return answer(request);
    } catch (const ScriptError& error) {
        return error.toAnswer();
    } catch (const std::exception& error) {
        return ScriptError{"Error", toQt(error.what())}.toAnswer();
    }
}

QJsonObject Side::answer(const QJsonObject& request) {
    const QString verb = request["verb"].toString(), name = request["name"].toString();
    const QJsonArray values = request["values"].toArray();
    const Entry* entry = Table::one().find(request["id"].toString());
    if (!entry) throw ScriptError{"Error", "The object is gone"};
    if (verb == u"apply") {
        if (!entry->home) throw ScriptError{"TypeError", "A page's function can be called only in that page"};
        return {{"value", entry->home->apply(sharedValue(entry->id), request["self"], values)}};
    }
    if (verb == u"bind") return {{"value", bind(*entry, name.toLower())}};
    const NamedMember member(entry->object, name);
    if (verb == u"has") return {{"value", member.exists()}};
    if (verb == u"get") return member.get();
    return member.call(verb == u"put" ? DISPATCH_PROPERTYPUT : DISPATCH_METHOD | DISPATCH_PROPERTYGET, values);
}

bool Side::bind(const Entry& source, const QString& name) {
    const Ref<IWevoEventSource> names = source.object.as<IWevoEventSource>();
    GUID events;
    DISPID wanted;
    if (!names || FAILED(names->FindEvent(Bstr(name.toStdU16String()), &events, &wanted))) return false;
    if (hasLeft) return true;
    auto handler = [this, wanted, id = source.id, name](DISPID raised, const com::Arguments& arguments) {
        if (raised != wanted) return;
        Event event{id, name, {}};
        for (UINT i = 0; i < arguments.count(); ++i)
            event.values.emplace_back(arguments[i]);
        raise(std::move(event));
    };
    subscriptions_.try_emplace({source.id, name}, source.object.get(), events, handler);
    return true;
}

QJsonValue Side::Event::toValue() const {
    QJsonArray list;
    for (const Variant& value : values)
        list.append(fromVariant(value));
    return listValue({sharedValue(source), name, listValue(list)});
}
