// Whatever is done to a source, the compiler makes an object file that the object library accepts, or names a line.

#include "cevo/compiler.h"
#include "cevo/test/workbench.h"

#include <random>

namespace {

// Blanks part its tokens.
constexpr std::string_view program = R"(
typedef unsigned char byte ; enum E { A , B = -2 , C } e = C ; object o ;
struct S { int a : 3 ; byte b : 5 ; string < 4 > s ; union { long l ; float f ; } ; struct S * next ; } s = { 1 , 2 , "ab" } ;
struct __basic R { int n ; string < 2 > t ; } r ; __basic int row [ 3 ] = { 1 , 2 } ; char text [ ] = "xy" ; void * any ;
int __syscall ( 7 , "lib" + ) o :: call ( byte n = 1 ) ; property o :: p { int __syscall ( 8 ) get ( ) ; }
extern long far ; static int m [ 2 ] [ 2 ] = { { 1 } , { 2 , 3 } } , * p = & m [ 1 ] [ 0 ] ;
struct S make ( int & n , string t ) { static int calls = 1 ; s . s = t + "c" ; n += calls ++ ; return s ; }
void __event ( 5 ) run ( void ) { int i = sizeof ( struct S ) , j ; float x = 1.5 ;
for ( j = 0 ; j < 3 && ! i ; j ++ ) { if ( j == 1 || x ) continue ; else break ; }
while ( i -- ) x = x * ( float ) i / 2 ; do row [ i ] = ~ * p << 1 ; while ( p -- != any ) ;
switch ( e ) { case A : i = o . p ? make ( j , text ) . a : o . call ( ) ; default : goto end ; }
s . next -> b = i > j ; lamp . level |= r . n , write ( i ? r . t : "no" ) ; far = - far % sizeof x ; doevents ; end : }
)";

class DamagedSources : public Workbench {
protected:
    DamagedSources() {
        std::istringstream text{std::string(program)};
        tokens.assign(std::istream_iterator<std::string>(text), {});
    }

    bool compiles(std::span<const std::string> words, bool isWide) {
        std::string source;
        for (const std::string& word : words)
            source += word + ' ';
        SCOPED_TRACE(source);
        cevo::TCompilerOptions options;
        if (isWide) options.codeBits = 24, options.dataBits = 32;
        cevo::CCompiler compiler;
        Ref<IKvObjFile> file;
        EXPECT_NO_THROW({
            if (compiler.Initialize(options) && compiler.IncludeBasicHeader(folder / "p.kph", true) &&
                compiler.CompileIncluded() && compiler.CompileSource("t.kc", source, false))
                file = compiler.CreateObjFile("t.kc", false);
            if (file) com::check(file->Save(Bstr(folder / "t.obj"), EKvObjFileSave_Obj));
            if (file) object();
        });
        const std::string message(orx::err::GetLastErrorDescription().GetView());
        EXPECT_TRUE(file || message.starts_with("t.kc(1) : error C")) << message;
        return bool(file);
    }

    std::vector<std::string> tokens;
};

}

TEST_F(DamagedSources, CutOffAnywhere) {
    ASSERT_TRUE(compiles(tokens, false)) << orx::err::GetLastErrorDescription().GetView();
    for (size_t count = 0; count < tokens.size(); ++count)
        compiles(std::span(tokens).first(count), count % 2);
}

// Most swaps of any two tokens end at the grammar; a name for a name reaches the code generator.
// --gtest_shuffle --gtest_repeat=N tries others.
TEST_F(DamagedSources, TokensSwapped) {
    std::mt19937 random(GTEST_FLAG_GET(shuffle) ? unsigned(testing::UnitTest::GetInstance()->random_seed()) : 1);
    const auto isWord = [](const std::string& token) { return std::isalnum(token[0]) || token[0] == '"'; };
    for (int round = 0; round < 1000 && !HasFailure(); ++round) {
        std::vector<std::string> damaged = tokens;
        std::string& victim = damaged[random() % damaged.size()];
        std::string* other;
        do
            other = &damaged[random() % damaged.size()];
        while (round % 4 && isWord(*other) != isWord(victim));
        if (round % 3)
            victim = *other;
        else
            std::swap(victim, *other);
        compiles(damaged, round % 2);
    }
}
