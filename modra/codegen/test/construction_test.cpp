// What a variable holds when its type has constructed it: each string the length 0 and its capacity.

#include "modra/codegen/test/test_program.h"

using testing::ElementsAre;

namespace {

struct Construction : TestProgram {};

}

TEST_P(Construction, ReachesEveryStringButThoseOfAUnion) {
    global("one", string(2));
    global("row", array(string(1), 3));
    global("nested", structure("nested", {int16, string(1), array(structure("inner", {int16, string(2)}), 2)}));
    global("either", structure("either", {int16, string(1)}, EKvType_Union));
    load();
    const auto bytesIn = [&](const char* name) {
        const std::span<uint8_t> bytes = memoryOf(name);
        return std::vector(bytes.begin(), bytes.end());
    };
    EXPECT_THAT(bytesIn("one"), ElementsAre(0, 2, 0, 0));
    EXPECT_THAT(bytesIn("row"), ElementsAre(0, 1, 0, 0, 1, 0, 0, 1, 0));
    EXPECT_THAT(bytesIn("nested"), ElementsAre(0, 0, 0, 1, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 2, 0, 0));
    EXPECT_THAT(bytesIn("either"), testing::Each(0));
}

INSTANTIATE_TEST_SUITE_P(, Construction, bothWidths, nameOfWidth);
