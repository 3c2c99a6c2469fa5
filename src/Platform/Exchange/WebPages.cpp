#include "Platform/Exchange/WebPages.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QUrl>

namespace {

constexpr int MillisecondsWithoutData = 30'000;
constexpr qint64 MostBytes = qint64(256) << 20;

std::unique_ptr<QNetworkReply> send(QNetworkAccessManager& manager, WebRequest const& request)
{
    QNetworkRequest sent(QUrl(QString::fromStdString(request.url)));
    sent.setTransferTimeout(MillisecondsWithoutData);
    if (request.method.empty() && request.body.empty())
        return std::unique_ptr<QNetworkReply>(manager.get(sent));
    sent.setHeader(QNetworkRequest::ContentTypeHeader, QStringLiteral("application/x-www-form-urlencoded"));
    const QByteArray method = QByteArray::fromStdString(request.method.empty() ? "POST" : request.method);
    return std::unique_ptr<QNetworkReply>(
        manager.sendCustomRequest(sent, method, QByteArray::fromStdString(request.body)));
}

}

std::optional<std::string> FetchWebPage(WebRequest const& request, std::stop_token stopped)
{
    if (!QCoreApplication::instance())
        return std::nullopt;
    QNetworkAccessManager manager;
    const std::unique_ptr<QNetworkReply> reply = send(manager, request);
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::downloadProgress, reply.get(),
                     [&](qint64 received, qint64) {
                         if (received > MostBytes || stopped.stop_requested())
                             reply->abort();
                     });
    if (!reply->isFinished())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    if (reply->error() != QNetworkReply::NoError)
        return std::nullopt;
    return reply->readAll().toStdString();
}

std::string ResolveURL(std::string const& page, std::string const& link)
{
    return QUrl(QString::fromStdString(page))
        .resolved(QUrl(QString::fromStdString(link)))
        .toString()
        .toStdString();
}

std::string PathOfFileURL(std::string const& url)
{
    return url.starts_with("file:///") ? QUrl(QString::fromStdString(url)).toLocalFile().toStdString()
                                       : std::string();
}
