#pragma once
// A built program has the private names of all its files in one scope. This tells whose a name is at a place in the
// code.

#include "modra/parts/part.h"

namespace modra {

class CKvDecl;
class CKvFunction;
class CKvModule;
class CKvVariable;
class Name;
class SrcItem;

class PrivateNames {
public:
    // After loading.
    void read(CKvModule& program);
    // Of the global declarations of this name, that of the file to which the code belongs, else the public one. Null
    // when there is none; a failure when only several other files have one.
    CKvDecl* choose(const CKvModule& program, const Name& name, uint32_t address) const;
    void clear();

private:
    // Addresses from `begin` to before `end`.
    struct Stretch {
        uint32_t begin, end;

        void include(uint32_t address);
        void include(const Stretch& other);
        bool isEmpty() const { return begin >= end; }
        bool contains(uint32_t address) const { return begin <= address && address < end; }
    };
    static constexpr Stretch nowhere{UINT32_MAX, 0};
    class Reader;

    struct Home {
        const SrcItem* item;
        Stretch code; // that surely belongs to the item's file
    };
    Sequence<Home> homes_; // in the order of the items' places in memory
};

}
