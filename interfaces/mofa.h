#pragma once
// The object-file library: the container's records and enumerations, and the interfaces of its components.
//
// A file is a MOFA_HEADER, one MOFA_SECTION_DESCRIPTOR for each section, and the sections' bytes. Names are stored as
// offsets into section SYMBOLS; other references between records are indices into the table that holds the target.

#include "system/automation.h"

constexpr DWORD MOFA_SIGNATURE_OBJ = 0x41464F4D; // "MOFA": object file
constexpr DWORD MOFA_SIGNATURE_BIN = 0x4E49424B; // "KBIN": binary image
constexpr DWORD MOFA_SIGNATURE_PDB = 0x4244504B; // "KPDB": program database
constexpr WORD MOFA_VERSION = 0x0503;
constexpr DWORD MOFA_NONE = 0xFFFFFFFF; // no name, no base address, no owner scope

enum MOFA_SAVE_OPTIONS : LONG { MOFA_SAVE_OBJ = 0, MOFA_SAVE_BIN = 1, MOFA_SAVE_PDB = 2 };

enum MOFA_HEADER_FLAGS : DWORD {
    MOFA_FLAG_DEBUG = 1,
    MOFA_FLAG_CODE24 = 2, // code addresses have 3 bytes instead of 2
    MOFA_FLAG_DATA32 = 4, // data addresses have 4 bytes instead of 2
    MOFA_FLAG_REG32 = 8,
};

// What the device needs behind the memory of a debug image: a string variable of 255 characters, in which the debugger
// reads and sets properties.
constexpr DWORD MOFA_DEBUG_MAILBOX_SIZE = 257;

enum MOFA_SECTIONS : LONG {
    MOFA_SECTION_CODE = 0,
    MOFA_SECTION_INIT = 1,
    MOFA_SECTION_RDATA = 2,
    MOFA_SECTION_FILE_DATA = 3,
    MOFA_SECTION_SYMBOLS = 4,
    MOFA_SECTION_RES_FILE_DIR = 5,
    MOFA_SECTION_EVENT_DIR = 6,
    MOFA_SECTION_LIB_FILE_DIR = 7,
    MOFA_SECTION_EXTRA = 8,
    MOFA_SECTION_ADDRESSES = 9,
    MOFA_SECTION_FUNCTIONS = 10,
    MOFA_SECTION_SCOPES = 11,
    MOFA_SECTION_VARIABLES = 12,
    MOFA_SECTION_OBJECTS = 13,
    MOFA_SECTION_SYSCALLS = 14,
    MOFA_SECTION_TYPES = 15,
    MOFA_SECTION_RDATA_DIR = 16,
    MOFA_SECTION_LINE_INFO = 17,
    MOFA_SECTION_LIB_NAME_DIR = 18,
    MOFA_SECTION_INC_NAME_DIR = 19,
    MOFA_SECTION_COUNT_BIN = 9,
    MOFA_SECTION_COUNT_OBJ = 20,
};

enum MOFA_REFERENCE_TYPES : LONG {
    MOFA_REF_CODE = 0, // a place in CODE
    MOFA_REF_INIT = 1, // a place in INIT
    MOFA_REF_HTML = 2, // text in FILE_DATA, which receives hexadecimal digits
};

enum MOFA_DATA_TYPES : LONG {
    MOFA_TYPE_UNKNOWN = 0,
    MOFA_TYPE_BOOLEAN = 1,
    MOFA_TYPE_BYTE = 2,
    MOFA_TYPE_CHAR = 3,
    MOFA_TYPE_WORD = 4,
    MOFA_TYPE_SHORT = 5,
    MOFA_TYPE_DWORD = 6,
    MOFA_TYPE_LONG = 7,
    MOFA_TYPE_REAL = 8,
    MOFA_TYPE_STRING = 9,
    MOFA_TYPE_ENUM = 10,
    MOFA_TYPE_ARRAY = 11,
    MOFA_TYPE_STRUCT = 12,
    MOFA_TYPE_VOID = 13,
    MOFA_TYPE_BITFIELD = 14,
    MOFA_TYPE_POINTER = 15,
    MOFA_TYPE_REFERENCE = 16,
    MOFA_TYPE_ARRAY_C = 17,
    MOFA_TYPE_STRUCT_C = 18,
    MOFA_TYPE_UNION = 19,
    MOFA_TYPE_FUNCTION = 20,
    MOFA_TYPE_PROPERTY = 21,
    MOFA_TYPE_COUNT = 22,
};

enum MOFA_ADDRESS_FLAGS : BYTE {
    MOFA_ADDR_DEFINED = 1,
    MOFA_ADDR_PUBLIC = 2,
    MOFA_ADDR_CODE = 4,
    MOFA_ADDR_INIT = 8, // with CODE: lies in INIT
};

enum MOFA_FUNCTION_FLAGS : BYTE {
    MOFA_FUN_EVENT = 1,
    MOFA_FUN_DOEVENTS = 2,
    MOFA_FUN_HTML = 4,
    MOFA_FUN_STATIC = 8,
};

enum MOFA_VARIABLE_FLAGS : BYTE {
    MOFA_VAR_ARGUMENT = 1,
    MOFA_VAR_BYREF = 2,
    MOFA_VAR_TEMP = 4,
    MOFA_VAR_STATIC = 8,
};

enum MOFA_RTTI_TYPES : BYTE {
    MOFA_RTTI_BYTE = 0,
    MOFA_RTTI_WORD = 1,
    MOFA_RTTI_DWORD = 2,
    MOFA_RTTI_STRING = 3,
    MOFA_RTTI_ARRAY = 4,
    MOFA_RTTI_STRUCT = 5,
    MOFA_RTTI_BITFIELD = 6,
    MOFA_RTTI_ARRAY_C = 7,
    MOFA_RTTI_STRUCT_C = 8,
    MOFA_RTTI_PADDING = 9,
};

#pragma pack(push, 1)

struct MOFA_ALLOC_INFO {
    DWORD m_dwPlatformSize;
    DWORD m_dwGlobalAllocSize;
    DWORD m_dwStackSize;
    DWORD m_dwLocalAllocSize;
};

struct MOFA_HEADER {
    DWORD m_dwSignature;
    WORD m_wVersion;
    WORD m_wCheckSum; // makes the sum of the file's 16-bit words 0
    DWORD m_dwFileSize;
    MOFA_ALLOC_INFO m_AllocInfo;
    DWORD m_Flags;
    DWORD m_dwProjectName;
    DWORD m_dwBuildId;
    DWORD m_dwFirmwareVer;
    WORD m_wFileTimeD; // days since 1 January 2000
    WORD m_wFileTimeM; // minutes of that day
};

struct MOFA_SECTION_DESCRIPTOR {
    DWORD m_dwOffset;
    DWORD m_dwSize;
};

struct MOFA_REFERENCE_ENTRY {
    BYTE m_Type;
    DWORD m_dwReferencedFrom;
};

struct MOFA_STRING_DESC {
    BYTE m_MaxLength;
};

struct MOFA_BITFIELD_DESC {
    BYTE m_BaseType;
    BYTE m_BitOffsetCount; // offset in the low four bits, count minus one in the high four
};

struct MOFA_DATA_TYPE {
    BYTE m_Type;
    union {
        DWORD m_TypeDesc; // index into TYPES
        MOFA_STRING_DESC m_String;
        MOFA_BITFIELD_DESC m_BitField;
    };
};

struct MOFA_ADDRESS_ENTRY { // followed by its references
    BYTE m_Flags;
    DWORD m_dwTag;
    DWORD m_dwAddress;
    DWORD m_dwBaseAddress;
    DWORD m_nRefCount;
};

struct MOFA_FUNCTION_ENTRY { // followed by the indices of the functions that it calls
    BYTE m_Flags;
    DWORD m_dwName;
    DWORD m_dwAddress;
    DWORD m_nEventIdx;
    DWORD m_nCalleeCount;
};

struct MOFA_SRC_POS {
    DWORD m_FileName;
    DWORD m_Line;
    DWORD m_Col;
};

struct MOFA_SRC_ANCHOR {
    MOFA_SRC_POS m_SrcPos;
    DWORD m_Address;
};

struct MOFA_SCOPE_ENTRY {
    MOFA_SRC_ANCHOR m_Begin;
    MOFA_SRC_ANCHOR m_End;
};

struct MOFA_VARIABLE_ENTRY {
    BYTE m_Flags;
    DWORD m_dwName;
    DWORD m_dwAddress;
    DWORD m_dwOwnerScope;
    MOFA_DATA_TYPE m_DataType;
};

struct MOFA_OBJECT_ENTRY { // followed by its properties
    DWORD m_dwName;
    DWORD m_nPropertyCount;
};

struct MOFA_PROPERTY_ENTRY {
    DWORD m_dwName;
    DWORD m_nSyscallGet;
    DWORD m_nSyscallSet;
    MOFA_DATA_TYPE m_DataType;
};

struct MOFA_SYSCALL_ENTRY {
    DWORD m_dwName;
    WORD m_nSyscallIdx;
};

// ENUM: followed by the base type's code (one byte) and the members. Arrays: the element's MOFA_DATA_TYPE, the
// references. Structures and unions: the members, the references. Pointers and references: the target's MOFA_DATA_TYPE.
struct MOFA_TYPE_ENTRY {
    BYTE m_Type;
    DWORD m_dwName;
    DWORD m_dwSize;
    DWORD m_nElementCount;
    DWORD m_nRefCount;
};

struct MOFA_ENUM_MEMBER_ENTRY {
    DWORD m_dwName;
    DWORD m_dwValue;
};

struct MOFA_STRUCT_MEMBER_ENTRY {
    DWORD m_dwName;
    MOFA_DATA_TYPE m_Type;
    DWORD m_dwOffset;
};

struct MOFA_RDATA_DIR_ENTRY { // followed by its references
    DWORD m_dwData;
    DWORD m_dwSize;
    DWORD m_nRefCount;
};

struct MOFA_SRC_FILE_ENTRY { // followed by its lines
    DWORD m_dwFileName;
    DWORD m_nLineCount;
};

struct MOFA_LINE_INFO_ENTRY {
    DWORD m_dwLine;
    DWORD m_dwAddress;
};

struct MOFA_FILE_DIR_ENTRY {
    DWORD m_dwFileName;
    DWORD m_dwFileOffset; // in FILE_DATA
    DWORD m_dwFileSize;
};

struct MOFA_EVENT_HANDLER_ENTRY {
    DWORD m_dwCodeAddress;
    DWORD m_dwDataAddress; // of the handler's frame
};

struct MOFA_EXTRA {
    DWORD m_dwFileTimeStr;
    DWORD m_dwSrcFilePath;
    DWORD m_dwConfigStr;
};

struct MOFA_BIN_TERMINATOR {
    DWORD m_dwFileSize;
    DWORD m_dwSignature;
};

// The device's run time reads an array as one of these and one element, a structure as one and an element per member.
struct MOFA_RTTI_TYPE_DESC {
    BYTE m_Type;
    WORD m_ElementCount;
    WORD m_Size;
};

struct MOFA_RTTI_ELEMENT_DESC {
    BYTE m_Type;
    union {
        WORD m_TypeDesc; // offset of the nested type's record in RDATA
        MOFA_STRING_DESC m_String;
        MOFA_BITFIELD_DESC m_BitField; // without the count
    };
    WORD m_Size;
};

#pragma pack(pop)

static_assert(sizeof(MOFA_HEADER) == 48 && sizeof(MOFA_DATA_TYPE) == 5 && sizeof(MOFA_ADDRESS_ENTRY) == 17);
static_assert(sizeof(MOFA_SCOPE_ENTRY) == 32 && sizeof(MOFA_VARIABLE_ENTRY) == 18 && sizeof(MOFA_PROPERTY_ENTRY) == 17);
static_assert(sizeof(MOFA_STRUCT_MEMBER_ENTRY) == 13 && sizeof(MOFA_RTTI_ELEMENT_DESC) == 5);

// Getters return S_FALSE and null when there is nothing to return, E_POINTER for a null result pointer, and
// E_INVALIDARG for an index outside the collection.

struct IMofaAddress;
struct IMofaFunction;
struct IMofaObject;
struct IMofaReference;
struct IMofaScope;
struct IMofaTypeDesc;
struct IMofaVariable;

struct IMofaSection : Interface<IUnknown, "{A122E827-ECA7-4DAB-830F-AD1072BCB8C3}"> {
    virtual HRESULT GetIdx(LONG* pnIdx) = 0;
    virtual HRESULT GetOffset(LONG* pnOffset) = 0;
    virtual HRESULT GetSize(LONG* pnSize) = 0;
    virtual HRESULT Write(const void* pvData, LONG nSize) = 0; // at the end
    virtual HRESULT WriteTo(LONG nOffset, const void* pvData, LONG nSize) = 0;
    virtual HRESULT Read(void* pvData, LONG nSize) = 0; // from the start
    virtual HRESULT ReadFrom(LONG nOffset, void* pvData, LONG nSize) = 0;
    virtual HRESULT Clear() = 0;
};

struct IMofaLinkedFile : Interface<IUnknown, "{5916EE73-F80D-4F41-BF0B-3ECDB751D726}"> {
    virtual HRESULT GetIdx(LONG* pnIdx) = 0;
    virtual HRESULT GetFileName(BSTR* pstrFileName) = 0;
    virtual HRESULT GetSize(LONG* pnSize) = 0;
    virtual HRESULT GetData(void* pvData, LONG nSize) = 0;
};

struct IMofaDataType : Interface<IUnknown, "{D670BE07-3D6E-433C-A8E7-43F3280F26E4}"> {
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Type(MOFA_DATA_TYPES* pType) = 0;
    virtual HRESULT get_Size(LONG* pnSize) = 0;
    virtual HRESULT get_TypeDesc(IMofaTypeDesc** ppTypeDesc) = 0;
};

struct IMofaCreateDataType : Interface<IUnknown, "{579EF154-9D57-4C83-AE07-2AD74766C166}"> {
    virtual HRESULT CreateSimpleType(MOFA_DATA_TYPES Type) = 0;
    virtual HRESULT CreateStringType(LONG nStringMaxLen) = 0;
    virtual HRESULT CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount) = 0;
    virtual HRESULT CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType) = 0;
};

struct IMofaDataTypeFactory : Interface<IUnknown, "{E3B3D3A3-764D-4A23-8546-DC78E4844D23}"> {
    virtual HRESULT CreateSimpleType(MOFA_DATA_TYPES Type, IMofaDataType** ppDataType) = 0;
    virtual HRESULT CreateStringType(LONG nStringMaxLen, IMofaDataType** ppDataType) = 0;
    virtual HRESULT CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount,
                                       IMofaDataType** ppDataType) = 0;
    virtual HRESULT CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType, IMofaDataType** ppDataType) = 0;
};

struct IMofaTypeDesc : Interface<IUnknown, "{95A8F644-ADE6-432F-9B2B-5002D459FB10}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Type(MOFA_DATA_TYPES* pType) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Size(LONG* pnSize) = 0;
    virtual HRESULT get_RefCount(LONG* pnCount) = 0;
    virtual HRESULT get_Reference(LONG nIdx, IMofaReference** ppReference) = 0;
};

struct IMofaStringTypeDesc : Interface<IMofaTypeDesc, "{20646A18-E13A-4439-88BB-3220DD09D8E6}"> {
    virtual HRESULT get_MaxLength(LONG* pnMaxLength) = 0;
};

struct IMofaBitFieldTypeDesc : Interface<IMofaTypeDesc, "{EDBFADD1-618A-4693-A5E1-DBCD01388E94}"> {
    virtual HRESULT get_BaseType(MOFA_DATA_TYPES* pType) = 0;
    virtual HRESULT get_BitOffset(LONG* pnBitOffset) = 0;
    virtual HRESULT get_BitCount(LONG* pnBitCount) = 0;
};

struct IMofaPointerTypeDesc : Interface<IMofaTypeDesc, "{B932174D-19D1-4238-A1EA-1568681AF21E}"> {
    virtual HRESULT get_BaseType(IMofaDataType** ppDataType) = 0;
};

struct IMofaArrayTypeDesc : Interface<IMofaTypeDesc, "{D9464A3A-AF5A-4BCD-B9A5-C8A0DF96AE00}"> {
    virtual HRESULT get_ElementCount(LONG* pnCount) = 0;
    virtual HRESULT get_DataType(IMofaDataType** ppDataType) = 0;
};

struct IMofaStructMember : Interface<IUnknown, "{1653049D-C15B-4D03-B3AF-AE5EFD47E97F}"> {
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Offset(LONG* pnOffset) = 0;
    virtual HRESULT get_DataType(IMofaDataType** ppDataType) = 0;
};

struct IMofaStructTypeDesc : Interface<IMofaTypeDesc, "{FCC8CF9A-7419-48F2-997A-473487B11D02}"> {
    virtual HRESULT get_MemberCount(LONG* pnCount) = 0;
    virtual HRESULT get_Member(LONG nIdx, IMofaStructMember** ppMember) = 0;
    virtual HRESULT FindMemberByName(BSTR strName, IMofaStructMember** ppMember) = 0;
};

struct IMofaEnumMember : Interface<IUnknown, "{7B41F562-F5BF-4851-8266-547F67991F37}"> {
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Value(LONG* pnValue) = 0;
};

struct IMofaEnumTypeDesc : Interface<IMofaTypeDesc, "{7D6B3F36-68E6-48E3-8394-EB5C5D63CFEF}"> {
    virtual HRESULT get_DataType(MOFA_DATA_TYPES* pType) = 0;
    virtual HRESULT get_MemberCount(LONG* pnCount) = 0;
    virtual HRESULT get_Member(LONG nIdx, IMofaEnumMember** ppMember) = 0;
};

struct IMofaReference : Interface<IUnknown, "{61B06CFD-5807-497F-A326-6C7F5B9240E6}"> {
    virtual HRESULT get_Type(MOFA_REFERENCE_TYPES* pType) = 0;
    virtual HRESULT get_Address(LONG* pnAddress) = 0;
};

struct IMofaAddress : Interface<IUnknown, "{33A48098-8D45-4DA2-890B-8903A7838762}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Tag(BSTR* pstrTag) = 0;
    virtual HRESULT get_Flags(LONG* pnFlags) = 0;
    virtual HRESULT get_IsCode(VARIANT_BOOL* pbCode) = 0;
    virtual HRESULT get_IsPublic(VARIANT_BOOL* pbPublic) = 0;
    virtual HRESULT get_IsDefined(VARIANT_BOOL* pbDefined) = 0;
    virtual HRESULT get_Address(LONG* pnAddress) = 0;
    virtual HRESULT get_BaseAddress(IMofaAddress** ppAddress) = 0;
    virtual HRESULT get_ChildAddressCount(LONG* pnCount) = 0;
    virtual HRESULT get_ChildAddress(LONG nIdx, IMofaAddress** ppAddress) = 0;
    virtual HRESULT get_RefCount(LONG* pnCount) = 0;
    virtual HRESULT get_Reference(LONG nIdx, IMofaReference** ppReference) = 0;
    virtual HRESULT get_LinkedAddress(IMofaAddress** ppAddress) = 0;
    virtual HRESULT put_LinkedAddress(IMofaAddress* pAddress) = 0; // takes no reference
};

struct IMofaSrcPos : Interface<IUnknown, "{B308DED3-BEFA-4511-9F3C-E651F7A0966F}"> {
    virtual HRESULT get_FileName(BSTR* pstrFileName) = 0;
    virtual HRESULT get_Line(LONG* pnLine) = 0;
    virtual HRESULT get_Col(LONG* pnCol) = 0;
};

struct IMofaScope : Interface<IUnknown, "{BAA83E30-DEA5-4980-80F0-55CB7EA96D77}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_StartAddress(LONG* pnAddress) = 0;
    virtual HRESULT get_EndAddress(LONG* pnAddress) = 0;
    virtual HRESULT get_ParentScope(IMofaScope** ppScope) = 0;
    virtual HRESULT get_OwnerFunction(IMofaFunction** ppFunction) = 0;
    virtual HRESULT get_VariableCount(LONG* pnCount) = 0;
    virtual HRESULT get_Variable(LONG nIdx, IMofaVariable** ppVariable) = 0;
    virtual HRESULT FindVariableByName(BSTR strName, IMofaVariable** ppVariable) = 0;
    virtual HRESULT FindVariableByAddress(LONG nAddress, IMofaVariable** ppVariable) = 0;
    virtual HRESULT get_BeginSrcPos(IMofaSrcPos** ppSrcPos) = 0;
    virtual HRESULT get_EndSrcPos(IMofaSrcPos** ppSrcPos) = 0;
};

struct IMofaFunction : Interface<IUnknown, "{A6EF20B4-8192-4299-A208-CF5AEC9E82DF}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Address(IMofaAddress** ppAddress) = 0;
    virtual HRESULT get_Flags(LONG* pnFlags) = 0;
    virtual HRESULT get_IsEvent(VARIANT_BOOL* pbEvent) = 0;
    virtual HRESULT get_HasDoEvents(VARIANT_BOOL* pbDoEvents) = 0;
    virtual HRESULT get_IsHtml(VARIANT_BOOL* pbHtml) = 0;
    virtual HRESULT get_EventIdx(LONG* pnEventIdx) = 0;
    virtual HRESULT get_StackFrameBase(LONG* pnBase) = 0;
    virtual HRESULT get_StackFrameSize(LONG* pnSize) = 0;
    virtual HRESULT get_LocalCount(LONG* pnCount) = 0;
    virtual HRESULT get_LocalVariable(LONG nIdx, IMofaVariable** ppVariable) = 0;
    virtual HRESULT get_RetVal(IMofaVariable** ppVariable) = 0; // always none
    virtual HRESULT get_CalleeCount(LONG* pnCount) = 0;
    virtual HRESULT get_Callee(LONG nIdx, IMofaFunction** ppFunction) = 0;
    virtual HRESULT get_CallerCount(LONG* pnCount) = 0;
    virtual HRESULT get_Caller(LONG nIdx, IMofaFunction** ppFunction) = 0;
    virtual HRESULT get_LinkedFunction(IMofaFunction** ppFunction) = 0;
    virtual HRESULT put_LinkedFunction(IMofaFunction* pFunction) = 0; // takes no reference
};

struct IMofaVariable : Interface<IUnknown, "{D233EBBB-B30A-4365-A611-E5AC5B8101C9}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_Address(IMofaAddress** ppAddress) = 0;
    virtual HRESULT get_DataType(IMofaDataType** ppDataType) = 0;
    virtual HRESULT get_Flags(LONG* pnFlags) = 0;
    virtual HRESULT get_IsLocal(VARIANT_BOOL* pbLocal) = 0;
    virtual HRESULT get_IsArgument(VARIANT_BOOL* pbArgument) = 0;
    virtual HRESULT get_IsByRef(VARIANT_BOOL* pbByRef) = 0;
    virtual HRESULT get_OwnerFunction(IMofaFunction** ppFunction) = 0;
    virtual HRESULT get_OwnerScope(IMofaScope** ppScope) = 0;
};

struct IMofaProperty : Interface<IUnknown, "{536EA93D-7BAF-4234-9779-97C343C82FAC}"> {
    virtual HRESULT get_Object(IMofaObject** ppObject) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_SyscallGet(LONG* pnSyscall) = 0;
    virtual HRESULT get_SyscallSet(LONG* pnSyscall) = 0;
    virtual HRESULT get_DataType(IMofaDataType** ppDataType) = 0;
};

struct IMofaObject : Interface<IUnknown, "{DEAA8AA8-7416-4476-B832-D6F1DE304B1A}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_PropertyCount(LONG* pnCount) = 0;
    virtual HRESULT get_Property(LONG nIdx, IMofaProperty** ppProperty) = 0;
    virtual HRESULT FindPropertyByName(BSTR strName, IMofaProperty** ppProperty) = 0;
};

struct IMofaSyscall : Interface<IUnknown, "{B68DF356-5135-421E-A274-D229CEC3527A}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Name(BSTR* pstrName) = 0;
    virtual HRESULT get_SyscallIdx(LONG* pnSyscallIdx) = 0;
};

struct IMofaRData : Interface<IUnknown, "{91E48FDB-98A1-491A-8558-CE9B3A18A066}"> {
    virtual HRESULT GetIdx(LONG* pnIdx) = 0;
    virtual HRESULT GetSize(LONG* pnSize) = 0;
    virtual HRESULT GetData(void* pvData, LONG nSize) = 0;
    virtual HRESULT GetRefCount(LONG* pnCount) = 0;
    virtual HRESULT GetReference(LONG nIdx, IMofaReference** ppReference) = 0;
};

struct IMofaLineInfo : Interface<IUnknown, "{DEF110AA-720B-450D-A60C-03C9D06E819A}"> {
    virtual HRESULT get_Idx(LONG* pnIdx) = 0;
    virtual HRESULT get_Address(LONG* pnAddress) = 0;
    virtual HRESULT get_FileName(BSTR* pstrFileName) = 0;
    virtual HRESULT get_Line(LONG* pnLine) = 0;
};

struct IMofaFileBase : Interface<IUnknown, "{3803B0A7-896A-4B31-A74A-1E4399E46536}"> {
    virtual HRESULT Load(BSTR strName) = 0;
    virtual HRESULT Save(BSTR strName, MOFA_SAVE_OPTIONS Options) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT get_Flags(LONG* pnFlags) = 0;
    virtual HRESULT put_Flags(LONG nFlags) = 0;
    virtual HRESULT get_SrcFilePath(BSTR* pstrPath) = 0;
    virtual HRESULT put_SrcFilePath(BSTR strPath) = 0;
    virtual HRESULT get_ProjectName(BSTR* pstrName) = 0;
    virtual HRESULT put_ProjectName(BSTR strName) = 0;
    virtual HRESULT get_BuildId(BSTR* pstrBuildId) = 0;
    virtual HRESULT put_BuildId(BSTR strBuildId) = 0;
    virtual HRESULT get_FirmwareVer(BSTR* pstrVersion) = 0;
    virtual HRESULT put_FirmwareVer(BSTR strVersion) = 0;
    virtual HRESULT get_PlatformAllocSize(LONG* pnSize) = 0;
    virtual HRESULT put_PlatformAllocSize(LONG nSize) = 0;
    virtual HRESULT get_GlobalAllocSize(LONG* pnSize) = 0;
    virtual HRESULT put_GlobalAllocSize(LONG nSize) = 0;
    virtual HRESULT get_LocalAllocSize(LONG* pnSize) = 0;
    virtual HRESULT put_LocalAllocSize(LONG nSize) = 0;
    virtual HRESULT get_StackSize(LONG* pnSize) = 0;
    virtual HRESULT put_StackSize(LONG nSize) = 0;
    virtual HRESULT get_Section(LONG nIdx, IUnknown** ppSection) = 0; // an IMofaSection
    virtual HRESULT get_Symbol(LONG nId, BSTR* pstrSymbol) = 0;
    virtual HRESULT AddSymbol(BSTR strSymbol, LONG* pnId) = 0; // -1 and S_FALSE for an empty text
    virtual HRESULT DeleteAllSymbols() = 0;
    virtual HRESULT get_ConfigString(BSTR* pstrConfig) = 0;
    virtual HRESULT put_ConfigString(BSTR strConfig) = 0;
};

struct IMofaFile : Interface<IMofaFileBase, "{C2520EA8-CB8B-49AA-818C-8718CC739E1C}"> {
    virtual HRESULT LinkObjFile(IMofaFile* pFile) = 0;
    virtual HRESULT LinkResourceFile(BSTR strName) = 0;
    virtual HRESULT LinkLibFile(BSTR strName) = 0;
    virtual HRESULT RelocateAndFixup() = 0;
    virtual HRESULT get_AddressCount(LONG* pnCount) = 0;
    virtual HRESULT get_Address(LONG nIdx, IMofaAddress** ppAddress) = 0;
    virtual HRESULT FindCodeAddress(LONG nCodeAddress, IMofaAddress** ppAddress) = 0;
    virtual HRESULT get_ScopeCount(LONG* pnCount) = 0;
    virtual HRESULT get_Scope(LONG nIdx, IMofaScope** ppScope) = 0;
    virtual HRESULT FindScopeByCodeAddress(LONG lCodeAddress, IMofaScope** ppScope) = 0;
    virtual HRESULT get_FunctionCount(LONG* pnCount) = 0;
    virtual HRESULT get_Function(LONG nIdx, IMofaFunction** ppFunction) = 0;
    virtual HRESULT FindFunctionByName(BSTR strName, IMofaFunction** ppFunction) = 0;
    virtual HRESULT FindFunctionByCodeAddress(LONG lCodeAddress, IMofaFunction** ppFunction) = 0;
    virtual HRESULT get_ObjectCount(LONG* pnCount) = 0;
    virtual HRESULT get_Object(LONG nIdx, IMofaObject** ppObject) = 0;
    virtual HRESULT FindObjectByName(BSTR strName, IMofaObject** ppObject) = 0;
    virtual HRESULT get_SyscallCount(LONG* pnCount) = 0;
    virtual HRESULT get_Syscall(LONG nIdx, IMofaSyscall** ppSyscall) = 0;
    virtual HRESULT FindSyscallByNumber(LONG nSyscallIdx, IMofaSyscall** ppSyscall) = 0;
    virtual HRESULT FindSyscallByName(BSTR strName, IMofaSyscall** ppSyscall) = 0;
    virtual HRESULT get_VariableCount(LONG* pnCount) = 0;
    virtual HRESULT get_Variable(LONG nIdx, IMofaVariable** ppVariable) = 0;
    virtual HRESULT FindVariableByName(LONG lCodeAddress, BSTR strName, IMofaVariable** ppVariable) = 0;
    virtual HRESULT FindVariableByAddress(LONG lCodeAddress, LONG nAddress, IMofaVariable** ppVariable) = 0;
    virtual HRESULT get_TypeCount(LONG* pnCount) = 0;
    virtual HRESULT get_Type(LONG nIdx, IMofaTypeDesc** ppTypeDesc) = 0;
    virtual HRESULT FindTypeByName(BSTR strName, IMofaTypeDesc** ppTypeDesc) = 0;
    virtual HRESULT get_RDataCount(LONG* pnCount) = 0;
    virtual HRESULT get_RData(LONG nIdx, IUnknown** ppRData) = 0; // an IMofaRData
    virtual HRESULT get_LineInfoCount(LONG* pnCount) = 0;
    virtual HRESULT get_LineInfo(LONG nIdx, IMofaLineInfo** ppLineInfo) = 0;
    virtual HRESULT FindLineInfoByAddress(LONG nAddress, IMofaLineInfo** ppLineInfo) = 0;
    virtual HRESULT FindLineInfoByLine(BSTR strFileName, LONG nLine, IMofaLineInfo** ppLineInfo) = 0;
    virtual HRESULT get_ResourceFileCount(LONG* pnCount) = 0;
    virtual HRESULT get_ResourceFile(LONG nIdx, IUnknown** ppFile) = 0; // an IMofaLinkedFile
    virtual HRESULT get_IncNameCount(LONG* pnCount) = 0;
    virtual HRESULT get_IncName(LONG nIdx, BSTR* pstrName) = 0;
    virtual HRESULT get_LibNameCount(LONG* pnCount) = 0;
    virtual HRESULT get_LibName(LONG nIdx, BSTR* pstrName) = 0;
    virtual HRESULT get_LibFileCount(LONG* pnCount) = 0;
    virtual HRESULT get_LibFile(LONG nIdx, IUnknown** ppFile) = 0; // an IMofaLinkedFile
    // S_FALSE at the end of the section. Every result pointer may be null.
    virtual HRESULT Disassemble(LONG nCodeAddress, LONG* pnInstructionSize, LONG* pnOpCode, LONG* pnOperand,
                                BSTR* pstrOpCode, BSTR* pstrOperand, BSTR* pstrCodeBytes) = 0;
    virtual HRESULT get_DasmSection(LONG* pnSection) = 0;
    virtual HRESULT put_DasmSection(LONG nSection) = 0;
};

// A file's header, names and include files, read without loading the file.
struct IMofaFileInfo : Interface<IUnknown, "{C188CB77-9927-4001-AF77-DBD554B093DD}"> {
    virtual HRESULT Load(BSTR strName) = 0;
    virtual HRESULT get_Flags(LONG* pnFlags) = 0;
    virtual HRESULT get_ProjectName(BSTR* pstrName) = 0;
    virtual HRESULT get_BuildId(BSTR* pstrBuildId) = 0;
    virtual HRESULT get_FirmwareVer(BSTR* pstrVersion) = 0;
    virtual HRESULT get_PlatformAllocSize(LONG* pnSize) = 0;
    virtual HRESULT get_GlobalAllocSize(LONG* pnSize) = 0;
    virtual HRESULT get_LocalAllocSize(LONG* pnSize) = 0;
    virtual HRESULT get_StackSize(LONG* pnSize) = 0;
    virtual HRESULT get_ResFileList(BSTR* pstrNames) = 0; // separated by ";"
    virtual HRESULT get_IncNameCount(LONG* pnCount) = 0;
    virtual HRESULT get_IncName(LONG nIdx, BSTR* pstrName) = 0;
    virtual HRESULT get_SrcFilePath(BSTR* pstrPath) = 0;
    virtual HRESULT get_ConfigString(BSTR* pstrConfig) = 0;
};

// ProgIDs are "Mofa." and the name: "Mofa.MofaFile".
constexpr CLSID CLSID_MofaFile{"{73239EF8-43E0-4356-BE40-21FCAAE6012C}"};
constexpr CLSID CLSID_MofaFileBase{"{77BE5AC4-179D-48ED-A03D-DF3E22DD2A36}"};
constexpr CLSID CLSID_MofaDataType{"{7A877F8B-4323-421D-92E3-F0899077D72C}"};
constexpr CLSID CLSID_MofaFileInfo{"{3D18ED67-9D42-4A06-825A-335DC4A8166A}"};
constexpr CLSID CLSID_MofaDataTypeFactory{"{14575402-8E3D-4AF6-B665-96D3976535C5}"};
