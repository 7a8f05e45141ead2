#pragma once
// The object that a template's script writes with.

#include "interfaces/wevo.h"
#include "system/dispatch.h"

class CWevoDocGen : public com::Dispatch<CWevoDocGen, IWevoDocGen> {
public:
    HRESULT get_BaseDir(BSTR* folder) override { return returnText(document.folder, folder); }
    HRESULT Include(BSTR) override { return com::fail(E_NOTIMPL); }
    HRESULT get_Encoding(VARIANT_BOOL* encoding) override { return returnValue(isEncoding_, encoding); }
    HRESULT put_Encoding(VARIANT_BOOL encoding) override { return storeValue(encoding, isEncoding_); }
    HRESULT Write(BSTR text) override { return WriteEx(text, isEncoding_); }
    HRESULT WriteEx(BSTR text, VARIANT_BOOL encode) override;
    HRESULT WriteBlock(ULONG block) override;

    static std::span<const com::Member<CWevoDocGen>> members();

    // Of the template that is running. It lies here because a script may keep the generator longer than its processor.
    struct Document {
        std::string folder;
        std::vector<std::u16string> blocks;
        std::u16string output;
    } document;

private:
    bool isEncoding_ = true;
};
