#pragma once
// The rows of the call tree. After a build they come from the program database, before it from the code browser.

#include "vexa/editor/items/code_items.h"
#include "vexa/editor/items/images.h"
#include "vexa/editor/items/labels.h"

#include <vector>

namespace vexa {

struct CallNode {
    enum class Below { callers, callees, locals, nothing };

    Below below;
    Ref<IKvSrcItem> item;
    ItemLabel label;
    CodeImage image;
    bool isGroup = false; // one of the three at the top, whose item is the procedure that the tree is about
    bool isMarked = false;
    std::string note = {}; // why it is marked

    bool canOpen() const;
    std::vector<CallNode> children(const BrowserDisplayOptions& options) const;
    std::string declaration(const LanguageDefinition& language) const;
    std::optional<SourcePlace> definition() const;
};

// "Called by (1)", "Calls (2)" and "Locals (0)"; none for what is no procedure, or is not in the program.
std::vector<CallNode> callGroupsOf(IKvSrcItem& procedure);

}
