#pragma once
// An application for tests:
//
//     TestImage image{.debug = true, .code = {RET}};
//     image.handlers[eventTimer] = image.add({LEA, 1, 0, 0, 0, RET});
//     device.startWith(image);

#include "interfaces/mofa.h"
#include "system/bytes.h"

#include <map>
#include <string>
#include <vector>

struct TestImage {
    bool debug = false;
    std::vector<uint8_t> code;              // begins with the start-up code
    std::map<uint8_t, uint32_t> handlers{}; // event code to code address
    uint32_t argument = 0x80;               // data address of every handler's argument
    MOFA_ALLOC_INFO memory{
        .m_dwPlatformSize = 0x80, .m_dwGlobalAllocSize = 0x880, .m_dwStackSize = 30, .m_dwLocalAllocSize = 0x20};
    std::string projectName = "demo", buildId = "build-1", configuration = "<FD>";
    std::vector<uint8_t> constants{};
    std::map<std::string, std::string> files{}; // resource files, by name

    // Appends a procedure and returns its address.
    uint32_t add(std::vector<uint8_t> procedure) {
        auto address = uint32_t(code.size());
        code.insert(code.end(), procedure.begin(), procedure.end());
        return address;
    }

    std::vector<uint8_t> build() const {
        std::string symbols;
        auto symbol = [&](const std::string& text) {
            auto place = DWORD(symbols.size());
            symbols += text + '\0';
            return place;
        };
        std::array<std::vector<uint8_t>, MOFA_SECTION_COUNT_BIN> sections;
        for (auto& [name, content] : files) {
            auto& data = sections[MOFA_SECTION_FILE_DATA];
            appendBytes(sections[MOFA_SECTION_RES_FILE_DIR],
                        MOFA_FILE_DIR_ENTRY{symbol(name), DWORD(data.size()), DWORD(content.size())});
            appendBytes(data, bytesOf(content));
        }
        for (uint8_t event = 0; event < 32; ++event) {
            auto handler = handlers.find(event);
            DWORD address = handler == handlers.end() ? 0xFFFFFFFF : handler->second;
            appendBytes(sections[MOFA_SECTION_EVENT_DIR], MOFA_EVENT_HANDLER_ENTRY{address, argument});
        }
        appendBytes(sections[MOFA_SECTION_EXTRA],
                    MOFA_EXTRA{symbol("Sat, 26-Dec-26 10:00:00 261226100000"), MOFA_NONE, symbol(configuration)});
        MOFA_HEADER header{.m_dwSignature = MOFA_SIGNATURE_BIN,
                           .m_wVersion = MOFA_VERSION,
                           .m_wCheckSum = 0,
                           .m_dwFileSize = 0,
                           .m_AllocInfo = memory,
                           .m_Flags = debug ? DWORD(MOFA_FLAG_DEBUG) : 0,
                           .m_dwProjectName = symbol(projectName),
                           .m_dwBuildId = symbol(buildId),
                           .m_dwFirmwareVer = symbol("SIMULATOR-3.60"),
                           .m_wFileTimeD = 9856,
                           .m_wFileTimeM = 600};
        sections[MOFA_SECTION_CODE] = code;
        sections[MOFA_SECTION_RDATA] = constants;
        appendBytes(sections[MOFA_SECTION_SYMBOLS], bytesOf(symbols));
        return assemble(header, sections);
    }

    // Makes the sum of the 16-bit words 0 after a change.
    static void seal(std::vector<uint8_t>& image) {
        constexpr size_t place = offsetof(MOFA_HEADER, m_wCheckSum);
        image[place] = image[place + 1] = 0;
        uint16_t sum = 0;
        for (size_t i = 0; i < image.size(); i += 2)
            sum = uint16_t(sum + (image[i] | image[i + 1] << 8));
        sum = uint16_t(-sum);
        std::memcpy(&image[place], &sum, sizeof sum);
    }

private:
    static std::vector<uint8_t> assemble(MOFA_HEADER header, const auto& sections) {
        auto place = DWORD(sizeof header + sizeof(MOFA_SECTION_DESCRIPTOR) * sections.size());
        std::vector<uint8_t> image, content;
        appendBytes(image, header);
        for (auto& section : sections) {
            appendBytes(image, MOFA_SECTION_DESCRIPTOR{DWORD(place + content.size()), DWORD(section.size())});
            appendBytes(content, section);
        }
        appendBytes(image, content);
        image.resize((image.size() + 127) / 128 * 128);
        header.m_dwFileSize = DWORD(image.size());
        std::memcpy(image.data(), &header, sizeof header);
        seal(image);
        return image;
    }
};
