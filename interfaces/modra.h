#pragma once
// The module model and the code generator: all that is known about one source or one built program.
//
// What holds for every interface here:
// - An object that is absent, and a look-up that misses, give null and S_FALSE.
// - Where a method creates or adds something, the result pointer may be null.
// - Addresses, sizes, offsets, lengths and symbols are 32-bit numbers, however wide ULONG_PTR is.
// - Lines and columns count from 0. Every VARIANT_BOOL but 0 is true.
// - get__Name and its like lend the object's own zero-terminated char16_t text.
// - A manager, or anything that it keeps, holds its whole module alive. A filled module may be read by many threads.

#include "system/automation.h"

constexpr DWORD KV_NONE = 0xFFFFFFFF; // no address, no symbol, no given length; -1 means the same as an argument

enum EKvLang : LONG {
    EKvLang_Basic = 0,
    EKvLang_C = 1,
    EKvLang_Html = 2,  // a page with BASIC code
    EKvLang_HtmlC = 3, // a page with C code
    EKvLang__Count = 4,
};

enum EKvSrcItem : LONG {
    EKvSrcItem_Type = 0,
    EKvSrcItem_Const = 1,
    EKvSrcItem_Variable = 2,
    EKvSrcItem_Function = 3,
    EKvSrcItem_Property = 4,
    EKvSrcItem_Object = 5,
    EKvSrcItem_StructMember = 6,
    EKvSrcItem_Label = 7,
    EKvSrcItem__KindCount = 8,
};

enum EKvSrcItemUsage : LONG {
    EKvSrcItemUsage_None = 0,
    EKvSrcItemUsage_Internal = 1, // by its own module
    EKvSrcItemUsage_External = 2, // by other modules only
};

enum EKvDecl : LONG { EKvDecl_Declaration = 0, EKvDecl_Definition = 1 };

enum EKvType : LONG {
    EKvType_Void = 0,
    EKvType_Bool = 1,
    EKvType_Int8 = 2,
    EKvType_UInt8 = 3,
    EKvType_Int16 = 4,
    EKvType_UInt16 = 5,
    EKvType_Int32 = 6,
    EKvType_UInt32 = 7,
    EKvType_Float = 8,
    EKvType_String = 9, // a length byte, a capacity byte, the characters
    EKvType_Pointer = 10,
    EKvType_Reference = 11,
    EKvType_Array = 12,
    EKvType_ArrayB = 13, // BASIC's: two bytes stand before the elements
    EKvType_BitField = 14,
    EKvType_Enum = 15,
    EKvType_EnumH = 16, // an enumeration that doesn't count as an integer
    EKvType_Struct = 17,
    EKvType_Union = 18,
    EKvType_StructB = 19, // BASIC's
    EKvType_Function = 20,
    EKvType_Property = 21,
    EKvType__Count = 22,
    EKvType__CountSimple = 9,

    EKvType_Char = EKvType_Int8,
    EKvType_Byte = EKvType_UInt8,
    EKvType_Int = EKvType_Int16,
    EKvType_Short = EKvType_Int16,
    EKvType_Word = EKvType_UInt16,
    EKvType_Long = EKvType_Int32,
    EKvType_ULong = EKvType_UInt32,
    EKvType_Dword = EKvType_UInt32,
};

enum EKvModifyType : LONG {
    EKvModifyType_Reference = 1,       // at the end, a reference to it unless it is one
    EKvModifyType_Dereference = 2,     // through one reference
    EKvModifyType_FullDereference = 4, // through all
    EKvModifyType_Address = 8,         // at the end, a pointer to it
    EKvModifyType_Indirect = 16,       // through one pointer
    EKvModifyType_FullIndirect = 32,   // through all
    EKvModifyType_GetProperty = 64,
    EKvModifyType_ArrayToPointer = 128,
    EKvModifyType_BitFieldToInt = 256,
    EKvModifyType_EnumToInt = 512,

    // The type that a value has as an operand.
    EKvModifyType_Move = EKvModifyType_FullDereference | EKvModifyType_GetProperty | EKvModifyType_BitFieldToInt |
                         EKvModifyType_EnumToInt,
    EKvModifyType_MoveRef = EKvModifyType_Move,
    EKvModifyType_Operator = EKvModifyType_Move,
};

enum EKvCallConv : LONG { EKvCallConv_Pcall = 0, EKvCallConv_Syscall = 1 };

enum EKvIntFlag : LONG { EKvIntFlag_RangeCheck = 1, EKvIntFlag_Unsigned = 2, EKvIntFlag_Long = 4 };

enum EKvAddress : LONG {
    EKvAddress_Code = 0,
    EKvAddress_Data = 1,
    EKvAddress_RData = 2,
    EKvAddress_Html = 3,
    EKvAddress__KindCount = 4,
};

// The bits below this one are MOFA_ADDRESS_FLAGS.
enum EKvAddressFlag : LONG { EKvAddressFlag_IsSet = 16 }; // compiling the block leaves its address as it is

enum EKvFixup : LONG { EKvFixup_Code = 0, EKvFixup_Init = 1, EKvFixup_Html = 2, EKvFixup__Count = 3 };

enum EKvVariable : LONG {
    EKvVariable_Global = 0,
    EKvVariable_Local = 1,
    EKvVariable_Arg = 2,
    EKvVariable_RetVal = 3,
    EKvVariable_Temp = 4,
};

enum EKvFuncFlags : LONG { EKvFuncFlags_Html = 1, EKvFuncFlags_HasDoEvents = 2 };

// The functions of the platform that generated code calls.
enum EKvStdFunc : LONG {
    EKvStdFunc_strload = 0,
    EKvStdFunc_strcpy = 1,
    EKvStdFunc_strcmp = 2,
    EKvStdFunc_strcat = 3,
    EKvStdFunc_load = 4,
    EKvStdFunc_memcpy = 5,
    EKvStdFunc_chkptr = 6,
    EKvStdFunc_jmptbl = 7,
    EKvStdFunc_gotohtml = 8,
    EKvStdFunc_finalgotohtml = 9,
    EKvStdFunc_doevents = 10,
    EKvStdFunc_initobj = 11,
    EKvStdFunc_sto32 = 12,
    EKvStdFunc_sto32i = 13,
    EKvStdFunc_stof = 14,
    EKvStdFunc_stofi = 15,
    EKvStdFunc_ltof = 16,
    EKvStdFunc_ultof = 17,
    EKvStdFunc_ftoi = 18,
    EKvStdFunc_ftol = 19,
    EKvStdFunc_val = 20,
    EKvStdFunc_lval = 21,
    EKvStdFunc_fval = 22,
    EKvStdFunc_str = 23,
    EKvStdFunc_stri = 24,
    EKvStdFunc_lstr = 25,
    EKvStdFunc_lstri = 26,
    EKvStdFunc_fstr = 27,
    EKvStdFunc_bin2str = 28,
    EKvStdFunc_str2bin = 29,
    EKvStdFunc_lneg = 30,
    EKvStdFunc_lnot = 31,
    EKvStdFunc_ladd = 32,
    EKvStdFunc_lsub = 33,
    EKvStdFunc_lmul = 34,
    EKvStdFunc_ldiv = 35,
    EKvStdFunc_ldivi = 36,
    EKvStdFunc_lmod = 37,
    EKvStdFunc_lmodi = 38,
    EKvStdFunc_land = 39,
    EKvStdFunc_lor = 40,
    EKvStdFunc_lxor = 41,
    EKvStdFunc_lshl = 42,
    EKvStdFunc_lshr = 43,
    EKvStdFunc_lcmp = 44,
    EKvStdFunc_fneg = 45,
    EKvStdFunc_fadd = 46,
    EKvStdFunc_fsub = 47,
    EKvStdFunc_fmul = 48,
    EKvStdFunc_fdiv = 49,
    EKvStdFunc_fcmp = 50,
    EKvStdFunc__Count = 51,
};

enum EKvResFile : LONG { EKvResFile_Res = 0, EKvResFile_Lib = 1 };

// The low byte chooses kinds of items, by 1 << EKvSrcItem; 0 chooses all.
enum EKvSearch : LONG {
    EKvSearch_Type = 1,
    EKvSearch_Const = 2,
    EKvSearch_Variable = 4,
    EKvSearch_Function = 8,
    EKvSearch_Property = 16,
    EKvSearch_Object = 32,
    EKvSearch_Members = 64, // also looks among the members of objects
    EKvSearch_AllItems = 255,
    EKvSearch_CaseInsensitive = 256,
    EKvSearch_Substring = 512,
    EKvSearch_Prefix = 1024,
};

enum EKvFormat : LONG {
    EKvFormat_Text = 0,
    EKvFormat_Html = 1,
    EKvFormat_Comment = 2,
    EKvFormat_Members = 4,
    EKvFormat_Tooltip = EKvFormat_Html | EKvFormat_Comment | EKvFormat_Members,
    EKvFormat_NoSemicolon = 8,
    EKvFormat_Hex = 16,
    EKvFormat_Dec = 32,
    EKvFormat_ExtendedInfo = 64, // strings show their length
    EKvFormat_HexCapitals = 128,
    EKvFormat_Binary = 256,
    EKvFormat_HexC = 512, // "0x" in place of "&h"
};

enum EKvObjFileSave : LONG { EKvObjFileSave_Kpc = 0, EKvObjFileSave_Obj = 1, EKvObjFileSave_Pdb = 2 };

enum EKvUnOp : LONG {
    EKvUnOp_Minus = 0,
    EKvUnOp_Not = 1,
    EKvUnOp_Addr = 2,
    EKvUnOp_Indir = 3,
    EKvUnOp_Ref = 4,
    EKvUnOp_Deref = 5,
    EKvUnOp__Count = 6,
};

enum EKvBinOp : LONG {
    EKvBinOp_Add = 0,
    EKvBinOp_Sub = 1,
    EKvBinOp_Mul = 2,
    EKvBinOp_Div = 3,
    EKvBinOp_Mod = 4,
    EKvBinOp_Shl = 5,
    EKvBinOp_Shr = 6,
    EKvBinOp_And = 7,
    EKvBinOp_Xor = 8,
    EKvBinOp_Or = 9,
    EKvBinOp_Idx = 10,
    EKvBinOp__Count = 11,
};

enum EKvRelOp : LONG {
    EKvRelOp_Eq = 0,
    EKvRelOp_Ne = 1,
    EKvRelOp_Lt = 2,
    EKvRelOp_Le = 3,
    EKvRelOp_Gt = 4,
    EKvRelOp_Ge = 5,
    EKvRelOp__Count = 6,
};

// Less and greater compare signed, below and above unsigned.
enum EKvJmp : LONG {
    EKvJmp_Jmp = 0,
    EKvJmp_Je = 1,
    EKvJmp_Jne = 2,
    EKvJmp_Jl = 3,
    EKvJmp_Jle = 4,
    EKvJmp_Jg = 5,
    EKvJmp_Jge = 6,
    EKvJmp_Jb = 7,
    EKvJmp_Jbe = 8,
    EKvJmp_Ja = 9,
    EKvJmp_Jae = 10,
};

enum EKvReg : LONG { EKvReg_A = 0, EKvReg_B = 1, EKvReg_AB = 2 };

enum EKvIndir : LONG { EKvIndir_Direct = 0, EKvIndir_Indirect = 1, EKvIndir_Immediate = 2 };

enum EKvCanMove : LONG {
    EKvCanMove_None = 0,
    EKvCanMove_Implicit = 1,
    EKvCanMove_Explicit = 2,
    EKvCanMove_OnlyIfNull = 3,
};

enum EKvCanMoveRef : LONG {
    EKvCanMoveRef_None = 0,
    EKvCanMoveRef_Implicit = 1,
    EKvCanMoveRef_Explicit = 2,
    EKvCanMoveRef_OnlyIfConst = 3,
};

enum EKvCodeGenValue : LONG {
    EKvCodeGenValue_Empty = 0,
    EKvCodeGenValue_Type = 1,
    EKvCodeGenValue_Const = 2,
    EKvCodeGenValue_Variable = 3,
    EKvCodeGenValue_Function = 4,
    EKvCodeGenValue_Property = 5,
    EKvCodeGenValue_Object = 6,
    EKvCodeGenValue_Cmp = 7,
    EKvCodeGenValue_BoolNot = 8,
    EKvCodeGenValue_BoolNotNot = 9,
    EKvCodeGenValue_BoolAnd = 10,
    EKvCodeGenValue_BoolOr = 11,
};

enum EKvSetCurrentBlock : LONG {
    EKvSetCurrentBlock_Link = 1, // the block that was current falls through into it
    EKvSetCurrentBlock_MoveToTail = 2,
    EKvSetCurrentBlock_MarkReachable = 4,
};

// Three-address code is lowered in three passes; the last one emits P-code.
enum EKvTacStage : LONG { EKvTacStage_Hi = 0, EKvTacStage_Mid = 1, EKvTacStage_Lo = 2 };

enum EKvTac : LONG {
    EKvTac_Nop = 0,
    EKvTac_Move = 1,
    EKvTac_MoveRef = 2,
    EKvTac_UnOp = 3,
    EKvTac_BinOp = 4,
    EKvTac_RelOp = 5,
    EKvTac_StrCat = 6,
    EKvTac_Offs = 7,
    EKvTac_Call = 8,
    EKvTac_StdCall = 9,
    EKvTac_LoadRData = 10,
    EKvTac_Return = 11,
    EKvTac_Alloc = 12,
    EKvTac_BeginScope = 13,
    EKvTac_EndScope = 14,
    EKvTac_LineInfo = 15,
    EKvTac_Opcode = 16,
    EKvTac_Jmp = 17,
    EKvTac_Invoke = 18,
    EKvTac_RegLoad = 19,
    EKvTac_RegCommLoad = 20,
    EKvTac_RegLoadRData = 21,
    EKvTac_RegLoadAddrOffs = 22,
    EKvTac_RegLoadVariable = 23,
    EKvTac_RegStoreVariable = 24,
    EKvTac_RegSetResult = 25,
    EKvTac_Switch = 26,
    EKvTac_CallShadow = 27,
    EKvTac_HtmlLabelAddress = 28,
};

struct IKvAddress;
struct IKvCodeGenMgr;
struct IKvCodeGenValue;
struct IKvConstItem;
struct IKvDecl;
struct IKvEnumMember;
struct IKvEnumType;
struct IKvFixup;
struct IKvFunction;
struct IKvFunctionArgumentDecl;
struct IKvLabel;
struct IKvLineInfo;
struct IKvMacro;
struct IKvModule;
struct IKvObject;
struct IKvProperty;
struct IKvRData;
struct IKvResFile;
struct IKvScope;
struct IKvSrcItem;
struct IKvSrcPos;
struct IKvStructMember;
struct IKvStructType;
struct IKvType;
struct IKvTypeMgr;
struct IKvValue;
struct IKvVariable;

// In every list an index beyond the end gives E_INVALIDARG. Head and Tail of an empty one give null and S_FALSE.

struct IKvAddressList : Interface<IUnknown, "{4563078E-1709-4BCC-B3A0-CDD5C89F2BF2}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvAddress** address) = 0;
    virtual HRESULT get_Head(IKvAddress** address) = 0;
    virtual HRESULT get_Tail(IKvAddress** address) = 0;
};

struct IKvCodeGenValueList : Interface<IUnknown, "{2DB56F5D-8168-474A-9E48-ED319D220161}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvCodeGenValue** value) = 0;
    virtual HRESULT get_Head(IKvCodeGenValue** value) = 0;
    virtual HRESULT get_Tail(IKvCodeGenValue** value) = 0;
    virtual HRESULT Add(IKvCodeGenValue* value) = 0;
};

struct IKvConstItemList : Interface<IUnknown, "{210F8819-DBA7-4F55-8F33-5315BF03B2E6}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvConstItem** item) = 0;
    virtual HRESULT get_Head(IKvConstItem** item) = 0;
    virtual HRESULT get_Tail(IKvConstItem** item) = 0;
};

struct IKvDeclList : Interface<IUnknown, "{5A7A70C2-FE62-4913-8133-1D131E76605C}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvDecl** decl) = 0;
    virtual HRESULT get_Head(IKvDecl** decl) = 0;
    virtual HRESULT get_Tail(IKvDecl** decl) = 0;
};

struct IKvEnumMemberList : Interface<IUnknown, "{23AFA77F-D793-4BC4-A554-45264D80C5D2}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvEnumMember** member) = 0;
    virtual HRESULT get_Head(IKvEnumMember** member) = 0;
    virtual HRESULT get_Tail(IKvEnumMember** member) = 0;
};

struct IKvFixupList : Interface<IUnknown, "{6B38BF0D-A515-490D-991B-38E75671D8CA}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvFixup** fixup) = 0;
    virtual HRESULT get_Head(IKvFixup** fixup) = 0;
    virtual HRESULT get_Tail(IKvFixup** fixup) = 0;
};

struct IKvFunctionArgumentDeclList : Interface<IUnknown, "{F722AF61-420D-41D4-9DA8-D0D7AF795D7F}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvFunctionArgumentDecl** decl) = 0;
    virtual HRESULT get_Head(IKvFunctionArgumentDecl** decl) = 0;
    virtual HRESULT get_Tail(IKvFunctionArgumentDecl** decl) = 0;
};

struct IKvFunctionList : Interface<IUnknown, "{EF2638A2-5717-4146-9E89-3EC4DDA451B1}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvFunction** function) = 0;
    virtual HRESULT get_Head(IKvFunction** function) = 0;
    virtual HRESULT get_Tail(IKvFunction** function) = 0;
};

struct IKvLabelList : Interface<IUnknown, "{2F8532A0-22D0-424C-A904-C55745A4C99C}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvLabel** label) = 0;
    virtual HRESULT get_Head(IKvLabel** label) = 0;
    virtual HRESULT get_Tail(IKvLabel** label) = 0;
};

struct IKvLineInfoList : Interface<IUnknown, "{182CD625-8264-460B-BFE9-8E2C0AAA033F}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvLineInfo** line) = 0;
    virtual HRESULT get_Head(IKvLineInfo** line) = 0;
    virtual HRESULT get_Tail(IKvLineInfo** line) = 0;
};

struct IKvMacroList : Interface<IUnknown, "{E03E90B6-EFAB-49E5-BA74-EC3C9001FE0D}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvMacro** macro) = 0;
    virtual HRESULT get_Head(IKvMacro** macro) = 0;
    virtual HRESULT get_Tail(IKvMacro** macro) = 0;
};

struct IKvModuleList : Interface<IUnknown, "{0F1046BF-F886-4ACE-A31A-35CD3DB32395}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvModule** module) = 0;
    virtual HRESULT get_Head(IKvModule** module) = 0;
    virtual HRESULT get_Tail(IKvModule** module) = 0;
};

struct IKvObjectList : Interface<IUnknown, "{5B7EA0FF-6D1E-4F33-A7B2-CE94A3D1864F}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvObject** object) = 0;
    virtual HRESULT get_Head(IKvObject** object) = 0;
    virtual HRESULT get_Tail(IKvObject** object) = 0;
};

struct IKvPropertyList : Interface<IUnknown, "{23FD4223-410D-4822-A339-D31F12F45EEC}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvProperty** property) = 0;
    virtual HRESULT get_Head(IKvProperty** property) = 0;
    virtual HRESULT get_Tail(IKvProperty** property) = 0;
};

struct IKvRDataList : Interface<IUnknown, "{99FBA459-87FE-4E68-AC18-779707EF9ECD}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvRData** data) = 0;
    virtual HRESULT get_Head(IKvRData** data) = 0;
    virtual HRESULT get_Tail(IKvRData** data) = 0;
};

struct IKvResFileList : Interface<IUnknown, "{84A4C556-BA11-4CFA-9ADA-80C4B4CA63B8}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvResFile** file) = 0;
    virtual HRESULT get_Head(IKvResFile** file) = 0;
    virtual HRESULT get_Tail(IKvResFile** file) = 0;
};

struct IKvScopeList : Interface<IUnknown, "{E5AA9DA0-04A7-43B4-9E50-F83C3EA7D6DD}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvScope** scope) = 0;
    virtual HRESULT get_Head(IKvScope** scope) = 0;
    virtual HRESULT get_Tail(IKvScope** scope) = 0;
};

struct IKvSrcItemList : Interface<IUnknown, "{83F0CF2B-8AB6-4559-A927-1362AF4E53F9}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvSrcItem** item) = 0;
    virtual HRESULT get_Head(IKvSrcItem** item) = 0;
    virtual HRESULT get_Tail(IKvSrcItem** item) = 0;
};

struct IKvSrcPosList : Interface<IUnknown, "{C85EA7EB-DB47-43D7-AB7E-B21871059CFC}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvSrcPos** position) = 0;
    virtual HRESULT get_Head(IKvSrcPos** position) = 0;
    virtual HRESULT get_Tail(IKvSrcPos** position) = 0;
};

struct IKvStructMemberList : Interface<IUnknown, "{602B7C50-917C-45D5-A410-38EBE8F9FD9F}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvStructMember** member) = 0;
    virtual HRESULT get_Head(IKvStructMember** member) = 0;
    virtual HRESULT get_Tail(IKvStructMember** member) = 0;
};

struct IKvTypeList : Interface<IUnknown, "{24CF0A39-19D4-47FC-97D9-282B282DC476}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvType** type) = 0;
    virtual HRESULT get_Head(IKvType** type) = 0;
    virtual HRESULT get_Tail(IKvType** type) = 0;
};

struct IKvValueList : Interface<IUnknown, "{239847B2-256E-4DEF-8452-E8F2ACAD22FA}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvValue** value) = 0;
    virtual HRESULT get_Head(IKvValue** value) = 0;
    virtual HRESULT get_Tail(IKvValue** value) = 0;
    virtual HRESULT Add(IKvValue* value) = 0;
};

struct IKvVariableList : Interface<IUnknown, "{07B26ACC-FE53-4134-8AF3-24874F7ABC4F}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, IKvVariable** variable) = 0;
    virtual HRESULT get_Head(IKvVariable** variable) = 0;
    virtual HRESULT get_Tail(IKvVariable** variable) = 0;
};

struct IKvIntegerList : Interface<IUnknown, "{AD578963-2335-4A88-9A94-B853B0A0C3F3}"> {
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, LONG* number) = 0;
    virtual HRESULT get_Head(LONG* number) = 0; // E_INVALIDARG when it is empty
    virtual HRESULT get_Tail(LONG* number) = 0;
};

// Names in the order of their adding, each once without regard to case.
struct IKvFileNameList : Interface<IUnknown, "{3D285ADE-DC8F-495B-B7D7-C349130E97F7}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_Count(ULONG_PTR* count) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Item(ULONG_PTR index, BSTR* name) = 0;
    virtual HRESULT Find(BSTR name, VARIANT_BOOL* isPresent) = 0; // 1 or 0
    virtual HRESULT Add(BSTR name) = 0;                           // S_FALSE when it is there already
};

struct IKvBuffer : Interface<IUnknown, "{84342CC5-F1B1-422D-AF03-456C65D76AAB}"> {
    virtual HRESULT get_Size(ULONG_PTR* size) = 0;
    virtual HRESULT put_Size(ULONG_PTR size) = 0;                              // new bytes are zero
    virtual HRESULT get_Buffer(BYTE** bytes) = 0;                              // valid until the buffer changes
    virtual HRESULT Read(void* target, ULONG_PTR room, ULONG_PTR* copied) = 0; // from the start; `copied` may be null
    virtual HRESULT Write(const void* bytes, ULONG_PTR size) = 0;              // replaces the content
    virtual HRESULT Append(const void* bytes, ULONG_PTR size) = 0;             // zeros for null
    virtual HRESULT Clear() = 0;
};

struct IKvSrcPos : Interface<IUnknown, "{5750530C-225A-4FFC-9C1D-8BAD9F112447}"> {
    virtual HRESULT get_FilePath(BSTR* path) = 0;
    virtual HRESULT get_Line(LONG* line) = 0;
    virtual HRESULT get_Col(LONG* column) = 0;
    virtual HRESULT Setup(BSTR path, LONG line, LONG column) = 0;
};

// A place in the source with its code address.
struct IKvSrcAnchor : Interface<IUnknown, "{B0024954-5253-45A9-992F-34AEFBC9BEA7}"> {
    virtual HRESULT get_SrcPos(IKvSrcPos** position) = 0;
    virtual HRESULT get_Address(ULONG_PTR* address) = 0;
    virtual HRESULT put_Address(ULONG_PTR address) = 0;
};

// Whatever a source declares by name.
struct IKvSrcItem : Interface<IUnknown, "{5D4F24EA-C1F9-4515-A552-FEB227C2A6AE}"> {
    virtual HRESULT get_Kind(EKvSrcItem* kind) = 0;
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT get_Parent(IKvSrcItem** parent) = 0;
    virtual HRESULT put_Parent(IKvSrcItem* parent) = 0;
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT put_Name(BSTR name) = 0;
    virtual HRESULT get__Name(void** name) = 0;
    virtual HRESULT get_FullName(BSTR* name) = 0; // with those of its parents: "ser.baudrate"
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT put_Type(IKvType* type) = 0;
    virtual HRESULT get_Definition(IKvDecl** decl) = 0;
    virtual HRESULT get_PrimaryDecl(IKvDecl** decl) = 0; // the definition, else the first declaration
    virtual HRESULT get_DeclList(IKvDeclList** list) = 0;
    virtual HRESULT AddDecl(IKvDecl* decl) = 0;
    virtual HRESULT get_Usage(EKvSrcItemUsage* usage) = 0;
    virtual HRESULT put_Usage(EKvSrcItemUsage usage) = 0;
};

struct IKvDecl : Interface<IUnknown, "{9943F293-3F22-44E1-B5F0-6D98F591D6F2}"> {
    virtual HRESULT get_Kind(EKvDecl* kind) = 0;
    virtual HRESULT get_Language(EKvLang* language) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0;
    virtual HRESULT get_SrcPos(IKvSrcPos** position) = 0;
    virtual HRESULT get_Comment(BSTR* comment) = 0;
    virtual HRESULT put_Comment(BSTR comment) = 0;
};

struct IKvFunctionArgumentDecl : Interface<IUnknown, "{B327F786-D486-483C-8989-4D4B57B5CF01}"> {
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT get_DefaultValue(IKvValue** value) = 0;
    virtual HRESULT get_Comment(BSTR* comment) = 0;
};

struct IKvFunctionDecl : Interface<IKvDecl, "{7CB0A328-9FA4-48AB-BBB4-6B48C395E020}"> {
    virtual HRESULT get_ArgumentDeclList(IKvFunctionArgumentDeclList** list) = 0;
    virtual HRESULT AddArgumentDecl(BSTR name, IKvType* type, IKvValue* defaultValue, BSTR comment,
                                    IKvFunctionArgumentDecl** decl) = 0;
};

struct IKvDeclMgr : Interface<IUnknown, "{5B2269FD-8997-4861-BEF6-01280FA583FA}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_DeclList(IKvDeclList** list) = 0;
    // The item gets the declaration, and so does the scope if there is one. A function's is an IKvFunctionDecl.
    virtual HRESULT CreateDecl(EKvDecl kind, EKvLang language, IKvSrcItem* item, IKvScope* scope, BSTR path, LONG line,
                               LONG column, BSTR comment, IKvDecl** decl) = 0;
    virtual HRESULT CloneDeclList(IKvSrcItem* target, IKvSrcItem* source) = 0;
    virtual HRESULT FindDeclByAddress(BSTR name, ULONG_PTR codeAddress, VARIANT_BOOL isCaseSensitive,
                                      IKvDecl** decl) = 0;
    virtual HRESULT FindDeclBySrcPos(BSTR name, BSTR path, LONG line, LONG column, IKvDecl** decl) = 0; // in any case
};

struct IKvType : Interface<IUnknown, "{9E4A61C9-FB94-4B4F-883B-C7222B75956D}"> {
    virtual HRESULT get_Type(EKvType* kind) = 0;
    virtual HRESULT get_Size(ULONG_PTR* size) = 0;
    virtual HRESULT put_Size(ULONG_PTR size) = 0;
    virtual HRESULT get_AlignFactor(ULONG_PTR* factor) = 0;
    virtual HRESULT put_AlignFactor(ULONG_PTR factor) = 0; // of structures only
    virtual HRESULT get_IsIncomplete(VARIANT_BOOL* isIncomplete) = 0;
    virtual HRESULT get_HasConstructor(VARIANT_BOOL* hasConstructor) = 0;
    virtual HRESULT get_Signature(BSTR* signature) = 0; // "?Pi1" is a pointer to Int8
    virtual HRESULT get__Signature(void** signature) = 0;
    virtual HRESULT Compare(IKvType* other, LONG* order) = 0; // 0 for the same type
    virtual HRESULT Clone(IKvTypeMgr* manager, IKvType** clone) = 0;
    virtual HRESULT Modify(LONG flags, IKvType** modified) = 0; // EKvModifyType
    // Code that sets up its strings.
    virtual HRESULT ConstructVariable(IKvVariable* variable, IKvCodeGenMgr* generator) = 0;
    virtual HRESULT get_IsIntegerType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsSignedType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsNumericType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsAutoSizeArrayType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsCharArrayType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsCharPointerType(VARIANT_BOOL* is) = 0;
    virtual HRESULT get_IsRegCompatibleType(VARIANT_BOOL* is) = 0; // an integer of at most 16 bits
    virtual HRESULT get_IsHeaderInitType(VARIANT_BOOL* is) = 0;    // it is or holds a string
};

struct IKvStringType : Interface<IKvType, "{71ADADC1-B2BA-4F13-AE90-2903BED26D86}"> {
    virtual HRESULT get_MaxLength(ULONG_PTR* length) = 0;
};

// Pointers and references.
struct IKvPointerType : Interface<IKvType, "{289F7CF0-3E99-49E5-B6AA-CC13D56A2730}"> {
    virtual HRESULT get_BaseType(IKvType** type) = 0;
};

struct IKvArrayType : Interface<IKvType, "{E2948FA2-4101-4D7D-9E51-F2FBD9C6DF8D}"> {
    virtual HRESULT get_BaseType(IKvType** type) = 0;
    virtual HRESULT get_ElementCount(ULONG_PTR* count) = 0;
};

struct IKvBitFieldType : Interface<IKvType, "{8E095295-04F5-483A-B321-11CFAFD73B84}"> {
    virtual HRESULT get_BaseType(IKvType** type) = 0;
    virtual HRESULT get_BitOffset(ULONG_PTR* offset) = 0;
    virtual HRESULT get_BitCount(ULONG_PTR* count) = 0;
};

struct IKvFunctionType : Interface<IKvType, "{F825FDED-59B1-4A5F-BB83-1624BB8261AE}"> {
    virtual HRESULT get_Convention(EKvCallConv* convention) = 0;
    virtual HRESULT put_Convention(EKvCallConv convention) = 0;
    virtual HRESULT get_ReturnType(IKvType** type) = 0;
    virtual HRESULT put_ReturnType(IKvType* type) = 0;
    virtual HRESULT get_StackFrameSize(ULONG_PTR* size) = 0;
    virtual HRESULT get_ArgumentTypeList(IKvTypeList** list) = 0;
    virtual HRESULT AddArgumentType(IKvType* type) = 0;
};

struct IKvPropertyType : Interface<IKvType, "{C9DAD5E5-FBAE-44CB-9E35-4FD8C6FAE0F6}"> {
    virtual HRESULT get_GetterType(IKvFunctionType** type) = 0;
    virtual HRESULT get_SetterType(IKvFunctionType** type) = 0;
    virtual HRESULT get_ValueType(IKvType** type) = 0;
};

struct IKvNamedType : Interface<IKvType, "{0BEE3A25-92E2-479E-9540-D225DD9804A4}"> {
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get__Name(void** name) = 0;
    virtual HRESULT get_Tag(BSTR* tag) = 0;
    virtual HRESULT get__Tag(void** tag) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0;
};

struct IKvEnumMember : Interface<IUnknown, "{CED08DE6-BF6C-43E4-8419-FF9E40392724}"> {
    virtual HRESULT get_Parent(IKvEnumType** type) = 0;
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get__Name(void** name) = 0;
    virtual HRESULT get_Value(LONG* value) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0; // an IKvConstItem
};

struct IKvEnumType : Interface<IKvNamedType, "{DD71751A-15A0-4561-AE1A-FA87E44DE228}"> {
    virtual HRESULT get_BaseType(IKvType** type) = 0;
    virtual HRESULT put_BaseType(IKvType* type) = 0; // the size stays
    virtual HRESULT get_MemberList(IKvEnumMemberList** list) = 0;
    // The base type grows to hold the value.
    virtual HRESULT AddMember(BSTR name, LONG value, IKvEnumMember** member) = 0;
    virtual HRESULT FindMember(BSTR name, IKvEnumMember** member) = 0;
    virtual HRESULT FindMemberNoCase(BSTR name, IKvEnumMember** member) = 0;
    virtual HRESULT RemoveAllMembers() = 0;
    virtual HRESULT Complete() = 0;
};

struct IKvStructMember : Interface<IUnknown, "{4D0271CC-9036-42DF-8567-65ACF2165E38}"> {
    virtual HRESULT get_Parent(IKvStructType** type) = 0;
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get__Name(void** name) = 0;
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT get_Offset(ULONG_PTR* offset) = 0;
    virtual HRESULT get_SrcItem(IKvSrcItem** item) = 0;
};

// Structures and unions.
struct IKvStructType : Interface<IKvNamedType, "{B69FD22F-3813-4670-A16B-A467CD5D0DDC}"> {
    virtual HRESULT get_MemberList(IKvStructMemberList** list) = 0;
    // A C structure or union without a name brings its own members, and there is no result.
    virtual HRESULT AddMember(BSTR name, IKvType* type, ULONG_PTR offset, IKvStructMember** member) = 0;
    virtual HRESULT FindMember(BSTR name, IKvStructMember** member) = 0;
    virtual HRESULT FindMemberNoCase(BSTR name, IKvStructMember** member) = 0;
    virtual HRESULT RemoveAllMembers() = 0;
    virtual HRESULT Complete() = 0;
};

// The Get methods answer the same request with the same type.
struct IKvTypeMgr : Interface<IUnknown, "{AA915847-B5ED-4F8F-ACFB-1B269F37B0DA}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_TypeItemList(IKvSrcItemList** list) = 0;
    virtual HRESULT CreateTypeItem(BSTR name, IKvType* type, IKvSrcItem** item) = 0;
    virtual HRESULT get_TypeList(IKvTypeList** list) = 0;
    virtual HRESULT ImportType(IKvType* type) = 0; // lists another module's type, to be saved
    // This module's type that equals it, made if need be.
    virtual HRESULT RegisterType(IKvType* type, IKvType** registered) = 0;
    virtual HRESULT GetSimpleType(EKvType kind, IKvType** type) = 0;
    // New for a tag that is empty or "!...".
    virtual HRESULT GetNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** type) = 0;
    virtual HRESULT CreateNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** type) = 0;
    virtual HRESULT GetStringType(ULONG_PTR maxLength, IKvStringType** type) = 0;
    virtual HRESULT GetPointerType(EKvType kind, IKvType* base, IKvPointerType** type) = 0;
    virtual HRESULT GetArrayType(EKvType kind, IKvType* base, ULONG_PTR elementCount, IKvArrayType** type) = 0;
    virtual HRESULT GetLiteralType(ULONG_PTR length, VARIANT_BOOL isUnsigned, IKvArrayType** type) = 0;
    virtual HRESULT GetBitFieldType(IKvType* base, ULONG_PTR bitOffset, ULONG_PTR bitCount, IKvBitFieldType** type) = 0;
    virtual HRESULT GetPropertyType(IKvFunctionType* getter, IKvFunctionType* setter, IKvPropertyType** type) = 0;
    virtual HRESULT GetSimplePropertyType(IKvType* valueType, VARIANT_BOOL isReadOnly, IKvPropertyType** type) = 0;
    virtual HRESULT CreateFunctionType(IKvFunctionType** type) = 0; // to be filled and then registered
};

// Bytes as they lie in the device's memory, with their type.
struct IKvValue : Interface<IUnknown, "{0C862C48-1979-47CF-9335-C465853D977F}"> {
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT put_Type(IKvType* type) = 0; // the bytes become zeros
    virtual HRESULT get__Data(BYTE** bytes) = 0;
    virtual HRESULT get_DataSize(ULONG_PTR* size) = 0;
    virtual HRESULT Setup(IKvType* type, const void* bytes) = 0; // as many as the type's size; zeros for null
};

struct IKvConstItem : Interface<IKvSrcItem, "{3D8171C6-32ED-489E-8230-48D225637CB1}"> {
    virtual HRESULT get_Value(IKvValue** value) = 0;
    virtual HRESULT put_Value(IKvValue* value) = 0;
};

// A block of the program's read-only data.
struct IKvRData : Interface<IUnknown, "{4DEF9EA2-E87D-4950-8117-D30EAB9088BA}"> {
    virtual HRESULT get_Value(IKvValue** value) = 0;
    virtual HRESULT get_Address(IKvAddress** address) = 0;
};

struct IKvConstMgr : Interface<IUnknown, "{42AE68CC-6D53-413C-A9BA-96395101A80A}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_ConstItemList(IKvConstItemList** list) = 0;
    virtual HRESULT CreateConstItem(IKvSrcItem* parent, BSTR name, IKvValue* value, IKvConstItem** item) = 0;
    virtual HRESULT get_RDataList(IKvRDataList** list) = 0;
    virtual HRESULT CreateRData(IKvValue* value, IKvRData** data) = 0;
    virtual HRESULT get_Zero(IKvValue** value) = 0;
    virtual HRESULT get_One(IKvValue** value) = 0;
    virtual HRESULT CreateValue(IKvType* type, const void* bytes, IKvValue** value) = 0;
    // Integers get the smallest type that holds them.
    virtual HRESULT CreateIntValue(LONG number, IKvValue** value) = 0;
    virtual HRESULT CreateUIntValue(LONG number, IKvValue** value) = 0;
    virtual HRESULT CreateIntValueCheckOverflow(int64_t number, IKvValue** value) = 0;
    virtual HRESULT CreateUIntValueCheckOverflow(int64_t number, IKvValue** value) = 0;
    virtual HRESULT CreateIntValueEx(int64_t number, LONG flags, IKvValue** value) = 0; // EKvIntFlag
    virtual HRESULT CreateFloatValue(float number, IKvValue** value) = 0;
    // A text whose length is KV_NONE ends at its zero.
    virtual HRESULT CreateLiteralValue(const char* text, ULONG_PTR length, VARIANT_BOOL isUnsigned,
                                       IKvValue** value) = 0;
    virtual HRESULT CreateStringValue(const char* text, ULONG_PTR length, IKvValue** value) = 0;
    virtual HRESULT CreateStringValueEx(const char* text, ULONG_PTR length, ULONG_PTR maxLength, IKvValue** value) = 0;
};

// A place where an address is written, for the linker to mend.
struct IKvFixup : Interface<IUnknown, "{03AC37E4-7C11-47EF-93FF-72574A7C902B}"> {
    virtual HRESULT get_Kind(EKvFixup* kind) = 0;
    virtual HRESULT get_Address(ULONG_PTR* offset) = 0;
};

struct IKvAddress : Interface<IUnknown, "{678F483A-E8A1-4BC6-9FAC-613325F24B6B}"> {
    virtual HRESULT get_Kind(EKvAddress* kind) = 0;
    virtual HRESULT get_Flags(LONG* flags) = 0;
    virtual HRESULT put_Flags(LONG flags) = 0;
    virtual HRESULT get_Tag(BSTR* tag) = 0; // its name for the linker: "?F:main", "!V:i"
    virtual HRESULT put_Tag(BSTR tag) = 0;
    virtual HRESULT MakePrivateTag() = 0;                // the first character becomes "!"
    virtual HRESULT get_Address(ULONG_PTR* address) = 0; // with a parent, the offset from that
    virtual HRESULT put_Address(ULONG_PTR address) = 0;
    virtual HRESULT get_Parent(IKvAddress** parent) = 0;
    virtual HRESULT put_Parent(IKvAddress* parent) = 0;
    virtual HRESULT get_Offset(ULONG_PTR offset, IKvAddress** derived) = 0; // "?V:buf+4"
    virtual HRESULT get_FixupList(IKvFixupList** list) = 0;
    virtual HRESULT CreateFixup(EKvFixup kind, ULONG_PTR offset, IKvFixup** fixup) = 0;
};

struct IKvAddressMgr : Interface<IUnknown, "{6123C152-693C-4D0E-B8DF-2B123E6A562F}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_MasterAddressList(IKvAddressList** list) = 0;
    virtual HRESULT get_AddressList(EKvAddress kind, IKvAddressList** list) = 0;
    virtual HRESULT ImportAddress(IKvAddress* address) = 0;
    virtual HRESULT CreateAddress(EKvAddress kind, BSTR tag, IKvAddress** address) = 0;
    // Code addresses of a loaded module.
    virtual HRESULT FindAddress(EKvAddress kind, ULONG_PTR value, IKvAddress** address) = 0;
    virtual HRESULT GenerateFunctionTag(BSTR name, BSTR* tag) = 0;
    virtual HRESULT GenerateGlobalVariableTag(BSTR name, BSTR* tag) = 0;
    virtual HRESULT GenerateLocalVariableTag(BSTR name, BSTR functionName, LONG index, BSTR* tag) = 0;
    virtual HRESULT GenerateTempVariableTag(BSTR name, BSTR functionName, BSTR* tag) = 0;
    virtual HRESULT GenerateArgumentTag(BSTR functionName, LONG index, BSTR* tag) = 0;
    // E_NOTIMPL.
    virtual HRESULT Rebase(ULONG_PTR codeBase, ULONG_PTR dataBase, ULONG_PTR rdataBase, ULONG_PTR htmlBase) = 0;
};

struct IKvVariable : Interface<IKvSrcItem, "{0B5909E7-F519-4F4D-B3FB-9B3CBFCEF0C2}"> {
    virtual HRESULT get_VariableKind(EKvVariable* kind) = 0;
    virtual HRESULT get_IsStatic(VARIANT_BOOL* isStatic) = 0;
    virtual HRESULT put_IsStatic(VARIANT_BOOL isStatic) = 0;
    virtual HRESULT get_Scope(IKvScope** scope) = 0;
    virtual HRESULT put_Scope(IKvScope* scope) = 0;
    virtual HRESULT get_Address(IKvAddress** address) = 0;
    virtual HRESULT put_Address(IKvAddress* address) = 0;
    virtual HRESULT get_TacRefCount(ULONG_PTR* count) = 0; // instructions that still use it
    virtual HRESULT put_TacRefCount(ULONG_PTR count) = 0;
};

struct IKvVariableMgr : Interface<IUnknown, "{82574A33-333A-4AF3-A290-6B36286B7549}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_VariableList(IKvVariableList** list) = 0; // temporaries enter it at the next ClearLocals
    virtual HRESULT ImportVariable(IKvVariable* variable) = 0;
    virtual HRESULT CreateVariable(EKvVariable kind, BSTR name, IKvType* type, IKvScope* scope,
                                   IKvVariable** variable) = 0;
    virtual HRESULT CreateTempVariable(IKvType* type, IKvVariable** variable) = 0;
    virtual HRESULT ClearLocals() = 0; // between two functions
    virtual HRESULT AllocateVariable(IKvVariable* variable) = 0;
    virtual HRESULT FreeVariable(IKvVariable* variable) = 0;
    virtual HRESULT get_GlobalSize(ULONG_PTR* size) = 0;
    virtual HRESULT get_LocalSize(ULONG_PTR* size) = 0;
};

struct IKvScope : Interface<IUnknown, "{273E1AAF-81D7-4630-B0D7-B4D1A498A283}"> {
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT get_Level(ULONG_PTR* level) = 0;   // 0 for the global scope
    virtual HRESULT get_Context(VARIANT* context) = 0; // whatever the client attaches
    virtual HRESULT put_Context(VARIANT context) = 0;
    virtual HRESULT get_Begin(IKvSrcAnchor** anchor) = 0;
    virtual HRESULT get_End(IKvSrcAnchor** anchor) = 0;
    virtual HRESULT get_Parent(IKvScope** parent) = 0;
    virtual HRESULT get_ChildList(IKvScopeList** list) = 0; // of a loaded module
    virtual HRESULT get_Function(IKvFunction** function) = 0;
    virtual HRESULT put_Function(IKvFunction* function) = 0;
    virtual HRESULT get_VariableList(IKvVariableList** list) = 0;
    virtual HRESULT get_DeclListEx(EKvSrcItem kind, IKvDeclList** list) = 0;
    virtual HRESULT get_DeclList(IKvDeclList** list) = 0;
    virtual HRESULT AddDecl(IKvDecl* decl) = 0;
    virtual HRESULT AddVariable(IKvVariable* variable) = 0;
    // Upwards lie the enclosing scopes, and for names the imported modules behind them.
    virtual HRESULT FindDecl(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** decl) = 0;
    virtual HRESULT FindDeclNoCase(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** decl) = 0;
    virtual HRESULT FindVariableByAddress(ULONG_PTR address, VARIANT_BOOL traverseUp, IKvVariable** variable) = 0;
};

struct IKvScopeMgr : Interface<IUnknown, "{FEDB4C73-20C7-4AD4-9DB5-602ECE1047F3}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_ScopeList(IKvScopeList** list) = 0;
    virtual HRESULT get_GlobalScope(IKvScope** scope) = 0;
    virtual HRESULT get_CurrentScope(IKvScope** scope) = 0;
    virtual HRESULT get_IsGlobalScope(VARIANT_BOOL* isGlobal) = 0;
    // These four give the scope that is current afterwards.
    virtual HRESULT BeginScope(BSTR path, LONG line, LONG column, IKvScope** current) = 0;
    virtual HRESULT EndScope(BSTR path, LONG line, LONG column, IKvScope** current) = 0;
    virtual HRESULT PushScope(IKvScope* scope, IKvScope** current) = 0;
    virtual HRESULT PopScope(IKvScope** current) = 0;
    // The innermost, at last the global one.
    virtual HRESULT FindScopeByAddress(ULONG_PTR codeAddress, IKvScope** scope) = 0;
    // The innermost, or none.
    virtual HRESULT FindScopeBySrcPos(BSTR path, LONG line, LONG column, IKvScope** scope) = 0;
};

struct IKvFunction : Interface<IKvSrcItem, "{7BAC3D85-A4D5-4760-8763-512304F77219}"> {
    virtual HRESULT get_IsStatic(VARIANT_BOOL* isStatic) = 0;
    virtual HRESULT put_IsStatic(VARIANT_BOOL isStatic) = 0;
    virtual HRESULT get_Flags(LONG* flags) = 0; // EKvFuncFlags
    virtual HRESULT put_Flags(LONG flags) = 0;
    virtual HRESULT get_Syscall(LONG* number) = 0; // -1 when it is no system call
    virtual HRESULT put_Syscall(LONG number) = 0;
    virtual HRESULT get_Event(LONG* number) = 0; // -1 when it handles none
    virtual HRESULT put_Event(LONG number) = 0;
    virtual HRESULT get_Tdl(BSTR* library) = 0; // the library file that a system call needs
    virtual HRESULT put_Tdl(BSTR library) = 0;
    virtual HRESULT get_Address(IKvAddress** address) = 0;
    virtual HRESULT get_Scope(IKvScope** scope) = 0;
    virtual HRESULT put_Scope(IKvScope* scope) = 0; // which gets this as its function
    virtual HRESULT get_StackFrameBase(ULONG_PTR* address) = 0;
    virtual HRESULT put_StackFrameBase(ULONG_PTR address) = 0;
    virtual HRESULT get_StackFrameSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_StackFrameSize(ULONG_PTR size) = 0;
    virtual HRESULT get_ArgumentList(IKvVariableList** list) = 0;
    virtual HRESULT get_ArgumentDefaultValueList(IKvValueList** list) = 0;
    virtual HRESULT get_RetVal(IKvVariable** variable) = 0; // a reference to where the result goes
    virtual HRESULT get_LocalList(IKvVariableList** list) = 0;
    virtual HRESULT get_CallerList(IKvFunctionList** list) = 0;
    virtual HRESULT get_CalleeList(IKvFunctionList** list) = 0;
    virtual HRESULT AddLocal(IKvVariable* local) = 0;
    virtual HRESULT AddCaller(IKvFunction* caller) = 0;
    virtual HRESULT AddCallee(IKvFunction* callee) = 0;
};

struct IKvProperty : Interface<IKvSrcItem, "{830209FB-AD01-43D9-B9E4-277FD59883A9}"> {
    virtual HRESULT get_Getter(IKvFunction** function) = 0;
    virtual HRESULT get_Setter(IKvFunction** function) = 0;
};

struct IKvObject : Interface<IKvSrcItem, "{2D1FF05C-29D5-4C4B-8EFF-6632C512A2F9}"> {
    virtual HRESULT get_MemberList(IKvSrcItemList** list) = 0;
    virtual HRESULT AddMember(IKvSrcItem* member) = 0;
    virtual HRESULT FindMember(BSTR name, IKvSrcItem** member) = 0;
    virtual HRESULT FindMemberNoCase(BSTR name, IKvSrcItem** member) = 0;
};

struct IKvFunctionMgr : Interface<IUnknown, "{C5DD5AAD-6BA8-4CF4-9EEA-B96F667F3B8F}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_FunctionList(IKvFunctionList** list) = 0;
    virtual HRESULT ImportFunction(IKvFunction* function) = 0;
    virtual HRESULT CreateFunction(BSTR name, IKvFunctionType* type, IKvFunction** function) = 0;
    virtual HRESULT FindFunctionByName(BSTR name, IKvFunction** function) = 0;
    virtual HRESULT FindFunctionByNameNoCase(BSTR name, IKvFunction** function) = 0;
    virtual HRESULT FindFunctionByAddress(ULONG_PTR entry, IKvFunction** function) = 0; // in a loaded module
    virtual HRESULT FindSyscall(LONG number, IKvFunction** function) = 0;               // in a loaded module
    virtual HRESULT get_StdFunction(EKvStdFunc which, IKvFunction** function) = 0;
    virtual HRESULT get_StdFunctionName(EKvStdFunc which, BSTR* name) = 0;
    // The first one behind all of the program's data.
    virtual HRESULT get_PropertyReadWriteAddress(ULONG_PTR* address) = 0;
    virtual HRESULT get_PropertyList(IKvPropertyList** list) = 0;
    virtual HRESULT CreateProperty(BSTR name, IKvFunction* getter, IKvFunction* setter, IKvProperty** property) = 0;
    virtual HRESULT FindProperty(BSTR name, IKvProperty** property) = 0;
    virtual HRESULT FindPropertyNoCase(BSTR name, IKvProperty** property) = 0;
    virtual HRESULT get_ObjectList(IKvObjectList** list) = 0;
    virtual HRESULT ImportObject(IKvObject* object) = 0;
    virtual HRESULT CreateObject(BSTR name, IKvObject** object) = 0;
    virtual HRESULT FindObject(BSTR name, IKvObject** object) = 0;
    virtual HRESULT FindObjectNoCase(BSTR name, IKvObject** object) = 0;
};

struct IKvResFile : Interface<IUnknown, "{4E6E936F-A91A-4749-8A81-7209FFEB304C}"> {
    virtual HRESULT get_Kind(EKvResFile* kind) = 0;
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get_Data(IKvBuffer** data) = 0;
};

struct IKvFileMgr : Interface<IUnknown, "{55337CE2-A821-49ED-BE67-8AF0657796C7}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_ResFileList(IKvResFileList** list) = 0;
    virtual HRESULT get_LibFileList(IKvResFileList** list) = 0;
    virtual HRESULT get_IncFileNameList(IKvFileNameList** list) = 0;
    virtual HRESULT get_LibFileNameList(IKvFileNameList** list) = 0;
    virtual HRESULT CreateResFile(EKvResFile kind, BSTR name, IKvResFile** file) = 0;
};

// Where the code of a line begins.
struct IKvLineInfo : Interface<IKvSrcAnchor, "{FC3A090E-C0CC-4D0D-BC35-ACFCE9E6766B}"> {
    virtual HRESULT get_Prev(IKvLineInfo** previous) = 0;
    virtual HRESULT get_Next(IKvLineInfo** next) = 0;
};

struct IKvLineInfoMgr : Interface<IUnknown, "{491FAA21-9C8B-4D6E-905E-C5AFF7ABACBE}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_LineInfoList(IKvLineInfoList** list) = 0;
    virtual HRESULT CreateLineInfo(BSTR path, LONG line, LONG column, ULONG_PTR address, IKvLineInfo** info) = 0;
    virtual HRESULT FindLineInfoByAddress(ULONG_PTR address, IKvLineInfo** info) = 0;
    // What a breakpoint there means: the file's first record at or behind the line, else its last.
    virtual HRESULT FindLineInfoBySrcPos(BSTR path, LONG line, LONG column, IKvLineInfo** info) = 0;
};

struct IKvMacro : Interface<IUnknown, "{54B60998-D35A-4A0F-B684-4DECA885F763}"> {
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT get_Value(BSTR* value) = 0;
};

// Lists redefinitions too; the latest definition of a name is in force.
struct IKvMacroMgr : Interface<IUnknown, "{D0980C39-5D01-4284-ABD3-896D579DE30F}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_Macros(IKvMacroList** list) = 0;
    virtual HRESULT AddMacro(BSTR name, BSTR value) = 0;
    virtual HRESULT AddMacros(IKvMacroList* list) = 0;
    virtual HRESULT GetNonRecentlyAddedMacros(IKvMacroList* source, IKvMacroList** list) = 0; // those not in force here
};

// A module's manager of macros also has what its text takes from the one that includes it.
struct IKvMacroContext : Interface<IKvMacroMgr, "{3E7D7685-65A4-4543-9A6A-065D975E0F2C}"> {
    virtual HRESULT HasMacro(BSTR name, BSTR value) = 0; // S_FALSE unless that definition is in force
    // Those of another language, as AddMacro takes them, and the file that defines each. S_FALSE behind the last.
    virtual HRESULT GetForeignMacro(ULONG_PTR index, BSTR* name, BSTR* value, BSTR* file) = 0;
    virtual HRESULT AddForeignMacro(BSTR name, BSTR value, BSTR file) = 0;
    // Names that conditions of the text have asked for in vain, or that it has undefined; their values are empty. Where
    // the including text defines one of them, this one means something else.
    virtual HRESULT get_OpenNames(IKvMacroList** list) = 0;
    virtual HRESULT AddOpenName(BSTR name) = 0;
};

// Writes the model's things in the words of one language. Formats are bits of EKvFormat.
struct IKvLangFormatter : Interface<IUnknown, "{D0F7ACB0-9E8A-489A-9825-A6329D17714E}"> {
    virtual HRESULT get_Language(EKvLang* language) = 0;
    virtual HRESULT Format(IKvType* type, BSTR name, BSTR comment, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatType(IKvType* type, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatSimpleType(EKvType kind, LONG format, BSTR* text) = 0;
    // The argument to highlight is an index, -1 for none or -2 for all.
    virtual HRESULT FormatItem(IKvSrcItem* item, IKvDecl* decl, LONG format, LONG hiArg, BSTR* text) = 0;
    virtual HRESULT FormatValue(IKvValue* value, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatCodeGenValue(IKvCodeGenValue* value, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatUnaryOperator(EKvUnOp op, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatBinaryOperator(EKvBinOp op, LONG format, BSTR* text) = 0;
    virtual HRESULT FormatRelationalOperator(EKvRelOp op, LONG format, BSTR* text) = 0;
};

// A straight run of three-address code. It doesn't hold its module.
struct IKvBasicBlock : Interface<IUnknown, "{92479145-DE68-42F1-B8EC-11E3FB37F726}"> {
    virtual HRESULT get_Address(IKvAddress** address) = 0;
    virtual HRESULT get_ProxyTargetBlock(IKvBasicBlock** block) = 0; // where jumps to this one really go
    virtual HRESULT put_ProxyTargetBlock(IKvBasicBlock* block) = 0;
    virtual HRESULT ToString(IKvLangFormatter* formatter, BSTR* text) = 0;
    virtual HRESULT Compile(EKvTacStage stage) = 0;
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_IsReachable(VARIANT_BOOL* isReachable) = 0;
    virtual HRESULT put_IsReachable(VARIANT_BOOL isReachable) = 0; // never back to false
    virtual HRESULT get_HasReturn(VARIANT_BOOL* hasReturn) = 0;
    virtual HRESULT get_LastTac(ULONG_PTR* handle) = 0; // as wide as a pointer; 0 when it is empty
    virtual HRESULT Link(IKvBasicBlock* successor) = 0; // null for a return
};

struct IKvLabel : Interface<IKvSrcItem, "{44D1BECD-9C60-4779-8ABE-C5E7CDAA40B8}"> {
    virtual HRESULT get_BasicBlock(IKvBasicBlock** block) = 0;
};

// What an expression stands for while its code is made.
struct IKvCodeGenValue : Interface<IUnknown, "{5EA93DC8-297D-4642-BD44-41767F983EDC}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT Clone(IKvCodeGenValue** clone) = 0;
    virtual HRESULT Copy(IKvCodeGenValue* source) = 0;
    virtual HRESULT Xcg(IKvCodeGenValue* other) = 0;
    virtual HRESULT get_Kind(EKvCodeGenValue* kind) = 0;
    virtual HRESULT get_BoolNotKind(EKvCodeGenValue* kind) = 0;
    virtual HRESULT get_Type(IKvType** type) = 0;
    virtual HRESULT get_Const(IKvValue** value) = 0;
    virtual HRESULT get_Variable(IKvVariable** variable) = 0;
    virtual HRESULT get_Function(IKvFunction** function) = 0;
    virtual HRESULT get_Property(IKvProperty** property) = 0;
    virtual HRESULT get_Object(IKvObject** object) = 0;
    virtual HRESULT get_Jmp(EKvJmp* jump) = 0;            // taken when a comparison is true
    virtual HRESULT get_Block(IKvBasicBlock** block) = 0; // where a chain of "and" or "or" goes once it is decided
    virtual HRESULT get_LastOperand(IKvCodeGenValue** operand) = 0; // of such a chain, still to be tested
    virtual HRESULT put_LastOperand(IKvCodeGenValue* operand) = 0;
    virtual HRESULT SetType(IKvType* type) = 0;
    virtual HRESULT SetConst(IKvValue* value) = 0;
    virtual HRESULT SetVariable(IKvVariable* variable) = 0;
    virtual HRESULT SetFunction(IKvFunction* function) = 0;
    virtual HRESULT SetProperty(IKvProperty* property) = 0;
    virtual HRESULT SetObject(IKvObject* object) = 0;
    virtual HRESULT SetSrcItem(IKvSrcItem* item) = 0; // S_FALSE for members of structures and for labels
    virtual HRESULT SetBoolNot() = 0;
    virtual HRESULT ClearBoolNot() = 0;
    virtual HRESULT SetBoolAnd(IKvBasicBlock* block) = 0;
    virtual HRESULT SetBoolOr(IKvBasicBlock* block) = 0;
    virtual HRESULT SetCmp(EKvJmp jump) = 0;
};

struct IKvUnaryOperator : Interface<IUnknown, "{8F1CBC20-590C-4B3C-B3DA-00F91729BA47}"> {
    virtual HRESULT get_Kind(EKvUnOp* op) = 0;
    virtual HRESULT get_TacStage(EKvTacStage* stage) = 0;
    virtual HRESULT get_CanFold(VARIANT_BOOL* canFold) = 0;
    virtual HRESULT GetResultType(IKvType* operand, IKvType** result) = 0;
    virtual HRESULT ConstOperator(IKvValue* operand, IKvValue** result) = 0;
    virtual HRESULT CodeGenOperator(IKvVariable* target, IKvCodeGenValue* operand) = 0;
};

struct IKvBinaryOperator : Interface<IUnknown, "{087AB286-31B7-4684-9F24-ABF6916ED199}"> {
    virtual HRESULT get_Kind(EKvBinOp* op) = 0;
    virtual HRESULT get_TacStage(EKvTacStage* stage) = 0;
    virtual HRESULT get_CanFold(VARIANT_BOOL* canFold) = 0;
    virtual HRESULT get_IsCommutative(VARIANT_BOOL* isCommutative) = 0;
    virtual HRESULT GetResultType(IKvType* left, IKvType* right, IKvType** result) = 0;
    virtual HRESULT ConstOperator(IKvValue* left, IKvValue* right, IKvValue** result) = 0;
    virtual HRESULT CodeGenOperator(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
};

struct IKvRelationalOperator : Interface<IUnknown, "{3656D72F-D028-4EC5-AF67-66744C4FAC0D}"> {
    virtual HRESULT get_Kind(EKvRelOp* op) = 0;
    virtual HRESULT get_TacStage(EKvTacStage* stage) = 0;
    virtual HRESULT get_Jmp(EKvJmp* jump) = 0;
    virtual HRESULT get_IsCommutative(VARIANT_BOOL* isCommutative) = 0;
    virtual HRESULT ConstOperator(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) = 0; // 1 or 0
    virtual HRESULT CodeGenOperator(IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
};

struct IKvOperatorMgr : Interface<IUnknown, "{2E15AF30-5BFC-4E34-99B0-46B081414626}"> {
    virtual HRESULT GetUnaryOperator(EKvUnOp op, IKvType* operand, IKvUnaryOperator** found) = 0;
    virtual HRESULT GetBinaryOperator(EKvBinOp op, IKvType* left, IKvType* right, IKvBinaryOperator** found) = 0;
    virtual HRESULT GetUnaryOperatorType(EKvUnOp op, IKvType* operand, IKvType** result) = 0;
    virtual HRESULT GetBinaryOperatorType(EKvBinOp op, IKvType* left, IKvType* right, IKvType** result) = 0;
    virtual HRESULT GetRelationalOperator(EKvRelOp op, IKvType* left, IKvType* right,
                                          IKvRelationalOperator** found) = 0;
    virtual HRESULT ConstUnaryOperator(EKvUnOp op, IKvValue* operand, IKvValue** result) = 0;
    virtual HRESULT ConstBinaryOperator(EKvBinOp op, IKvValue* left, IKvValue* right, IKvValue** result) = 0;
    virtual HRESULT ConstRelationalOperator(EKvRelOp op, IKvValue* left, IKvValue* right, VARIANT_BOOL* result) = 0;
    // 0 and S_FALSE when they don't compare.
    virtual HRESULT IsEqual(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) = 0;
    virtual HRESULT ConstIndexOperatorToOffsetOperator(IKvType* operand, ULONG_PTR index, ULONG_PTR* offset,
                                                       IKvType** element) = 0;
    virtual HRESULT ConstOffsetOperator(IKvValue* operand, ULONG_PTR offset, IKvType* type, IKvValue** result) = 0;
    // The first value stands for the result afterwards.
    virtual HRESULT CodeGenUnaryOperator(EKvUnOp op, IKvCodeGenValue* value) = 0;
    virtual HRESULT CodeGenBinaryOperator(EKvBinOp op, IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
    virtual HRESULT CodeGenRelationalOperator(EKvRelOp op, IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
    virtual HRESULT CodeGenMemberOperator(IKvCodeGenValue* value, BSTR name) = 0;
    virtual HRESULT CodeGenOffsetOperator(IKvCodeGenValue* value, ULONG_PTR offset, IKvType* type) = 0;
    virtual HRESULT CodeGenCastOperator(IKvCodeGenValue* value, IKvType* type) = 0;
};

// Makes the code of one kind of assignment.
struct IKvMove : Interface<IUnknown, "{46F4BDB2-3D48-4CD1-B41C-8BA962285045}"> {
    virtual HRESULT get_TacStage(EKvTacStage* stage) = 0;
    virtual HRESULT CodeGenMove(IKvVariable* target, IKvCodeGenValue* source) = 0;
};

struct IKvMoveMgr : Interface<IUnknown, "{B1279D7A-985A-46EE-BC3C-0B9B9DBCDCF7}"> {
    virtual HRESULT CanMove(IKvType* target, IKvType* source, EKvCanMove* answer) = 0; // S_FALSE with None
    virtual HRESULT CanMoveRef(IKvType* target, IKvType* source, EKvCanMoveRef* answer) = 0;
    virtual HRESULT CodeGenMove(IKvCodeGenValue* target, IKvCodeGenValue* source) = 0;
    virtual HRESULT CodeGenMoveRef(IKvVariable* target, IKvVariable* source) = 0;
    virtual HRESULT Cast(IKvValue* value, IKvType* type, IKvValue** result) = 0;
    // Zero or null, and S_FALSE, when there is no such cast.
    virtual HRESULT CastValueToLong(IKvValue* value, LONG* number) = 0;
    virtual HRESULT CastValueToFloat(IKvValue* value, float* number) = 0;
    virtual HRESULT CastValueToString(IKvValue* value, BSTR* text) = 0;
};

// Emits loads and stores, and remembers what the registers hold.
struct IKvRegisterMgr : Interface<IUnknown, "{36672D50-9020-45D2-862C-161B19BDF5DC}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT IsLoaded(IKvCodeGenValue* value, EKvReg reg, VARIANT_BOOL* isLoaded) = 0;
    virtual HRESULT Load(IKvCodeGenValue* value, EKvReg reg) = 0;
    virtual HRESULT LoadConst(IKvValue* value, EKvReg reg) = 0;
    virtual HRESULT LoadRDataAddress(IKvRData* data, EKvReg reg) = 0;
    virtual HRESULT LoadVariable(IKvVariable* variable, EKvReg reg, EKvIndir mode) = 0;
    virtual HRESULT StoreVariable(IKvVariable* variable, EKvIndir mode) = 0;
    virtual HRESULT SetResult(IKvVariable* variable) = 0; // its value is in A, and stored only if it must be
};

// Sections are MOFA_SECTION_INIT and, for any other number, the code.
struct IKvCodeGenMgr : Interface<IUnknown, "{98F9ED9D-5B96-49C3-9C64-868C0937088A}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT Compile(EKvTacStage stage) = 0;
    virtual HRESULT get_ErrorSrcPos(IKvSrcPos** position) = 0; // where Compile was when it failed
    virtual HRESULT ToString(IKvLangFormatter* formatter, BSTR* text) = 0;
    virtual HRESULT get_CodeAddressSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_CodeAddressSize(ULONG_PTR size) = 0;
    virtual HRESULT get_DataAddressSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_DataAddressSize(ULONG_PTR size) = 0;
    virtual HRESULT get_Section(ULONG_PTR* section) = 0;
    virtual HRESULT put_Section(ULONG_PTR section) = 0;
    virtual HRESULT get_IsSectionEmpty(ULONG_PTR section, VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT ClearSection(ULONG_PTR section) = 0; // its blocks; the emitted bytes stay
    virtual HRESULT ReadSection(ULONG_PTR section, IKvBuffer* buffer) = 0;
    virtual HRESULT get_CurrentBlock(IKvBasicBlock** block) = 0;
    // EKvSetCurrentBlock.
    virtual HRESULT SetCurrentBlock(IKvBasicBlock* block, LONG flags, IKvBasicBlock** previous) = 0;
    virtual HRESULT LinkBlockRangeToTail(IKvBasicBlock* first, IKvBasicBlock* end) = 0;
    virtual HRESULT CreateBasicBlock(BSTR name, IKvBasicBlock** block) = 0;
    virtual HRESULT CreateFunctionBlock(IKvFunction* function, IKvBasicBlock** block) = 0;
    virtual HRESULT CreateLabel(BSTR name, IKvLabel** label) = 0;
    virtual HRESULT CreateValue(IKvCodeGenValue** value) = 0;
    virtual HRESULT CreateVariableValue(IKvVariable* variable, IKvCodeGenValue** value) = 0;
    virtual HRESULT CreateValueList(IKvCodeGenValueList** list) = 0;
    virtual HRESULT Return(IKvFunction* function, IKvCodeGenValue* value) = 0;
    virtual HRESULT get_HasReturn(VARIANT_BOOL* hasReturn) = 0;
    virtual HRESULT ClearHasReturn() = 0;
    virtual HRESULT Jump(IKvBasicBlock* block) = 0;
    virtual HRESULT TrueJump(IKvCodeGenValue* condition, IKvBasicBlock* block) = 0;
    virtual HRESULT FalseJump(IKvCodeGenValue* condition, IKvBasicBlock* block) = 0;
    // Each of these puts one instruction into the current block. Arguments of a call that are null are left out.
    virtual HRESULT CreateMoveTac(IKvMove* mover, IKvVariable* target, IKvCodeGenValue* source) = 0;
    virtual HRESULT CreateUnOpTac(IKvUnaryOperator* op, IKvVariable* target, IKvCodeGenValue* operand) = 0;
    virtual HRESULT CreateBinOpTac(IKvBinaryOperator* op, IKvVariable* target, IKvCodeGenValue* left,
                                   IKvCodeGenValue* right) = 0;
    virtual HRESULT CreateRelOpTac(IKvRelationalOperator* op, IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
    virtual HRESULT CreateStrCatTac(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) = 0;
    virtual HRESULT CreateOffsTac(IKvVariable* target, IKvCodeGenValue* base, ULONG_PTR offset) = 0;
    virtual HRESULT CreateOffsTacEx(IKvVariable* target, IKvCodeGenValue* base, IKvCodeGenValue* offset) = 0;
    virtual HRESULT CreateCallTac(IKvFunction* function, IKvVariable* target, IKvCodeGenValue* first,
                                  IKvCodeGenValue* second, IKvCodeGenValue* third, IKvCodeGenValue* fourth) = 0;
    virtual HRESULT CreateCallTacEx(IKvFunction* function, IKvVariable* target, IKvCodeGenValueList* arguments) = 0;
    virtual HRESULT CreateStdCallTac(EKvStdFunc function, IKvVariable* target, IKvCodeGenValue* first,
                                     IKvCodeGenValue* second, IKvCodeGenValue* third, IKvCodeGenValue* fourth) = 0;
    virtual HRESULT CreateLoadRDataTac(EKvStdFunc function, IKvVariable* target, IKvRData* data) = 0;
    virtual HRESULT CreateReturnTac(IKvFunction* function, IKvCodeGenValue* value) = 0;
    virtual HRESULT CreateAllocTac(IKvVariable* variable) = 0;
    virtual HRESULT CreateBeginScopeTac(IKvScope* scope) = 0;
    virtual HRESULT CreateEndScopeTac(IKvScope* scope) = 0;
    virtual HRESULT CreateLineInfoTac(BSTR path, LONG line, LONG column) = 0;
    virtual HRESULT CreateOpcodeTac(BYTE opcode) = 0;
    virtual HRESULT CreateJmpTac(EKvJmp jump, IKvBasicBlock* block) = 0;
    // Into that block.
    virtual HRESULT CreateHtmlLabelAddressTac(IKvBasicBlock* block, ULONG_PTR afterTac, IKvLabel* label) = 0;
    virtual HRESULT CreateInvokeTac(IKvFunction* function) = 0;
    virtual HRESULT CreateRegLoadTac(IKvCodeGenValue* value, EKvReg reg) = 0;
    virtual HRESULT CreateRegCommLoadTac(IKvCodeGenValue* first, IKvCodeGenValue* second) = 0;
    virtual HRESULT CreateRegLoadAddrOffsTac(IKvVariable* variable, IKvCodeGenValue* offset) = 0;
    virtual HRESULT CreateRegLoadRDataTac(IKvRData* data, EKvReg reg) = 0;
    virtual HRESULT CreateRegLoadVariableTac(IKvVariable* variable, EKvReg reg, EKvIndir mode) = 0;
    virtual HRESULT CreateRegStoreVariableTac(IKvVariable* variable, EKvIndir mode) = 0;
    virtual HRESULT CreateRegSetResultTac(IKvVariable* variable) = 0;
    virtual HRESULT CreateSwitchTac(IKvRData* table, ULONG_PTR caseCount, const LONG* caseValues,
                                    IKvBasicBlock* const* caseBlocks, IKvBasicBlock* firstCaseBlock,
                                    IKvBasicBlock* defaultBlock) = 0;
    virtual HRESULT CreateCallShadowTac(void* callTac) = 0;
    virtual HRESULT Emit(const void* bytes, ULONG_PTR size) = 0;
    // What is made while emission is locked never becomes code. Locks nest.
    virtual HRESULT get_IsEmissionLocked(VARIANT_BOOL* isLocked) = 0;
    virtual HRESULT LockEmission() = 0;
    virtual HRESULT UnlockEmission() = 0;
    // Whether a debugger may change variables, or go on elsewhere, where a line begins.
    virtual HRESULT get_IsDebug(VARIANT_BOOL* isDebug) = 0;
    virtual HRESULT put_IsDebug(VARIANT_BOOL isDebug) = 0;
};

// The bytes of RAM that a program needs.
struct IKvAllocInfo : Interface<IUnknown, "{01941B3D-CC59-4D84-AAD7-DC70802BC56A}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT Copy(IKvAllocInfo* source) = 0;
    virtual HRESULT get_PlatformSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_PlatformSize(ULONG_PTR size) = 0;
    virtual HRESULT get_GlobalSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_GlobalSize(ULONG_PTR size) = 0;
    virtual HRESULT get_LocalSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_LocalSize(ULONG_PTR size) = 0;
    virtual HRESULT get_StackSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_StackSize(ULONG_PTR size) = 0;
};

struct IKvObjFileHdr : Interface<IUnknown, "{A3883547-52CF-4717-A0BA-36A4A36B3D63}"> {
    virtual HRESULT get_Flags(LONG* flags) = 0; // MOFA_HEADER_FLAGS
    virtual HRESULT put_Flags(LONG flags) = 0;
    virtual HRESULT get_AllocInfo(IKvAllocInfo** info) = 0;
    virtual HRESULT get_ProjectName(BSTR* name) = 0;
    virtual HRESULT put_ProjectName(BSTR name) = 0;
    virtual HRESULT get_BuildId(BSTR* id) = 0;
    virtual HRESULT put_BuildId(BSTR id) = 0;
    virtual HRESULT get_FirmwareVersion(BSTR* version) = 0;
    virtual HRESULT put_FirmwareVersion(BSTR version) = 0;
};

// Values for the next Save; Load doesn't fill them.
struct IKvObjFileExtra : Interface<IUnknown, "{134D7CCC-376B-4300-BB4F-F3383CEF35F2}"> {
    virtual HRESULT get_Timestamp(BSTR* time) = 0; // never written: a file has the time of its saving
    virtual HRESULT put_Timestamp(BSTR time) = 0;
    virtual HRESULT get_SrcFilePath(BSTR* path) = 0;
    virtual HRESULT put_SrcFilePath(BSTR path) = 0;
    virtual HRESULT get_ConfigString(BSTR* configuration) = 0;
    virtual HRESULT put_ConfigString(BSTR configuration) = 0;
};

// An object file, program database or binary image in memory; interfaces/mofa.h has its records.
struct IKvObjFile : Interface<IUnknown, "{612964F5-68A5-43F8-AECB-E5ACD1CDA008}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT Load(BSTR path) = 0;
    virtual HRESULT Save(BSTR path, EKvObjFileSave kind) = 0;
    virtual HRESULT get_Header(IKvObjFileHdr** header) = 0;
    virtual HRESULT get_Extra(IKvObjFileExtra** extra) = 0;
    virtual HRESULT get_Section(ULONG_PTR index, IKvBuffer** section) = 0; // MOFA_SECTIONS
    virtual HRESULT FindSymbol(ULONG_PTR symbol, BSTR* text) = 0;          // null and S_FALSE for KV_NONE
    // Adds a new one; KV_NONE and S_FALSE for an empty text.
    virtual HRESULT GetSymbol(BSTR text, ULONG_PTR* symbol) = 0;
};

struct IKvModule : Interface<IUnknown, "{E9C461F0-E8EB-4EC3-AEAF-BB642061D076}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT Load(IKvObjFile* file) = 0; // into a new or cleared module
    virtual HRESULT Save(IKvObjFile* file) = 0; // all but CODE, INIT and the header's flags and names
    virtual HRESULT get_AllocInfo(IKvAllocInfo** info) = 0;
    virtual HRESULT get_FilePath(BSTR* path) = 0;
    virtual HRESULT put_FilePath(BSTR path) = 0;
    virtual HRESULT get__FilePath(void** path) = 0;
    virtual HRESULT get_FileName(BSTR* name) = 0;
    virtual HRESULT get_TypeMgr(IKvTypeMgr** manager) = 0;
    virtual HRESULT get_ConstMgr(IKvConstMgr** manager) = 0;
    virtual HRESULT get_VariableMgr(IKvVariableMgr** manager) = 0;
    virtual HRESULT get_FunctionMgr(IKvFunctionMgr** manager) = 0;
    virtual HRESULT get_DeclMgr(IKvDeclMgr** manager) = 0;
    virtual HRESULT get_ScopeMgr(IKvScopeMgr** manager) = 0;
    virtual HRESULT get_AddressMgr(IKvAddressMgr** manager) = 0;
    virtual HRESULT get_FileMgr(IKvFileMgr** manager) = 0;
    virtual HRESULT get_LineInfoMgr(IKvLineInfoMgr** manager) = 0;
    virtual HRESULT get_MacroMgr(IKvMacroMgr** manager) = 0;
    virtual HRESULT get_OperatorMgr(IKvOperatorMgr** manager) = 0;
    virtual HRESULT get_MoveMgr(IKvMoveMgr** manager) = 0;
    virtual HRESULT get_RegisterMgr(IKvRegisterMgr** manager) = 0;
    virtual HRESULT get_CodeGenMgr(IKvCodeGenMgr** manager) = 0;
    virtual HRESULT get_ImportList(IKvModuleList** list) = 0;
    virtual HRESULT get_UsedImportList(IKvSrcItemList** list) = 0;
    virtual HRESULT Import(IKvModule* module) = 0; // look-ups go on in its global scope
    virtual HRESULT Export(IKvModule* target) = 0; // hands over what the target must save with its own
    virtual HRESULT Use(IKvSrcItem* item) = 0;     // S_FALSE for another module's item that was used before
    // Lines at which a parse can begin, added in ascending order.
    virtual HRESULT get_ReparsePointList(IKvIntegerList** list) = 0;
    virtual HRESULT AddReparsePoint(LONG line) = 0;
    virtual HRESULT FindReparsePoint(LONG line, LONG* point) = 0; // the last one at or before the line, or 0
    virtual HRESULT ClearReparsePoints(LONG line) = 0;            // those behind the line
};

// The global names of all modules of a project. Any thread may call it.
struct IKvSuperModule : Interface<IUnknown, "{41C6EC15-B617-468D-98A4-0A4B9AFE2449}"> {
    virtual HRESULT Clear() = 0;
    virtual HRESULT AddModule(IKvModule* module) = 0; // E_INVALIDARG when it, or one with its path, is there
    virtual HRESULT RemoveModule(IKvModule* module) = 0;
    virtual HRESULT Update() = 0;
    virtual HRESULT get_ModuleList(IKvModuleList** list) = 0;
    virtual HRESULT get_GlobalItemList(IKvSrcItemList** list) = 0;
    virtual HRESULT FindGlobalItem(BSTR name, IKvSrcItem** item) = 0;
    virtual HRESULT FindItem(BSTR path, LONG line, LONG column, BSTR name, IKvSrcItem** item) = 0;
    // EKvSearch; 0 is no limit.
    virtual HRESULT Search(BSTR text, LONG flags, ULONG_PTR limit, IKvSrcItemList** list) = 0;
};

// Shows P-code, with the names that a module knows.
struct IKvDasm : Interface<IUnknown, "{056B02D0-9C4B-47CC-9B0F-41D06BF62BE7}"> {
    virtual HRESULT get_CodeAddressSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_CodeAddressSize(ULONG_PTR size) = 0; // 2 or 3
    virtual HRESULT get_DataAddressSize(ULONG_PTR* size) = 0;
    virtual HRESULT put_DataAddressSize(ULONG_PTR size) = 0; // 2 or 4
    virtual HRESULT get_Code(IKvBuffer** code) = 0;
    virtual HRESULT put_Code(IKvBuffer* code) = 0;
    virtual HRESULT get_Module(IKvModule** module) = 0;
    virtual HRESULT put_Module(IKvModule* module) = 0;
    virtual HRESULT GetInstructionSize(BYTE opcode, ULONG_PTR* size) = 0;
    // S_FALSE at the end of the code. Every result pointer may be null.
    virtual HRESULT Disassemble(ULONG_PTR address, BSTR* opcodeText, BSTR* operandText, ULONG_PTR* size) = 0;
};

constexpr GUID LIBID_MODRALib{"{322FED09-8C6D-4A1E-8CD6-0EE67959DECF}"};

// ProgIDs are "modra." and the name: "modra.KvModule".
constexpr CLSID CLSID_KvModule{"{E3808B39-4400-4097-BD59-1A780784B5BC}"};
constexpr CLSID CLSID_KvSuperModule{"{46F2ED7C-A1C9-4A33-A32B-F15F6648E99F}"};
constexpr CLSID CLSID_KvObjFile{"{216C5868-45C2-4259-B9BF-C3D3B24D3C6A}"};
constexpr CLSID CLSID_KvDasm{"{437D2CAB-0771-46AC-99B8-A696CC35DFC9}"};
