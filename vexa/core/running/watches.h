#pragma once
// The two ends of the watch library, for the watch view and the hover tip.

#include "interfaces/wexo.h"

#include <functional>

namespace vexa {

class Core;
struct LanguageDefinition;

// With the types of the present program database. A failure is thrown.
Ref<IKvWatch> compileWatch(const Core& core, std::string_view expression, const LanguageDefinition& language);

// A function as the sink of a fetch.
using WatchCompletion = std::function<void(HRESULT result, IKvWatchValue* value)>;
Ref<IKvOnWatchComplete> watchSink(WatchCompletion completion);

}
