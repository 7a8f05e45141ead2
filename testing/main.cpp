#include <gmock/gmock.h>

// It guards what its threads share in ways that the sanitizer can't see.
extern "C" const char* __tsan_default_suppressions() { return "race:libcrypto.so\n"; }

int main(int count, char** arguments) {
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
