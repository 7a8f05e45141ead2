#include "wevo/sharing/values.h"

#include "common/look/qt_text.h"
#include "system/dispatch.h"
#include "wevo/sharing/table.h"

namespace {

struct IScriptValue : Interface<IUnknown, "{96C2E0D7-41AB-4D85-B3F8-5A7E19D40C62}"> {
    virtual QJsonValue value() const = 0;
};

// What no VARIANT has a type for: an entry of the table, or a date.
class ScriptValue : public com::Object<IScriptValue> {
public:
    explicit ScriptValue(const QJsonValue& value) : value_(value), entry_(Table::one().entryIn(value)) {
        if (entry_) ++entry_->variants;
    }
    ~ScriptValue() {
        if (entry_ && --entry_->variants == 0) Table::one().sweepSoon();
    }
    QJsonValue value() const override { return value_; }

private:
    QJsonValue value_;
    Entry* entry_;
};

std::u16string wide(const QJsonValue& text) { return text.toString().toStdU16String(); }

bool isWhole(const QJsonValue& value) { return value.isDouble() && value.toDouble() == value.toInt(); }

Variant objectVariant(const Ref<IUnknown>& object) {
    const Ref<IDispatch> dispatch = object.as<IDispatch>();
    Variant variant(dispatch ? dispatch.get() : object.get());
    if (dispatch) variant.vt = VT_DISPATCH;
    return variant;
}

QJsonValue fromReal(double value) {
    if (value == 0 && std::signbit(value)) return QJsonArray{"number", "-0"};
    return std::isfinite(value) ? QJsonValue(value) : QJsonArray{"number", toQt(com::textOf(Variant(value)).view())};
}

QJsonValue fromObject(const Ref<IUnknown>& object) {
    if (!object) return QJsonValue::Null;
    if (const Ref<IScriptValue> own = object.as<IScriptValue>()) return own->value();
    return sharedValue(Table::one().entryOf(*object).id);
}

QJsonValue fromSafeArray(const SAFEARRAY* array) {
    QJsonArray values;
    for (LONG number : safeArrayNumbers(array))
        values.append(number);
    for (const std::u16string& text : safeArrayTexts(array))
        values.append(toQt(text));
    return listValue(values);
}

}

Variant toVariant(const QJsonValue& value) {
    if (value.isNull()) return VARIANT{VT_NULL, {0}};
    if (value.isBool()) return value.toBool();
    if (value.isString()) return wide(value);
    if (value.isDouble()) return isWhole(value) ? Variant(LONG(value.toInt())) : Variant(value.toDouble());
    const QString tag = value[0].toString();
    if (tag == u"number") return std::strtod(qPrintable(value[1].toString()), nullptr);
    if (tag != u"shared" && tag != u"date") return {};
    const Entry* entry = Table::one().entryIn(value);
    return objectVariant(entry && entry->object ? entry->object : com::make<ScriptValue>(value).as<IUnknown>());
}

QJsonValue fromVariant(const VARIANT& value) {
    if (value.vt & VT_ARRAY) return fromSafeArray(value.parray);
    switch (value.vt) {
    case VT_NULL: return QJsonValue::Null;
    case VT_BOOL: return value.boolVal != VARIANT_FALSE;
    case VT_UI1: return value.bVal;
    case VT_I2: return value.iVal;
    case VT_I4:
    case VT_ERROR: return value.lVal;
    case VT_UI4: return qint64(value.ulVal);
    case VT_R8: return fromReal(value.dblVal);
    case VT_BSTR: return toQt(bstrView(value.bstrVal));
    case VT_DISPATCH:
    case VT_UNKNOWN: return fromObject(value.punkVal);
    default: return QJsonArray{"undefined"};
    }
}

QJsonValue listValue(const QJsonArray& values) { return QJsonArray{"list", values}; }

Variant toSafeArray(const QJsonValue& value) {
    const Entry* entry = Table::one().entryIn(value);
    if (!entry || entry->kind != u"array") return {};
    std::vector<LONG> numbers;
    std::vector<std::u16string> texts;
    for (int i = 0; i < entry->members["length"].value.toInt(); ++i) {
        const QJsonValue element = entry->members[QString::number(i)].value;
        if (isWhole(element) && texts.empty())
            numbers.push_back(element.toInt());
        else if (element.isString() && numbers.empty())
            texts.push_back(wide(element));
        else
            return {};
    }
    Variant array;
    array.parray = texts.empty() ? safeArrayOf(numbers) : safeArrayOf(texts);
    array.vt = VT_ARRAY | array.parray->type;
    return array;
}
