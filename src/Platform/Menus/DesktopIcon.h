// Small pictures of menus, toolbars and lists.
#pragma once

#include "Foundation/CountedObject.h"

#include <memory>
#include <string>

class PixelBuffer;
class QIcon;

class DesktopIcon final : public CountedObject
{
public:
    // By its name in the desktop's theme ("folder", "help-contents"); those that the program needs are there
    // without a theme too.
    explicit DesktopIcon(std::string const& name);
    ~DesktopIcon() override;

    // For the platform's own code.
    QIcon const& toolkitIcon() const { return *icon_; }

private:
    const std::unique_ptr<QIcon> icon_;
};
