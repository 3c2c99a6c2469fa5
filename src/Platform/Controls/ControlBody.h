// The toolkit's widget inside a control: what the kinds have in common. For the platform's own sources only.
#pragma once

#include "Platform/Controls/DesktopControl.h"

#include <QObject>

class ControlBody
{
public:
    // Called when the user, not the program, has changed or used the control.
    using Tell = std::function<void(bool isDoubleClick)>;
    static std::unique_ptr<ControlBody> make(ControlKind kind, Tell tell);

    ControlBody() = default;
    virtual ~ControlBody() = default;
    ControlBody(ControlBody const&) = delete;
    ControlBody& operator=(ControlBody const&) = delete;

    virtual QWidget* widget() const { return nullptr; }
    virtual int value() const { return 0; }
    virtual void setValue(int) {}
    virtual void setRange(int, int) {}
    virtual void setSteps(int, int) {}
    virtual String text() const { return {}; }
    virtual void setText(std::u16string_view) {}
    virtual void selectText(int, int) {}
    virtual void setItems(std::span<const ControlItem>) {}
    virtual int itemCount() const { return 0; }
    virtual ControlItem item(int) const { return {}; }
    virtual void setScrollAction(DesktopControl::ScrollAction) {}

protected:
    // The control may end while it tells.
    void tell(bool isDoubleClick = false) const
    {
        if (const Tell copy = tell_)
            copy(isDoubleClick);
    }

    // Connections end with it; the widget may live a little longer.
    QObject context_;

private:
    Tell tell_;
};
