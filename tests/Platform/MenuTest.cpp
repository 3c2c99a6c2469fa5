// Menus, toolbars and lists on real windows.
#include "Platform/Waiting.h"

#include "Foundation/System/MainLoop.h"
#include "Options/CommandNumbers.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Lists/DesktopListView.h"
#include "Platform/Menus/DesktopToolbar.h"

#include <gtest/gtest.h>
#include <QAbstractSlider>
#include <QApplication>
#include <QColumnView>
#include <QMenu>
#include <QMenuBar>
#include <QTest>
#include <QToolBar>
#include <QTreeView>

namespace {

constexpr Rect Place{1600, 1600, 1600 + 300 * 16, 1600 + 200 * 16};

int runs = 0;
constexpr auto countRun = [](CommandCall&) { return ++runs > 0; };
constexpr CommandHandler Handlers[] = {{CommandOrOption::Paste, countRun},
                                       {CommandOrOption::EvaluatorAbort, countRun}};

CountedRef<DesktopWindow> openWindow()
{
    [[maybe_unused]] static const bool isAdded = (AddCommandHandlers(Handlers), true);
    runs = 0;
    auto window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
    window->setVisible(true);
    window->select();
    runUntil([&] { return window->isActive(); });
    return window;
}

}

TEST(MenuTest, ServesKeysWhateverItsItemsShowedLast)
{
    const auto window = openWindow();
    const auto menu = CountedRef<DesktopMenu>::make(u"Edit");
    const int paste = menu->appendItem(u"Paste & More", {CommandOrOption::Paste});
    menu->setItemKey(paste, "Command-V");
    menu->setOpeningAction([&](DesktopMenu& opening) { opening.setItemEnabled(paste, false); });
    const CountedRef<DesktopMenu> menus[] = {menu};
    window->setMenus(menus);
    EXPECT_EQ(Place, window->globalContentBounds()) << "the menu bar takes nothing from the content";

    QTest::keyClick(window->toolkitWidget(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(1, runs);
    menu->toolkitMenu()->popup({200, 200});
    EXPECT_FALSE(menu->toolkitMenu()->actions()[0]->isEnabled());
    menu->toolkitMenu()->hide();
    QTest::keyClick(window->toolkitWidget(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(2, runs);
}

TEST(MenuTest, AKeyThatIsHeldStopsOneCalculation)
{
    const auto window = openWindow();
    const auto menu = CountedRef<DesktopMenu>::make(u"Edit");
    menu->setItemKey(menu->appendItem(u"Paste", {CommandOrOption::Paste}), "Command-V");
    menu->setItemKey(menu->appendItem(u"Abort", {CommandOrOption::EvaluatorAbort}), "Command-.");
    const CountedRef<DesktopMenu> menus[] = {menu};
    window->setMenus(menus);
    const auto runsOf = [&](Qt::Key key) {
        runs = 0;
        for (const bool isRepeated : {false, true, true})
            QTest::simulateEvent(window->toolkitWidget(), true, key, Qt::ControlModifier, {}, isRepeated);
        QTest::keyRelease(window->toolkitWidget(), key, Qt::ControlModifier);
        return runs;
    };
    EXPECT_EQ(3, runsOf(Qt::Key_V));
    EXPECT_EQ(1, runsOf(Qt::Key_Period));
}

TEST(MenuTest, HidesNoneInANarrowWindow)
{
    const auto window = openWindow();
    std::vector<CountedRef<DesktopMenu>> menus;
    for (char16_t const* const title : {u"File", u"Edit", u"Format", u"Evaluation", u"Palettes", u"Help"}) {
        menus.push_back(CountedRef<DesktopMenu>::make(title));
        menus.back()->appendItem(u"Paste", {CommandOrOption::Paste});
    }
    window->setMenus(menus);
    for (const int width : {120, 200, 900, 160}) {
        const Rect place{1600, 1600, 1600 + width * 16, 1600 + 200 * 16};
        window->moveTo({place.left, place.top});
        window->sizeTo(place.width(), place.height());
        EXPECT_EQ(place, window->globalContentBounds());
        qsizetype shown = 0;
        for (QMenuBar* const row : window->toolkitWidget()->findChildren<QMenuBar*>())
            for (QAction* const action : row->actions())
                shown += row->isVisible() && row->rect().contains(row->actionGeometry(action));
        EXPECT_EQ(qsizetype(menus.size()), shown) << width;
    }
    // Keys lead from row to row.
    QTest::keyClick(window->toolkitWidget(), Qt::Key_F10);
    for (std::size_t i = 0; i < menus.size(); ++i) {
        ASSERT_EQ(menus[i]->toolkitMenu(), QApplication::activePopupWidget()) << i;
        if (i + 1 < menus.size())
            QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Right);
    }
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Left);
    EXPECT_EQ(menus[menus.size() - 2]->toolkitMenu(), QApplication::activePopupWidget());
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    EXPECT_EQ(nullptr, QApplication::activePopupWidget());
}

TEST(MenuTest, ShortensTheNamesOfFilesInTheMiddle)
{
    const auto menu = CountedRef<DesktopMenu>::make(u"File");
    menu->appendItem(u"short & plain.nb");
    menu->appendItem(u"Begin " + std::u16string(240, u'x') + u" end.nb");
    const QList<QAction*> items = menu->toolkitMenu()->actions();
    EXPECT_EQ(items[0]->text(), "short && plain.nb");
    const QString shown = items[1]->text();
    EXPECT_TRUE(shown.startsWith("Begin ") && shown.endsWith(" end.nb")) << shown.toStdString();
    EXPECT_LT(shown.size(), 100);
}

TEST(MenuTest, PopsUpAndAnswersTheItem)
{
    const auto window = openWindow();
    const auto menu = CountedRef<DesktopMenu>::make();
    menu->appendItem(u"One", {CommandOrOption::Paste});
    menu->appendItem(u"");
    menu->appendItem(u"Two", {CommandOrOption::Paste});
    const auto press = [](std::vector<Qt::Key> keys) {
        GetMainLoop()->call([keys] {
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activePopupWidget(), key);
        });
    };
    press({Qt::Key_Down, Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(3, menu->popUpAtPoint({160, 160}, window.get()));
    press({Qt::Key_Escape});
    EXPECT_EQ(0, menu->popUpAtPoint({160, 160}, window.get()));
    EXPECT_EQ(0, runs) << "the command is the caller's to run";
}

// A scroll bar leaves arrows and pages to its owner, and tells where the thumb is.
TEST(ScrollBarTest, TellsItsOwnerWhatWasPressed)
{
    const auto window = openWindow();
    const auto bar =
        CountedRef<DesktopControl>::make(window.get(), Rect{0, 0, 240, 3200}, ControlKind::VerticalScrollBar);
    bar->setRange(0, 1000);
    bar->setSteps(100, 10);
    bar->setValue(500);
    std::vector<DesktopView::Part> parts;
    bar->setScrollAction([&](DesktopView::Part part) { parts.push_back(part); });
    auto* const slider = qobject_cast<QAbstractSlider*>(bar->controlWidget());
    slider->triggerAction(QAbstractSlider::SliderPageStepAdd);
    slider->triggerAction(QAbstractSlider::SliderSingleStepSub);
    EXPECT_EQ(500, bar->value());
    slider->setSliderDown(true);
    slider->setSliderPosition(700);
    EXPECT_EQ((std::vector{DesktopView::PageDown, DesktopView::UpArrow, DesktopView::Thumb}), parts);
    EXPECT_EQ(700, bar->value());
}

TEST(ToolbarTest, ShowsItsItemsAboveTheContent)
{
    const auto window = openWindow();
    const auto toolbar = CountedRef<DesktopToolbar>::make("test", true);
    toolbar->registerItem("paste", {.label = String(u"Paste"), .record = {CommandOrOption::Paste}});
    toolbar->registerItem("other", {.label = String(u"Other")});
    window->setToolbar(toolbar);
    EXPECT_EQ(Place, window->globalContentBounds());
    const auto action = [&] { return toolbar->toolkitToolbar()->actions()[0]; };
    action()->trigger();
    EXPECT_EQ(1, runs);

    toolbar->setItemShown("paste", false);
    EXPECT_EQ(std::vector<std::string>{"other"}, toolbar->items());
    toolbar->setItemShown("paste", true);
    EXPECT_EQ((std::vector<std::string>{"paste", "other"}), toolbar->items());
    window->showToolbar(false);
    EXPECT_EQ(Place, window->globalContentBounds());
    EXPECT_FALSE(window->isToolbarVisible());
}

namespace {

class NotingItem final : public ListItem
{
public:
    using ListItem::ListItem;
    void notify(ListNotification what) override { heard.push_back(what); }
    std::vector<ListNotification> heard;
};

}

TEST(ListTest, TellsItsRowsWhatTheUserDoes)
{
    const auto window = openWindow();
    const auto list = CountedRef<DesktopListView>::make(window.get(), window->contentBounds());
    const auto b = CountedRef<NotingItem>::make(u"b"), a = CountedRef<NotingItem>::make(u"a");
    const auto below = CountedRef<NotingItem>::make(u"below");
    list->addItem(b);
    list->addItem(a);
    list->addItem(below, b.get());
    list->setSorted(ListColumnTag);
    EXPECT_EQ(a.get(), list->itemAt(1));
    EXPECT_EQ(2, list->count());

    list->selectRow(b.get());
    EXPECT_EQ(std::vector<ListItem*>{b.get()}, list->selection());
    EXPECT_TRUE(b->heard.empty()) << "the program's own selection is not told";
    auto* const tree = list->widget()->findChild<QTreeView*>();
    QTest::keyClick(tree, Qt::Key_Up);
    EXPECT_EQ(std::vector{ListNotification::Deselected}, b->heard);
    EXPECT_EQ((std::vector{ListNotification::Selected, ListNotification::SelectionChanged}), a->heard);

    list->openItem(*b);
    EXPECT_TRUE(list->isOpen(*b));
    list->selectRow(below.get());
    list->removeItem(*b);
    EXPECT_EQ(1, list->count());
    EXPECT_EQ(nullptr, b->parent());
    list->removeAll();
    a->setColumnText(ListColumnTag, u"still mine");
}

TEST(ListTest, GoesThroughColumnsByKeys)
{
    const auto window = openWindow();
    const auto view = CountedRef<DesktopColumnView>::make(window.get(), window->contentBounds());
    const auto a = CountedRef<ListItem>::make(u"a"), line = CountedRef<ListItem>::make(u"-"),
               b = CountedRef<ListItem>::make(u"b"), below = CountedRef<ListItem>::make(u"below");
    line->setSelectable(false);
    const CountedRef<ListItem> rows[] = {a, line, b};
    view->addItems(rows);
    view->addItem(below, b.get());
    view->selectRow(a.get());
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(view->widget()->findChild<QColumnView*>(), key);
        return view->selectionPath();
    };
    using Path = std::vector<ListItem*>;
    EXPECT_EQ(Path{a.get()}, press(Qt::Key_Right)) << "with nothing below it";
    EXPECT_EQ(Path{b.get()}, press(Qt::Key_Down)) << "over the line";
    EXPECT_EQ((Path{b.get(), below.get()}), press(Qt::Key_Right));
    EXPECT_EQ((Path{b.get(), below.get()}), press(Qt::Key_Down));
    EXPECT_EQ(Path{b.get()}, press(Qt::Key_Left));
}

// Such as the page of the help, whichever topic was chosen.
TEST(ListTest, LetsTabReachWhatStandsBesideColumns)
{
    const auto window = openWindow();
    const auto field = CountedRef<DesktopControl>::make(window.get(), Rect{}, ControlKind::Field);
    const auto page = CountedRef<DesktopControl>::make(window.get(), Rect{}, ControlKind::TextArea);
    const auto view = CountedRef<DesktopColumnView>::make(window.get(), window->contentBounds());
    const auto a = CountedRef<ListItem>::make(u"a"), b = CountedRef<ListItem>::make(u"b"),
               below = CountedRef<ListItem>::make(u"below");
    view->addItem(a);
    view->addItem(b);
    view->addItem(below, b.get());
    QWidget* const columns = view->widget()->findChild<QColumnView*>();
    const auto next = [](QWidget* from) {
        from->setFocus();
        QTest::keyClick(from, Qt::Key_Tab);
        QTest::qWait(1);
        return from->window()->focusWidget();
    };
    for (ListItem* const chosen : {a.get(), b.get(), below.get()}) {
        view->selectRow(chosen);
        QTest::qWait(300); // the columns glide
        EXPECT_EQ(page->controlWidget(), next(field->controlWidget()));
        EXPECT_EQ(field->controlWidget(), next(columns));
    }
}

TEST(MenuTest, GivesAltALetterForEachTitle)
{
    const auto window = openWindow();
    const CountedRef<DesktopMenu> menus[] = {
        CountedRef<DesktopMenu>::make(u"File"), CountedRef<DesktopMenu>::make(u"Format"),
        CountedRef<DesktopMenu>::make(u"F & F"), CountedRef<DesktopMenu>::make(u"文件")};
    window->setMenus(menus);
    std::vector<QString> titles;
    for (CountedRef<DesktopMenu> const& menu : menus)
        titles.push_back(menu->toolkitMenu()->title());
    const std::vector<QString> expected = {"&File", "F&ormat", "F && F", "文件"};
    EXPECT_EQ(titles, expected);
}

// Whatever documents are called, and wherever they stand in the menu.
TEST(MenuTest, KeepsTheLettersThatHandsKnow)
{
    const auto window = openWindow();
    const auto menu = CountedRef<DesktopMenu>::make(u"File");
    const auto letters = [&](std::vector<MenuListItem> const& items) {
        menu->removeAll();
        menu->appendItems(items);
        Q_EMIT menu->toolkitMenu()->aboutToShow();
        std::vector<QString> titles;
        for (QAction const* const action : menu->toolkitMenu()->actions())
            titles.push_back(action->text());
        return titles;
    };
    const MenuListItem package{.title = String(u"Some Package")},
        save{.title = String(u"Save"), .letter = u'S'},
        course{.title = String(u"course.nb"), .isDocument = true}, close{.title = String(u"Close")};
    EXPECT_EQ((std::vector<QString>{"Some &Package", "&1 course.nb", "&2 course.nb", "&Save", "&Close"}),
              letters({package, course, course, save, close}));
}
