#pragma once
// The IDE in the test's own process, with the rooms that the test needs and a home folder of its own.
//   Ide ide({installProject, installEditor});
//   ide.open(ide.copyOf("samples/counter"));
//   ide.run(Command::build);
//   ASSERT_TRUE(ide.waitFor(State::built));

#include "system/text.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/windows/widgets.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <deque>

namespace vexa {

// Notes what it is told and asked, and says yes unless other answers wait.
class ScriptedUser : public User {
public:
    std::vector<std::string> heard;
    std::deque<std::optional<bool>> answers; // none cancels
    std::optional<Password> password;
    Buttons buttons{}; // under the last question

    void tell(std::string_view message, Sign) override { heard.emplace_back(message); }
    bool ask(std::string_view question, Buttons shown) override {
        buttons = shown;
        return askOrCancel(question).value_or(false);
    }
    std::optional<bool> askOrCancel(std::string_view question) override {
        heard.emplace_back(question);
        if (answers.empty()) return true;
        const std::optional<bool> answer = answers.front();
        answers.pop_front();
        return answer;
    }
    std::optional<Password> askPassword(std::string_view) override {
        heard.push_back("password?");
        return password;
    }
};

class Ide {
public:
    explicit Ide(std::vector<CVEXAApp::Room> rooms, StartOptions options = {})
        : rooms_(std::move(rooms)), options_(std::move(options)) {
        setenv("HOME", (home / "").c_str(), 1);
        unsetenv("XDG_DOCUMENTS_DIR");
        settings::useFolder(home / "settings");
        start();
    }
    ~Ide() {
        quit();
        files::changeFolder("/");
    }

    void start() {
        application_ = std::make_unique<CVEXAApp>(options_, user);
        application_->InitInstance(rooms_);
        app().frame().activateWindow();
        (void)QTest::qWaitForWindowActive(&app().frame());
    }
    // As the user would, but without keeping changes to documents.
    void quit() {
        if (!application_) return;
        for (CVexaDocument* document : app().documents.all())
            document->SetModifiedFlag(false);
        app().session.Stop();
        app().frame().close();
        application_.reset();
    }

    // Of a project folder in the repository; gives the path of the copy's project file.
    std::string copyOf(const std::string& folder) const {
        const std::string copy = home / path::fileNameOf(folder);
        std::filesystem::copy(sourcePath(folder), copy, std::filesystem::copy_options::recursive);
        return copy + "/" + files::list(copy, "*.kpr").at(0);
    }
    // A debug project "demo" for the simulator, of names with their texts; gives the path of its project file.
    std::string newProject(const std::vector<std::pair<std::string, std::string>>& sources,
                           const std::string& address = {}) const {
        files::makeFolders(home / "demo");
        std::string file = "[project]\nversion=1\nplatform=simulator\nsrc_lib_ver=1.0\nname=demo\noutput=demo."
                           "kpc\ndebug=on\ntransport=UDP\n";
        for (size_t index = 0; index < sources.size(); ++index) {
            const auto& [name, content] = sources[index];
            const CVexaDocTemplate* kind = app().documents.GetTemplateByExtension(path::extensionOf(name));
            const std::string type = name.ends_with(".html") ? "html" : kind ? kind->kind : "binary";
            files::replace(home / ("demo/" + name), content);
            file += text::format("[file%d]\npath=%s\ntype=%s\n", index + 1, name, type);
        }
        if (!address.empty()) file += "[address1]\nplatform=simulator\ntransport=UDP\naddress=" + address + "\n";
        files::replace(home / "demo/demo.kpr", file);
        return home / "demo/demo.kpr";
    }

    static bool open(const std::string& project) { return app().projects->OpenDocumentFile(project); }
    static bool run(Command command) { return app().commands.run(command); }
    static bool waitFor(State state) {
        return eventually([state] { return app().session.state() == state; });
    }

    const TemporaryFolder home;
    ScriptedUser user;

private:
    const std::vector<CVEXAApp::Room> rooms_;
    const StartOptions options_;
    std::unique_ptr<CVEXAApp> application_;
};

}
