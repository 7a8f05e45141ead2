#pragma once
// What a parse hands to the editor. The parser fills the fields; once handed out, a result doesn't change.

#include "common/model/lists.h"
#include "common/model/source_position.h"
#include "interfaces/sybra.h"

class CKvError final : public com::Object<IKvError> {
public:
    explicit CKvError(LONG line = -1, LONG column = -1, LONG length = -1)
        : line_(line), column_(column), length_(length) {}

    HRESULT get_Line(LONG* line) override { return returnValue(line_, line); }
    HRESULT get_Col(LONG* column) override { return returnValue(column_, column); }
    HRESULT get_Length(LONG* length) override { return returnValue(length_, length); }

private:
    const LONG line_, column_, length_;
};

class CKvSourceCodeRange final : public com::Object<IKvSourceCodeRange> {
public:
    explicit CKvSourceCodeRange(LONG startLine = -1, LONG startColumn = -1, LONG finalLine = -1, LONG finalColumn = -1)
        : startLine_(startLine), startColumn_(startColumn), finalLine_(finalLine), finalColumn_(finalColumn) {}

    HRESULT get_StartLine(LONG* line) override { return returnValue(startLine_, line); }
    HRESULT get_StartColumn(LONG* column) override { return returnValue(startColumn_, column); }
    HRESULT get_FinalLine(LONG* line) override { return returnValue(finalLine_, line); }
    HRESULT get_FinalColumn(LONG* column) override { return returnValue(finalColumn_, column); }

private:
    const LONG startLine_, startColumn_, finalLine_, finalColumn_;
};

using CKvErrorList = CKvListRefT<IKvErrorList, IKvError>;
using CKvSourceCodeRangeList = CKvListRefT<IKvSourceCodeRangeList, IKvSourceCodeRange>;
using CKvIntegerList = CKvListT<IKvIntegerListImpl>;

template <class Face, EKvCodeAssist ownKind> class CKvCodeAssistT : public com::Object<Face> {
public:
    HRESULT get_Kind(EKvCodeAssist* result) final { return returnValue(ownKind, result); }
    HRESULT get_SrcPos(IKvSrcPos** result) final { return returnObject<IKvSrcPos>(position.get(), result); }
    HRESULT get_Module(IKvModule** result) final { return returnObject(module.get(), result); }
    HRESULT get_Scope(IKvScope** result) final { return returnObject(scope.get(), result); }

    const Ref<CKvSrcPos> position = com::make<CKvSrcPos>();
    Ref<IKvModule> module;
    Ref<IKvScope> scope;
};

class CKvQuickInfo final : public CKvCodeAssistT<IKvQuickInfo, EKvCodeAssist_QuickInfo> {
public:
    HRESULT get_QuickInfoKind(EKvQuickInfo* result) override { return returnValue(kind, result); }
    HRESULT get_EndSrcPos(IKvSrcPos** result) override { return returnObject<IKvSrcPos>(end.get(), result); }
    HRESULT get_SrcItem(IKvSrcItem** result) override { return returnObject(item.get(), result); }
    HRESULT get_Text(BSTR* result) override { return returnText(text, result); }

    EKvQuickInfo kind = EKvQuickInfo_None;
    const Ref<CKvSrcPos> end = com::make<CKvSrcPos>();
    Ref<IKvSrcItem> item;
    std::string text;
};

class CKvArgumentTip final : public CKvCodeAssistT<IKvArgumentTip, EKvCodeAssist_ArgumentTip> {
public:
    HRESULT get_Function(IKvFunction** result) override { return returnObject(function.get(), result); }
    HRESULT get_ArgumentIndex(ULONG_PTR* result) override { return returnValue(argumentIndex, result); }

    Ref<IKvFunction> function;
    ULONG_PTR argumentIndex = ULONG_PTR(-1);
};

class CKvAutoComplete final : public CKvCodeAssistT<IKvAutoComplete, EKvCodeAssist_AutoComplete> {
public:
    HRESULT get_AutoCompleteKind(EKvAutoComplete* result) override { return returnValue(kind, result); }
    HRESULT get_Type(IKvType** result) override { return returnObject(type.get(), result); }
    HRESULT get_Object(IKvObject** result) override { return returnObject(object.get(), result); }

    EKvAutoComplete kind = EKvAutoComplete_None;
    Ref<IKvType> type;
    Ref<IKvObject> object;
};

class CKvSnippet final : public CKvCodeAssistT<IKvSnippet, EKvCodeAssist_Snippet> {
public:
    HRESULT get_Snippet(BSTR* result) override { return returnText(text, result); }

    std::string text;
};
