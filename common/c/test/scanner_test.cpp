#include "common/c/scanner.h"
#include "common/kpp/preprocessor.h"

#include <gtest/gtest.h>

#include <random>

using namespace kc;
using namespace std::string_literals;

namespace {

std::string show(const kpp::TToken& token) {
    const std::string text(token.text);
    switch (token.code) {
    case tokenIdentifier: return "$" + text;
    case tokenInteger:
        return std::to_string(uint32_t(token.integer)) + (token.flags & kpp::flagUnsigned ? "U" : "") +
               (token.flags & kpp::flagLong ? "L" : "") + (token.flags & kpp::flagOverflow ? "!" : "");
    case tokenReal: return text::format("real(%g)", token.real);
    case tokenLiteral: return "literal(" + text + ")";
    case tokenComment: return "comment(" + text + ")";
    case tokenIncludeLiteral: return "angle(" + text + ")";
    case directiveError: return "error(" + text + ")";
    case tokenPageText: return "page(" + text + ")";
    default: return std::string(GetCompilerTokenName(token.code));
    }
}

std::string readAll(kpp::TParser& parser, bool withPlaces = false) {
    std::string tokens;
    for (; parser.GetToken(0, kpp::keepComments).code != tokenEnd; parser.NextToken(kpp::keepComments)) {
        const kpp::TToken& token = parser.GetToken(0, kpp::keepComments);
        tokens += (tokens.empty() ? "" : " ") + show(token);
        if (withPlaces) tokens += text::format("@%d:%d+%d", token.pos.line, token.pos.column, token.length);
        if (token.IsLast()) break;
    }
    return tokens;
}

std::string scan(const kpp::TScannerCallbacks& scanner, std::string_view text, bool withPlaces = false) {
    kpp::TRagelParser tokens(scanner);
    tokens.PushInput(nullptr, "t.kc", text);
    return readAll(tokens, withPlaces);
}

std::string preprocess(std::string_view text, uint32_t mode = 0) {
    kpp::CPreProcessor preprocessor(compilerScanner, GetCompilerTokenName, true);
    DefineVersionMacros(preprocessor.macros);
    preprocessor.PushSource("t.kc", text, mode);
    return readAll(preprocessor);
}

struct Case {
    std::string text, tokens;
};

void expectOfBoth(std::initializer_list<Case> cases) {
    for (const Case& one : cases) {
        EXPECT_EQ(scan(compilerScanner, one.text), one.tokens) << one.text;
        EXPECT_EQ(scan(serviceScanner, one.text), one.tokens) << one.text;
    }
}

TEST(CScanner, EveryKeywordAndOperatorIsReadAsItIsNamed) {
    for (const auto& [first, last] : {std::pair<int, int>(tokenShiftLeft, tokenAnd),
                                      {keywordVoid, keywordDefault},
                                      {tokenIncrement, tokenEllipsis}}) {
        for (int code = first; code <= last; ++code) {
            CLexer tokens;
            tokens.PushInput(nullptr, "", GetCompilerTokenName(code));
            EXPECT_EQ(tokens.GetToken().code, code);
            EXPECT_EQ(tokens.GetToken(1).code, tokenEnd);
        }
    }
}

TEST(CScanner, TheLongestTokenWins) {
    expectOfBoth({
        {"Int structb do_ do _1 x true+false", "$Int $structb $do_ do $_1 $x 1 + 0"},
        {"a<<=b->*c+++d&&&e....[::=", "$a <<= $b -> * $c ++ + $d && & $e ... . [ :: ="},
        {"$@`\f\v\xE9?>..", "$ @ ` \f \v character beyond ASCII ? > . ."},
    });
}

TEST(CScanner, NumbersHaveManyForms) {
    expectOfBoth({
        {"0 12 017 09 0778 0x1F 0X1f 0b101 101B 0FFh 1FH FFh", "0 12 15 9 778 31 31 5 5 255 31 $FFh"},
        {"0x 0x1g 0b 0b2 12b 0b1h 1e5h", "0 $x 1 $g 0 0 2 12 $b 177 485"},
        {"12LU 0x1Fu 0b1L 0FFhL 1f 4294967296", "12UL 31U 1L 255L 1 $f 4294967295!"},
        {"1.5 1.5e-3 1E+2 09.5 1.5f 1.5L", "real(1.5) real(0.0015) real(100) real(9.5) real(1.5) $f real(1.5) $L"},
        {".5 5. 1e 1e+ 1.e2", ". 5 5 . 1 $e 1 $e + 1 . $e2"},
    });
}

TEST(CScanner, QuotesAreClosedByALineEndButNotByTheEndOfTheText) {
    expectOfBoth({
        {R"("a\"b\\" "" "//#")", R"(literal(a\"b\\) literal() literal(//#))"},
        {R"('ab' '\'' '"' '\n')", "24930 39 34 10"},
        {"\"ab\nc 'd\ne", "literal(ab) $c 100 $e"},
        {"\"a\\\nb\" \"c\\\r\nd\"", "literal(a\\\nb) literal(c\\\r\nd)"},
        {"a \"b", "$a lexer-error"},
        {"a '\\", "$a lexer-error"},
        {"a \0 b"s, "$a lexer-error"},
        {"\"a\0\" //\0"s, "literal(a\0) comment(\0)"s},
    });
}

TEST(CScanner, ADirectiveChangesTheRestOfItsLine) {
    expectOfBoth({
        {"#define X(a) #a ## b\n#undef", "#define $X ( $a ) <295> $a #includeb $b #undef"},
        {"#  if defined\ndefined #elif defined #ifdef defined", "#if defined $defined #elif defined #ifdef $defined"},
        {"#pragma once pack message x\nonce", "#pragma pragma-once pragma-pack pragma-message $x $once"},
        {"#include <a/b.kh>\n<c>", "#include angle(a/b.kh) < $c >"},
        {"#includeb <a> #includepp \"b\" #include <c\n>", "#includeb angle(a) #includepp literal(b) #include < $c >"},
        {"#error x \"y\r\nz #error", "error( x \"y) $z error()"},
        {"#ifndef #else #endif #message", "#ifndef #else #endif <285>"},
        {"x # y #\n#ifx #DEFINE #", "$x $y $ifx $DEFINE"},
        {"#define A \\\n # \\\r\n #\n#", "#define $A \\ <295> \\ <295>"},
        {"a \\\n b \\\r\n c \\ d // e \\\nf", "$a $b $c \\ $d comment( e \\) $f"},
    });
}

TEST(CScanner, OnlyTheServiceSeesBlockCommentsAndLineDirectives) {
    const char* text = "a /* b\n*/ c /**/\n # line 5\n\\\n\"d\\\n\" e";
    EXPECT_EQ(scan(compilerScanner, text, true), "$a@0:0+1 $c@1:3+1 $line@2:3+4 5@2:8+1 literal(d\\\n)@4:0+5 $e@5:2+1");
    EXPECT_EQ(scan(serviceScanner, text, true), "$a@0:0+1 comment( b\n)@0:2+7 $c@1:3+1 comment()@1:5+4 <352>@2:1+6 "
                                                "5@2:8+1 literal(d\\\n)@4:0+5 $e@5:2+1");
}

TEST(CScanner, OnlyTheCompilerMindsACommentThatIsNeverClosed) {
    EXPECT_EQ(scan(compilerScanner, "a /*/ b"), "$a lexer-error");
    EXPECT_EQ(scan(serviceScanner, "a /*/ b"), "$a");
}

TEST(CScanner, CompilerAndServiceNameSomeTokensDifferently) {
    const struct {
        int code;
        const char *compiler, *service;
    } cases[] = {
        {tokenEnd, "EOF", "EOF"},           {';', ";", ";"},
        {keywordWhile, "while", "while"},   {tokenExpression, "expression", "expression"},
        {keywordSigned, "signed", "<305>"}, {directiveIf, "#if", "<273>"},
        {tokenPageText, "?>", "<351>"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(GetCompilerTokenName(one.code), one.compiler);
        EXPECT_EQ(GetServiceTokenName(one.code), one.service);
    }
}

TEST(CScanner, APageIsTextWithCodeInIt) {
    const Case cases[] = {
        {"", "page()"},
        {"a # \" ?>\n", "page(a # \" ?>\n)"},
        {"<? x ?><? \"?>\" ? > ?>", "page() $x literal(?>) ? >"},
        {"a<?x?>b\n<<?y", "page(a) $x page(b\n<) $y"},
        {"<? x // first ?>a<? y //\n// ?>b", "page() $x page(a) $y page(b)"},
        {"<? #define A 1 ?>a<? A #if A ?>b<? #else ?>c<? #endif ?>d", "page() page(a) 1 page(b) page(d)"},
        {"<? #define A 1 ?><? A #undef A ?>\n\n<? A __LINE__", "page() 1 page(\n\n) $A 3"},
    };
    for (const Case& one : cases)
        EXPECT_EQ(preprocess(one.text, pageMode), one.tokens) << one.text;
}

TEST(CScanner, FeedsThePreprocessor) {
    const Case cases[] = {
        {"__KAVOR_C__ __KAVOR_C_MAJOR__ __KAVOR_C_MINOR__ __KAVOR_C_REVISION__", "1284 5 4 50"},
        {"#define F(a) /* c */ \\\r\n  while (a##b) #a\r\nF(x)", "while ( $xb ) literal(x)"},
        {"#if 0 \\\n || defined /* c */ __FILE__ // d\nyes\n#endif", "$yes"},
        {"#if 0\ndon't\n#endif\n#ifdef \\\n __FILE__\nyes\n#endif", "$yes"},
    };
    for (const Case& one : cases)
        EXPECT_EQ(preprocess(one.text), one.tokens) << one.text;
}

// Whatever the bytes are, the scanner comes to an end, and each token stands where it says.
TEST(CScanner, RandomBytesKeepTheirPlaces) {
    const std::string alphabet = "01789abexhL._ \n\n\r\\\"'/*#<>?=\xE9";
    std::mt19937 random(1);
    for (int round = 0; round < 5000; ++round) {
        std::string text = round % 3 ? "" : round % 2 ? "#define " : "#include ";
        for (auto count = random() % 40; count > 0; --count)
            text += alphabet[random() % alphabet.size()];
        const bool page = round % 5 == 0;
        kpp::TRagelParser tokens(page ? compilerScanner : serviceScanner);
        tokens.PushInput(nullptr, "", text, page ? pageMode : 0);
        do {
            tokens.NextToken(kpp::keepComments);
            const kpp::TToken& token = tokens.GetCurrentToken();
            size_t lineStart = 0;
            for (int line = 0; line < token.pos.line; ++line)
                lineStart = text.find('\n', lineStart) + 1;
            ASSERT_EQ(token.spelling, text.substr(lineStart + size_t(token.pos.column), size_t(token.length))) << text;
        } while (!tokens.GetCurrentToken().IsLast());
    }
}

}
