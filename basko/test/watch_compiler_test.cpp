#include "basko/test/parsing.h"
#include "testing/code/test_module.h"
#include "testing/code/watch_stand_in.h"

namespace {

struct Watches : testing::Test {
    // The steps, or the text of an E_FAIL.
    std::string compile(const std::string& text) try {
        com::check(compiler->Compile(Bstr(text), model.types.get(), program.get()));
        return program->steps;
    } catch (const com::ComError& error) {
        EXPECT_EQ(error.code(), E_FAIL);
        return error.what();
    }

    const TestModule model;
    const Ref<WatchStandIn> program = com::make<WatchStandIn>();
    const Ref<IKvWatchCompiler> compiler = com::create<IKvWatchCompiler>(CLSID_KvBasicWatchCompiler);
};

}

TEST_F(Watches, AreEmittedInPostfixOrder) {
    for (const Case& one : std::vector<Case>{
             {"rec.field(2)", "rec .field i16:2 Idx"},
             {"a(i, j) 'both", "a i Idx j Idx"},
             {"a + 2 * b - (c - d) MOD e / f", "a i16:2 b Mul Add c d Sub e Mod f Div Sub"},
             {"a or b and c xor d <= e", "a b c d e Le Xor And Or"},
             {"not a and -+b <> 0", "a Not b Minus i16:0 Ne And"},
             {"32767 + 32768 + &h80000000 + 99999999999",
              "i16:32767 i32:32768 Add u32:2147483648 Add u32:4294967295 Add"},
             {"TRUE = `A` * 1.5e-3", "bool:1 i16:65 float:0.0015 Mul Eq"},
             {"\"a\\r\\n\"", "string3:0303610d0a"},
             {"!x$ + ~y", "!x$ ~y Add"},
             {"{66000}", "i32:66000 <u8> Addr Cast Indir"},
             {"{p}, string(10)", "p <string255> i16:10 StringMaxLength Addr Cast Indir"},
             {"{p}, string(8, 3)(2)", "p <string255> i16:8 StringMaxLength i16:3 ArrayB i16:2 ArrayB Addr Cast Indir"},
             {"{p}, Integer(4)", "p <i16> i16:4 ArrayB Addr Cast Indir"},
             {"{p}, mytype(1)", "p mytype Addr Cast Indir i16:1 Idx"},
             {repeated("(", 500) + "x" + repeated(")", 500), "x"},
         })
        EXPECT_EQ(compile(one.text), one.outcome) << one.text;
}

TEST_F(Watches, SayWhatIsWrongAndGoOn) {
    for (const Case& one : std::vector<Case>{
             {"x shl 2", "unexpected token"},
             {"a < b < c", "unexpected token"},
             {"&Hfg", "unexpected token"},
             {'"' + std::string(256, 'a') + '"', "unexpected token"},
             {"\"c:\\dir\"", "invalid escape sequence"},
             {"a.", "syntax error : expected 'identifier'"},
             {"a(1", "syntax error : expected ')'"},
             {"{1", "syntax error : expected '}'"},
             {" ", "syntax error : invalid token <0>"},
             {"*", "syntax error : invalid token <42>"},
             {"\"open", "syntax error : invalid token <257>"},
             {"library", "syntax error : invalid token <352>"},
             {"{p}, wstring", "syntax error : invalid type token <300>"},
             {repeated("(", 100'000), "syntax error : invalid token <40>"},
             {repeated("-", 501) + "x", "syntax error : invalid token <260>"},
         }) {
        EXPECT_EQ(compile(one.text), one.outcome) << one.text.substr(0, 40);
        EXPECT_EQ(compile("x"), "x");
    }
}

TEST_F(Watches, FailAsTheirProgramDoes) {
    program->answer = E_OUTOFMEMORY;
    EXPECT_EQ(compiler->Compile(Bstr("a + b"), model.types.get(), program.get()), E_OUTOFMEMORY);
    EXPECT_EQ(program->steps, "a");
}

TEST_F(Watches, HaveNoProgId) {
    EXPECT_THROW(com::create<IKvWatchCompiler>(u""), com::ComError);
    EXPECT_THROW(com::create<IKvWatchCompiler>(u".1"), com::ComError);
}
