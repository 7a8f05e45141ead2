#pragma once
// The device interfaces, which every device object offers, whatever way it takes to its device: a connection, a command
// target, a loader and a debuggee. Methods start work and return at once; results come as events, on the thread that
// created the object. Completions carry a Win32 error code (0: success) and a text in English.

#include "system/automation.h"

constexpr int KAVOR_REGISTER_COUNT = 5; // A, B, PC, SP and the flags

enum KAVOR_PCODE_MACHINE_MODE : LONG {
    KPCM_MODE_UNKNOWN = 0,
    KPCM_MODE_FILE_ERROR = 1, // no valid application
    KPCM_MODE_RUNNING = 2,
    KPCM_MODE_RUNNING_TRACE = 3,
    KPCM_MODE_STOPPED_IDLE = 4, // between two events
    KPCM_MODE_STOPPED_BUSY = 5, // in the application's code
    KPCM_MODE_STOPPED_BUSY_TRACE = 6,
};

struct KAVOR_PCODE_MACHINE_STATE {
    KAVOR_PCODE_MACHINE_MODE m_Mode;
    LONG m_lError;
    DWORD m_Registers[KAVOR_REGISTER_COUNT]; // flags: 1 Z, 2 C, 4 O
    DWORD m_dwTickCount;

    bool operator==(const KAVOR_PCODE_MACHINE_STATE&) const = default;
};

enum KAVOR_MEMORY_BREAKPOINT_TYPE : LONG { KMBP_READ = 0, KMBP_WRITE = 1, KMBP_READ_WRITE = 2 };

struct KAVOR_MEMORY_BREAKPOINT {
    KAVOR_MEMORY_BREAKPOINT_TYPE m_Type;
    DWORD m_dwAddress;
    DWORD m_dwLength;
};

struct IKvConnection : Interface<IDispatch, "{2A598238-DB4D-4DE9-BC69-DBE47CAC52DA}"> {
    virtual HRESULT put_Address(BSTR address) = 0; // "0.1.2.3.4.5" or "password@0.1.2.3.4.5", for the next Connect
    virtual HRESULT get_Address(BSTR* address) = 0;
    virtual HRESULT put_TransportParams(BSTR parameters) = 0;
    virtual HRESULT get_TransportParams(BSTR* parameters) = 0;
    virtual HRESULT get_Connected(VARIANT_BOOL* connected) = 0;
    virtual HRESULT Connect() = 0;
    virtual HRESULT Disconnect() = 0;
};

enum KAVOR_COMMAND_FLAGS : LONG { KCMD_UNTAGGED = 2 }; // one command at a time, and any reply without tag is its

struct IKvCmdTarget : Interface<IDispatch, "{7CDDCF21-356E-4F94-9C21-519154E42E53}"> {
    virtual HRESULT get_Flags(LONG* flags) = 0;
    virtual HRESULT put_Flags(LONG flags) = 0;
    virtual HRESULT Command(BSTR command, LONG_PTR object) = 0; // the IUnknown* or 0 comes back with the reply
    virtual HRESULT Cancel() = 0;
};

enum KAVOR_LOAD_FLAGS : LONG {
    KLOAD_APPLICATION = 1,       // else firmware
    KLOAD_UNLESS_LOADED = 2,     // the device may hold this very build
    KLOAD_CHECK_FIRMWARE = 4,    // the image must be made for the device's firmware
    KLOAD_NEXT_BLOCK_REPLIES = 8 // the device answers with the number of the next block it expects
};

struct IKvLoader : Interface<IDispatch, "{4168252F-EB19-42E0-92C0-9D80EE55B9C1}"> {
    virtual HRESULT Load(BSTR path, int flags) = 0;
    virtual HRESULT Cancel() = 0;
};

struct IKvDebuggee : Interface<IUnknown, "{6EE11D7D-E3AC-43E0-A3AD-3D9FB6DEA5E1}"> {
    virtual HRESULT BeginDebug() = 0;
    virtual HRESULT EndDebug() = 0;
    virtual HRESULT Cancel() = 0;
    virtual HRESULT GetPCodeMachineState(KAVOR_PCODE_MACHINE_STATE* state) = 0;
    virtual HRESULT Synchronize() = 0;
    virtual HRESULT LastRunCommand() = 0; // once more
    virtual HRESULT Run() = 0;
    virtual HRESULT Break() = 0;
    virtual HRESULT RunTo(ULONG address) = 0;
    virtual HRESULT Restart() = 0;
    virtual HRESULT StepInstruction() = 0;
    virtual HRESULT StepInto(ULONG address, ULONG length) = 0; // out of this range of code
    virtual HRESULT StepOver(ULONG address, ULONG length) = 0;
    virtual HRESULT StepOut() = 0;
    virtual HRESULT SetCodeBreakpoints(ULONG* addresses, int count) = 0;
    virtual HRESULT SetMemoryBreakpoints(KAVOR_MEMORY_BREAKPOINT* breakpoints, int count) = 0; // E_NOTIMPL
    virtual HRESULT SetRegisterValue(int index, int value) = 0;
    // The caller's value comes back with the bytes, and CancelRead finds the read by it.
    virtual HRESULT ReadMemory(ULONG address, ULONG length, LONG_PTR value) = 0;
    virtual HRESULT ReadString(ULONG address, LONG_PTR value) = 0;
    virtual HRESULT ReadProperty(int syscall, ULONG address, ULONG length, LONG_PTR value) = 0;
    virtual HRESULT ReadStringProperty(int syscall, ULONG address, LONG_PTR value) = 0;
    virtual HRESULT CancelRead(LONG_PTR value) = 0;
    virtual HRESULT WriteMemory(ULONG address, ULONG length, void* bytes) = 0;
    virtual HRESULT WriteProperty(int syscall, ULONG address, ULONG length, void* bytes) = 0;
};

// Events. All but the debuggee's come through Invoke of IDispatch, with these members and arguments.

struct _IKvConnectionEvents {
    static constexpr GUID iid{"{1E29818D-5D00-4F49-A0C7-498D27B43F78}"};
    static constexpr DISPID OnConnectComplete = 155; // error, details
    static constexpr DISPID OnDisconnect = 156;      // reason, details
};

struct _IKvCmdTargetEvents {
    static constexpr GUID iid{"{3D08A6CB-DB87-43FE-9A27-734515C46B1C}"};
    static constexpr DISPID OnCommandComplete = 172; // error, details, response, the caller's object
};

struct _IKvLoaderEvents {
    static constexpr GUID iid{"{1FD8F394-5F03-4F46-AF7D-671565FBB00A}"};
    static constexpr DISPID OnLoadProgress = 193; // percentage
    static constexpr DISPID OnLoadComplete = 194; // error, details
};

struct _IKvTrace {
    static constexpr GUID iid{"{BD156EA0-AA1E-4628-8DAA-EDFFEBF50F03}"};
    static constexpr DISPID OnTrace = 110; // kind, text
    enum Kind : LONG { request = 3, reply, poll, pollReply, report };
};

struct _IKvDebuggeeEvents : Interface<IUnknown, "{E926AAD7-2DBF-4F86-BFBD-7DE5D8A1E3BE}"> {
    virtual HRESULT OnKeepAlive() = 0; // the device has answered something
    virtual HRESULT OnPCodeMachineStateChange() = 0;
    virtual HRESULT OnMemoryProgress(int percentage) = 0;
    virtual HRESULT OnError(LONG error, BSTR details) = 0;
    virtual HRESULT OnDebugCommandComplete(LONG error, BSTR details) = 0;
    // The bytes are there during the call only; null after a failure.
    virtual HRESULT OnReadMemoryComplete(LONG error, BSTR details, ULONG address, ULONG length, void* bytes,
                                         LONG_PTR value) = 0;
};

// The device object for raw Ethernet: ProgID "Norik.WinPCapDevice".
constexpr CLSID CLSID_NorikWinPCapDevice{"{64670AD9-AE0F-4A42-85FA-490E78F8B6B0}"};
