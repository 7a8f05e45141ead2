#pragma once
// Where forms come from. Being local, the scheme lets them name files by their paths.
//   wevo://form/?page=3      the HTML of side 3
//   wevo://form/?answer=3    the answer to its call
//   wevo://form/home/a.css   a file

#include <QUrl>
#include <QWebEngineUrlSchemeHandler>

class FormScheme : public QWebEngineUrlSchemeHandler {
public:
    using QWebEngineUrlSchemeHandler::QWebEngineUrlSchemeHandler;

    static constexpr char name[] = "wevo";
    static void declare(); // before the first profile is made
    static QUrl pageAddress(int side);
    static QUrl answerAddress(int side);
    static void reply(QWebEngineUrlRequestJob& job, const QByteArray& type, const QByteArray& content);

    void requestStarted(QWebEngineUrlRequestJob* job) override;
};
