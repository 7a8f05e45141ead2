// Several files with the same names, as the linker sees them.

#include "vexa/editor/call_tree/call_nodes.h"
#include "vexa/editor/test/assisting.h"

namespace vexa {
namespace {

class Namesakes : public Assisting {
protected:
    Namesakes() {
        ide.open(ide.copyOf("tests/many_files"));
        app().frame().activateWindow();
    }

    static std::string definitionOf(const std::string& file, std::string_view use) {
        show(file);
        editor().MoveCaret(positionOf(use));
        EXPECT_TRUE(Ide::run(Command::goToDefinition)) << use;
        return text::format("%s:%d", path::fileNameOf(document().path()), editor().GetCurrentLine() + 1);
    }

    static std::string callsOfReset(const std::string& file) {
        show(file);
        std::string names;
        for (const CallNode& group : callGroupsOf(*FindCodeItem("reset", SourcePlace{document().path()})))
            for (const CallNode& node : group.children({}))
                names += node.label.name + " @ " + node.label.fileName + " ";
        return names;
    }
};

// One file declares "Total", another defines "total"; and each pump has its name, but only one is built.
TEST_F(Namesakes, LeadToTheDefinitionThatTheLinkerTakes) {
    EXPECT_EQ(definitionOf("inlet.kc", "reset();"), "inlet.kc:12");
    EXPECT_EQ(definitionOf("outlet.kc", "count++"), "outlet.kc:9");
    EXPECT_EQ(definitionOf("inlet.kc", "Total += "), "main.kbs:7");
    EXPECT_EQ(definitionOf("main.kbs", "pump_name() +"), "one_pump.kbs:3");

    const Ref<IPlixItem> built = app().project->FindItem("one_pump.kbs");
    com::check(app().project->FindItem("spare_pump.kbs")->put_Condition(Bstr("PUMPS = 1")));
    com::check(built->put_Condition(Bstr("PUMPS > 1")));
    app().projects->setDebugMode(true);
    EXPECT_EQ(definitionOf("main.kbs", "pump_name() +"), "spare_pump.kbs:3");
}

TEST_F(Namesakes, HaveCallTreesOfTheirOwnBeforeAndAfterABuild) {
    for (const State state : {State::editing, State::built}) {
        EXPECT_EQ(app().session.state(), state);
        EXPECT_EQ(callsOfReset("inlet.kc"), "Fill @ inlet.kc ");
        EXPECT_EQ(callsOfReset("outlet.kc"), "Drain @ outlet.kc ");
        Ide::run(Command::build);
        ASSERT_TRUE(Ide::waitFor(State::built));
    }
}

}
}
