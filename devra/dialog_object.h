#pragma once
// Offers a dialog as a component object. The class has `LONG run()`, which shows it and gives the result.

#include "interfaces/devra.h"
#include "system/dual.h"

template <class Dialog> class CKvDialogImpl : public com::Dispatch<Dialog, IKvDialog> {
public:
    HRESULT get_Flags(LONG* flags) override { return returnValue(flags_, flags); }
    HRESULT put_Flags(LONG flags) override {
        flags_ = flags;
        return S_OK;
    }
    HRESULT get_Input(VARIANT* input) override { return returnVariant(input_, input); }
    HRESULT put_Input(VARIANT input) override { return VariantCopy(&input_, &input); }
    HRESULT get_Output(VARIANT* output) override { return returnVariant(output_, output); }
    HRESULT DoModal(LONG* result) override {
        if (!result) return com::fail(E_POINTER);
        Ref<IKvDialog> alive(this);
        return com::guard([&] { *result = static_cast<Dialog*>(this)->run(); });
    }

    static std::span<const com::Member<Dialog>> members() {
        static const com::Member<Dialog> table[] = {
            com::getter<Dialog, &IKvDialog::get_Flags>(0x78), com::setter<Dialog, &IKvDialog::put_Flags>(0x78),
            com::method<Dialog, &IKvDialog::DoModal>(0x79),   com::getter<Dialog, &IKvDialog::get_Input>(0x7A),
            com::setter<Dialog, &IKvDialog::put_Input>(0x7A), com::getter<Dialog, &IKvDialog::get_Output>(0x7B),
        };
        return table;
    }

protected:
    LONG flags_ = 0;
    Variant input_;
    Variant output_;
};
