#include "wevo/templates/doc_gen.h"

#include "system/dual.h"

namespace {

const char16_t* entityFor(char16_t character) {
    switch (character) {
    case u'&': return u"&amp;";
    case u'<': return u"&lt;";
    case u'>': return u"&gt;";
    case u'"': return u"&quot;";
    case u'\'': return u"&apos;";
    default: return nullptr;
    }
}

}

HRESULT CWevoDocGen::WriteEx(BSTR text, VARIANT_BOOL encode) {
    return com::guard([&] {
        for (char16_t character : std::u16string_view(text ? text : u"")) {
            if (const char16_t* entity = encode ? entityFor(character) : nullptr)
                document.output += entity;
            else
                document.output += character;
        }
    });
}

HRESULT CWevoDocGen::WriteBlock(ULONG block) {
    if (block >= document.blocks.size()) return com::fail(E_INVALIDARG);
    return com::guard([&] { document.output += document.blocks[block]; });
}

std::span<const com::Member<CWevoDocGen>> CWevoDocGen::members() {
    using Self = CWevoDocGen;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Self::get_BaseDir>(0x101),  com::method<Self, &Self::Include>(0x102),
        com::getter<Self, &Self::get_Encoding>(0x103), com::setter<Self, &Self::put_Encoding>(0x103),
        com::method<Self, &Self::Write>(0x104),        com::method<Self, &Self::WriteEx>(0x105),
        com::method<Self, &Self::WriteBlock>(0x106),
    };
    return table;
}
