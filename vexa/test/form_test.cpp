// The sample "sign": what is typed into its form comes to stand on the device's display.

#include "testing/windows/web_engine.h"
#include "vexa/test/story.h"

using namespace vexa;
using namespace testing;

namespace {

// Counts the pixels of a short message, once.
constexpr const char* inkCounter = R"(
Dim inked As Word
Sub on_sys_timer()
    Dim x, y As Word
    If inked > 0 Then Exit Sub
    For y = 95 To 144
        For x = 125 To 194
            If display.getpixel(x, y) = INK Then inked = inked + 1
        Next x
    Next y
    sys.debugprint("ink " + str(inked) + ";")
End Sub
)";

struct Sign : Story {
    CXTextDoc& openSign() {
        const std::string file = ide.copyOf("samples/sign");
        files::append(ide.home / "sign/main.kbs", inkCounter);
        files::replace(file, text::replaceAll(files::readText(file), "debug=off", "debug=on"));
        if (!Ide::open(file)) throw std::runtime_error("The project did not open.");
        app().project->setTargetAddress(simulator.mac());
        return dynamic_cast<CXTextDoc&>(*app().documents.GetActiveDocument());
    }
    static int64_t inkAfterTyping(CXTextDoc& form, const char* key) {
        app().documents.FocusActiveView();
        press(key);
        EXPECT_TRUE(eventually([&] { return form.IsModified(); }));
        app().output->Clear();
        press("F5");
        if (!awaitOutput(";")) throw std::runtime_error(output());
        return text::leadingNumber(output().substr(output().rfind("ink ") + 4));
    }
};

}

TEST_F(Sign, TheDisplayShowsWhatIsTypedIntoTheForm) {
    CXTextDoc& form = openSign();
    ASSERT_TRUE(comesToShow(form, "PATTERN"));
    activateFrame();
    app().documents.FocusActiveView();
    press("Ctrl+A");
    const int64_t once = inkAfterTyping(form, "X");
    EXPECT_GT(once, 0);
    EXPECT_EQ(inkAfterTyping(form, "X"), 2 * once);
    EXPECT_THAT(files::readText(form.path()), HasSubstr("Const MESSAGE = \"xx\" 'shown on the display\n"));
    EXPECT_THAT(ide.user.heard, ElementsAre("This will end the debug session, are you sure?"));
}
