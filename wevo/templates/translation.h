#pragma once
// A template as a script:
//   <p><?%x?></p>    becomes    WriteBlock(0);  Write(x);  WriteBlock(1);    with the blocks "<p>" and "</p>"

#include <string>
#include <vector>

struct TemplateSyntax {
    std::u16string startMarker = u"<?", endMarker = u"?>";
    std::u16string docGenName;
};

struct TemplatePlace {
    std::u16string file;
    int line = 0; // from 0
};

struct TemplateError {
    TemplatePlace place;
    std::u16string description;
};

class Translation {
public:
    // Throws a TemplateError for an include directive that fails.
    Translation(std::u16string_view html, const std::u16string& file, const TemplateSyntax& syntax);

    // Where a line of the script comes from; -1 is an unknown one.
    TemplatePlace placeOf(int scriptLine) const;

    std::u16string script; // empty when the template has no code
    std::vector<std::u16string> blocks;

private:
    struct Stretch {
        int scriptLine;
        TemplatePlace start;
    };

    void addBlock(std::u16string_view text);
    void addOutput(std::u16string_view expression);
    void addCode(std::u16string_view code);
    void include(std::u16string_view& code);
    void addLines(std::u16string_view text);
    std::u16string_view take(std::u16string_view& text, size_t length);

    std::u16string generator_; // "doc." or nothing
    TemplatePlace place_;
    int scriptLine_ = 0;
    std::vector<Stretch> lineMap_;
};
