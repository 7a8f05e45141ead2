#include "vexa/forms/handlers.h"
#include "vexa/forms/test/forms.h"

#include <gmock/gmock.h>

namespace vexa {
namespace {

using testing::ElementsAre;

struct Handlers : testing::Test, Forms {
    void add(const std::string& name, const std::string& keys) {
        addHandler(name, kvScript, kvPage);
        files::replace(handlerFile(name + "/h.ini"), "[xtext]\n" + keys);
    }
    CVexaDocTemplate& kind = app().documents.GetTemplateByKind("xtext");
};

TEST_F(Handlers, SayWhyTheyAreNotUsable) {
    add("good", "script=S.JS\nhtml=p.html\ntemplate=missing");
    add("noScript", "script=gone.js\nhtml=p.html");
    add("noPage", "script=s.js");
    add("folderFirst", "script=s.js\nhtml=p.html");
    files::makeFolders(handlerFile("folderFirst/a.ini"));
    add(".", "script=s.js\nhtml=p.html");
    add("..", "script=s.js\nhtml=p.html");
    add("../outside", "script=s.js\nhtml=p.html");
    const std::string noIni = "ini file was not found.";
    const std::pair<std::string, std::string> cases[] = {
        {"good", ""},
        {"noScript", "script file name is empty."},
        {"noPage", "HTML file name is empty."},
        {"folderFirst", noIni},
        {"absent", noIni},
        {"", noIni},
        {".", noIni},
        {"..", noIni},
        {"../outside", noIni},
        {"..\\outside", noIni},
    };
    for (const auto& [name, error] : cases)
        EXPECT_EQ(ReadXTextHandlerIni(handlerFile(""), name).error, error) << name;
}

TEST_F(Handlers, AreOfferedByTheirDescriptions) {
    for (const auto& [name, description] : Files{{"a", "zeta"}, {"b", "Zeta"}, {"d", "Same"}, {"e", "Same"}})
        add(name, "script=s.js\nhtml=p.html\ndescription=" + description);
    add("broken", "description=Broken");
    std::string offered;
    for (const auto& [text, key] : kind.formats(""))
        offered += text + "=" + key + " ";
    EXPECT_EQ(offered, "Application constants=constants Same=d Same=e Zeta=b zeta=a ");
    EXPECT_EQ(kind.preferredFormat(""), "a");
    kind.rememberedFormat = "e";
    EXPECT_EQ(kind.preferredFormat(""), "e");
}

TEST_F(Handlers, MakeNewFilesWithoutLosingOldOnes) {
    add("bare", "script=s.js\nhtml=p.html");
    add("kv", "script=s.js\nhtml=p.html\ntemplate=t.txt");
    files::replace(handlerFile("kv/t.txt"), "new");
    std::string path = ide.home / "a";
    ASSERT_TRUE(kind.CreateNewFile(path, "bare"));
    EXPECT_EQ(files::readText(ide.home / "a.xtxt"), "");

    files::replace(path, "old and longer");
    EXPECT_TRUE(kind.CreateNewFile(path, "bare"));
    ide.user.answers = {false};
    EXPECT_FALSE(kind.CreateNewFile(path, "kv"));
    XTextHandler unreadable = ReadXTextHandlerIni(handlerFile(""), "kv");
    unreadable.templateFile += ".gone";
    EXPECT_FALSE(CreateFromTemplate(ide.user, path, unreadable));
    EXPECT_EQ(files::readText(path), "old and longer");
    EXPECT_TRUE(kind.CreateNewFile(path, "kv"));
    EXPECT_EQ(files::readText(path), "new");

    std::string nowhere = ide.home / "no/folder";
    EXPECT_FALSE(kind.CreateNewFile(nowhere, "kv"));
    EXPECT_FALSE(kind.CreateNewFile(path, "absent"));
    const std::string question = "'" + path + "' already exists. Overwrite?";
    EXPECT_THAT(takeHeard(),
                ElementsAre(question, "Unable to open template file", question, "Unable to create new file",
                            "x-text handler not found or invalid (ini file was not found.)"));
}

}
}
