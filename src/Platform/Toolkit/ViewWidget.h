// The toolkit's side of a view. For the sources of this folder only.
#pragma once

#include "Platform/DesktopView.h"

#include <QWidget>

class ViewWidget final : public QWidget
{
public:
    ViewWidget(DesktopView& view, QWidget* parent);

    DesktopView* view() const { return view_; }
    // The view is gone; the widget waits for its end.
    void detach() { view_ = nullptr; }

    // The innermost view that holds the widget.
    static DesktopView* viewOf(QWidget* widget);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    bool pass(DesktopEvent& event) const;
    // Answers whether the event belongs to a drag.
    bool passDrag(QEvent& event) const;
    void configure();
    bool isInputMethodOff() const;
    bool typesFormula() const;
    // Answers whether the key is used up.
    bool joinsDeadKey(QKeyEvent const& press);

    DesktopView* view_;
    bool isHovered_ = false; // the view has heard of the mouse
};
