#pragma once
// A row of the watches or the locals knows where its value lies. A root reads it from the device, and keeps the bytes
// of this stop and the one before. Members, elements and characters are slices of their parent's bytes; what a pointer
// leads to is a root again. Texts and marks are made from the bytes whenever they are asked for.

#include "vexa/debugger/variables/variable_rows.h"

namespace vexa {

class CVariableContext : public TreeListItem {
public:
    using Data = std::span<const BYTE>;

    // Where a new value goes: to an address, through a property's setter, or nowhere.
    struct Target {
        EKvWatchValue kind = EKvWatchValue_Unknown;
        uint32_t address = 0;
        std::optional<int> setter = {};
    };

    const std::string& name() const { return name_; }
    IKvType* type() const { return type_.get(); } // of its bytes; a character has none
    virtual const LanguageDefinition& language() const { return parent_->language(); }
    virtual bool IsCharacter() const { return false; }
    virtual Target target() const = 0;

    // The most characters that such a string can have.
    virtual size_t capacityOf(Data string) const;

    // Empty while they are unknown. A string's end with its last character.
    Data GetData() const { return valueIn(heldBytes(false)); }
    Data GetPrevData() const { return valueIn(heldBytes(true)); }
    // They were read while the machine stood where it still stands.
    virtual bool isCurrent() const = 0;

    std::string valueText(LONG moreFormat = 0) const;
    virtual std::string typeText() const { return textOf(type()); }

    std::string text(int column) const override;
    CodeImage image() const override { return CodeImage::member; }
    bool isMarked() const override;
    bool expectsChildren() const override;
    void setExpanded(bool isExpanded) override;

protected:
    CVariableContext(VariableRows& rows, const CVariableContext* parent, std::string name, Ref<IKvType> type);

    virtual Data heldBytes(bool previous) const = 0;
    virtual void ClearHighlighting();
    std::string textOf(IKvType* type) const;
    void setType(Ref<IKvType> type); // the children of another one are deleted
    void OnDataChanged();

    VariableRows& rows_;
    const CVariableContext* const parent_;
    std::string name_;

private:
    Data valueIn(Data bytes) const;
    size_t childCount() const;
    std::unique_ptr<CVariableContext> makeChild(size_t index);
    void updateChildren();
    virtual void followParent() { OnDataChanged(); }

    Ref<IKvType> type_;
    EKvType kind_;
    bool isExpanded_ = false;
};

class CSubVariableContext : public CVariableContext {
public:
    CSubVariableContext(VariableRows& rows, const CVariableContext& parent, std::string name, Ref<IKvType> type,
                        size_t offset);

    Target target() const override;
    bool isCurrent() const override { return parent_->isCurrent(); }
    bool isMarked() const override;

private:
    Data heldBytes(bool previous) const override;

    const size_t offset_, size_;
};

class CSubstringVariableContext : public CSubVariableContext {
public:
    CSubstringVariableContext(VariableRows& rows, const CVariableContext& string, std::string name, size_t offset)
        : CSubVariableContext(rows, string, std::move(name), nullptr, offset) {}

    bool IsCharacter() const override { return true; }
    std::string typeText() const override { return "char"; }
};

class CRootVariableContext : public CVariableContext {
public:
    ~CRootVariableContext() override { cancelRead(); }

    Target target() const override { return target_; }
    bool isCurrent() const override { return !readAt_.expired(); }
    std::string text(int column) const override;
    void ClearHighlighting() override;

protected:
    using CVariableContext::CVariableContext;

    void SetTypeAndAddress(Ref<IKvType> type, uint32_t address);
    void Invalidate(); // forgets the bytes of both stops
    void Read();

    // A read ends the one before it, and that of a row that has gone is never heard of.
    void beginRead();
    void readBytes(uint32_t address, std::optional<size_t> size /* none for a string */,
                   std::function<void(Data)> take);
    void takeBytes(Data bytes);
    void readFailed(HRESULT result);
    void cancelRead();

    Target target_;
    Listening reading_;

private:
    Data heldBytes(bool previous) const override { return previous ? previous_ : current_; }

    std::vector<BYTE> current_, previous_;
    std::weak_ptr<void> askedAt_, readAt_; // stops
    ULONG_PTR handle_ = 0;
    bool isReading_ = false;
};

class CPointedVariableContext : public CRootVariableContext {
public:
    CPointedVariableContext(VariableRows& rows, const CVariableContext& pointer);

private:
    void followParent() override;
};

}
