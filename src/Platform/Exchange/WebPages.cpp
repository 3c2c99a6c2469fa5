#include "Platform/Exchange/WebPages.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <QAuthenticator>
#include <QCoreApplication>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>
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

// Tells each site once, and only what is meant for it.
void logIn(QUrl const& page, QAuthenticator& authenticator, std::vector<WebLogIn>& logIns, WebAnswer& answer)
{
    constexpr auto onlySite =
        QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment;
    const std::string site = page.toString(onlySite).toStdString();
    const auto known = std::ranges::find(logIns, site, &WebLogIn::site);
    if (known == logIns.end()) {
        answer.askingSite = site;
        answer.room = authenticator.realm().toStdString();
        return;
    }
    authenticator.setUser(QString::fromStdString(known->name));
    authenticator.setPassword(QString::fromStdString(known->password));
    logIns.erase(known);
}

}

WebAnswer FetchWebPage(WebRequest const& request, std::stop_token stopped)
{
    WebAnswer answer;
    if (!QCoreApplication::instance())
        return answer;
    QNetworkAccessManager manager;
    std::vector<WebLogIn> logIns = request.logIns;
    QObject::connect(&manager, &QNetworkAccessManager::authenticationRequired, &manager,
                     [&](QNetworkReply* asking, QAuthenticator* authenticator) {
                         logIn(asking->url(), *authenticator, logIns, answer);
                     });
    const std::unique_ptr<QNetworkReply> reply = send(manager, request);
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::downloadProgress, reply.get(),
                     [&](qint64 received, qint64) {
                         if (received <= MostBytes)
                             return;
                         answer.error = std::strerror(EFBIG);
                         reply->abort();
                     });
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, reply.get(), [&] {
        if (stopped.stop_requested())
            reply->abort();
    });
    watch.start(50);
    if (!reply->isFinished())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    answer.url = reply->url().toString().toStdString();
    if (reply->error() == QNetworkReply::NoError)
        answer.page = reply->readAll().toStdString();
    else if (answer.error.empty() && !stopped.stop_requested())
        answer.error = reply->errorString().toStdString();
    return answer;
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
