#pragma once
// Two object files that make one program, and the files of a test's folder.

#include "interfaces/mofa.h"
#include "system/properties.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

#include <vector>

// Event handler main calls f; global word x is initialised to 0x1234.
constexpr char callerObject[] = "4d4f464103052e90c7010000100000000200000000000000000000000e000000 ff*12 "
                                "00000000030100000a0000000d01000008000000030100000000000003010000 "
                                "00000000dc000000270000000301000000000000dc0000000000000003010000 "
                                "00000000d00000000c000000150100004200000057010000260000007d010000 "
                                "200000009d01000012000000af01000000000000af01000000000000af010000 "
                                "00000000af01000000000000af01000018000000c701000000000000c7010000 "
                                "00000000ffffffff19000000210000003f563a78003f463a6d61696e003f463a "
                                "66006d61696e006600612e6b62730078006366673d31000c0000000012000000 "
                                "1f8c34121100000000030000000000000000ffffffff02000000000100000001 "
                                "04000000070500000000000000ffffffff00000000060d00000000000000ffff "
                                "ffff010000000006000000011200000001000000000000000100000001000000 "
                                "001700000002000000ffffffff00000000190000000100000001000000000000 "
                                "001900000004000000010000000a000000001f00000000000000ffffffff0400 "
                                "000000190000000200000002000000000000000300000005000000 ";

// f with a local t, an array y of three words, a 2-byte constant and the address of one element.
constexpr char calleeObject[] = "4d4f4641030548df13020000100000000800000000000000000000000e000000 ff*12 "
                                "0000000014010000180000002c01000000000000120100000200000012010000 "
                                "00000000dc000000360000001201000000000000dc0000000000000012010000 "
                                "00000000d00000000c0000002c0100004e0000007a010000110000008b010000 "
                                "20000000ab01000024000000cf01000000000000cf01000000000000cf010000 "
                                "1b000000ea01000011000000fb01000018000000130200000000000013020000 "
                                "00000000ffffffff2c000000ffffffff3f463a66003f563a79003f563a792b30 "
                                "34003f563a743a6c6f63616c28663a312900776f7264283329006600622e6b62 "
                                "73007900740001048c07001100000000b300000000b3000000000c040000001f "
                                "070000000000000000ffffffff00000000030500000000000000ffffffff0000 "
                                "0000030a00000004000000010000000100000000130000000112000000000000 "
                                "00ffffffff010000000004000000002a00000000000000ffffffff000000002c "
                                "0000000100000001000000000000002c00000006000000010000001800000000 "
                                "3200000001000000ffffffff0b00000000003400000003000000000000000400 "
                                "0000000b220000000800000003000000010000000400000000000e0000000000 "
                                "0000020000000100000000090000002c00000002000000020000000000000004 00000008000000 ";

// "4d4f ff*12": hexadecimal bytes, "xx*n" is byte xx n times.
inline std::vector<uint8_t> bytesOf(const std::string& text) {
    std::vector<uint8_t> bytes;
    for (const std::string& word : text::split(text, ' ')) {
        size_t count = word.find('*');
        for (size_t i = 0; i + 1 < word.size() && i < count; i += 2) {
            auto byte = uint8_t(std::stoi(word.substr(i, 2), nullptr, 16));
            bytes.insert(bytes.end(), count == std::string::npos ? 1 : std::stoul(word.substr(count + 1)), byte);
        }
    }
    return bytes;
}

inline Ref<IMofaFile> newMofaFile() { return com::create<IMofaFile>(u"mofa.mofafile"); }

inline Ref<IMofaFile> loadFile(const std::string& path) {
    auto file = newMofaFile();
    com::check(file->Load(Bstr(path)));
    return file;
}

inline Ref<IMofaFile> loadBytes(const TemporaryFolder& folder, const std::string& text) {
    files::replace(folder / "loaded.obj", bytesOf(text));
    return loadFile(folder / "loaded.obj");
}
