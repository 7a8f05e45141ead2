#pragma once
// An IDE with this room alone, a platforms folder of its own, and stand-ins for editor, files pane and watches.

#include "system/properties.h"
#include "testing/windows/widgets.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QComboBox>
#include <QLineEdit>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace vexa {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

class PlainDocument : public CVexaDocument {
public:
    explicit PlainDocument(IPlixItem& item) : CVexaDocument(item) { setView(new QWidget); }
    bool Load() override { return files::isFile(path()); }
    bool OnSaveDocument() override {
        files::replace(path(), "' saved\n");
        SetModifiedFlag(false);
        return true;
    }
};

// No file can grow while it lives.
class FullDisk {
public:
    FullDisk() {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit none{20, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_;
};

class ProjectTest : public testing::Test {
protected:
    struct Tree : ProjectTree {
        std::vector<std::string> names;
        std::vector<Ref<IPlixItem>> selectedItems() override {
            std::vector<Ref<IPlixItem>> items;
            for (const std::string& name : names)
                if (const auto item = app().project ? app().project->FindItem(name) : nullptr) items.push_back(item);
            return items;
        }
        Ref<IPlixItem> caretItem() override { return selectedItems().at(0); }
    };
    struct Watches : WatchList {
        std::string all = "a, b";
        std::string expressions() override { return all; }
    };

    ProjectTest() {
        for (CVexaDocTemplate& kind : app().documents.templates())
            if (kind.kind != "xtext")
                kind.createDocument = [](IPlixItem& item) { return std::make_unique<PlainDocument>(item); };
        app().projectTree = &tree;
        app().watchList = &watches;
    }

    std::string write(const std::string& name, const std::string& content) {
        files::makeFolders(path::folderOf(ide.home / name));
        files::replace(ide.home / name, content);
        return ide.home / name;
    }
    std::string read(const std::string& name) { return files::readText(ide.home / name); }

    void useTestPlatforms() {
        const std::string basics = "[platform]\nversion=TP-1\nram=8K\nrom=64K\n";
        const std::string udp = "name=udp\ndescription=Network\ndevice=norik.udpdevice\nbrowsedlg=devra.browsedlg\n";
        const std::string unusable = "[transport1]\nname=x\ndescription=Nothing\ndevice=plix.plixfile\n";
        write("platforms/TP/tp.kp",
              basics +
                  "defines=/dFIXED=7 -w\n[define1]\ndefine=A\ndescription=Option A\nvalue=0\n"
                  "[define1.option1]\nvalue=0\ndescription=Off\n[define1.option2]\nvalue=1\ndescription=On\n"
                  "[define2]\ndefine=B\nvalue=5\n[define3]\ndefine=R\nreadonly=1\n" +
                  unusable + "[transport2]\n" + udp);
        write("platforms/TQ/tq.kp", basics + "[define1]\ndefine=Q\nvalue=9\n[transport1]\n" + udp);
        write("platforms/broken/broken.kp", basics + unusable);
        write("platforms/mute/mute.kp", basics);
        for (const std::string name : {"TP", "TQ", "broken", "mute"})
            write("platforms/" + name + "/p.kph", files::readText(sourcePath("platforms/simulator/simulator.kph")));
        for (const std::string set : {"1.2.3", "1.10.0 beta", "tools", "2.0"})
            write("platforms/src/" + set + "/lib.kbs", "");
        app().preferences.platforms.SetConfigured(ide.home / "platforms");
        app().preferences.platforms.ResetCurrent();
    }

    // For the platform TP, with nothing to repair.
    std::string writeProject(const std::string& more = {}, const std::string& source = "Sub on_sys_init()\nEnd Sub\n") {
        useTestPlatforms();
        write("p/main.kbs", source);
        return write(
            "p/p.kpr",
            "[project]\nname=p\noutput=p.kpc\nplatform=TP\nsrc_lib_ver=2.0\ntransport=udp\ndefines=/dB=5 /dA=0\n"
            "[file1]\npath=main.kbs\ntype=basic\nopened=active\n" +
                more);
    }

    static Ref<IPlixItem> item(const std::string& name) { return app().project->FindItem(name); }
    static std::string openDocuments() {
        std::string names;
        for (CVexaDocument* document : app().documents.all())
            names += fileNameOf(document->item()) + (document == app().documents.GetActiveDocument() ? "! " : " ");
        return names;
    }
    static size_t errorCount(IPlixItem& source) {
        const auto errors = com::get(*browserFileOf(source), &IKvBrowserFile::get_ErrorList);
        return errors ? com::get(*errors, &IKvErrorList::get_Count) : 0;
    }
    std::vector<std::string> heard() { return std::exchange(ide.user.heard, {}); }

    static QLineEdit& field(QWidget& dialog, const char* caption) { return widgetNamed<QLineEdit>(dialog, caption); }
    static QComboBox& box(QWidget& dialog, const char* caption) { return widgetNamed<QComboBox>(dialog, caption); }
    static void type(QWidget& dialog, const char* caption, const QString& text) {
        field(dialog, caption).clear();
        QTest::keyClicks(&field(dialog, caption), text);
    }
    static void choose(QWidget& dialog, const char* caption, const char* entry) {
        QComboBox& list = box(dialog, caption);
        ASSERT_GE(list.findText(entry), 0) << entry;
        list.setCurrentText(entry);
        Q_EMIT list.activated(list.currentIndex());
    }
    static QString entriesOf(const QComboBox& list) {
        QStringList texts;
        for (int index = 0; index < list.count(); ++index)
            texts << list.itemText(index);
        return texts.join('|');
    }

    Tree tree;
    Watches watches;
    Ide ide{{installProject}};
    DialogAnswers dialogs;
};

}
