#include "guide/guide.h"
#include "guide/references.h"
#include "system/files.h"
#include "system/path.h"
#include "system/process.h"
#include "system/text.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace {

const std::string guide = binFolder() + "/../docs/";

std::vector<std::string> captures(const std::string& text, const char* pattern) {
    const std::regex expression(pattern);
    return {std::sregex_token_iterator(text.begin(), text.end(), expression, 1), {}};
}

// "page.htm#anchor"
bool exists(const std::string& place) {
    const std::vector<std::string> parts = text::split(place, '#');
    return files::isFile(guide + parts[0]) &&
           (parts.size() == 1 || files::readText(guide + parts[0]).find("name=\"" + parts[1] + '"') != place.npos);
}

std::vector<std::string> filesBelow(const std::string& folder, std::string_view extension) {
    std::vector<std::string> found;
    for (const std::filesystem::path& file : std::filesystem::recursive_directory_iterator(sourcePath(folder)))
        if (file.extension() == extension && files::exists(file.string())) found.push_back(file);
    return found;
}

std::set<std::string, text::NameOrder> keywords() {
    const std::vector<std::string> words = captures(files::readText(guide + "keywords.txt"), "(.+)=.+");
    return {words.begin(), words.end()};
}

}

// An example is marked "basic", "c", "html basic" or "html c". "statements" behind the language puts it into a
// procedure; a file's name there keeps it for the examples that follow.
TEST(Guide, EveryExampleCompiles) {
    const TemporaryFolder folder;
    int count = 0;
    for (const std::string& page : filesBelow("docs", ".md")) {
        const std::string markdown = files::readText(page);
        for (size_t start = 0; (start = markdown.find("\n```", start)) != markdown.npos;) {
            const size_t body = markdown.find('\n', start + 1), end = markdown.find("\n```", body);
            const std::vector<std::string> marks = text::split(markdown.substr(start + 4, body - start - 4), ' ');
            const auto has = [&](const char* mark) { return std::ranges::count(marks, mark) != 0; };
            std::string source = markdown.substr(body + 1, end - body);
            start = end + 1;
            if (!has("basic") && !has("c")) continue;

            if (has("statements"))
                source = has("c") ? "void example() {\n" + source + "}" : "Sub example()\n" + source + "End Sub";
            const std::string file = marks.back().find('.') != source.npos ? marks.back() : "example";
            files::replace(folder / file, source);
            std::vector<std::string> command{programPath(has("c") ? "cevo" : "bevo"),
                                             file,
                                             "-oexample.obj",
                                             "-c24",
                                             "-a32",
                                             "-p" + sourcePath("platforms/simulator/simulator.kph"),
                                             "-i" + sourcePath("platforms/src/1.0")};
            if (has("html")) command.push_back("-h");
            const process::Result result = process::run(command, folder / "");
            EXPECT_EQ(result.exitCode, 0) << page << "\n" << source << result.output;
            ++count;
        }
    }
    EXPECT_GT(count, 0);
}

TEST(Guide, EveryLinkPictureAndKeywordLeadsSomewhere) {
    std::set<std::string> linked{"index.htm", "keywords.txt"};
    for (const std::string& page : files::list(guide, "*.htm"))
        for (const std::string& link : captures(files::readText(guide + page), R"re((?:href|src)="([^":]+)")re")) {
            EXPECT_TRUE(exists(link.starts_with('#') ? page + link : link)) << page << ": " << link;
            linked.insert(link.substr(0, link.find('#')));
        }
    EXPECT_THAT(files::list(guide), testing::IsSubsetOf(linked));
    for (const std::string& place : captures(files::readText(guide + "keywords.txt"), ".+=(.+)"))
        EXPECT_TRUE(exists(place)) << place;
}

TEST(Guide, LinksWorkInTheRepositoryToo) {
    for (const std::string& page : filesBelow("docs", ".md"))
        for (const std::string& link : captures(files::readText(page), R"(\]\(([\w./]+)[#)])"))
            EXPECT_TRUE(files::exists(path::join(path::folderOf(page), link))) << page << ": " << link;
}

TEST(Guide, KnowsEveryTopicKeywordAndMessage) {
    const auto in = [](const char* file, const char* pattern) {
        const std::vector<std::string> found = captures(files::readText(sourcePath(file)), pattern);
        EXPECT_FALSE(found.empty()) << file;
        return found;
    };
    for (const std::string& topic : in("vexa/shell/help/help.cpp", R"re("((?:pane|dialog|device)_\w+)")re"))
        EXPECT_TRUE(exists(topic + ".htm")) << topic;

    const auto known = keywords();
    const auto expectKnown = [&](const std::string& word) { EXPECT_TRUE(known.contains(word)) << word; };
    std::ranges::for_each(in("bevo/source/keywords.cpp", R"re(\{"(#?\w+)", )re"), expectKnown);
    std::ranges::for_each(
        in("platforms/simulator/simulator.kph", R"(\n(?:Syscall\(\d+\)|Event\(\d+\)|Property|Object|Enum) ([\w.]+))"),
        expectKnown);
    for (const std::string& code : in("cevo/errors.h", R"(= (\d{4}),)"))
        expectKnown("C" + code);
    for (const std::string& code : in("bevo/test/messages_test.cpp", R"((C\d{4}): )"))
        expectKnown(code);
}

TEST(Guide, KnowsWhatAWordMeansInC) {
    const std::string index = files::readText(guide + "keywords.txt");
    for (const char* entry : {"if (C)=c.htm#", "for (C)=c.htm#", "C1002 (C)=messages.htm#", "switch=c.htm#"})
        EXPECT_THAT(index, testing::HasSubstr('\n' + std::string(entry)));
}

TEST(Guide, KnowsWordsOfOtherLanguagesAndItsOwnChaptersFirst) {
    const std::string index = files::readText(guide + "keywords.txt");
    for (const char* entry : {"Return=basic.htm#", "Print=basic.htm#", "Sleep=basic.htm#", "return (C)=c.htm#",
                              "Sockets=device.htm#", "Events=device.htm#"})
        EXPECT_THAT(index, testing::HasSubstr('\n' + std::string(entry)));
}

TEST(Guide, MakingItLeavesWhatElseIsInTheFolder) {
    const TemporaryFolder folder;
    files::replace(folder / "own.htm", "mine");
    Guide("/bin/true", folder / "").make(sourcePath(""));
    EXPECT_EQ(files::readText(folder / "own.htm"), "mine");
}

TEST(Guide, ObjectsAreToldByTheirComments) {
    EXPECT_EQ(objectReference("' --- Lamps: \"*\" is\n' fast.\n\nObject lamp 'two of them\n"
                              "Enum Side 'which\n    LEFT = 1 'red\n    MID, RIGHT\nEnd Enum\n"
                              "Syscall(1) lamp.on(side As Side) As Byte\n    'lights\n    'one\n"
                              "Property lamp.count 'always 2\n    Get = Syscall(2) As Byte\nEnd Property\n"
                              "' --- What the compilers call\nSyscall(3) !copy()\n"),
              "# Objects of the simulated device\n\n## Lamps\n\n\"\\*\" is fast.\n\n### `lamp`\n\nTwo of them\n\n"
              "### `Side`\n\nWhich\n\n| Name | Meaning |\n|---|---|\n| `LEFT` = 1 | red |\n| `MID`, `RIGHT` |  |\n"
              "| `lamp.on`(side As Side) As Byte | lights one |\n| `lamp.count` As Byte, to read | always 2 |\n");
}
