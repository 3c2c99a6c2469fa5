#include "Platform/Menus/MacIcon.h"

#include "Images/MacBitmap.h"

#include <QApplication>
#include <QIcon>
#include <QPixmap>
#include <QStyle>

namespace {

constexpr struct
{
    char const* name;
    QStyle::StandardPixmap fallback;
} KnownIcons[] = {
    {"folder", QStyle::SP_DirIcon},
    {"text-x-generic", QStyle::SP_FileIcon},
    {"configure", QStyle::SP_FileDialogDetailedView},
    {"help-contents", QStyle::SP_DialogHelpButton},
    {"document-print", QStyle::SP_FileDialogInfoView},
    {"go-previous", QStyle::SP_ArrowBack},
    {"go-next", QStyle::SP_ArrowForward},
    {"view-refresh", QStyle::SP_BrowserReload},
    {"process-stop", QStyle::SP_BrowserStop},
};

std::unique_ptr<QIcon> findIcon(std::string const& name)
{
    const QString themeName = QString::fromStdString(name);
    if (QIcon::hasThemeIcon(themeName))
        return std::make_unique<QIcon>(QIcon::fromTheme(themeName));
    for (auto const& known : KnownIcons)
        if (name == known.name)
            return std::make_unique<QIcon>(QApplication::style()->standardIcon(known.fallback));
    return std::make_unique<QIcon>();
}

}

MacIcon::MacIcon(std::string const& name) : icon_(findIcon(name))
{}

MacIcon::MacIcon(MacBitmap const& picture)
    : icon_(std::make_unique<QIcon>(QPixmap::fromImage(picture.image())))
{}

MacIcon::~MacIcon() = default;

bool MacIcon::isEmpty() const
{
    return icon_->isNull();
}
