#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

TEST(Pages, CodeRunsWhereItStands) {
    const Case cases[] = {
        {"", ""},
        {"a ~ b", "a &#126; b"},
        {"<? write(\"1\"); ?>a<? ?>b<? write(\"2\"); ?><? write(\"3\");", "1ab23"},
        {"<? int i; for (i = 1; i <= 3; i++) { ?><b><? write(stri(i)); ?></b><? } ?>~",
         "<b>1</b><b>2</b><b>3</b>&#126;"},
        {"<? int i = 2; if (i == 1) { ?>one<? } else { ?>two<? } ?>.", "two."},
        {"<? int i = 0; if (i) ?>a<? else ?>b<? while (i++ < 2) ?>c", "bcc"},
        {"a<? int i = 0; if (i) ?>b", "a"},
        {"<li>a<? int i = 1; // first ?></li><? //\n /* ?> */ // ?>b", "<li>a</li>b"},
        {"<? int i = 0; again: ?>a<? if (++i < 2) goto again; string s = \"s\"; ?>b<? write(s); ?>", "aabs"},
        {"<? int i = 2; switch (i) { ?> <? case 1: ?>one<? break; case 2: ?>two<? default: ?>more<? } ?>.", "twomore."},
        {"<? for (;;) { break; ?>never<? } ?>end", "end"},
    };
    ProgramMachine small(16, 16, Language::c), large(24, 32, Language::c);
    for (const auto& [page, served] : cases) {
        EXPECT_EQ(small.serve(page), served) << page;
        EXPECT_EQ(large.serve(page), served) << page;
    }
}
