#pragma once
// A code browser over a folder of sources, with a record of its events.

#include "common/model/lists.h"
#include "interfaces/sybra.h"
#include "system/events.h"
#include "system/message_loop.h"
#include "system/path.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <algorithm>
#include <map>

inline EKvLang languageOf(std::string_view file) {
    static const std::map<std::string_view, EKvLang> byExtension{
        {".kc", EKvLang_C}, {".kh", EKvLang_C}, {".html", EKvLang_Html}, {".htmlc", EKvLang_HtmlC}};
    const auto found = byExtension.find(path::extensionOf(file));
    return found == byExtension.end() ? EKvLang_Basic : found->second;
}

// The place of the first `word` in a text, or so many bytes further on.
struct Caret {
    Caret(LONG line, LONG column) : line(line), column(column) {}
    Caret(std::string_view text, std::string_view word, size_t further = 0) {
        const std::string_view before = text.substr(0, text.find(word) + further);
        line = LONG(std::ranges::count(before, '\n'));
        column = LONG(before.size() - (before.rfind('\n') + 1));
    }
    LONG line, column;
};

// The name of the item that a quick info shows, or else its text.
inline std::string shownBy(IKvQuickInfo* info) {
    if (!info) return "nothing";
    const Ref<IKvSrcItem> item = com::get(*info, &IKvQuickInfo::get_SrcItem);
    return item ? com::get(*item, &IKvSrcItem::get_Name) : com::get(*info, &IKvQuickInfo::get_Text);
}

inline Ref<IKvQuickInfo> quickInfoAt(IKvBrowserFile& file, Caret caret) {
    Ref<IKvQuickInfo> info;
    com::check(file.GetQuickInfo(caret.line, caret.column, info.put()));
    return info;
}

inline Ref<IKvAutoComplete> completionAt(IKvBrowserFile& file, Caret caret) {
    Ref<IKvAutoComplete> completion;
    com::check(file.GetAutoComplete(caret.line, caret.column, completion.put()));
    return completion;
}

// The text of a file that is being edited.
class EditorText final : public com::Object<IKvReader> {
public:
    explicit EditorText(std::string text) : text(std::move(text)) {}
    HRESULT Read(IKvBuffer* buffer) override {
        buffer->Write(text.data(), text.size());
        return result;
    }

    std::string text;
    HRESULT result = S_OK;
};

class BrowsedProject {
public:
    BrowsedProject()
        : subscription_(browser.get(), _IKvBrowserEvents::iid, std::bind_front(&BrowsedProject::record, this)) {}

    // `name` is a full path, or one in the folder.
    Ref<IKvBrowserFile> add(const std::string& name, LONG flags = 0) {
        Ref<IKvBrowserFile> file;
        com::check(browser->AddFile(languageOf(name), Bstr(path::join(folder / "", name)), flags, file.put()));
        return file;
    }
    Ref<IKvBrowserFile> add(const std::string& name, std::string_view text, LONG flags = 0) {
        write(name, text);
        return add(name, flags);
    }
    void write(const std::string& name, std::string_view text) const {
        files::makeFolders(path::folderOf(folder / name));
        files::Replacement file(folder / name);
        file.write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
        file.commit(files::Replacement::Content::renewable);
    }
    Ref<IKvFileNameList> includeFolders() const {
        return com::get(*browser.as<IKvIncludeMgr>(), &IKvIncludeMgr::get_IncludeDirList);
    }
    // As the IDE does it. Its events are not recorded.
    void usePlatform(const std::string& header = sourcePath("platforms/simulator/simulator.kph")) {
        const Ref<IKvBrowserFile> file = add(header, EKvBrowserFileFlag_NoInvalidate);
        const Ref<IKvModule> module = com::get(*file, &IKvBrowserFile::get_Module);
        com::check(com::get(*module, &IKvModule::get_CodeGenMgr)->put_DataAddressSize(4));
        com::check(browser->put_PlatformModule(module.get()));
        settle();
    }

    // Has all parsed, and gives the events since the last time: "module a.kc", "delimiters a.kc", "complete", and for
    // code assistance the context's text with the answer's presence, "first: answer" or "first: none".
    std::vector<std::string> settle() {
        com::check(browser->Wait(-1, nullptr));
        return std::exchange(events, {});
    }
    // Runs the client's loop without asking the browser for anything.
    bool runUntil(const std::function<bool()>& done, loop::Milliseconds limit = std::chrono::seconds(60)) const {
        const auto target = loop::Target(com::get(*browser, &IKvBrowser::get_WorkerWindow));
        return loop::MessageLoop::current().waitFor(target, done, limit);
    }
    std::vector<std::string> globalNames() const {
        const Ref<IKvSuperModule> all = com::get(*browser, &IKvBrowser::get_SuperModule);
        std::vector<std::string> names;
        for (const Ref<IKvSrcItem>& item : itemsOf(com::get(*all, &IKvSuperModule::get_GlobalItemList)))
            names.push_back(com::get(*item, &IKvSrcItem::get_Name));
        return names;
    }

    const TemporaryFolder folder;
    Ref<IKvBrowser> browser = com::create<IKvBrowser>(CLSID_KvBrowser);
    std::vector<std::string> events;
    std::function<void(const std::string& event)> onEvent;

private:
    static std::string describe(DISPID event, const com::Arguments& arguments) {
        if (event == _IKvBrowserEvents::OnParseComplete) return "complete";
        const Ref<IUnknown> subject = arguments.object(0);
        if (event >= _IKvBrowserEvents::OnQuickInfo) {
            const Ref<IKvCodeAssist> answer = subject.as<IKvCodeAssist>();
            const bool fits =
                !answer || com::get(*answer, &IKvCodeAssist::get_Kind) == event - _IKvBrowserEvents::OnQuickInfo;
            return bstrUtf8(arguments.text(1)) + (!fits ? ": wrong kind" : answer ? ": answer" : ": none");
        }
        const std::string file = com::get(*subject.as<IKvBrowserFile>(), &IKvBrowserFile::get_FilePath);
        return (event == _IKvBrowserEvents::OnParseModuleComplete ? "module " : "delimiters ") +
               std::string(path::fileNameOf(file));
    }
    void record(DISPID event, const com::Arguments& arguments) {
        const std::string description = describe(event, arguments);
        events.push_back(description);
        if (const auto handler = onEvent) handler(description);
    }

    com::Subscription subscription_;
};
