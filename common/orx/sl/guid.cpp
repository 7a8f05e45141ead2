#include "common/orx/sl/guid.h"

#include "common/orx/err/error.h"

namespace orx::sl {

String Guid::GetString(unsigned flags) const {
    return err::Guard(String(), [&] {
        const std::string braced = flags & UpperCase ? com::guidText(*this) : text::lower(com::guidText(*this));
        return String(flags & Braces ? braced : braced.substr(1, braced.size() - 2));
    });
}

}
