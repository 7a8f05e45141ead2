#include "testing/machine/program_machine.h"

#include "common/pcode/arithmetic.h"
#include "system/process.h"
#include "system/properties.h"
#include "testing/files/locations.h"
#include "testing/parsing/agreement.h"

#include <gtest/gtest.h>

namespace {

constexpr unsigned firstSyscall = 230; // some numbers need one byte, some two

template <class T> T readAt(const std::vector<uint8_t>& bytes, size_t at) {
    T value{};
    if (at + sizeof(T) <= bytes.size()) memcpy(&value, bytes.data() + at, sizeof(T));
    return value;
}

}

// One system call while it is answered. Its arguments lie one after the other from address 0 on.
struct Firmware {
    ProgramMachine& device;
    pcode::DataMemory& memory = device.machine->memory;
    uint32_t next = 0;

    // Arguments, in their order; a reference is an address, and so is the place for the result.
    template <class T> T value() { return memory.read<T>(std::exchange(next, next + sizeof(T))); }
    uint32_t reference() { return device.dataBits == 32 ? value<uint32_t>() : value<uint16_t>(); }
    template <class T> T referenced() { return memory.read<T>(reference()); }
    std::string text() { return textAt(reference()); }

    // The result's reference comes last.
    template <class T> void giveBack(T result) { memory.write(reference(), result); }
    void giveBack(const std::string& result) { putText(reference(), result); }

    std::string textAt(uint32_t address) {
        const auto bytes = memory.bytes(address + 2, memory.read<uint8_t>(address));
        return {bytes.begin(), bytes.end()};
    }
    void putText(uint32_t address, const std::string& text) {
        const size_t length = std::min<size_t>(text.size(), memory.read<uint8_t>(address + 1));
        memory.write(address, uint8_t(length));
        for (size_t at = 0; at < length; ++at)
            memory.write(uint32_t(address + 2 + at), text[at]);
    }

    void putBytes(uint32_t address, std::span<const uint8_t> bytes) {
        const std::span<uint8_t> room = memory.bytes(address, bytes.size());
        std::ranges::copy(bytes.first(room.size()), room.begin());
    }
    std::vector<uint8_t> bytesAt(uint32_t address, size_t count) {
        const std::span<uint8_t> bytes = memory.bytes(address, count);
        return {bytes.begin(), bytes.end()};
    }
    // Register B as wide as the device has it.
    uint32_t unsignedB() const {
        const uint32_t b = device.machine->registers.b;
        return device.dataBits == 32 ? b : uint16_t(b);
    }
    int32_t signedB() const { return device.dataBits == 32 ? int32_t(unsignedB()) : int16_t(unsignedB()); }

    void compare(bool equal, bool below) {
        device.machine->registers.flags = uint8_t(equal * pcode::flagZ | below * (pcode::flagC | pcode::flagO));
    }

    // Arrays and structures begin with the place of their layout: a MOFA_RTTI_TYPE_DESC and the elements.
    static bool isString(const MOFA_RTTI_ELEMENT_DESC& element) { return element.m_Type == MOFA_RTTI_STRING; }
    static bool isNested(const MOFA_RTTI_ELEMENT_DESC& element) {
        return element.m_Type == MOFA_RTTI_ARRAY || element.m_Type == MOFA_RTTI_STRUCT;
    }
    static bool hasHeader(const MOFA_RTTI_TYPE_DESC& type) { // those of C have none
        return type.m_Type == MOFA_RTTI_ARRAY || type.m_Type == MOFA_RTTI_STRUCT;
    }
    // The element at the index, and its address.
    MOFA_RTTI_ELEMENT_DESC element(uint16_t layout, unsigned index, uint32_t& address) {
        const auto type = readAt<MOFA_RTTI_TYPE_DESC>(device.readOnlyData, layout);
        const auto at = [&](unsigned each) {
            return readAt<MOFA_RTTI_ELEMENT_DESC>(device.readOnlyData,
                                                  layout + sizeof type + each * sizeof(MOFA_RTTI_ELEMENT_DESC));
        };
        if (hasHeader(type)) address += 2;
        if (type.m_Type == MOFA_RTTI_ARRAY || type.m_Type == MOFA_RTTI_ARRAY_C) {
            address += index * at(0).m_Size;
            return at(0);
        }
        for (unsigned before = 0; before < index; ++before)
            address += at(before).m_Size;
        return at(index);
    }
    void initialize(uint32_t address, uint16_t layout) {
        const auto type = readAt<MOFA_RTTI_TYPE_DESC>(device.readOnlyData, layout);
        if (hasHeader(type)) memory.write(address, layout);
        for (unsigned index = 0; index < type.m_ElementCount; ++index) {
            uint32_t place = address;
            const MOFA_RTTI_ELEMENT_DESC inner = element(layout, index, place);
            if (isString(inner))
                memory.write(place, uint16_t(inner.m_String.m_MaxLength << 8));
            else if (isNested(inner))
                initialize(place, inner.m_TypeDesc);
        }
    }
};

namespace {

template <class T> std::string decimal(T value) { return std::to_string(value); }

template <class T, class Operation> void calculate(Firmware& call, Operation operation) {
    const T left = call.referenced<T>(), right = call.referenced<T>();
    call.giveBack(T(operation(left, right)));
}
template <class Operation> void calculateReal(Firmware& call, Operation operation) {
    const float left = call.value<float>(), right = call.value<float>();
    call.giveBack(float(operation(left, right)));
}

struct Service {
    const char* declaration;
    void (*serve)(Firmware& call);
};

const Service services[] = {
    {"!initobj(ByRef item, ByRef layout)",
     [](Firmware& call) {
         const uint32_t object = call.reference();
         call.initialize(object, uint16_t(call.reference()));
     }},
    {"!gotoidx(ByRef base, count As Byte, i1 As Word, i2 As Word, i3 As Word, i4 As Word) As Word",
     [](Firmware& call) {
         uint32_t address = call.reference();
         const uint8_t count = call.value<uint8_t>();
         uint16_t indices[4];
         for (uint16_t& index : indices)
             index = call.value<uint16_t>();
         uint16_t layout = call.memory.read<uint16_t>(address);
         for (unsigned each = 0; each < count; ++each)
             layout = call.element(layout, indices[each], address).m_TypeDesc;
         const uint32_t cell = call.reference();
         if (call.device.dataBits == 32)
             call.memory.write(cell, address);
         else
             call.memory.write(cell, uint16_t(address));
     }},
    {"!objcpy(ByRef target, ByRef source)",
     [](Firmware& call) {
         const uint32_t target = call.reference(), source = call.reference();
         const uint16_t layout = call.memory.read<uint16_t>(source);
         const auto size = readAt<MOFA_RTTI_TYPE_DESC>(call.device.readOnlyData, layout).m_Size;
         for (uint32_t at = 0; at < size; ++at)
             call.memory.write(target + at, call.memory.read<uint8_t>(source + at));
     }},
    {"!objtostr(ByRef source, ByRef target As String)",
     [](Firmware& call) {
         const uint32_t source = call.reference();
         const uint16_t size =
             readAt<MOFA_RTTI_TYPE_DESC>(call.device.readOnlyData, call.memory.read<uint16_t>(source)).m_Size;
         const auto bytes = call.memory.bytes(source + 2, size - 2u);
         call.giveBack(std::string(bytes.begin(), bytes.end()));
     }},
    {"!strtoobj(ByRef target, ByRef source As String)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         uint32_t at = target + 2;
         for (char c : call.text())
             call.memory.write(at++, c);
     }},

    {"!load(ByRef target, ByRef data, count As Word)",
     [](Firmware& call) {
         const uint32_t target = call.reference(), data = call.reference();
         for (uint32_t at = 0, count = call.value<uint16_t>(); at < count; ++at)
             call.memory.write(target + at, readAt<uint8_t>(call.device.readOnlyData, data + at));
     }},
    {"!memcpy(ByRef target, ByRef source, count As Word)",
     [](Firmware& call) {
         const uint32_t target = call.reference(), source = call.reference();
         call.putBytes(target, call.bytesAt(source, call.value<uint16_t>()));
     }},
    {"!bintostr(ByRef target As String, ByRef source, count As Byte)",
     [](Firmware& call) {
         const uint32_t target = call.reference(), source = call.reference();
         const std::vector<uint8_t> bytes = call.bytesAt(source, call.value<uint8_t>());
         call.putText(target, {bytes.begin(), bytes.end()});
     }},
    {"!strtobin(ByRef target, ByRef source As String, count As Byte)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         const std::string text = call.text();
         std::vector<uint8_t> bytes(text.begin(), text.end());
         bytes.resize(call.value<uint8_t>());
         call.putBytes(target, bytes);
     }},
    // The table has the distance for other keys, a count, and pairs of a key and its distance.
    {"!jmptbl(key As Word, ByRef table)",
     [](Firmware& call) {
         const uint16_t key = call.value<uint16_t>();
         const uint32_t table = call.reference();
         const auto word = [&](size_t index) { return readAt<uint16_t>(call.device.readOnlyData, table + 2 * index); };
         size_t entry = 1;
         while (entry <= word(1) && word(2 * entry) < key) // the device counts on their order
             ++entry;
         call.device.machine->registers.pc +=
             entry <= word(1) && word(2 * entry) == key ? word(2 * entry + 1) : word(0);
     }},

    {"!strload(ByRef target As String, ByRef data)",
     [](Firmware& call) {
         const uint32_t target = call.reference(), data = call.reference();
         const char* text = reinterpret_cast<const char*>(call.device.readOnlyData.data() + data);
         call.putText(target, std::string(text + 2, uint8_t(text[0])));
     }},
    {"!strcpy(ByRef target As String, ByRef source As String)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         call.putText(target, call.text());
     }},
    {"!strcat(ByRef target As String, ByRef tail As String)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         call.putText(target, call.textAt(target) + call.text());
     }},
    {"!strcmp(ByRef a As String, ByRef b As String)",
     [](Firmware& call) {
         const std::string a = call.text(), b = call.text();
         call.compare(a == b, a < b);
     }},

    {"!loa32(ByRef target, ByRef data)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         call.memory.write(target, readAt<uint32_t>(call.device.readOnlyData, call.reference()));
     }},
    {"!cpy32(ByRef target, ByRef source)",
     [](Firmware& call) {
         const uint32_t target = call.reference();
         call.memory.write(target, call.referenced<uint32_t>());
     }},
    {"!sto32() As Dword", [](Firmware& call) { call.giveBack(uint32_t(uint16_t(call.device.machine->registers.b))); }},
    {"!sto32i() As Long", [](Firmware& call) { call.giveBack(int32_t(int16_t(call.device.machine->registers.b))); }},

    {"!ladd(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::plus()); }},
    {"!lsub(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::minus()); }},
    {"!lmul(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::multiplies()); }},
    {"!ldiv(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, [](int64_t a, int64_t b) { return b ? a / b : 0; }); }},
    {"!ldivi(ByRef a As Long, ByRef b As Long) As Long",
     [](Firmware& call) { calculate<int32_t>(call, [](int64_t a, int64_t b) { return b ? a / b : 0; }); }},
    {"!lmod(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, [](int64_t a, int64_t b) { return b ? a % b : 0; }); }},
    {"!lmodi(ByRef a As Long, ByRef b As Long) As Long",
     [](Firmware& call) { calculate<int32_t>(call, [](int64_t a, int64_t b) { return b ? a % b : 0; }); }},
    {"!land(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::bit_and()); }},
    {"!lor(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::bit_or()); }},
    {"!lxor(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, std::bit_xor()); }},
    {"!lshl(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, [](uint32_t a, uint32_t b) { return a << (b & 31); }); }},
    {"!lshr(ByRef a As Dword, ByRef b As Dword) As Dword",
     [](Firmware& call) { calculate<uint32_t>(call, [](uint32_t a, uint32_t b) { return a >> (b & 31); }); }},
    {"!lneg(ByRef a As Dword) As Dword", [](Firmware& call) { call.giveBack(0 - call.referenced<uint32_t>()); }},
    {"!lnot(ByRef a As Dword) As Dword", [](Firmware& call) { call.giveBack(~call.referenced<uint32_t>()); }},
    {"!lcmp(ByRef a As Long, ByRef b As Long)",
     [](Firmware& call) {
         const uint32_t a = call.referenced<uint32_t>(), b = call.referenced<uint32_t>();
         call.device.machine->registers.flags = pcode::compare(a, b);
     }},

    {"!fadd(a As Real, b As Real) As Real", [](Firmware& call) { calculateReal(call, std::plus()); }},
    {"!fsub(a As Real, b As Real) As Real", [](Firmware& call) { calculateReal(call, std::minus()); }},
    {"!fmul(a As Real, b As Real) As Real", [](Firmware& call) { calculateReal(call, std::multiplies()); }},
    {"!fdiv(a As Real, b As Real) As Real", [](Firmware& call) { calculateReal(call, std::divides()); }},
    {"!fneg(a As Real) As Real", [](Firmware& call) { call.giveBack(-call.value<float>()); }},
    {"!fcmp(a As Real, b As Real)",
     [](Firmware& call) {
         const float a = call.value<float>(), b = call.value<float>();
         call.compare(a == b, a < b);
     }},
    {"!round(a As Real) As Short",
     [](Firmware& call) { call.giveBack(int16_t(pcode::wholePart(call.value<float>()))); }},
    {"!lround(a As Real) As Long",
     [](Firmware& call) { call.giveBack(int32_t(pcode::wholePart(call.value<float>()))); }},
    {"!stof() As Real", [](Firmware& call) { call.giveBack(float(call.unsignedB())); }},
    {"!stofi() As Real", [](Firmware& call) { call.giveBack(float(call.signedB())); }},
    {"!ultof(a As Dword) As Real", [](Firmware& call) { call.giveBack(float(call.value<uint32_t>())); }},
    {"!ltof(a As Long) As Real", [](Firmware& call) { call.giveBack(float(call.value<int32_t>())); }},

    {"chr(code As Byte) As String", [](Firmware& call) { call.giveBack(std::string(1, call.value<char>())); }},
    {"str(a As Word) As String", [](Firmware& call) { call.giveBack(decimal(call.value<uint16_t>())); }},
    {"stri(a As Short) As String", [](Firmware& call) { call.giveBack(decimal(call.value<int16_t>())); }},
    {"lstr(a As Dword) As String", [](Firmware& call) { call.giveBack(decimal(call.value<uint32_t>())); }},
    {"lstri(a As Long) As String", [](Firmware& call) { call.giveBack(decimal(call.value<int32_t>())); }},
    {"!fstr(a As Real) As String", [](Firmware& call) { call.giveBack(text::format("%g", call.value<float>())); }},
    {"val(ByRef text As String) As Word",
     [](Firmware& call) { call.giveBack(uint16_t(text::leadingNumber(call.text()))); }},
    {"lval(ByRef text As String) As Long",
     [](Firmware& call) { call.giveBack(int32_t(text::leadingNumber(call.text()))); }},
    {"strtof(ByRef text As String) As Real", [](Firmware& call) { call.giveBack(float(atof(call.text().c_str()))); }},

    {"!doevents()", [](Firmware&) {}},
    {"!gotohtml(position As Dword)", [](Firmware& call) { call.device.pagePosition = call.value<uint32_t>(); }},
    {"!finalgotohtml(position As Dword)", [](Firmware& call) { call.device.pagePosition = call.value<uint32_t>(); }},

    {"write(ByRef text As String)",
     [](Firmware& call) {
         std::string& output = call.device.output;
         if (!output.empty() && !call.device.isPage) output += ' ';
         output += call.text();
     }},
    {"repeat(text As String(6), times As Byte)",
     [](Firmware& call) {
         const std::string text = call.textAt(0);
         call.next = 8;
         for (uint8_t times = call.value<uint8_t>(); times; --times)
             call.device.output += text;
     }},
    {"caption(x As Word, y As Word, head As String(8), tail As String(4), size As Byte)",
     [](Firmware& call) {
         const uint16_t x = call.value<uint16_t>(), y = call.value<uint16_t>();
         std::string& output = call.device.output;
         output += text::format("%s%d,%d,%s,%s,%d", output.empty() ? "" : " ", x, y, call.textAt(4), call.textAt(14),
                                call.memory.read<uint8_t>(20));
     }},
    {"turn(first As Boolean, second As Boolean)",
     [](Firmware& call) {
         const uint8_t first = call.value<uint8_t>(), second = call.value<uint8_t>();
         call.device.output += text::format("%s%d,%d", call.device.output.empty() ? "" : " ", first, second);
     }},
    {"lamp_get() As Word", [](Firmware& call) { call.giveBack(call.device.lampLevel); }},
    {"lamp_set(level As Word)", [](Firmware& call) { call.device.lampLevel = call.value<uint16_t>(); }},
    {"lamp_name() As String", [](Firmware& call) { call.giveBack(call.device.lampName); }},
    {"lamp_rename(ByRef name As String)", [](Firmware& call) { call.device.lampName = call.text(); }},
};

}

std::string ProgramMachine::platformHeader() {
    std::string header = "Event(1) start()\nEvent(2) tick()\n";
    unsigned number = firstSyscall;
    for (const Service& service : services)
        header += text::format("Syscall(%d) %s\n", number++, service.declaration);
    return header + text::format("Property lamp.level\nGet = Syscall(%d) As Word\nSet = Syscall(%d)(level As Word)\n"
                                 "End Property\n"
                                 "Property lamp.name\nGet = Syscall(%d) As String\n"
                                 "Set = Syscall(%d)(ByRef name As String)\nEnd Property\n",
                                 number - 4, number - 3, number - 2, number - 1);
}

void ProgramMachine::addFile(const std::string& name, std::string_view text) { files::replace(folder_ / name, text); }

std::string ProgramMachine::compile(const Source& source, const std::string& object,
                                    const std::vector<std::string>& options) {
    const bool isC = source.language == Language::c;
    const std::string name = isC ? "program.kc" : "program.kbs";
    if (!files::exists(folder_ / "platform.kph")) addFile("platform.kph", platformHeader());
    addFile(name, source.text);
    std::vector<std::string> command{
        programPath(isC ? "cevo" : "bevo"), name, "-pplatform.kph", "-o" + object, text::format("-c%d", codeBits),
        text::format("-a%d", dataBits)};
    command.insert(command.end(), options.begin(), options.end());
    if (!atLine.empty()) command.push_back("-z");
    const process::Result result =
        isC && runCCompiler ? runCCompiler(command, folder_ / "") : process::run(command, folder_ / "");
    if (isC && result.exitCode == 0) askLanguageService(folder_ / name, object);
    return result.exitCode && result.output.empty() ? text::format("[exit code %d]", result.exitCode) : result.output;
}

// Every program that the C compiler takes tries the language service too.
void ProgramMachine::askLanguageService(const std::string& sourcePath, const std::string& object) {
    const size_t addressSize = size_t(dataBits / 8);
    LanguageParsing header(servedBasic, nullptr, folder_ / "platform.kph", addressSize);
    header.parse(files::readText(header.path));
    EXPECT_EQ(disagreementOn({sourcePath, object, header.module, addressSize, isPage}), "")
        << files::readText(sourcePath);
}

// Leaves in the output what went wrong.
bool ProgramMachine::build(const std::vector<Source>& sources, const std::vector<std::string>& options) {
    output.clear();
    program_ = com::create<IMofaFile>(u"mofa.mofafile");
    for (const Source& source : sources) {
        const std::string object = folder_ / "program.obj";
        output = compile(source, object, options);
        if (!output.empty()) return false;
        link(object);
    }
    startMachine();
    return true;
}

void ProgramMachine::load(const std::vector<std::string>& objectPaths) {
    output.clear();
    program_ = com::create<IMofaFile>(u"mofa.mofafile");
    for (const std::string& path : objectPaths)
        link(path);
    startMachine();
}

void ProgramMachine::link(const std::string& objectPath) {
    const Ref<IMofaFile> object = com::create<IMofaFile>(u"mofa.mofafile");
    com::check(object->Load(Bstr(objectPath)));
    com::check(program_->LinkObjFile(object.get()));
}

std::vector<uint8_t> ProgramMachine::section(MOFA_SECTIONS number) const {
    const auto section = com::get(*program_, &IMofaFile::get_Section, number).as<IMofaSection>();
    std::vector<uint8_t> bytes(size_t(com::get(*section, &IMofaSection::GetSize)));
    if (!bytes.empty()) com::check(section->Read(bytes.data(), LONG(bytes.size())));
    return bytes;
}

// The memory holds the platform's area, the globals, the return addresses and the frames.
void ProgramMachine::startMachine() {
    com::check(program_->RelocateAndFixup());
    const LONG platform = com::get(*program_, &IMofaFile::get_PlatformAllocSize);
    const LONG globals = com::get(*program_, &IMofaFile::get_GlobalAllocSize);
    const LONG stack = com::get(*program_, &IMofaFile::get_StackSize);
    const LONG frames = com::get(*program_, &IMofaFile::get_LocalAllocSize);
    readOnlyData = section(MOFA_SECTION_RDATA);
    machine = std::make_unique<pcode::Machine>(
        pcode::AddressWidths{.code = uint8_t(codeBits / 8), .data = uint8_t(dataBits / 8)},
        size_t(platform + globals + stack + frames));
    code_ = section(MOFA_SECTION_CODE);
    machine->load(code_);
    machine->setStack(uint32_t(platform + globals), uint32_t(stack));
    stops_.clear();
    execute(0); // the initialisation of globals
    for (const auto& [line, act] : atLine)
        stops_[addressOf(line)] = act;
}

// Devices with 16-bit addresses have registers of that width, and this machine's have 32 bits: before each instruction
// the upper halves become what it takes them for.
static void narrow(pcode::Registers& registers, uint8_t opcode) {
    const bool isUnsigned = opcode == pcode::DIV || opcode == pcode::MOD || opcode == pcode::SHR;
    for (uint32_t* value : {&registers.a, &registers.b})
        *value = isUnsigned ? uint16_t(*value) : uint32_t(int16_t(*value));
}

pcode::Stop ProgramMachine::runInSteps() {
    pcode::Stop stop;
    do {
        if (const auto here = stops_.find(machine->registers.pc); here != stops_.end()) here->second();
        const uint32_t pc = machine->registers.pc;
        if (dataBits == 16) narrow(machine->registers, pc < code_.size() ? code_[pc] : 0);
        machine->change([](pcode::DebugControl& control) { control = {.debugMode = true, .runFlag = false}; });
        stop = machine->RunPCode(false, false);
    } while (stop == pcode::Stop::Paused);
    return stop;
}

void ProgramMachine::execute(uint32_t address) {
    int patience = 100'000;
    machine->registers.pc = address;
    pcode::Stop stop;
    while (true) {
        stop = dataBits == 16 || !stops_.empty() ? runInSteps() : machine->RunPCode(false, true);
        const unsigned service = machine->syscall - firstSyscall;
        if (stop != pcode::Stop::Syscall || service >= std::size(services) || !--patience) break;
        Firmware call{*this};
        services[service].serve(call);
    }
    if (stop != pcode::Stop::HandlerEnded)
        output += text::format(" [stopped by %d at %x]", stop, machine->registers.pc);
}

template <class Item> static uint32_t placeOf(const Ref<Item>& item, const std::string& name) {
    if (!item) throw std::runtime_error("the program has no " + name);
    return uint32_t(com::get(*com::get(*item, &Item::get_Address), &IMofaAddress::get_Address));
}

std::string ProgramMachine::call(const std::string& function) {
    Ref<IMofaFunction> found;
    com::check(program_->FindFunctionByName(Bstr(function), found.put()));
    execute(placeOf(found, function));
    return std::exchange(output, {});
}

uint32_t ProgramMachine::addressOf(const std::string& variable) const {
    Ref<IMofaVariable> found;
    com::check(program_->FindVariableByName(-1, Bstr(variable), found.put()));
    return placeOf(found, variable);
}

uint32_t ProgramMachine::addressOf(LONG line) const {
    for (LONG index = 0, count = com::get(*program_, &IMofaFile::get_LineInfoCount); index < count; ++index) {
        const Ref<IMofaLineInfo> info = com::get(*program_, &IMofaFile::get_LineInfo, index);
        if (com::get(*info, &IMofaLineInfo::get_Line) == line)
            return uint32_t(com::get(*info, &IMofaLineInfo::get_Address));
    }
    throw std::runtime_error(text::format("line %d has no code", line));
}

std::string ProgramMachine::run(const std::string& source, const std::vector<std::string>& otherSources) {
    std::vector<Source> sources{{language_, source}};
    for (const std::string& other : otherSources)
        sources.push_back({language_, other});
    return runMixed(sources);
}

std::string ProgramMachine::runMixed(const std::vector<Source>& sources) {
    isPage = false;
    try {
        return build(sources, {}) ? call("start") : output;
    } catch (const com::ComError& error) {
        return output + error.what();
    }
}

// Text goes out up to "~", which is followed by the address of the code to run. The code says where the text goes on.
std::string ProgramMachine::serve(const std::string& page) {
    isPage = true;
    try {
        if (!build({{language_, page}}, {"-h"})) return output;
        const std::vector<uint8_t> text = section(MOFA_SECTION_FILE_DATA);
        const size_t digits = size_t(codeBits / 4);
        for (pagePosition = 0; pagePosition < text.size();) {
            const char character = char(text[pagePosition++]);
            if (character != '~') {
                output += character;
                continue;
            }
            const std::string address(text.begin() + pagePosition, text.begin() + ptrdiff_t(pagePosition + digits));
            execute(uint32_t(std::stoul(address, nullptr, 16)));
        }
    } catch (const com::ComError& error) {
        output += error.what();
    }
    return output;
}

static void expectEach(Language language, const std::string& head, const char* tail,
                       std::initializer_list<Case> cases) {
    ProgramMachine small(16, 16, language), large(24, 32, language);
    for (const Case& each : cases) {
        const std::string source = head + each.statements + tail;
        EXPECT_EQ(small.run(source), each.printed) << "16 bits: " << each.statements;
        EXPECT_EQ(large.run(source), each.printed) << "32 bits: " << each.statements;
    }
}

void expectAll(const std::string& declarations, std::initializer_list<Case> cases) {
    const std::string print = "Sub print(text As String)\nwrite(text)\nEnd Sub\n";
    expectEach(Language::basic, print + declarations + "\nSub start()\n", "\nEnd Sub\n", cases);
}

void expectAllInC(const std::string& declarations, std::initializer_list<Case> cases) {
    const std::string print = "void print(long n) { write(n); } void printUnsigned(unsigned long n) { write(n); } "
                              "void printReal(float x) { write(x); }\n";
    expectEach(Language::c, print + declarations + "\nvoid start() {\n", "\n}\n", cases);
}
