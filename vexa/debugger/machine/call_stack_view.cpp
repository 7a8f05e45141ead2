#include "vexa/debugger/machine/call_stack_view.h"

#include "common/look/qt_text.h"
#include "system/calls.h"
#include "vexa/editor/items/images.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

namespace vexa {

std::vector<uint32_t> returnAddresses(std::span<const uint8_t> stack, unsigned addressSize, uint32_t callDepth) {
    std::vector<uint32_t> addresses;
    for (size_t entry = std::min<size_t>(stack.size() / addressSize, callDepth); entry-- > 0;) {
        uint32_t& address = addresses.emplace_back();
        std::memcpy(&address, &stack[entry * addressSize], addressSize);
    }
    return addresses;
}

CCallStackView::CCallStackView()
    : RowList({"Procedure Name"}, "The calls show here while the program stands in its code") {
    setHelpTopic(this, HelpTopic::callStack);
    app().session.machineChanged.listen(listening_, [this] { Fill(); });
    app().database.replaced.listen(listening_, [this] { clear(); });
    app().executionPoint.changed.listen(listening_, [this] { app().executionPoint.place() ? rowsChanged() : clear(); });
}

void CCallStackView::clear() {
    reading_.end();
    setRowCount(0);
    frames_.clear();
}

void CCallStackView::Fill() {
    clear();
    if (app().session.state() != State::stopped || !app().database) return;
    const Ref<IKvObjFileHdr> header = com::get(*app().database.file(), &IKvObjFile::get_Header);
    const Ref<IKvAllocInfo> memory = com::get(*header, &IKvObjFileHdr::get_AllocInfo);
    const ULONG_PTR start =
        com::get(*memory, &IKvAllocInfo::get_PlatformSize) + com::get(*memory, &IKvAllocInfo::get_GlobalSize);
    const ULONG_PTR size = com::get(*memory, &IKvAllocInfo::get_StackSize);
    if (!size) return showFrames({});

    const auto read = [this, wanted = reading_.token()](HRESULT result, uint32_t, std::span<const BYTE> stack) {
        if (FAILED(result) || wanted.expired()) return;
        showFrames(returnAddresses(stack, app().database.codeAddressSize(),
                                   app().session.machine().m_Registers[registerCallDepth]));
    };
    app().memory->ReadMemory(start, size, CVexaMemoryReader::sink(read).get(), nullptr);
}

void CCallStackView::showFrames(const std::vector<uint32_t>& callers) {
    const auto& place = app().executionPoint.place(); // of a fault that is before the counter
    AddFrame(place && !place->isCallerFrame ? place->address : app().session.machine().m_Registers[registerPc]);
    for (const uint32_t address : callers)
        AddFrame(address);
    setRowCount(int(frames_.size()));
}

void CCallStackView::AddFrame(uint32_t address) {
    const ExecutionPoint::Place place{address, !frames_.empty()};
    const Ref<IKvScopeMgr> scopes = com::get(*app().database.module(), &IKvModule::get_ScopeMgr);
    const Ref<IKvScope> scope = com::call(*scopes, &IKvScopeMgr::FindScopeByAddress, place.scopeAddress());
    const Ref<IKvFunction> function = scope ? com::get(*scope, &IKvScope::get_Function) : nullptr;
    if (!function) return frames_.push_back({address, toQt(text::format("%06x", address)), codeIcon(CodeImage::blank)});
    const CodeImage image =
        com::get(*function, &IKvFunction::get_Event) == -1 ? CodeImage::procedure : CodeImage::event;
    frames_.push_back({address, toQt(com::get(*function, &IKvFunction::get_Name)), codeIcon(image)});
}

bool CCallStackView::showTip(const QModelIndex& cell) {
    const QRect row = visualRect(cell).translated(viewport()->mapToGlobal(QPoint()));
    GetMainHoverTip().ShowForSourceItem(fromQt(cell.data().toString()), std::nullopt,
                                        app().documents.GetActiveLanguage(), row.adjusted(0, -5, 0, 5));
    return true;
}

QColor CCallStackView::backgroundOf(int row) const {
    const auto& place = app().executionPoint.place();
    if (!place || place->address != frames_[size_t(row)].address || place->isCallerFrame != (row > 0)) return {};
    return place->isCallerFrame ? marks::callerFrame : marks::stop;
}

void CCallStackView::activate(int row) {
    const ExecutionPoint::Place place{frames_[size_t(row)].address, row > 0};
    if (app().session.state() != State::stopped) return;
    if (backgroundOf(row).isValid()) return app().documents.showExecutionPoint();
    if (app().database.lineAt(place.scopeAddress()))
        app().executionPoint.ShowExecutionPoint(place.address, place.isCallerFrame);
}

}
