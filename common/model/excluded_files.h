#pragma once

#include "interfaces/modra.h"

// The super-module has it, and the code browser for its own: the files that the build leaves out. What they define
// gives way to a namesake in a file that is built.
struct IKvExcludedFiles : Interface<IUnknown, "{B59FD230-624A-4ED0-AE1D-0EE955B2EBE4}"> {
    virtual HRESULT put_ExcludedFileList(IKvFileNameList* paths) = 0;
};
