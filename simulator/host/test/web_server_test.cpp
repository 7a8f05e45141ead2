// A browser's requests to an application that the compiler and the linker have made.

#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/network/cable.h"

#include <random>

namespace {

const char* const platform = R"(
Event(1) start()
Syscall(89) receivepages(count As Word) As Word
Syscall(90) sendpages(count As Word) As Word
Syscall(93) variablepages(count As Word) As Word
Syscall(82) allocate()
Syscall(196) setip(ByRef address As String)
Syscall(208) setprotocol(protocol As Byte)
Syscall(193) setconnections(mode As Byte)
Syscall(49) setport(ByRef ports As String)
Syscall(204) usesocket(socket As Byte)
Syscall(556) variables(most As Byte) As String
Syscall(239) write(ByRef text As String)
Syscall(240) send()
Syscall(135) !doevents()
Syscall(510) !gotohtml(position As Word)
Syscall(60) !finalgotohtml(position As Word)
Syscall(511) !strload(ByRef target As String, ByRef data)
)";

const char* const program = R"(
Sub start()
    Dim socket As Byte
    Dim pages As Word
    setip("10.0.0.1")
    For socket = 0 To 3
        usesocket(socket)
        pages = receivepages(4)
        pages = sendpages(8)
        pages = variablepages(1)
        setprotocol(1)
        setconnections(3)
        setport("80")
    Next socket
    allocate()
End Sub
)";

const char* const page = R"(<html>~<?
Dim row As Byte
Dim column As Byte
For row = 1 To 3
    ?><tr><?
    For column = 1 To row
        write("<td>")
        send()
        DoEvents
    Next column
    ?></tr>
<? Next row ?>
</html>
)";
const std::string servedPage = "<html>&#126;<tr><td></tr>\n<tr><td><td></tr>\n<tr><td><td><td></tr>\n\n</html>\n";

const char* const form = "Hello <?\nwrite(variables(255))\nsend()\n?>!";

class Application {
public:
    void add(const std::string& name, const std::string& content) {
        files::replace(folder_ / name, content);
        linkCommand_.push_back("-b" + name);
    }
    void compile(const std::string& name, const std::string& source, const std::vector<std::string>& options = {}) {
        files::replace(folder_ / name, source);
        files::replace(folder_ / "platform.kph", platform);
        std::vector<std::string> command{programPath("bevo"), name, "-c24", "-a32", "-pplatform.kph",
                                         "-o" + name + ".obj"};
        command.insert(command.end(), options.begin(), options.end());
        EXPECT_EQ(process::run(command, folder_ / "").output, "");
        linkCommand_.push_back(name + ".obj");
    }
    std::vector<uint8_t> link() {
        EXPECT_EQ(process::run(linkCommand_, folder_ / "").output, "");
        return files::read(folder_ / "output.kpc");
    }

private:
    TemporaryFolder folder_;
    std::vector<std::string> linkCommand_{programPath("bindo")};
};

std::string fetch(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"/usr/bin/env", "curl", "--silent", "--show-error", "--max-time", "20"});
    return process::run(arguments).output;
}

TEST(WebServer, BrowserGetsEveryByte) {
    std::mt19937 random(1);
    std::string picture(65535, '\0');
    for (char& byte : picture)
        byte = char(random());
    picture.replace(picture.size() - 7, 7, "~000000");
    std::string script;
    while (script.size() < 20000)
        script += "x = ~0xff & ~y; // ~00000\n";
    script += "~";

    const std::string filler(65535 - 2 * 7, '.'); // and two markers: the longest page

    Application application;
    application.compile("program.kbs", program);
    application.compile("page.html", page, {"-h"});
    application.compile("long.html", "<? write(\"a\")\nsend() ?>" + filler + "<? write(\"z\")\nsend() ?>", {"-h"});
    application.compile("form.html", form, {"-h"});
    application.add("picture.png", picture);
    application.add("script.js", script);
    application.add("plain.html", "<p>~ " + script.substr(0, 5000) + "</p>");
    auto image = application.link();

    withCable([&] {
        CableDevice device(image);
        const std::string address = "http://10.0.0.1/";
        EXPECT_EQ(fetch({address + "page.html"}), servedPage);
        EXPECT_TRUE(fetch({address + "long.html"}) == "a" + filler + "z");
        EXPECT_EQ(fetch({address + "form.html", "--data", "Jane"}), "Hello Jane!");
        EXPECT_TRUE(fetch({address + "picture.png"}) == picture);
        EXPECT_EQ(fetch({address + "script.js"}), script);
        EXPECT_EQ(fetch({address + "plain.html"}), "<p>~ " + script.substr(0, 5000) + "</p>");

        TemporaryFolder results;
        std::vector<std::string> atOnce{"--parallel"};
        for (const char* name : {"1", "2", "3", "4"})
            atOnce.insert(atOnce.end(), {address + "page.html", "--output", results / name});
        fetch(atOnce);
        for (const char* name : {"1", "2", "3", "4"})
            EXPECT_EQ(files::readText(results / name), servedPage);
    });
}

}
