#pragma once
// The pages of forms and of their dialogs are templates, whose script sees `external`.

#include "interfaces/wevo.h"

#include <optional>

namespace vexa {

Ref<IWevoProcessor> createProcessor(IDispatch* external);
std::optional<Bstr> processPage(IWevoProcessor& processor, const std::string& fileName); // tells of a failure

}
