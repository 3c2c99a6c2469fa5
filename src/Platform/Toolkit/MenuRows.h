// The menus of a window, in as many rows as they need: with large letters or in a small window none hides.
// For the sources of this folder only.
#pragma once

#include <QPointer>
#include <QWidget>
#include <vector>

class QMenu;

class MenuRows final : public QWidget
{
public:
    MenuRows(QWidget& window, std::vector<QMenu*> menus);
    ~MenuRows() override;

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    void openFirst();
    // There they keep their keys, and come when the mouse touches the top of the window.
    void setBehindContent(bool isBehind);
    bool isBehindContent() const { return isBehind_; }

protected:
    void leaveEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    class Row;
    class TopEdge;

    std::vector<std::vector<QMenu*>> divide(int width) const;
    // The row in that direction; null at the ends.
    Row* beside(Row const& row, int direction) const;

    void goBehind();
    void showForPointer();
    void goBehindSoon();

    const std::vector<QMenu*> menus_;
    std::vector<Row*> rows_; // never none
    QPointer<QWidget> edge_; // the window's, which may go first
    bool isBehind_ = false;
    // Asked for with each look at the content's place.
    mutable int measuredWidth_ = -1, measuredHeight_ = 0;
};
