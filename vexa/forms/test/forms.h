#pragma once
// An IDE with handlers that the test writes, and what a user does in a form.

#include "common/look/qt_text.h"
#include "vexa/editor/room.h"
#include "vexa/forms/room.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/panes/room.h"
#include "vexa/project/room.h"
#include "vexa/testing/form.h"
#include "vexa/testing/ide.h"

namespace vexa {

struct Forms {
    using Files = std::vector<std::pair<std::string, std::string>>;

    Forms() {
        files::makeFolders(platforms / "configurators");
        for (const std::string folder : {"simulator", "src", "configurators/constants"})
            std::filesystem::create_directory_symlink(sourcePath("platforms/" + folder), platforms / folder);
    }

    std::string handlerFile(const std::string& name) const { return platforms / ("configurators/" + name); }
    // Its script and its page can be asked by `inScript` and `inPage`.
    void addHandler(const std::string& name, const std::string& script, const std::string& page) const {
        const std::string answer = R"(function answer(side, code) {
            if (String(code)[0] !== side) return;
            try { code = eval(code.slice(1)); } catch (error) { code = "throws"; }
            external.Print("=" + code, 0); })";
        files::makeFolders(handlerFile(name));
        files::replace(handlerFile(name + "/h.ini"),
                       "[xtext]\nscript=s.js\nhtml=p.html\ndescription=About " + name + "\n");
        files::replace(handlerFile(name + "/s.js"),
                       script + "\n" + answer + "external.OnOutputLineSelected = function (c) { answer('S', c); };");
        files::replace(handlerFile(name + "/p.html"),
                       page + "<script>" + answer +
                           "external.OnOutputLineSelected = c => answer('P', c); external.Print('shown', 0);</script>");
    }

    // A file "a.kv.xtxt" has the handler "kv".
    std::string writeProject(const Files& sources) {
        const std::string project = ide.newProject(sources);
        std::string content = files::readText(project);
        for (const auto& [name, text] : sources)
            if (name.ends_with(".xtxt"))
                content.insert(content.find("path=" + name), "format=" + text::split(name, '.').at(1) + "\n");
        files::replace(project, content);
        return project;
    }
    void openProject(const Files& sources) { openProjectFile(writeProject(sources)); }
    static void openProjectFile(const std::string& path) {
        if (!Ide::open(path)) throw std::runtime_error("The project does not open.");
        app().frame().resize(1280, 720);
        regainFocus();
    }
    static void regainFocus() {
        app().frame().activateWindow();
        (void)QTest::qWaitForWindowActive(&app().frame());
        app().documents.FocusActiveView();
    }
    std::string pathOf(const std::string& name) const { return ide.home / ("demo/" + name); }
    std::string contentOf(const std::string& name) const { return files::readText(pathOf(name)); }

    static CXTextDoc& open(const std::string& name) {
        auto* form = dynamic_cast<CXTextDoc*>(app().documents.OpenDocumentByPath(name));
        if (!form) throw std::runtime_error(name + " is no form.");
        return *form;
    }
    // Of a handler that the test has added; returns when its page runs.
    static CXTextDoc& show(const std::string& name) {
        app().output->Clear();
        CXTextDoc& form = open(name);
        awaitOutput(name + " : shown");
        return form;
    }

    static COutput& outputWindow() { return static_cast<COutput&>(*app().output); }
    static std::string output() {
        app().commands.isEnabled(Command::nextResult); // which shows the lines that wait
        return outputWindow().GetText();
    }
    static void awaitOutput(const std::string& part) {
        if (!eventually([&] { return output().find(part) != std::string::npos; }))
            throw std::runtime_error("The output lacks \"" + part + "\":\n" + output());
    }

    // The value of an expression as a text, or "throws".
    static std::string inScript(CXTextDoc& form, const std::string& code) { return ask(form, "S" + code); }
    static std::string inPage(CXTextDoc& form, const std::string& code) { return ask(form, "P" + code); }
    static void start(CXTextDoc& form, const std::string& sideAndCode) {
        form.fire(_IVexaXTextExternalEvents::OnOutputLineSelected, {Bstr(sideAndCode)});
    }
    static std::string ask(CXTextDoc& form, const std::string& sideAndCode) {
        app().output->Clear();
        start(form, sideAndCode);
        awaitOutput(" : =");
        const std::string all = output(), rest = all.substr(all.find(" : =") + 4);
        return rest.substr(0, rest.find('\n'));
    }

    // Through the window, whose shortcuts come first.
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWindow(), key, modifiers);
    }
    static void type(const QString& keys) {
        for (const QChar key : keys)
            for (const auto action : {QTest::Press, QTest::Release})
                QTest::sendKeyEvent(action, QApplication::focusWindow(), Qt::Key(key.toUpper().unicode()), key, {});
    }

    std::vector<std::string> takeHeard() { return std::exchange(ide.user.heard, {}); }

    const TemporaryFolder platforms;
    Ide ide{{installProject, installEditor, installPanes, installForms}, {false, platforms / "", {}}};
};

// The file holds a text, to which saving adds a number.
inline const std::string kvScript =
    R"(function Decode(t){return {v:t,n:0};} function Encode(d){return d.v+"|"+d.n+"é";})";
inline const std::string kvPage = R"(<body><? Write(external.Data.v) ?><button
    style="position:absolute;left:0;top:40px;width:80px;height:40px"
    onclick="external.Modified=true;external.Data.n=7;document.title='clicked'">go</button></body>)";

}
