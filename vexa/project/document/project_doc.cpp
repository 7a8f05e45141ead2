#include "vexa/project/document/project_doc.h"

#include "common/tools/left_out.h"
#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/project/document/browser_setup.h"
#include "vexa/project/platforms/installed.h"
#include "vexa/project/platforms/library_sets.h"
#include "vexa/shell/application.h"
#include "vexa/shell/documents/outside_changes.h"
#include "vexa/shell/wait_cursor.h"

#include <filesystem>

namespace vexa {

void CProjectDoc::OnOpenDocument(const std::string& path, IPlixFile* predecessor) {
    load(path);
    if (predecessor) carryUserState(*predecessor, *file_);
    choosePlatformsFolder();
    const std::string folder = com::get(*file_, &IPlixFile::get_ProjectDirectory);
    if (!lock_.acquire(folder)) throw ProjectRefusal(text::format("Project %s is already opened in VEXA", path));
    takePlatform(stored_.settings.platform, stored_.settings.transport);
    com::check(file_->put_Defines(Bstr(MergeProjectDefinitions(com::get(*file_, &IPlixFile::get_Defines), platform_))));
    repaired_ = contentOf(*file_);
    isModified_ = repaired_ != stored_; // the make utility must find in the file what was repaired
    aimDevice();
    files::changeFolder(folder);

    app().project = this;
    UpdateBrowser();
    for (const Ref<IPlixItem>& item : items())
        sourceCount_ += registerSource(*app().browser, *item);
    parseChangedSources();
    app().session.buildStarting.listen(listening_, [this] { parseChangedSources(); }); // the image has all until then
    app().session.enterEditing();
}

void CProjectDoc::tellLeftOutFiles() {
    const std::vector<std::string> paths = filesLeftOut(*file_);
    if (paths.empty()) return;
    app().user.tell(text::format(
        "The project file names files that are left out, as a merge of two versions can bring about:\n\n%s\n\n"
        "Add them to the project again, or give each a section [file1], [file2] ... of its own in the project file. "
        "When the project is saved, they are gone from its file.",
        text::join(paths, "\n")));
}

void CProjectDoc::load(const std::string& path) {
    try {
        file_ = com::create<IPlixFile>(u"plix.plixfile");
    } catch (const com::ComError&) {
        throw ProjectRefusal("Unable to create Project File object");
    }
    knownFile_.adopt(path);
    com::check(file_->Load(Bstr(path)));
    stored_ = contentOf(*file_);
    storedMarks_ = marksIn(*file_);
}

void CProjectDoc::choosePlatformsFolder() {
    CPlatformPaths& paths = app().preferences.platforms;
    const std::string own = GetPlatformsFolder();
    if (app().preferences.UsePlatformsFromCurrentProject && !own.empty()) paths.SetCurrent(own);
    com::check(file_->put_PlatformDirectory(Bstr(paths.GetCurrent())));

    if (!stored_.settings.librarySet.empty()) return;
    const std::vector<CSrcLibVersion> sets = ListSrcLibVersions(paths.GetSourceLibraryFolder());
    if (!sets.empty()) com::check(file_->put_SrcLibVersion(Bstr(sets.back().folderName)));
}

void CProjectDoc::takePlatform(const std::string& name, const std::string& transport) {
    const std::string folder = com::get(*file_, &IPlixFile::get_PlatformDirectory);
    auto platform = loadPlatform(folder, name);
    if (!platform) throw ProjectRefusal("Project file refers to invalid or non-existent platform\n" + folder + name);
    transport_ = SelectTransport(*platform, transport);
    platform_ = std::move(*platform);
    com::check(file_->put_TransportName(Bstr(hasFallenBack_ ? transport_.name : transport)));
}

const CPlatformTransport& CProjectDoc::SelectTransport(const CPlatformDesc& platform, const std::string& name) {
    CTargetDevice& target = app().target;
    const CPlatformTransport* wanted = platform.FindTransport(name);
    if (wanted && target.Connect(wanted->device)) return *wanted;
    for (const CPlatformTransport& other : platform.transports)
        if (target.Connect(other.device)) {
            hasFallenBack_ = true;
            return other;
        }
    if (!transport_.device.empty() && target.Connect(transport_.device)) aimDevice();
    throw ProjectRefusal("Fatal error: unable to create transport object");
}

void CProjectDoc::tellOfFallback() {
    if (std::exchange(hasFallenBack_, false))
        app().user.tell("Invalid project transport, falling back to default transport...");
}

// An address that the device object refuses is reported when the user connects.
void CProjectDoc::aimDevice() { app().target.connection->put_Address(Bstr(GetTargetAddress())); }

void CProjectDoc::UpdateBrowser() {
    IKvBrowser& browser = *app().browser;
    removeHeader();
    configureBrowser(browser, *file_, platform_);
    com::check(browser.AddFile(EKvLang_Basic, Bstr(platform_.header), EKvBrowserFileFlag_NoInvalidate, header_.put()));
    const Ref<IKvModule> module = header_ ? com::get(*header_, &IKvBrowserFile::get_Module) : nullptr;
    if (!module) return;
    com::check(com::get(*module, &IKvModule::get_CodeGenMgr)->put_DataAddressSize(ULONG_PTR(platform_.dataBits / 8)));
    com::check(browser.put_PlatformModule(module.get()));
    tellExcludedSources(browser, *this);
    com::check(browser.InvalidateAllFiles());
    app().languages.setPlatformWords(BuildKeywordLists(*module));
}

void CProjectDoc::removeHeader() {
    if (!header_) return;
    std::exchange(header_, nullptr)->Remove();
    app().browser->put_PlatformModule(nullptr);
}

void CProjectDoc::DeleteContents() {
    app().attempt([] { app().session.enterNoProject(); });
    app().project = nullptr;
    app().target.Disconnect();
    removeHeader();
    app().browser->Reset();
    app().languages.setPlatformWords({});
    app().preferences.platforms.ResetCurrent();
    lock_.release();
}

void CProjectDoc::apply(const ProjectSettings& settings, const std::string& address) {
    app().session.enterEditing(); // the image is no longer that of the settings
    takePlatform(settings.platform, settings.transport);
    com::check(file_->put_PlatformName(Bstr(settings.platform)));
    com::check(file_->put_OutputRelativePath(Bstr(settings.output)));
    com::check(file_->put_DebugMode(variantBool(settings.isDebug)));
    com::check(file_->put_Defines(Bstr(settings.defines)));
    if (address != GetTargetAddress()) setTargetAddress(address);
    SetModifiedFlag();
    aimDevice();
    if (settings.librarySet != com::get(*file_, &IPlixFile::get_SrcLibVersion)) changeLibrarySet(settings.librarySet);
    {
        const WaitCursor waiting;
        UpdateBrowser();
        app().projectEvents.settingsChanged();
    }
    tellOfFallback();
}

// So that the next build takes it for changed.
static void touch(IPlixItem& item) {
    std::error_code ignored;
    std::filesystem::last_write_time(files::resolve(fullPathOf(item)), std::filesystem::file_time_type::clock::now(),
                                     ignored);
    if (CVexaDocument* document = app().documents.documentOf(item)) document->noticeOutsideChange();
}

void CProjectDoc::changeLibrarySet(const std::string& name) {
    com::check(file_->put_SrcLibVersion(Bstr(name)));
    bool areAllThere = true;
    for (const Ref<IPlixItem>& item : items()) {
        if (isLibraryItem(*item)) {
            unregisterSource(*item);
            registerSource(*app().browser, *item);
            areAllThere &= files::isFile(fullPathOf(*item));
        }
        const auto language = languageOfType(typeOf(*item));
        if (language == EKvLang_Html || language == EKvLang_HtmlC) touch(*item);
    }
    app().documents.ReopenLibraryDocuments();
    if (!areAllThere)
        app().user.tell(
            "Source library version branch was changed and some of the library files are missing or invalid.");
}

void CProjectDoc::SetModifiedFlag() {
    isModified_ = true;
    app().commands.update();
}

void CProjectDoc::StoreOpenState() {
    for (const Ref<IPlixItem>& item : items())
        item->put_OpenState(PLIX_ITEM_CLOSED);
    for (CVexaDocument* document : app().documents.all())
        document->item().put_OpenState(document == app().documents.GetActiveDocument() ? PLIX_ITEM_ACTIVE
                                                                                       : PLIX_ITEM_OPENED);
    file_->put_WatchList(Bstr(app().watchList->expressions()));
}

std::string CProjectDoc::saveUserFile() {
    StoreOpenState();
    std::string marks = marksIn(*file_);
    try {
        com::check(file_->SaveUserFile(nullptr));
    } catch (const com::ComError& error) {
        return marks == storedMarks_ ? "" : error.what();
    }
    storedMarks_ = std::move(marks);
    return {};
}

// The user has changed nothing, and the project may be a stranger's: a link in place of its file gives way to a copy,
// so that what the IDE has completed is not written elsewhere.
static void leaveLinkedFile(const std::string& path) {
    if (std::filesystem::is_symlink(files::resolve(path)))
        files::replace(path, files::isFile(path) ? files::readText(path) : "", files::Links::replace);
}

// Writing the project file loses its comments and its order, so that is done only when it would say something new.
// Nothing depends on the per-user file, so its failure stops nothing: the project stays modified.
bool CProjectDoc::SaveModified() {
    const bool holdsOther = knownFile_.holdsOther(path());
    const bool isUnwanted = holdsOther && !knownFile_.isAdopted(); // the user has declined to reload it
    if (ProjectContent content = contentOf(*file_); content != stored_ || isUnwanted || !files::exists(path())) {
        if (holdsOther && !mayReplaceOutsideChange(path())) return forgetFileTime(), saveUserFile(), false;
        StoreOpenState();
        try {
            if (content == repaired_ && knownFile_.isAdopted()) leaveLinkedFile(path());
            com::check(file_->Save(nullptr));
        } catch (const std::exception& error) {
            app().user.tell(text::format("Error while saving project %s\n%s", path(), error.what()));
            return false;
        }
        stored_ = std::move(content);
        knownFile_.adopt(path());
    }
    const std::string failure = saveUserFile();
    if (!failure.empty() && !areMarksLost_)
        app().user.tell("The breakpoints, bookmarks and watches can't be saved.\n" + failure);
    isModified_ = areMarksLost_ = !failure.empty();
    app().commands.update();
    return true;
}

// An open source is parsed as its editor has it, and whoever reloads it sees to that.
void CProjectDoc::parseChangedSources() {
    for (const Ref<IPlixItem>& item : items()) {
        const Ref<IKvBrowserFile> source = browserFileOf(*item);
        if (!source) continue;
        const std::string file = fullPathOf(*item);
        const auto times = files::times(file);
        const auto lastChange = times ? std::optional(times->changed) : std::nullopt;
        const auto [known, isNew] = sourceChanges_.try_emplace(file, lastChange);
        const bool hasChanged = !isNew && std::exchange(known->second, lastChange) != lastChange;
        if (!hasChanged || app().documents.documentOf(*item)) continue;
        com::check(source->Invalidate(0));
        if (isAtRest(app().session.state())) app().session.enterEditing(); // the image is no longer that of the sources
    }
}

bool CProjectDoc::noticeOutsideChange() {
    parseChangedSources();
    if (!files::exists(path())) SetModifiedFlag(); // saving makes it anew
    return knownFile_.noticeChange(path()) && !knownFile_.isAdopted();
}

Variant CProjectDoc::GetBrowseDialogInput() const { return browseDialogInput(GetTargetAddress(), transport_); }

Variant browseDialogInput(const std::string& address, const CPlatformTransport& transport) {
    const std::u16string texts[] = {text::widen(address), text::widen(transport.device),
                                    text::widen(transport.parameters)};
    Variant input;
    input.parray = safeArrayOf(texts);
    input.vt = VT_ARRAY | VT_BSTR;
    return input;
}

}
