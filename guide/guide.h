#pragma once
// The guide as the IDE shows it: all pages and pictures in one folder, and keywords.txt with lines like
// "Dim=basic.htm#dim".
//
// Keywords are the code spans in headings and in the first cells of tables; a heading without any is one itself. A
// word that several pages have belongs to the first in `pageOrder`; what C has too comes a second time, as "if (C)".

#include "system/text.h"

#include <map>

class Guide {
public:
    Guide(std::string converter, std::string_view folder);
    void make(std::string_view repository);

private:
    void addPage(const std::string& name, std::string_view markdown);
    std::string withAnchors(const std::string& page, std::string html);

    const std::string converter_, folder_;
    std::map<std::string, std::string, text::NameOrder> keywords_, keywordsOfC_;
};
