#pragma once
// What the IDE offers to the scripts and pages of forms. They bind to the members by name, in any case.

#include "interfaces/plix.h"

struct IVexaFileNameList : Interface<IDispatch, "{6D1F0A83-52C7-4E1B-9B46-3A7E80D5C219}"> {
    virtual HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) = 0;
    virtual HRESULT get_Count(LONG* count) = 0;
    virtual HRESULT get_Item(LONG index, BSTR* name) = 0;
};

// Relative paths begin at the base folder, which file manager and file dialog share.
struct IVexaFileMgr : Interface<IDispatch, "{C84B27E6-0F39-4A5D-8E72-B1596C3D04AF}"> {
    virtual HRESULT get_BaseFolder(BSTR* base) = 0; // as it was set: "*PRJ"
    virtual HRESULT put_BaseFolder(BSTR base) = 0;
    virtual HRESULT get_Folder(BSTR* folder) = 0; // what that stands for
    virtual HRESULT ReadFile(BSTR path, BSTR* text) = 0;
    virtual HRESULT WriteFile(BSTR path, BSTR text) = 0;
    virtual HRESULT CopyFile(BSTR from, BSTR to) = 0; // E_NOTIMPL
    virtual HRESULT MoveFile(BSTR from, BSTR to) = 0; // E_NOTIMPL
    // Bare names of files, and then S_FALSE. The pattern knows no macros.
    virtual HRESULT FindFirst(BSTR pattern, BSTR* name) = 0;
    virtual HRESULT FindNext(BSTR* name) = 0;
};

struct IVexaFileDlg : Interface<IDispatch, "{19E5D7B0-A46C-4F82-B3D1-7C20F98E6A54}"> {
    virtual HRESULT get_IsOpen(VARIANT_BOOL* isOpen) = 0; // else it asks where to save
    virtual HRESULT put_IsOpen(VARIANT_BOOL isOpen) = 0;
    virtual HRESULT get_Title(BSTR* title) = 0;
    virtual HRESULT put_Title(BSTR title) = 0;
    virtual HRESULT get_BaseFolder(BSTR* base) = 0;
    virtual HRESULT put_BaseFolder(BSTR base) = 0;
    virtual HRESULT get_Folder(BSTR* folder) = 0;
    virtual HRESULT get_Filter(BSTR* filter) = 0; // "Texts|*.txt;*.log|All files|*.*||"
    virtual HRESULT put_Filter(BSTR filter) = 0;
    virtual HRESULT get_FilterIndex(LONG* index) = 0; // from 0
    virtual HRESULT put_FilterIndex(LONG index) = 0;
    virtual HRESULT get_DefaultExt(BSTR* extension) = 0;
    virtual HRESULT put_DefaultExt(BSTR extension) = 0;
    virtual HRESULT get_FileName(BSTR* name) = 0; // the one to begin with, and afterwards the chosen path
    virtual HRESULT put_FileName(BSTR name) = 0;
    virtual HRESULT Show(VARIANT_BOOL* isConfirmed) = 0;
};

struct IVexaXTextExternal : Interface<IDispatch, "{8A30F4C9-E7B2-4D16-A58F-52D6B1E7093C}"> {
    virtual HRESULT get_IsNewFile(VARIANT_BOOL* isNew) = 0;
    virtual HRESULT get_Data(VARIANT* data) = 0;
    // The data of another file of the project, with its unsaved changes; S_FALSE when there are none to be had.
    virtual HRESULT LoadXText(BSTR fileName, VARIANT* data) = 0;
    virtual HRESULT XTextFiles(BSTR handler, IVexaFileNameList** names) = 0;
    virtual HRESULT put_Modified(VARIANT_BOOL isModified) = 0;
    // The code is that of CloseDialog, or IDCANCEL.
    virtual HRESULT ShowDialog(BSTR page, BSTR caption, VARIANT arguments, LONG* code) = 0;
    virtual HRESULT get_DialogArguments(VARIANT* arguments) = 0;
    virtual HRESULT put_DialogArguments(VARIANT arguments) = 0;
    virtual HRESULT CloseDialog(LONG code) = 0; // E_ACCESSDENIED outside a dialog
    virtual HRESULT CreateObject(BSTR progId, IDispatch** object) = 0;
    virtual HRESULT get_FileName(BSTR* name) = 0;
    virtual HRESULT get_FilePath(BSTR* path) = 0;
    virtual HRESULT get_WatchedFiles(BSTR* names) = 0; // "a.xtxt|b.xtxt"
    virtual HRESULT put_WatchedFiles(BSTR names) = 0;
    virtual HRESULT get_Project(IPlixFile** project) = 0;
    virtual HRESULT get_ProjectItem(IPlixItem** item) = 0;
    virtual HRESULT DeleteOutputFile() = 0;             // the image, so that the next run builds
    virtual HRESULT Print(BSTR text, VARIANT data) = 0; // the data come back with OnOutputLineSelected
    virtual HRESULT ClearOutput() = 0;
    virtual HRESULT get_FileManager(IVexaFileMgr** manager) = 0;
    virtual HRESULT get_FileDialog(IVexaFileDlg** dialog) = 0;
};

// They come through Invoke of IDispatch.
struct _IVexaXTextExternalEvents : Interface<IDispatch, "{F27C6E15-3B98-40DA-86E4-0D4A95B7C831}"> {
    enum : DISPID {
        OnFileChanged = 297,        // file name
        OnOutputLineSelected = 298, // data
        OnProjectFileAdded = 299,   // file name, handler name
        OnProjectFileRemoved = 300, // the same
    };
};
