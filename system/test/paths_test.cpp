#include "system/path.h"

#include <gtest/gtest.h>

TEST(Path, FullPathsAreResolvedAsText) {
    struct Case {
        const char *path, *base, *full;
    };
    for (const Case& each : {
             Case{"a.kbs", "/home/u", "/home/u/a.kbs"},
             Case{"inc\\a.kbh", "/home/u/", "/home/u/inc/a.kbh"},
             Case{"..\\x/./a.kbs", "/home/u", "/home/x/a.kbs"},
             Case{"../../../../a", "/home/u", "/a"},
             Case{"\\tmp\\a", "/home/u", "/tmp/a"},
             Case{"/a//b/../c/", "", "/a/c/"},
             Case{"/..", "", "/"},
             Case{"", "/home/u", "/home/u/"},
             Case{"", "", ""},
             Case{"C:\\a\\..\\b", "/home/u", "C:/b"},
         })
        EXPECT_EQ(path::full(each.path, each.base), each.full) << each.path;
}

TEST(Path, RelativePathsLeadBack) {
    struct Case {
        const char *path, *folder, *relative;
    };
    for (const Case& each : {
             Case{"/p/src/a.kbs", "/p/", "src/a.kbs"},
             Case{"/p/a.kbs", "/p/src", "../a.kbs"},
             Case{"/q/a.kbs", "/p/src", "../../q/a.kbs"},
             Case{"/p/srcs/a", "/p/src", "../srcs/a"},
             Case{"/p/src/", "/p", "src/"},
             Case{"/p", "/p/", "."},
             Case{"D:\\a", "/p", "D:/a"},
         }) {
        const std::string relative = path::relative(each.path, each.folder);
        EXPECT_EQ(relative, each.relative) << each.path;
        EXPECT_EQ(path::withoutEndSeparators(path::full(relative, each.folder)),
                  path::withoutEndSeparators(path::slashes(each.path)));
    }
}

TEST(Path, SplitsAtEitherSeparator) {
    struct Case {
        const char *path, *folder, *name, *extension;
    };
    for (const Case& each : {
             Case{"/a/b.c/d.tar.gz", "/a/b.c/", "d.tar", ".gz"},
             Case{"a\\b/c", "a\\b/", "c", ""},
             Case{"a.b\\", "a.b\\", "", ""},
             Case{"x.", "", "x", "."},
             Case{"../..", "../", "..", ""},
         }) {
        const path::Parts parts = path::split(each.path);
        EXPECT_EQ(parts.folder, each.folder) << each.path;
        EXPECT_EQ(parts.name, each.name) << each.path;
        EXPECT_EQ(parts.extension, each.extension) << each.path;
    }
}

TEST(Path, PatternsMatchWithoutRegardToCase) {
    struct Case {
        const char *name, *pattern;
        bool matches;
    };
    for (const Case& each : {
             Case{"Makefile", "*.*", true},
             Case{"Serial.LIB", "*.lib", true},
             Case{"a.lib.bak", "*.lib", false},
             Case{"aXbXc", "a*x*c", true},
             Case{"abcbd", "a*bd", true},
             Case{"ab", "a?", true},
             Case{"a", "a?", false},
             Case{"ü.kp", "?.kp", true},
             Case{"", "*", true},
             Case{"a", "", false},
         })
        EXPECT_EQ(path::matches(each.name, each.pattern), each.matches) << each.name << " " << each.pattern;
}
