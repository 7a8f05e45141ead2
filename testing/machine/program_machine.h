#pragma once

#include "common/pcode/machine.h"
#include "interfaces/mofa.h"
#include "system/process.h"
#include "testing/files/temporary_folder.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <vector>

enum class Language { basic, c };

struct Source {
    Language language;
    std::string text;
};

// A device that runs what the compilers make. Its firmware is what they themselves call, and:
//
//     write(ByRef text As String)    Event(1) start()    Event(2) tick()
//     Property lamp.level (a Word)       Property lamp.name (a String)
class ProgramMachine {
public:
    // The language is that of the sources that don't say theirs.
    ProgramMachine(int codeBits, int dataBits, Language language = Language::basic)
        : codeBits(codeBits), dataBits(dataBits), language_(language) {}

    // For tests that have the C compiler in them, in place of starting it.
    static inline process::Result (*runCCompiler)(const std::vector<std::string>& command, const std::string& folder);

    void addFile(const std::string& name, std::string_view text); // for the sources to include

    // What a debugger does each time that a line of the program begins. It may change memory and registers. With this,
    // programs are compiled for debugging.
    std::map<LONG, std::function<void()>> atLine;

    // Compiles and links a program, runs its initialisation and "Sub start()", and gives what it printed, separated by
    // blanks; or what the compiler, the linker or the machine have against it.
    std::string run(const std::string& source, const std::vector<std::string>& otherSources = {});
    std::string runMixed(const std::vector<Source>& sources);
    // Compiles a page and gives the text that a browser gets. What its code prints stands where the code stood.
    std::string serve(const std::string& page);

    // For objects that somebody else has compiled, against this BASIC header. A failure is thrown.
    static std::string platformHeader();
    // Links them and runs their initialisation.
    void load(const std::vector<std::string>& objectPaths);
    // Gives what the function printed, and the reason if the machine stopped before it returned.
    std::string call(const std::string& function);
    // Where a global variable lies in `machine->memory`.
    uint32_t addressOf(const std::string& variable) const;
    // Where the code of a line begins. Lines count from 1.
    uint32_t addressOf(LONG line) const;

    // What the firmware works on.
    const int codeBits, dataBits;
    std::string output;
    std::vector<uint8_t> readOnlyData;
    std::unique_ptr<pcode::Machine> machine;
    uint32_t pagePosition = 0;
    bool isPage = false;
    uint16_t lampLevel = 0;
    std::string lampName;

private:
    bool build(const std::vector<Source>& sources, const std::vector<std::string>& options);
    std::string compile(const Source& source, const std::string& object, const std::vector<std::string>& options);
    void askLanguageService(const std::string& sourcePath, const std::string& object);
    void link(const std::string& objectPath);
    std::vector<uint8_t> section(MOFA_SECTIONS number) const;
    void startMachine();
    void execute(uint32_t address);
    pcode::Stop runInSteps();

    const Language language_;
    TemporaryFolder folder_;
    Ref<IMofaFile> program_;
    std::vector<uint8_t> code_;
    std::map<uint32_t, std::function<void()>> stops_; // by their code addresses
};

// Runs the statements as "Sub start()" behind the declarations, on a device with 16-bit addresses and on one with 24
// and 32 bits. "print" writes a value of any type.
struct Case {
    const char* statements;
    const char* printed;
};
void expectAll(const std::string& declarations, std::initializer_list<Case> cases);
// The same in C, as "void start()". "print" writes a long, "printUnsigned" an unsigned long, "printReal" a float.
void expectAllInC(const std::string& declarations, std::initializer_list<Case> cases);
