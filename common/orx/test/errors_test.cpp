#include "common/orx/err/error_mgr.h"
#include "system/errors.h"

#include <gtest/gtest.h>

#include <thread>

using namespace orx;
using namespace orx::err;
using namespace std::string_view_literals;

namespace {

constexpr GUID ownDomain{"{0A0B0C0D-0001-0002-0304-05060708090A}"};

template <class... Values> std::string packed(const char* format, const Values&... values) {
    SetPackedError(ownDomain, 1, format, values...);
    EXPECT_EQ(GetLastError().GetHdr().size, GetLastError().GetSize());
    return std::string(GetLastError().GetBytes().GetSubString(24));
}

}

TEST(Errors, Descriptions) {
    const struct {
        GUID domain;
        int32_t code;
        std::string_view text;
    } cases[] = {
        {stdErrorDomain, 0, "no error"},
        {stdErrorDomain, 7, "error #7"},
        {errnoDomain, EPERM, "Operation not permitted"},
        {winErrorDomain, 2, "The system cannot find the file specified."},
        {winErrorDomain, HRESULT_FROM_WIN32(5), "Access is denied."},
        {winErrorDomain, REGDB_E_CLASSNOTREG, "Class not registered"},
        {winErrorDomain, 99999, "winerror #99999"},
        {ntStatusDomain, int32_t(0xC0000005), "ntstatus 0xc0000005"},
        {GUID("0A0B0C0D-0001-0002-0304-0506070809FF"), -3, "0a0b0c0d-0001-0002-0304-0506070809ff::-3"},
    };
    for (const auto& [domain, code, text] : cases) {
        EXPECT_EQ(SetError(domain, code), 24);
        EXPECT_EQ(GetLastErrorDescription().GetView(), text);
    }
    EXPECT_EQ(SetFormatStringError("a%sc", "b"), 28);
    EXPECT_STREQ(GetLastErrorDescription().GetSz(), "abc");
    EXPECT_EQ(SetPackedError(stdErrorDomain, StdError_String, "%P", "abcd", 3), 27);
    EXPECT_STREQ(GetLastErrorDescription().GetSz(), "abc");
    EXPECT_EQ(ErrorRef().GetDescription(), "no error");
}

TEST(Errors, OnlyTheLetterBehindAPercentSignPacks) {
    EXPECT_EQ(packed("%s(%d)", sl::String("ab"), -2), "ab\0\xFE\xFF\xFF\xFF"sv);
    EXPECT_EQ(packed("%c%B%C%W", 0x141, 2, 0x10304, 5), "A\2\4\3\5\0"sv);
    EXPECT_EQ(packed("%S%s%S", u"a", nullptr, nullptr), "a\0\0\0\0\0\0"sv);
    EXPECT_EQ(packed("%P%P%f", "xy", 1, nullptr, 2, 2.0), "x\0\0\0\0\0\0\0\0\0\x40"sv);
    EXPECT_EQ(packed("%4d %%d %", 1), "");
    EXPECT_EQ(packed("%s%B%s", "a\0b"sv, 1), "a\0\1\0"sv);
}

TEST(Errors, ARecordCarriesTheOneBeforeIt) {
    static const struct : ErrorProvider {
        sl::String GetErrorDescription(const ErrorRef& record) const override {
            ByteReader arguments = record.GetArguments();
            const std::string_view file = sl::UnpackString(arguments);
            const int32_t line = arguments.read<int32_t>();
            return sl::FormatString("%s(%d) %s", file, line, UnpackError(arguments).GetDescription());
        }
    } provider;
    ASSERT_TRUE(GetErrorMgr().AddProvider(ownDomain, &provider));

    SetStringError("cause");
    const ErrorRef cause = GetLastError();
    SetPackedError(ownDomain, 1, "%s%d%R", "a.kc", 3);
    SetPackedError(stdErrorDomain, StdError_Stack, "%R%P%d", cause.GetBytes().GetData(), cause.GetSize(), 1000);
    EXPECT_EQ(GetLastErrorDescription().GetView(), "a.kc(3) cause: cause");
    SetPackedError(ownDomain, 1, "%c", 'x');
    EXPECT_EQ(GetLastErrorDescription().GetView(), "x(0) no error");
}

TEST(Errors, EachThreadHasItsOwnCopyOfItsLastOne) {
    ErrorHdr onStack{24, winErrorDomain, 2};
    SetError(&onStack);
    onStack.code = 3;
    std::thread([] {
        EXPECT_EQ(GetLastErrorDescription(), "no error");
        SetStringError("other");
    }).join();
    SetError(GetLastError());
    EXPECT_EQ(GetLastError().GetCode(), 2);
    SetError({});
    EXPECT_EQ(GetLastErrorDescription(), "no error");
}

TEST(Errors, ExceptionsBecomeRecords) {
    const auto describe = [](auto exception) {
        EXPECT_FALSE(Guard(false, [&]() -> bool { throw exception; }));
        return std::string(GetLastErrorDescription());
    };
    EXPECT_EQ(describe(errors::SystemError(5, "file")), errors::message(5));
    EXPECT_EQ(describe(com::ComError(E_POINTER)), "Invalid pointer");
    EXPECT_EQ(describe(std::bad_alloc()), errors::message(1450));
    EXPECT_EQ(describe(std::logic_error("words")), "words");
}
