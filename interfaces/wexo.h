#pragma once
// Watches. A language's compiler turns an expression into a watch's program; Prepare resolves that in the program
// database, and Fetch evaluates it with the client's memory reader. All calls are made on the client's thread.

#include "interfaces/modra.h"

enum EKvWatchValue : LONG {
    EKvWatchValue_Unknown = 0,
    EKvWatchValue_Type = 1,
    EKvWatchValue_Const = 2,
    EKvWatchValue_Function = 3,
    EKvWatchValue_Property = 4,
    EKvWatchValue_Object = 5,
    EKvWatchValue_Address = 6, // lies in the device's memory
    EKvWatchValue_Dynamic = 7, // computed from what was read
};

// What a value doesn't have is null and S_FALSE, or KV_NONE.
struct IKvWatchValue : Interface<IUnknown, "{4FBF6F78-26A7-45D5-96DD-6DD8EBB8C0DF}"> {
    virtual HRESULT get_Kind(EKvWatchValue* kind) = 0;
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT get_Address(ULONG_PTR* address) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0;
    virtual HRESULT get_Value(IKvValue** value) = 0;
};

// An expression in postfix order: "p->m[2]" is p, Indir, member m, 2, Idx.
struct IKvWatchProgram : Interface<IUnknown, "{3516CDEC-ACA9-43F1-BA75-8851481BFF13}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT AddPushConst(IKvValue* value) = 0;
    virtual HRESULT AddPushIdentifier(BSTR identifier) = 0;
    virtual HRESULT AddPushType(IKvType* type) = 0;
    virtual HRESULT AddUnaryOperator(EKvUnOp op) = 0;
    virtual HRESULT AddBinaryOperator(EKvBinOp op) = 0;
    virtual HRESULT AddRelationalOperator(EKvRelOp op) = 0;
    virtual HRESULT AddCastOperator() = 0;      // behind the value and the type
    virtual HRESULT AddPreSizeofOperator() = 0; // before the operand
    virtual HRESULT AddSizeofOperator() = 0;
    virtual HRESULT AddLogicalOrOperator() = 0;
    virtual HRESULT AddLogicalAndOperator() = 0;
    virtual HRESULT AddConditionalOperator() = 0;
    virtual HRESULT AddMemberOperator(BSTR member) = 0;
    virtual HRESULT AddArrayElementCountOperator(EKvType kind) = 0; // behind the element's type and the count
    virtual HRESULT AddStringMaxLengthOperator() = 0;               // behind a type and the length
};

struct IKvWatchCompiler : Interface<IUnknown, "{CC245B1E-EB14-44E9-8756-29851DB34CA4}"> {
    virtual HRESULT Compile(BSTR expression, IKvTypeMgr* types, IKvWatchProgram* program) = 0;
};

struct IKvOnMemoryReadComplete : Interface<IUnknown, "{DA88FA39-146A-41DD-A36A-C9C8DBB8C412}"> {
    virtual HRESULT OnMemoryReadComplete(ULONG_PTR read, HRESULT result, ULONG_PTR address, const BYTE* bytes,
                                         ULONG_PTR size) = 0;
};

// A read fails at once, or gives a handle other than 0 and completes once, after the call has returned.
struct IKvMemoryReader : Interface<IUnknown, "{A6D91E40-9D0A-4DA7-8159-E9554BE333C9}"> {
    virtual HRESULT ReadMemory(ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* onComplete,
                               ULONG_PTR* read) = 0;
    virtual HRESULT ReadString(ULONG_PTR address, IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read) = 0;
    virtual HRESULT ReadProperty(LONG syscall, ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* onComplete,
                                 ULONG_PTR* read) = 0;
    virtual HRESULT ReadStringProperty(LONG syscall, ULONG_PTR address, IKvOnMemoryReadComplete* onComplete,
                                       ULONG_PTR* read) = 0;
    virtual HRESULT Cancel(ULONG_PTR read) = 0;
    virtual HRESULT CancelAll() = 0;
};

struct IKvOnWatchComplete : Interface<IUnknown, "{1AAEBCFA-331C-46F1-83C2-00ADAA78353B}"> {
    virtual HRESULT OnWatchComplete(HRESULT result, IKvWatchValue* value) = 0;
};

struct IKvWatch : Interface<IUnknown, "{C2E7D09B-BA53-4B64-B591-0B582CEE031A}"> {
    virtual HRESULT get_LangFormatter(IKvLangFormatter** formatter) = 0; // tells the language of the expression
    virtual HRESULT put_LangFormatter(IKvLangFormatter* formatter) = 0;
    // Prepare failed over a type of the other language.
    virtual HRESULT get_IsIncompatibleLanguage(VARIANT_BOOL* is) = 0;
    // `value` may be null.
    virtual HRESULT Prepare(IKvModule* database, ULONG_PTR codeAddress, IKvWatchValue** value) = 0;
    virtual HRESULT Fetch(IKvMemoryReader* reader, IKvOnWatchComplete* onComplete) = 0;
    virtual HRESULT Cancel() = 0;
};

constexpr GUID LIBID_WEXOLib{"{CA989A05-98C4-4793-B9BA-14551E435214}"};

// An IKvWatch and its IKvWatchProgram. It has no ProgID.
constexpr CLSID CLSID_KvWatch{"{1169C6C2-3CB4-42DD-9F1F-51DB30BD378A}"};
