#include "common/container/file.h"
#include "common/model/lists.h"
#include "modra/storage/test/contents.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>

using Bytes = std::vector<BYTE>;

// Small, and with something in every table.
static Bytes database(const TemporaryFolder& folder) {
    files::replace(folder / "p.kph", "Object ser\n"
                                     "Property ser.baud\n"
                                     "  Get = Syscall(1) As Word\n"
                                     "  Set = Syscall(2) (value As Word)\n"
                                     "End Property\n"
                                     "Syscall(3) !strload(ByRef target As String, source As Word)\n"
                                     "Syscall(4) !initobj(ByRef item, description As Word)\n"
                                     "Syscall(5) !gotoidx(ByRef item, count As Byte, index As Word) As Word\n"
                                     "Event(1) start()\n");
    files::replace(folder / "a.kbs", "Enum colour\n  red\n  blue = 300\nEnd Enum\n"
                                     "Type point\n  x As colour\n  name As String(5)\nEnd Type\n"
                                     "Dim points(3) As point\n"
                                     "Sub move(ByRef p As point)\n"
                                     "  If p.x = red Then\n    Dim name As String = \"on\"\n  End If\n"
                                     "End Sub\n"
                                     "Sub start()\n  Dim p As point\n  move(p)\n  ser.baud = 3\nEnd Sub\n");
    files::replace(folder / "a.txt", "text");
    for (const std::vector<std::string>& command :
         {std::vector<std::string>{programPath("bevo"), "a.kbs", "-oa.obj", "-v1.0", "-pp.kph"},
          {programPath("bindo"), "a.obj", "-ba.txt"}})
        if (process::Result result = process::run(command, folder / ""); result.exitCode)
            throw std::runtime_error(result.output);
    return files::read(folder / "output.pdb");
}

static void readAll(const Ref<IKvObjFile>& file, const Ref<IKvModule>& module) {
    contentsOf(module.get());
    for (const auto& type : itemsOf(GET(GET(module, TypeMgr), TypeList))) {
        GET(type, Signature), GET(type, AlignFactor), GET(type, HasConstructor), GET(type, IsHeaderInitType);
        com::get(*type, &IKvType::Modify, EKvModifyType_Move | EKvModifyType_FullIndirect);
    }
    const auto disassembler = com::create<IKvDasm>(CLSID_KvDasm);
    const Ref<IKvBuffer> code = GET(file, Section, MOFA_SECTION_CODE);
    disassembler->put_Code(code.get());
    disassembler->put_Module(module.get());
    const Ref<IKvLineInfoMgr> lines = GET(module, LineInfoMgr);
    for (ULONG_PTR address = 0, size = std::min<ULONG_PTR>(GET(code, Size), 64); address < size; address += 3) {
        disassembler->Disassemble(address, nullptr, Bstr().put(), nullptr);
        lines->FindLineInfoByAddress(address, Ref<IKvLineInfo>().put());
    }
}

TEST(DamagedDatabase, LoadsOrIsRefusedWithAMessageWhicheverByteIsWrong) {
    const TemporaryFolder folder;
    const Bytes good = database(folder);
    const std::string path = folder / "output.pdb"; // overwritten in place, which waits for no disk
    const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    size_t loaded = 0, refused = 0;
    for (size_t at = 0; at < good.size(); ++at) {
        for (BYTE bits : {0x01, 0xFF}) {
            Bytes bytes = good;
            bytes[at] ^= bits;
            bytes[6] = bytes[7] = 0;
            const uint16_t sum = uint16_t(-container::wordSum(bytes));
            bytes[6] = BYTE(sum), bytes[7] = BYTE(sum >> 8);
            std::fstream(path).write(reinterpret_cast<char*>(bytes.data()), long(bytes.size()));

            const auto module = com::create<IKvModule>(CLSID_KvModule);
            HRESULT result = file->Load(Bstr(path));
            if (SUCCEEDED(result)) result = module->Load(file.get());
            if (SUCCEEDED(result)) {
                ASSERT_NO_THROW(readAll(file, module)) << "byte " << at;
                ++loaded;
            } else {
                ASSERT_FALSE(failureText(result).ends_with(' ')) << "byte " << at;
                ++refused;
            }
        }
    }
    EXPECT_GT(loaded, 500u);
    EXPECT_GT(refused, 500u);
}
