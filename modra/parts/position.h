#pragma once
// Places in a source, as members of declarations, scopes and line records.

#include "modra/parts/part.h"

namespace modra {

// Lines and columns count from 0.
struct Place {
    TextView path;
    LONG line = 0;
    LONG col = 0;
};

class Position : public Part<IKvSrcPos> {
public:
    explicit Position(Owner& owner, const Place& place = {})
        : Part(owner), path_(owner.path(place.path)), line_(place.line), col_(place.col) {}

    Text path() const { return path_; }
    LONG line() const { return line_; }
    LONG col() const { return col_; }
    Place place() const { return {path_, line_, col_}; }
    virtual void moveTo(const Place& place);

    HRESULT get_FilePath(BSTR* path) override { return returnText(path_.view(), path); }
    HRESULT get_Line(LONG* line) override { return returnValue(line_, line); }
    HRESULT get_Col(LONG* col) override { return returnValue(col_, col); }
    HRESULT Setup(BSTR path, LONG line, LONG col) override;

private:
    Text path_;
    LONG line_;
    LONG col_;
};

}
