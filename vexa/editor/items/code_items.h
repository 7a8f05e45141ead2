#pragma once
// Finds the things that the sources declare, and says what and where they are.

#include "common/model/kinds.h"
#include "interfaces/modra.h"

#include <optional>
#include <vector>

namespace vexa {

struct LanguageDefinition;

// Lines and columns count from 0.
struct SourcePlace {
    std::string path;
    int line = 0, column = 0;
};
SourcePlace placeOf(IKvSrcPos& position);
std::optional<SourcePlace> placeOf(IKvDecl* declaration);
std::optional<SourcePlace> primaryPlaceOf(IKvSrcItem& item); // of its definition, else of its first declaration

std::string nameOf(IKvSrcItem& item);
EKvType typeKindOf(IKvSrcItem& item); // Void without a type
bool isDefined(IKvSrcItem& item);
bool isUnused(IKvSrcItem& item);
bool isNameless(IKvSrcItem& item);              // `enum { LIMIT = 5 };`, and what only the compilers call
std::string GetQualifiedName(IKvSrcItem& item); // "ser.baudrate"

bool isSyscall(IKvFunction& procedure);
bool handlesEvent(IKvFunction& procedure);
std::vector<Ref<IKvVariable>> unusedLocalsOf(IKvFunction& procedure); // but for arguments and temporaries

// These wait for the code browser. Without a place only global names are found.
Ref<IKvSrcItem> FindCodeItem(std::string_view name, const std::optional<SourcePlace>& place = {});
// Follows "a.b.c" through the members of objects, and gives the last item that it found.
Ref<IKvSrcItem> GetExpressionAtPosition(std::string_view name, const std::optional<SourcePlace>& place = {});

// The program database, while it is that of the sources; else null.
IKvModule* builtModule();

// As HTML, with its comment. `valueFormat` has the bits for the value of a constant.
std::string declarationTip(IKvSrcItem& item, const LanguageDefinition& language, LONG valueFormat = 0,
                           LONG boldArgument = -1);

// Opens its file; the line flashes. False: the project has no such file.
bool showPlace(const SourcePlace& place);
std::optional<SourcePlace> definitionPlaceOf(IKvSrcItem& item);
void GoToDefinition(IKvSrcItem& item);

}
