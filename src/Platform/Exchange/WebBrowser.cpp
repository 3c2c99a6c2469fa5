#include "Platform/Exchange/WebBrowser.h"

#include <algorithm>
#include <QDesktopServices>
#include <QUrl>

bool IsWebAddress(std::string_view text)
{
    constexpr std::string_view schemes[] = {"http://", "https://", "ftp://", "mailto:"};
    return std::ranges::any_of(schemes, [&](std::string_view scheme) { return text.starts_with(scheme); });
}

bool OpenInBrowser(std::string const& address)
{
    return IsWebAddress(address) && QDesktopServices::openUrl(QUrl(QString::fromStdString(address)));
}
