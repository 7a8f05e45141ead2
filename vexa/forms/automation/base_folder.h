#pragma once
// Where a script's relative paths begin. A path may start with a macro in place of a folder: "*XTEXT/parts.txt".

#include "system/automation.h"

#include <memory>
#include <optional>

namespace vexa {

class XTextBaseFolder {
public:
    // Without a handler's folder "*XTEXT" is no macro.
    explicit XTextBaseFolder(std::string handlerFolder) : handlerFolder_(std::move(handlerFolder)) {}

    const std::string& base() const { return base_; }
    void setBase(std::string base);
    const std::string& GetFolder();

    enum class Macros { allowed, notAllowed };
    std::string ResolvePath(const std::string& path, Macros macros);
    std::string ExpandXTextMacros(const std::string& path) const;

private:
    std::string folderOfMacro(std::string_view name) const; // empty when it is none

    const std::string handlerFolder_;
    std::string base_ = "*PRJ";
    std::optional<std::string> folder_;
};

// The members that file manager and file dialog have in common.
template <class Base> class WithBaseFolder : public Base {
public:
    explicit WithBaseFolder(std::shared_ptr<XTextBaseFolder> folder) : folder_(std::move(folder)) {}

    HRESULT get_BaseFolder(BSTR* base) override { return returnText(folder_->base(), base); }
    HRESULT put_BaseFolder(BSTR base) override {
        return com::guard([&] { folder_->setBase(bstrUtf8(base)); });
    }
    HRESULT get_Folder(BSTR* folder) override {
        return com::guard([&] { return returnText(folder_->GetFolder(), folder); });
    }

protected:
    const std::shared_ptr<XTextBaseFolder> folder_;
};

}
