#pragma once
// Several files may have a variable or procedure of one name. These tell which is meant.

#include "vexa/editor/items/code_items.h"

namespace vexa {

bool isStatic(IKvSrcItem& item); // a variable or procedure that only its own file knows

std::optional<SourcePlace> bodyOf(IKvFunction& built);

// What the sources declare as the program database has it, and the other way round. Either may be null.
Ref<IKvFunction> builtProcedure(IKvModule& built, IKvSrcItem& parsed);
Ref<IKvVariable> builtGlobal(IKvModule& built, IKvSrcItem& parsed);
Ref<IKvFunction> parsedProcedure(IKvFunction& built);
Ref<IKvSrcItem> parsedLocal(IKvVariable& built); // a result is that of its procedure

}
