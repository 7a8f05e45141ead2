// Program databases as the linker writes them.

#include "common/model/buffer.h"
#include "common/model/lists.h"
#include "modra/storage/test/contents.h"
#include "testing/projects/project_copy.h"

#include <gmock/gmock.h>
#include <set>

using testing::ElementsAreArray;

static void expectSameInstructions(const Ref<IKvObjFile>& file, IKvModule* module, IMofaFile* peer) {
    const auto disassembler = com::create<IKvDasm>(CLSID_KvDasm);
    disassembler->put_CodeAddressSize(3);
    disassembler->put_DataAddressSize(4);
    disassembler->put_Code(GET(file, Section, MOFA_SECTION_CODE).get());
    disassembler->put_Module(module);
    std::set<std::string> initLabels;
    for (LONG i = 0; i < GET(peer, AddressCount); ++i)
        if (auto address = GET(peer, Address, i); GET(address, Flags) & MOFA_ADDR_INIT)
            initLabels.insert(text::format("@%06x %s", GET(address, Address), GET(address, Tag)));

    Bstr opcode, operand, peerOpcode, peerOperand;
    ULONG_PTR at = 0, size = 0;
    for (; com::check(disassembler->Disassemble(at, opcode.put(), operand.put(), &size)) == S_OK; at += size) {
        LONG peerSize = 0;
        com::check(
            peer->Disassemble(LONG(at), &peerSize, nullptr, nullptr, peerOpcode.put(), peerOperand.put(), nullptr));
        ASSERT_EQ(size, ULONG_PTR(peerSize));
        ASSERT_EQ(opcode.utf8(), peerOpcode.utf8());
        if (initLabels.contains(operand.utf8())) continue;
        ASSERT_EQ(operand.utf8(), peerOperand.utf8()) << "at " << at;
    }
    EXPECT_GT(at, 0u);
}

TEST(Database, OfEachSampleAgreesWithTheObjectFileLibrary) {
    const std::vector<std::string> samples = files::list(sourcePath("samples"));
    ASSERT_GE(samples.size(), 5u);
    for (const std::string& sample : samples) {
        if (!sample.ends_with('/')) continue;
        SCOPED_TRACE(sample);
        const ProjectCopy project("samples/" + sample);
        ASSERT_EQ(make(project.file()).exitCode, 0);
        const auto peer = com::create<IMofaFile>(u"mofa.mofafile");
        com::check(peer->Load(Bstr(project.database())));
        const Ref<IKvObjFile> file = loadedFile(project.database());
        const Ref<IKvModule> module = loadedModule(file);

        EXPECT_THAT(contentsOf(module.get()), ElementsAreArray(contentsOf(peer.get())));
        expectSameInstructions(file, module.get(), peer.get());
    }
}

// What a debugger asks.
class SmallProgram : public testing::Test {
protected:
    void SetUp() override {
        files::replace(source, "Enum b\n"
                               "  many = 40000\n"
                               "End Enum\n"
                               "Type point\n"
                               "  x As Short\n"
                               "  name As String(5)\n"
                               "End Type\n"
                               "Dim points(3) As point\n"
                               "Sub move(how As b, ByRef p As point)\n"
                               "  If how = many Then\n"
                               "    Dim inner As Byte = 1\n"
                               "    p.x = inner\n"
                               "  End If\n"
                               "End Sub\n");
        ASSERT_EQ(make(project.file()).exitCode, 0);
        module = loadedModule(loadedFile(project.database()));
    }
    Ref<IKvLineInfo> breakpoint(LONG line) const {
        Ref<IKvLineInfo> info;
        com::check(GET(module, LineInfoMgr)->FindLineInfoBySrcPos(Bstr(source), line, 0, info.put()));
        return info;
    }
    Ref<IKvVariable> variable(const char* name, ULONG_PTR address, bool inAnyCase = false) const {
        Ref<IKvDecl> decl;
        com::check(GET(module, DeclMgr)->FindDeclByAddress(Bstr(name), address, variantBool(!inAnyCase), decl.put()));
        return decl ? GET(decl, SrcItem).as<IKvVariable>() : nullptr;
    }

    const ProjectCopy project{"samples/lamps"};
    const std::string source = project / "main.kbs";
    Ref<IKvModule> module;
};

TEST_F(SmallProgram, HasItsVariablesScopesAndLines) {
    const auto points = GET(variable("points", 0), Type).as<IKvArrayType>();
    EXPECT_EQ(GET(points, Type), EKvType_ArrayB);
    EXPECT_EQ(GET(points, Size), 35u);
    const auto point = GET(points, BaseType).as<IKvStructType>();
    Ref<IKvStructMember> name;
    ASSERT_EQ(point->FindMember(Bstr("name"), name.put()), S_OK);
    EXPECT_EQ(GET(name, Offset), 4u);

    const ULONG_PTR stop = GET(breakpoint(11), Address);
    EXPECT_FALSE(variable("INNER", stop));
    EXPECT_TRUE(variable("INNER", stop, true));
    EXPECT_FALSE(variable("inner", GET(breakpoint(13), Address)));

    const Ref<IKvVariable> p = variable("p", stop);
    EXPECT_EQ(GET(p, VariableKind), EKvVariable_Arg);
    const auto reference = GET(p, Type).as<IKvPointerType>();
    EXPECT_EQ(GET(reference, Type), EKvType_Reference);
    EXPECT_EQ(GET(reference, Size), 4u);
    EXPECT_EQ(GET(reference, BaseType).as<IKvStructType>(), point);
    const auto how = GET(variable("how", stop), Type).as<IKvEnumType>();
    EXPECT_EQ(GET(GET(how, BaseType), Type), EKvType_UInt16);

    Ref<IKvScope> scope;
    com::check(GET(module, ScopeMgr)->FindScopeByAddress(stop, scope.put()));
    EXPECT_EQ(GET(scope, Level), 2u);
    EXPECT_EQ(GET(GET(scope, Function), Name), "move");
    EXPECT_EQ(GET(GET(scope, Function), Event), -1);
    EXPECT_EQ(GET(GET(scope, Function), Scope), GET(scope, Parent));
    EXPECT_EQ(GET(GET(breakpoint(12), SrcPos), Line), 13);
}
