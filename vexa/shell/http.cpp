#include "vexa/shell/http.h"

#include "vexa/shell/application.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace vexa {

constexpr qint64 maxPageSize = 4 << 20;

void HttpGetToString(const std::string& address, QObject& receiver,
                     std::function<void(std::optional<std::string>)> done) {
    const QUrl url = QUrl::fromEncoded(QByteArray::fromStdString(address));
    const bool isWeb = url.scheme() == "http" || url.scheme() == "https";
    auto* session = new QNetworkAccessManager(&receiver);
    QNetworkRequest request(isWeb ? url : QUrl());
    request.setHeader(QNetworkRequest::UserAgentHeader, "VEXA");
    request.setRawHeader("Cache-Control", "no-cache");
    QNetworkReply* reply = session->get(request);
    QTimer::singleShot(std::chrono::seconds(30), reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::readyRead, [reply] {
        if (reply->bytesAvailable() > maxPageSize) QTimer::singleShot(0, reply, &QNetworkReply::abort);
    });
    QObject::connect(reply, &QNetworkReply::finished, &receiver, [=] {
        session->deleteLater();
        std::optional<std::string> page;
        if (reply->error() == QNetworkReply::NoError && reply->bytesAvailable() <= maxPageSize) {
            page = reply->readAll().toStdString();
            std::erase_if(*page, [](char c) { return c == '\r' || c == '\n'; });
        }
        app().attempt([&] { done(std::move(page)); });
    });
}

}
