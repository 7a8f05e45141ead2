#include "wevo/browser/scheme.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "system/text.h"
#include "wevo/browser/form_side.h"

#include <QBuffer>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QTextDocumentFragment>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>

namespace {

// In <base href="/home/C#/forms/"> the path of a folder would end at its "#".
QString withBaseFolderAsAddress(QString html) {
    static const QRegularExpression base(R"(<base\s+href=(["'])(/.*?)\1)", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch found = base.match(html.toLatin1());
    if (!found.hasMatch()) return html;
    const QString written = html.mid(found.capturedStart(2), found.capturedLength(2)), quote = found.captured(1);
    const QString folder = QTextDocumentFragment::fromHtml("<pre>" + written).toPlainText();
    if (!files::isFolder(fromQt(folder))) return html;
    const QString address = QUrl::toPercentEncoding(folder, "/\\");
    return html.insert(found.capturedStart(2), address + quote + " data-folder=" + quote);
}

void serveFile(QWebEngineUrlRequestJob& job) {
    const QString path = job.requestUrl().path();
    if (!files::isFile(fromQt(path))) return job.fail(QWebEngineUrlRequestJob::UrlNotFound);
    try {
        const QString type = QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension).name();
        FormScheme::reply(job, type.toLatin1(), QByteArray::fromStdString(files::readText(fromQt(path))));
    } catch (const std::exception&) {
        job.fail(QWebEngineUrlRequestJob::RequestFailed);
    }
}

}

void FormScheme::declare() {
    QWebEngineUrlScheme scheme(name);
    scheme.setSyntax(QWebEngineUrlScheme::Syntax::Host);
    scheme.setFlags(QWebEngineUrlScheme::LocalScheme | QWebEngineUrlScheme::LocalAccessAllowed);
    QWebEngineUrlScheme::registerScheme(scheme);
}

QUrl FormScheme::pageAddress(int side) { return QString("%1://form/?page=%2").arg(name).arg(side); }
QUrl FormScheme::answerAddress(int side) { return QString("%1://form/?answer=%2").arg(name).arg(side); }

void FormScheme::reply(QWebEngineUrlRequestJob& job, const QByteArray& type, const QByteArray& content) {
    auto* buffer = new QBuffer(&job);
    buffer->setData(content);
    job.reply(type, buffer);
}

void FormScheme::requestStarted(QWebEngineUrlRequestJob* job) {
    const QUrl address = job->requestUrl();
    if (address.path() != u"/") return serveFile(*job);
    FormSide* side = FormSide::numbered(address.query().section('=', 1).toInt());
    if (!side)
        job->fail(QWebEngineUrlRequestJob::UrlNotFound);
    else if (address == answerAddress(side->number))
        side->awaitAnswer(*job);
    else // the byte-order mark holds over any encoding that the page names
        reply(*job, "text/html", withBaseFolderAsAddress(side->html()).toUtf8().prepend(text::byteOrderMark));
}
