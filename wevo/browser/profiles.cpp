#include "wevo/browser/profiles.h"

#include "system/com.h"
#include "wevo/browser/scheme.h"

#include <QApplication>
#include <QFileInfo>
#include <QFontInfo>
#include <QLoggingCategory>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace {

class SchemeFilter : public QWebEngineUrlRequestInterceptor {
public:
    SchemeFilter(QStringList schemes, QObject* parent)
        : QWebEngineUrlRequestInterceptor(parent), schemes_(std::move(schemes)) {}

    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        const QUrl address = request.requestUrl();
        // The engine would wait for a pipe, and the program for the engine when it ends.
        const bool isPipe = address.isLocalFile() && !QFileInfo(address.toLocalFile()).isFile();
        if (isPipe || !schemes_.contains(address.scheme())) request.block(true);
    }

private:
    QStringList schemes_;
};

QList<QWebEngineProfile*> profiles;

// The routines of the application's end run in reverse order: this one before the engine's own.
void endProfiles() { qDeleteAll(std::exchange(profiles, {})); }

// A view leaves its page's widget to deleteLater in turn.
void deleteViewsAndPages() {
    for (int round = 0; round < 2; ++round)
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

QWebEngineProfile* makeProfile(const QStringList& schemes) {
    startWebEngine();
    auto* profile = new QWebEngineProfile;
    if (profiles.isEmpty()) qAddPostRoutine(endProfiles);
    profiles.append(profile);
    profile->setUrlRequestInterceptor(new SchemeFilter(schemes, profile));
    QWebEngineSettings& settings = *profile->settings();
    settings.setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
    for (auto feature : {QWebEngineSettings::JavascriptCanOpenWindows, QWebEngineSettings::WebGLEnabled,
                         QWebEngineSettings::PdfViewerEnabled, QWebEngineSettings::NavigateOnDropEnabled,
                         QWebEngineSettings::FocusOnNavigationEnabled})
        settings.setAttribute(feature, false);
    return profile;
}

// Ubuntu refuses them to programs that it doesn't know. Only a child without threads can find out.
bool mayMakeUserNamespaces() {
    const pid_t child = fork();
    if (child == 0) _exit(unshare(CLONE_NEWUSER) != 0);
    int status = 1;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

}

void startWebEngine() {
    if (!qobject_cast<QApplication*>(QCoreApplication::instance()))
        throw com::ComError(E_UNEXPECTED, u"Pages need a program with windows.");
    static bool isStarted = false;
    if (std::exchange(isStarted, true)) return;
    // An engine that is loaded after the application object was made crashes in a message of this category.
    QLoggingCategory::setFilterRules("qt.webenginecontext.info=false");
    // Else the window that gets the first page is destroyed and made anew.
    qputenv("QT_QUICK_BACKEND", "software");
    // The sandbox can do without namespaces, but ends the program when it is refused one.
    const QByteArray sandbox = mayMakeUserNamespaces() ? "" : " --disable-namespace-sandbox";
    // The last two keep forms from sending datagrams, which no filter of requests sees.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", qgetenv("QTWEBENGINE_CHROMIUM_FLAGS") + sandbox +
                                              " --disable-gpu --disable-blink-features=WebTransport"
                                              " --force-webrtc-ip-handling-policy=disable_non_proxied_udp");
    // The sandbox ends a process of root.
    if (geteuid() == 0) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    FormScheme::declare();
#ifdef __SANITIZE_ADDRESS__
    // The engine never gives back a surface of its own, and where Qt keeps no frame pointers, the leak doesn't name it.
    const __lsan::ScopedDisabler engineStarts;
    QWebEngineProfile::defaultProfile();
#endif
}

// Views can't be deleted after the routine that the first of them has added.
void deleteAtTheEnd() {
    qRemovePostRoutine(deleteViewsAndPages);
    qAddPostRoutine(deleteViewsAndPages);
}

QWebEngineProfile& formProfile() {
    static QWebEngineProfile* const profile = [] {
        QWebEngineProfile* made = makeProfile({FormScheme::name, "file", "data", "blob"});
        made->installUrlSchemeHandler(FormScheme::name, new FormScheme(made));
        const QFontInfo font(QApplication::font());
        for (auto family : {QWebEngineSettings::StandardFont, QWebEngineSettings::SansSerifFont})
            made->settings()->setFontFamily(family, font.family());
        made->settings()->setFontSize(QWebEngineSettings::DefaultFontSize, font.pixelSize());
        return made;
    }();
    return *profile;
}

QWebEngineProfile& webProfile() {
    static QWebEngineProfile* const profile = [] {
        QWebEngineProfile* made = makeProfile({"http", "https", "data"});
        made->setHttpCacheType(QWebEngineProfile::NoCache);
        made->settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
        made->settings()->setAttribute(QWebEngineSettings::LocalStorageEnabled, false);
        return made;
    }();
    return *profile;
}
