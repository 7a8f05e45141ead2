#include "celko/test/parsing.h"
#include "interfaces/wexo.h"
#include "testing/code/watch_stand_in.h"

namespace {

struct WatchCompiler : testing::Test {
    // The steps, or the description of the failure.
    std::string compile(const std::string& expression) {
        try {
            com::check(compiler->Compile(Bstr(expression), types.get(), program.get()));
            return program->steps;
        } catch (const com::ComError& error) {
            EXPECT_EQ(ULONG(error.code()), 0x800710DDu);
            return text::narrow(error.description());
        }
    }

    const Ref<IKvWatchCompiler> compiler = com::create<IKvWatchCompiler>(CLSID_KvCWatchCompiler);
    const Ref<IKvTypeMgr> types = com::get(*com::create<IKvModule>(CLSID_KvModule), &IKvModule::get_TypeMgr);
    const Ref<WatchStandIn> program = com::make<WatchStandIn>();
};

TEST_F(WatchCompiler, EmitsOperandsBeforeTheirOperator) {
    for (const Case& one : std::initializer_list<Case>{
             {"p->b[i + 1]", "p Indir .b i i16:1 Add Idx"},
             {"a.b /* c */, (d)", "a .b d"},
             {"c + (a, b)", "a c b Add"},
             {"t[i, j - 1, (k, l)] * sizeof(m, n)", "i j i16:1 Sub k m t l Idx PreSizeof n Sizeof Mul"},
             {"a - b - c * d / e % f", "a b Sub c d Mul e Div f Mod Sub"},
             {"a | b ^ c & d == e < f << g", "a b c d e f g Shl Lt Eq And Xor Or"},
             {"a >> b <= c > d >= e != f", "a b Shr c Le d Gt e Ge f Ne"},
             {"-~+*&a", "a Addr Indir Not Minus"},
             {"x ? 1 : y ? 2 : 3", "x i16:1 y i16:2 i16:3 Conditional Conditional"},
             {"sizeof a + 1", "PreSizeof a Sizeof i16:1 Add"},
             {"!x", "x i16:0 Eq"},
             {"a && b && c", "a i16:0 Ne b i16:0 Ne And c i16:0 Ne And"},
             {"a & b || c", "a b And i16:0 Ne c i16:0 Ne Or"},
             {"true, 32767, 70000, 4000000000, 1.5", "i16:1 i16:32767 i32:70000 u32:4000000000 float:1.5"},
             {"\"abc\"", "string3:0303616263"},
             {"\"\\n\"", "string1:01010a"},
             {repeated("(", 500) + "x" + repeated(")", 500), "x"},
         })
        EXPECT_EQ(compile(one.text), one.outcome) << one.text;
}

TEST_F(WatchCompiler, SaysWhatItRefusesAndThenStartsAfresh) {
    const std::string refused = " operator is not available in watch expression";
    for (const Case& one : std::initializer_list<Case>{
             {"f(1)", "call" + refused},
             {"a += 1", "assignment" + refused},
             {"++a", "pre-increment" + refused},
             {"--a", "pre-decrement" + refused},
             {"a++", "post-increment" + refused},
             {"a--", "post-decrement" + refused},
             {"", "expected 'expression' before 'EOF'"},
             {"(int)x", "expected 'expression' before 'int'"},
             {"a[1)", "expected ']' before ')'"},
             {"a ? b", "expected ':' before 'EOF'"},
             {"a.1", "expected 'identifier' before 'integer'"},
             {"1 2", "unexpected token"},
             {'"' + std::string(256, 'a') + '"', "unexpected token"},
             {repeated("(", 100'000), "unexpected token"},
             {repeated("!", 100'000), "unexpected token"},
             {repeated("a ? b : ", 10'000), "unexpected token"},
         }) {
        EXPECT_EQ(compile(one.text), one.outcome) << one.text.substr(0, 20);
        EXPECT_EQ(compile("x"), "x");
    }
}

TEST_F(WatchCompiler, ReturnsAFailureOfTheProgram) {
    program->answer = E_OUTOFMEMORY;
    EXPECT_EQ(compiler->Compile(Bstr("a + b"), types.get(), program.get()), E_OUTOFMEMORY);
    EXPECT_EQ(program->steps, "a");
}

}
