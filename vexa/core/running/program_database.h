#pragma once
// What the linker has written about the last build. Lines count from 0.

#include "interfaces/modra.h"
#include "vexa/core/notification.h"

#include <map>
#include <optional>

namespace vexa {

class Core;

struct CodeLine {
    std::string path;
    int line;
    uint32_t address; // of its first instruction
};

class ProgramDatabase {
public:
    explicit ProgramDatabase(Core& core) : core_(core) {}

    bool LoadProgramDatabase(); // of the open project; tells of a failure, after which there is none
    bool isOfLastBuild() const; // which may have been somebody else's, in a terminal
    void clear();
    Notification<> replaced; // by another one, or by none

    explicit operator bool() const { return bool(module_); }
    IKvModule* module() const { return module_.get(); }
    IKvObjFile* file() const { return file_.get(); }

    // These four only while there is a database.
    unsigned codeAddressSize() const;
    unsigned dataAddressSize() const;
    std::string buildId() const;
    Ref<IKvBuffer> code() const;
    uint32_t exchangeAddress() const; // where properties and debug prints pass through

    std::optional<CodeLine> lineAt(uint32_t address) const;
    // The first line with code from this one on, or the file's last.
    std::optional<CodeLine> lineFrom(std::string_view path, int line) const;
    uint32_t endOf(const CodeLine& line) const;
    // All places where code of the line begins: a loop or a copy of its function gives it more than one.
    std::vector<uint32_t> addressesOf(const CodeLine& line) const;
    const std::vector<uint32_t>& lineAddresses() const { return lineAddresses_; } // sorted

private:
    void load();
    LONG flags() const;

    Core& core_;
    std::optional<int64_t> fileTime_;
    Ref<IKvObjFile> file_;
    Ref<IKvModule> module_;
    Ref<IKvLineInfoMgr> lines_;
    std::vector<uint32_t> lineAddresses_;
    std::map<std::string, std::vector<std::pair<int, uint32_t>>> linesOfFiles_; // with their addresses, sorted
};

}
