#pragma once
// What a user sees in a form.

#include "testing/windows/widgets.h"
#include "vexa/forms/document.h"

namespace vexa {

inline bool comesToShow(CXTextDoc& form, std::string_view part) {
    return eventually([&] {
        Bstr shown;
        form.form().browser().get_Text(shown.put());
        return shown.utf8().find(part) != std::string::npos;
    });
}

}
