#pragma once
// A position that belongs to no module, such as that of an answer to the editor.

#include "common/model/methods.h"
#include "interfaces/modra.h"
#include "system/object.h"

class CKvSrcPos final : public com::Object<IKvSrcPos> {
public:
    explicit CKvSrcPos(std::u16string_view path = {}, LONG line = 0, LONG column = 0)
        : path_(path), line_(line), column_(column) {}

    HRESULT get_FilePath(BSTR* path) override { return returnText(path_, path); }
    HRESULT get_Line(LONG* line) override { return returnValue(line_, line); }
    HRESULT get_Col(LONG* column) override { return returnValue(column_, column); }
    HRESULT Setup(BSTR path, LONG line, LONG column) override {
        return com::guard([&] { set(terminatedText(path), line, column); });
    }

    void set(std::u16string_view path, LONG line, LONG column) {
        path_ = path;
        line_ = line;
        column_ = column;
    }

private:
    std::u16string path_;
    LONG line_, column_;
};
