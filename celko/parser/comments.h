#pragma once
// The comments of a text, and the declarations that they describe.
//
// A declaration's comment stands behind it. To peek for it would carry out the next line's directives too early, so the
// grammar never sees a comment: they are noted here as they pass, and handed out when the parse is over. A "gap" is the
// number of tokens that come before a place.

#include "common/kpp/token.h"
#include "interfaces/modra.h"

#include <span>

namespace kc {

class CComments {
public:
    void Add(const kpp::TToken& comment, size_t gap);
    std::string FirstIn(size_t gap) const;

    // The declaration is to get the comment of `original`, if that has one, else what follows the gap in its name's row
    // or alone in the next one.
    void Await(Ref<IKvDecl> decl, uint64_t row, size_t gap, Ref<IKvDecl> original);
    void HandOut();

private:
    struct TComment {
        orx::sl::StringRef text;
        uint64_t row;
        size_t gap;
        bool beginsLine;
    };
    struct TWaiting {
        Ref<IKvDecl> decl, original;
        uint64_t row;
        size_t gap;
    };

    std::span<const TComment> From(size_t gap) const;
    std::string TextFor(const TWaiting& waiting) const;

    std::vector<TComment> comments_;
    std::vector<TWaiting> waiting_;
};

bool BeginsItsLine(const kpp::TToken& comment); // not even a directive stands before it

}
