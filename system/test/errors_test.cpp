#include "system/com.h"
#include "system/errors.h"

#include <cerrno>
#include <gtest/gtest.h>

TEST(Errors, HaveWin32CodesAndEnglishTexts) {
    const std::pair<int, const char*> cases[] = {
        {ENOENT, "The system cannot find the file specified."},
        {ENOTDIR, "The system cannot find the path specified."},
        {EACCES, "Access is denied."},
        {ENOSPC, "There is not enough space on the disk."},
        {EINVAL, "The parameter is incorrect."},
        {EPIPE, "The pipe has been ended."},
    };
    for (const auto& [error, text] : cases) {
        LONG code = errors::fromErrno(error);
        EXPECT_EQ(errors::message(code), text);
        EXPECT_EQ(errors::resultMessage(HRESULT_FROM_WIN32(code)), text);
    }
    EXPECT_EQ(errors::message(77777), "Unknown error 0x00012FD1");
    EXPECT_EQ(errors::resultMessage(E_FAIL), "Unspecified error");
    EXPECT_EQ(errors::resultMessage(HRESULT(0x80040205)), "IDispatch error #5");
    EXPECT_EQ(errors::resultMessage(HRESULT(0x80990001)), "Unknown error 0x80990001");
}

TEST(Errors, BecomeResultsAtTheEdgeOfAMethod) {
    struct {
        void (*fails)();
        HRESULT result;
        std::u16string description;
    } const cases[] = {
        {[] { throw com::ComError(E_ABORT, u"Stopped."); }, E_ABORT, u"Stopped."},
        {[] { throw errors::SystemError(errors::fileNotFound, "a.kbs"); }, HRESULT(0x80070002),
         u"a.kbs: The system cannot find the file specified."},
        {[] { throw std::bad_alloc(); }, E_OUTOFMEMORY, u""},
        {[] { throw std::out_of_range("past the end"); }, E_FAIL, u"past the end"},
        {[] { throw 1; }, E_FAIL, u""},
    };
    for (const auto& [fails, result, description] : cases) {
        com::setErrorObject(u"an older failure");
        EXPECT_EQ(com::guard(fails), result);
        com::ErrorObject error;
        EXPECT_EQ(com::takeErrorObject(error), !description.empty());
        EXPECT_EQ(error.description, description);
    }
}
