#pragma once
// Small object files made of plain tables.

#include "mofa/linking/linker.h"
#include "mofa/linking/relocation.h"
#include "system/text.h"

#include <gtest/gtest.h>

namespace mofa {

constexpr BYTE defined = MOFA_ADDR_DEFINED, code = MOFA_ADDR_CODE, init = MOFA_ADDR_INIT;

inline MOFA_DATA_TYPE dataType(BYTE kind, DWORD description = 0) {
    MOFA_DATA_TYPE type{};
    type.m_Type = kind;
    type.m_TypeDesc = description;
    return type;
}

struct TestModel : Model {
    TestModel() : Model(std::make_shared<container::File>()) {}

    Index address(Name name, BYTE flags, DWORD value = 0, References references = {}, Index base = none) {
        addresses.push_back({flags, name, value, base, std::move(references)});
        return Index(addresses.size() - 1);
    }
    // A defined function, with a frame of its own.
    Index function(Name name, BYTE flags, std::vector<Index> callees = {}, DWORD frameSize = 0, DWORD event = 0) {
        Index entry = address(name, defined | code, DWORD(functions.size()));
        functions.push_back({flags, name, entry, event, std::move(callees), 0, frameSize});
        return Index(functions.size() - 1);
    }
    void global(Name name, DWORD value, MOFA_DATA_TYPE type, BYTE flags = 0) {
        variables.push_back({flags, name, address(name, defined, value), none, type});
    }
    void bytes(MOFA_SECTIONS section, size_t size) { file->bytes(section).assign(size, 0); }
    DWORD valueOf(Name name) const {
        for (const Address& address : addresses)
            if (address.name == name) return address.value;
        ADD_FAILURE() << "no address " << name;
        return 0;
    }
};

// The text with which an action fails; empty when it doesn't.
template <class Action> std::string failureOf(Action&& action) {
    try {
        action();
        return {};
    } catch (const com::ComError& error) {
        return error.what();
    }
}

inline std::string linkFailure(const TestModel& first, const TestModel& second) {
    TestModel output;
    Linker linker(output);
    linker.link(first);
    return failureOf([&] { linker.link(second); });
}

}
