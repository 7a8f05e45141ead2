#include "mofa/model/storage.h"

#include "mofa/model/failure.h"
#include "system/files.h"

namespace mofa {

std::vector<uint8_t> readFile(const std::string& path, const char* readFailure) {
    std::optional<files::Input> input;
    try {
        input.emplace(path);
    } catch (const errors::SystemError& error) {
        fail(error.code(), "unable to open file '%s'", path);
    }
    try {
        std::vector<uint8_t> bytes(input->size());
        bytes.resize(input->read(0, bytes));
        return bytes;
    } catch (const errors::SystemError& error) {
        fail(error.code(), readFailure, path);
    }
}

void load(container::File& file, const std::string& path) {
    using container::Defect;
    file.clear();
    container::Diagnosis diagnosis = file.load(readFile(path, "error reading file '%s'"));
    switch (diagnosis.defect) {
    case Defect::none: return;
    case Defect::checksum: fail(errors::invalidData, "'%s' is not valid object file (checksum mismatch)", path);
    case Defect::tooSmall: fail(errors::invalidData, "'%s' is not valid object file (size too small)", path);
    case Defect::fileSize: fail(errors::invalidData, "'%s' is not valid object file (file size mismatch)", path);
    case Defect::version: fail(errors::invalidData, "'%s' has unsupported version", path);
    case Defect::signature: fail(errors::invalidData, "'%s' is not valid object file (invalid signature)", path);
    case Defect::section:
        fail(errors::invalidData, "'%s' is not valid object file (section %d has invalid layout)", path,
             diagnosis.section);
    }
}

container::Kind kindOf(MOFA_SAVE_OPTIONS options) {
    switch (options) {
    case MOFA_SAVE_OBJ: return container::Kind::object;
    case MOFA_SAVE_BIN: return container::Kind::image;
    case MOFA_SAVE_PDB: return container::Kind::database;
    }
    fail(E_INVALIDARG, "invalid saving options");
}

void save(container::File& file, const std::string& path, MOFA_SAVE_OPTIONS options) {
    const container::Kind kind = kindOf(options);
    try {
        file.saveAs(kind, path);
    } catch (const com::ComError& error) {
        fail(error.code(), "%s", error.description());
    }
}

}
