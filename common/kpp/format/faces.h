#pragma once

#include "system/com.h"

namespace kpp {

// An interface that the object must have, as a type of the kind Enum has IKvEnumType. Its lack is thrown.
template <class Face> Ref<Face> FaceOf(IUnknown* object) {
    Ref<Face> face = Ref<IUnknown>(object).as<Face>();
    if (!face) throw com::ComError(object ? E_NOINTERFACE : E_POINTER);
    return face;
}

}
