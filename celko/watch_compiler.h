#pragma once
// Turns the text of a watch into the steps of its program, in postfix order. It takes the expressions of C that change
// nothing, resolves no name and computes nothing.

#include "interfaces/wexo.h"
#include "system/object.h"

namespace kc {

class CWatchCompiler final : public com::Object<IKvWatchCompiler, com::ErrorInfoFor<IKvWatchCompiler>> {
public:
    HRESULT Compile(BSTR expression, IKvTypeMgr* types, IKvWatchProgram* program) override;
};

}
