#pragma once
// The sections of an object file as the managers read and write them: records, and names as wide text.

#include "common/container/file.h"
#include "common/container/records.h"
#include "common/model/methods.h"
#include "modra/parts/text.h"

namespace modra {

// Ends a load with what is wrong in the file.
[[noreturn]] void refuseFile(std::string_view reason, LONG code = errors::invalidData);

class SectionReader {
public:
    SectionReader(const container::File& file, Arena& memory) : file_(file), memory_(memory) {}

    std::span<const BYTE> bytes(MOFA_SECTIONS section) const { return file_.bytes(section); }
    // Empty for MOFA_NONE. The text lies in the arena, where the many variables called "i" share one.
    Text name(DWORD symbol);

    // Hands each record to `use`, with the reader for what follows it (see container::readList).
    template <class Record, class Use> void forEach(MOFA_SECTIONS section, const char* recordName, Use&& use) const {
        if (!container::forEachRecord<Record>(bytes(section), use))
            refuseFile(text::format("%s reaches beyond its section", recordName));
    }

private:
    struct Symbol {
        DWORD offset = MOFA_NONE;
        Text name;
    };

    const container::File& file_;
    Arena& memory_;
    Symbol recent_[251];
    std::u16string widened_;
};

class SectionWriter {
public:
    explicit SectionWriter(container::File& file) : file_(file) {}

    std::vector<BYTE>& bytes(MOFA_SECTIONS section) { return file_.bytes(section); }
    // MOFA_NONE for an empty name.
    DWORD symbol(std::u16string_view name) { return file_.addSymbol(text::narrow(name)); }
    template <Plain Record> void makeRoom(MOFA_SECTIONS section, size_t count) {
        bytes(section).reserve(bytes(section).size() + count * sizeof(Record));
    }
    template <Plain Record> void append(MOFA_SECTIONS section, const Record& record) {
        appendBytes(bytes(section), record);
    }

private:
    container::File& file_;
};

}
