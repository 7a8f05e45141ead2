#include "vexa/debugger/variables/watch_rows.h"

#include "common/model/value.h"
#include "system/calls.h"
#include "system/text.h"
#include "vexa/core/running/watches.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/variables/contexts.h"
#include "vexa/debugger/variables/expressions.h"

namespace vexa {

namespace {

std::optional<int> setterOf(IKvWatchValue& value) {
    const auto property = com::get(value, &IKvWatchValue::get_SrcItem).as<IKvProperty>();
    const Ref<IKvFunction> setter = property ? com::get(*property, &IKvProperty::get_Setter) : nullptr;
    return setter ? std::optional<int>(com::get(*setter, &IKvFunction::get_Syscall)) : std::nullopt;
}

class CWatchItem : public CRootVariableContext {
public:
    CWatchItem(VariableRows& rows, std::string expression)
        : CRootVariableContext(rows, nullptr, std::move(expression), nullptr) {}
    ~CWatchItem() override { cancelFetch(); }

    const LanguageDefinition& language() const override {
        return language_ ? *language_ : rows_.core.languages[EKvLang_Basic];
    }
    std::string typeText() const override { // a passed array's own type tells its true size
        return textOf(KindOf(type()) == EKvType_ArrayB ? type() : declaredType_.get());
    }
    CodeImage image() const override { return image_; }

    std::string text(int column) const override {
        if (column == VariableRows::language && !language_) return rows_.unknownText;
        return column == VariableRows::value && failure_ ? *failure_ : CRootVariableContext::text(column);
    }

    // Where both languages fail, the one that has come further says why.
    void evaluate(ULONG_PTR codeAddress, const LanguageDefinition& usual) {
        const std::optional<Failure> first = attempt(codeAddress, usual);
        if (!first) return;
        const LanguageDefinition& other =
            rows_.core.languages[codeLanguageOf(usual.kind) == EKvLang_C ? EKvLang_Basic : EKvLang_C];
        const std::optional<Failure> second = attempt(codeAddress, other);
        if (!second) return;
        const bool firstTells = !first->isIncompatible && !first->text.empty();
        reset();
        failure_ = (firstTells ? first : second)->text;
        language_ = firstTells ? &usual : &other;
    }

    void forgetProgram() {
        reset();
        compiled_ = {};
    }

private:
    struct Failure {
        std::string text;
        bool isIncompatible; // it has found a type of the other language
    };

    void reset() {
        cancelFetch();
        declaredType_ = nullptr;
        language_ = nullptr;
        image_ = CodeImage::blank;
        failure_.reset();
        target_ = {};
        setType(nullptr);
        Invalidate();
    }

    void cancelFetch() {
        cancelRead();
        if (const Ref<IKvWatch> watch = std::exchange(fetching_, nullptr)) watch->Cancel();
    }

    std::optional<Failure> attempt(ULONG_PTR codeAddress, const LanguageDefinition& language) {
        cancelFetch();
        Ref<IKvWatch>& watch = compiled_[codeLanguageOf(language.kind)];
        Ref<IKvWatchValue> prepared;
        try {
            if (!watch) watch = compileWatch(rows_.core, name_, language);
            prepared = com::call(*watch, &IKvWatch::Prepare, rows_.core.database.module(), codeAddress);
        } catch (const com::ComError& error) {
            return Failure{error.description().empty() ? "" : text::format("<%s>", text::narrow(error.description())),
                           watch && com::get(*watch, &IKvWatch::get_IsIncompatibleLanguage)};
        }
        declare(*prepared, language);
        fetch(watch);
        return std::nullopt;
    }

    // What is known without the device.
    void declare(IKvWatchValue& prepared, const LanguageDefinition& language) {
        const Ref<IKvType> type = com::get(prepared, &IKvWatchValue::get_Type);
        const EKvWatchValue kind = com::get(prepared, &IKvWatchValue::get_Kind);
        image_ = kind == EKvWatchValue_Const      ? CodeImage::constant
                 : kind == EKvWatchValue_Property ? CodeImage::property
                 : kind == EKvWatchValue_Address  ? CodeImage::variable
                                                  : CodeImage::expression;
        failure_.reset();
        if (std::exchange(language_, &language) != &language) DeleteChildItems(); // elements are named in its manner
        if (isSameType(std::exchange(declaredType_, type).get(), type.get())) return;
        setType(type);
        Invalidate();
    }

    void fetch(const Ref<IKvWatch>& watch) {
        beginRead();
        fetching_ = watch;
        const auto sink = watchSink([this, wanted = reading_.token()](HRESULT result, IKvWatchValue* value) {
            if (!wanted.expired()) SUCCEEDED(result) && value ? take(*value) : evaluationFailed(result);
        });
        watch->Fetch(&rows_.reader, sink.get());
    }

    // An index out of range has a text, an answer that didn't come has none.
    void evaluationFailed(HRESULT result) {
        com::ErrorObject error;
        if (com::takeErrorObject(error) && !error.description.empty())
            failure_ = text::format("<%s>", text::narrow(error.description));
        readFailed(result);
    }

    // The bytes of a property and of what was computed have another type than the expression.
    void take(IKvWatchValue& fetched) {
        const Ref<IKvValue> value = com::get(fetched, &IKvWatchValue::get_Value);
        if (!value) return readFailed(E_FAIL);
        setType(com::get(*value, &IKvValue::get_Type));
        target_ = {com::get(fetched, &IKvWatchValue::get_Kind),
                   uint32_t(com::get(fetched, &IKvWatchValue::get_Address)), setterOf(fetched)};
        takeBytes(bytesOf(*value));
    }

    std::array<Ref<IKvWatch>, 2> compiled_; // in BASIC and in C
    Ref<IKvWatch> fetching_;
    const LanguageDefinition* language_ = nullptr;
    Ref<IKvType> declaredType_;
    CodeImage image_ = CodeImage::blank;
    std::optional<std::string> failure_;
};

CWatchItem& watchOf(const std::unique_ptr<TreeListItem>& row) { return static_cast<CWatchItem&>(*row); }

}

void WatchRows::AddExpression(std::string_view text) { insert(top().children().size(), splitExpressions(text)); }

void WatchRows::editExpression(size_t row, std::string_view text) {
    const std::vector<std::string> typed = splitExpressions(text);
    if (typed.empty()) return;
    if (typed.front() != watchOf(top().children()[row]).name()) {
        top().DeleteItems(row, 1);
        insert(row, {typed.front()});
    }
    insert(top().children().size(), {typed.begin() + 1, typed.end()});
}

// All at once, for a project may come with any number of them.
void WatchRows::insert(size_t row, const std::vector<std::string>& expressions) {
    TreeListItem::Items watches;
    for (const std::string& expression : expressions)
        watches.push_back(std::make_unique<CWatchItem>(*this, expression));
    top().InsertItems(row, std::move(watches));
    for (size_t added = 0; added < expressions.size() && !refreshedAt_.expired(); ++added)
        watchOf(top().children()[row + added]).evaluate(codeAddress_, *language_);
}

std::string WatchRows::expressions() const {
    std::string all;
    for (const auto& row : top().children())
        all += (all.empty() ? "" : ", ") + watchOf(row).name();
    return all;
}

void WatchRows::Refresh(ULONG_PTR codeAddress, const LanguageDefinition& language) {
    endStop();
    refreshedAt_ = stop();
    codeAddress_ = codeAddress;
    language_ = &language;
    for (const auto& row : top().children())
        watchOf(row).evaluate(codeAddress, language);
}

void WatchRows::ClearHighlighting() {
    before_.clear();
    for (const auto& row : top().children())
        watchOf(row).ClearHighlighting();
}

void WatchRows::forgetProgram() {
    endStop();
    for (const auto& row : top().children())
        watchOf(row).forgetProgram();
}

}
