#include "Platform/Exchange/WebBrowser.h"

#include <algorithm>
#include <QDesktopServices>
#include <QUrl>
#include <QUrlQuery>

bool IsWebAddress(std::string_view text)
{
    constexpr std::string_view schemes[] = {"http://", "https://", "ftp://", "mailto:"};
    return std::ranges::any_of(schemes, [&](std::string_view scheme) { return text.starts_with(scheme); });
}

std::string LetterWithoutFiles(std::string const& address)
{
    constexpr std::string_view harmless[] = {"to", "cc", "bcc", "subject", "body"};
    QUrl letter(QString::fromStdString(address));
    QUrlQuery kept;
    for (auto const& [field, value] : QUrlQuery(letter).queryItems(QUrl::FullyEncoded))
        if (std::ranges::find(harmless, field.toLower().toStdString()) != std::end(harmless))
            kept.addQueryItem(field, value);
    letter.setQuery(kept);
    return letter.toString(QUrl::FullyEncoded).toStdString();
}

bool OpenInBrowser(std::string const& address)
{
    if (!IsWebAddress(address))
        return false;
    const std::string opened = address.starts_with("mailto:") ? LetterWithoutFiles(address) : address;
    return QDesktopServices::openUrl(QUrl(QString::fromStdString(opened)));
}
