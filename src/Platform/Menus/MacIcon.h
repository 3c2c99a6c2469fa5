// Small pictures of menus, toolbars and lists.
#pragma once

#include "Foundation/FEObject.h"

#include <memory>
#include <string>

class MacBitmap;
class QIcon;

class MacIcon final : public FERefCountedObject
{
public:
    // By its name in the desktop's theme ("folder", "help-contents"); those that the program needs are there
    // without a theme too.
    explicit MacIcon(std::string const& name);
    ~MacIcon() override;

    // For the platform's own code.
    QIcon const& toolkitIcon() const { return *icon_; }

private:
    const std::unique_ptr<QIcon> icon_;
};
