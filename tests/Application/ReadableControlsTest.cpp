// What screen readers get of the controls in a notebook, by way of the toolkit.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/SpokenControls.h"
#include "Controls/ControlBox.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/RandomNotebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/Toolkit/ReadableView.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <map>
#include <QAccessible>
#include <QApplication>
#include <QMenu>
#include <QMetaEnum>
#include <QStringList>
#include <QTimer>
#include <QWidget>

namespace {

std::string told(QAccessibleInterface* control)
{
    QAccessibleValueInterface* const number = control->valueInterface();
    const QAccessible::State state = control->state();
    const QStringList parts = {QMetaEnum::fromType<QAccessible::Role>().valueToKey(control->role()),
                               control->text(QAccessible::Name),
                               number ? number->currentValue().toString() : control->text(QAccessible::Value),
                               state.checked ? QStringLiteral("on") : QString(),
                               state.focused ? QStringLiteral("focused") : QString()};
    return parts.join(QLatin1Char('|')).toStdString();
}

}

TEST(ReadableControls, HaveRolesNamesValuesAndActions)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"\"length\"", SliderBox[0.5, {0, 1, 0.25}], CheckboxBox[False], "agreed", )"
        R"(ButtonBox["Send"], "name", InputFieldBox["Ann", String], PopupMenuBox[2, {1 -> "one", 2 -> "two"}], )"
        R"(SliderBox[Dynamic[speed$$]], GraphicsBox[LineBox[{{0, 0}, {1, 2}}]], "1.5"}]], "Output"])");
    ServeScreenReaders();
    notebook->filePath = "/Form.nb"; // without a name there is nothing to tell
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    QApplication::processEvents(); // brings the keys
    window->view().update();
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    QAccessibleInterface* const view = QAccessible::queryAccessibleInterface(window->view().widget());
    ASSERT_TRUE(view);
    const auto all = [view] {
        std::vector<std::string> controls;
        for (int i = 0; i < view->childCount(); ++i)
            controls.push_back(told(view->child(i)));
        return controls;
    };
    ASSERT_EQ(view->childCount(), 6) << view->text(QAccessible::Name).toStdString();
    EXPECT_EQ(all(),
              (std::vector<std::string>{"Slider|length|0.5||", "CheckBox|agreed|||", "Button|Send|||",
                                        "EditableText|name|Ann||", "ComboBox||two||", "Slider|speed|0||"}));
    EXPECT_EQ(view->text(QAccessible::Value).toStdString(),
              "length 0.5  \u2610 agreed Send name Ann  two   1.5");

    view->child(0)->actionInterface()->doAction(QAccessibleActionInterface::increaseAction());
    view->child(1)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_EQ(told(view->child(0)), "Slider|length|0.75||");
    EXPECT_EQ(told(view->child(1)), "CheckBox|agreed||on|focused");
    EXPECT_EQ(view->focusChild(), view->child(1));
    view->child(0)->valueInterface()->setCurrentValue(0.3);
    EXPECT_EQ(told(view->child(0)), "Slider|length|0.25||focused");

    view->child(3)->actionInterface()->doAction(QAccessibleActionInterface::setFocusAction());
    QAccessibleTextInterface* const typed = view->child(3)->textInterface();
    ASSERT_TRUE(typed);
    int start = -1, end = -1;
    typed->selection(0, &start, &end);
    EXPECT_EQ(typed->text(start, end).toStdString(), "Ann");
    EXPECT_EQ(view->child(4)->textInterface()->text(0, 99).toStdString(), "two");

    // Whoever presses a button is done in the field.
    test::runNotebookSteps(*notebook, "\"Bob\"");
    view->child(1)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_NE(test::cellsText(*notebook).find("InputFieldBox[\"Bob\""), std::string::npos)
        << test::cellsText(*notebook);

    for (QString const& text : {QStringLiteral("Zo\u00EB"), QString(), QStringLiteral("Ann Lee")}) {
        view->child(3)->setText(QAccessible::Value, text);
        EXPECT_EQ(view->child(3)->text(QAccessible::Value), text);
    }
    QAccessibleEditableTextInterface* const writer = view->child(3)->editableTextInterface();
    ASSERT_TRUE(writer);
    writer->deleteText(0, 4);
    writer->insertText(3, QStringLiteral("-Ann"));
    EXPECT_EQ(told(view->child(3)), "EditableText|name|Lee-Ann||focused");
    EXPECT_FALSE(view->child(4)->editableTextInterface());
}

// Readers ask each once for its role and name.
TEST(ReadableControls, AreOthersInOtherCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{CheckboxBox[False], "soup", CheckboxBox[False], "bread"}]], "Output"], )"
        R"(Cell[BoxData[RowBox[{ButtonBox["soup"], CheckboxBox[True], "sure"}]], "Output"])");
    ServeScreenReaders();
    notebook->filePath = "/Form.nb";
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    window->view().update();
    QAccessibleInterface* const view = QAccessible::queryAccessibleInterface(window->view().widget());
    std::map<QAccessible::Id, std::string> heard;
    for (Cell* const cell : {notebook->cells.first(), notebook->cells.last(), notebook->cells.first()}) {
        SelectContent(*notebook, *cell, 0, 0);
        ASSERT_EQ(view->childCount(), 2);
        for (int i = 0; i < 2; ++i) {
            QAccessibleInterface* const control = view->child(i);
            const std::string present =
                std::to_string(control->role()) + control->text(QAccessible::Name).toStdString();
            EXPECT_EQ(heard.emplace(QAccessible::uniqueId(control), present).first->second, present);
        }
        QApplication::processEvents();
    }
}

TEST(ReadableControls, HaveNamesForWhatIsOnlyDrawn)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{PopupMenuBox[1, {1 -> "\"one\"", 2 -> FractionBox["x", "2"]}], )"
        R"(TooltipBox[ButtonBox[SqrtBox["\[SelectionPlaceholder]"]], "\"square root\""]}]], "Output"])");
    ServeScreenReaders();
    notebook->filePath = "/Form.nb";
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    window->view().update();
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    QAccessibleInterface* const view = QAccessible::queryAccessibleInterface(window->view().widget());
    EXPECT_EQ(told(view->child(1)), "Button|square root|||");

    QStringList choices;
    QTimer looking;
    QObject::connect(&looking, &QTimer::timeout, [&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu)
            return;
        for (QAction const* const choice : menu->actions())
            if (choice->isVisible())
                choices.push_back(choice->text());
        looking.stop();
        menu->close();
    });
    looking.start(1);
    view->child(0)->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    for (int i = 0; i < 1000 && looking.isActive(); ++i)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(choices, QStringList({QStringLiteral("one"), QStringLiteral("x/2")}));
}

TEST(ReadableControls, HaveTheNamesThatStandBesideThemInTables)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GridBox[{{"\"Lunch\"", "\"\""}, {CheckboxBox[False], "\"with soup\""}, )"
        R"({"\"Name\"", InputFieldBox["Ann", String]}, {OpenerBox[Dynamic[open$$]], "\"\""}, )"
        R"({OpenerBox[Dynamic[open$$[[2, 1]]]], "\"\""}, )"
        R"({"\"Dice\"", RowBox[{SliderBox[Dynamic[d$$]], InputFieldBox[Dynamic[d$$], Number]}]}, )"
        R"({"\"a hint\"", "\"\""}}]], "Output"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    std::vector<std::u16string> names;
    for (ReadableControl const& control : ControlsAtCaret(*notebook))
        names.push_back(control.name);
    EXPECT_EQ(names,
              (std::vector<std::u16string>{u"with soup", u"Name", u"open", u"open 2 1", u"Dice", u"Dice"}));
}

TEST(ReadableControls, HaveTheFormulaThatStandsBeforeThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GridBox[{{RowBox[{"2", FractionBox["1", "6"], "+", FractionBox["2", "5"], "=", )"
        R"(InputFieldBox[Dynamic[a$$], String]}]}, {RowBox[{SuperscriptBox["3", "4"], "=", )"
        R"(InputFieldBox[Dynamic[b$$], String]}]}}]], "Output"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    std::vector<std::u16string> names;
    for (ReadableControl const& control : ControlsAtCaret(*notebook))
        names.push_back(control.name);
    EXPECT_EQ(names, (std::vector<std::u16string>{u"2 1/6+2/5=", u"3^4="}));
}

TEST(ReadableControls, HaveTheNameAboveThemWhereThatIsOne)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GridBox[{{"\"Town\""}, {PopupMenuBox[Dynamic[a$$], {1 -> "1"}]}, )"
        R"({DynamicBox[x, CachedValue -> "5"]}, {PopupMenuBox[Dynamic[level$$], {1 -> "1"}]}, )"
        R"({DynamicBox[x, CachedValue -> "\"bread\""]}, {InputFieldBox[Dynamic[a$$], String]}, )"
        R"({GridBox[{{"7", "8"}}]}, {InputFieldBox[Dynamic[note$$], String]}}]], "Output"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    std::vector<std::u16string> names;
    for (ReadableControl const& control : ControlsAtCaret(*notebook))
        names.push_back(control.name);
    EXPECT_EQ(names, (std::vector<std::u16string>{u"Town", u"level", u"bread", u"note"}));
}

TEST(ReadableControls, SetAnAnimatorAsTheyDoASlider)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData[AnimatorBox[2, {0, 10, 1}, PausedTime -> 1]], "Output"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    SetSliderAtCaret(*notebook, 0, 7);
    EXPECT_EQ(ControlsAtCaret(*notebook).front().number, 7);
}

// Whatever was used before it in the same cell.
TEST(ReadableControls, ShowTheCaretWhereItIs)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GridBox[{{SliderBox[0.5], InputFieldBox["Ann", String]}}]], "Output"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    window->view().update();
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    const Rect slider = ControlsAtCaret(*notebook).at(0).area, field = ControlsAtCaret(*notebook).at(1).area;
    const auto press = [&](Rect const& area) {
        const Point middle{(area.left + area.right) / 2 / FixCoordsPerPoint,
                           (area.top + area.bottom) / 2 / FixCoordsPerPoint};
        test::runNotebookSteps(*notebook, "@1:" + std::to_string(middle.x) + "," + std::to_string(middle.y));
    };
    press(slider);
    press(field);
    const CellScope scope(*notebook->cells.first());
    const Rect caret = scope.shown().selectionRect(*notebook->selection.content);
    EXPECT_GE(caret.left, field.left) << "the slider ends at " << slider.right;
    EXPECT_LE(caret.right, field.right);
}

namespace {

// What somebody knows of the controls who asks once, and again where he is told of a change.
class Listener
{
public:
    explicit Listener(QAccessibleInterface& view) : view(view)
    {
        known.clear();
        ReadEventsInstead(hear);
        faults();
    }
    ~Listener() { ReadEventsInstead(nullptr); }

    std::string faults()
    {
        std::string faults;
        int focused = view.state().focused;
        for (int i = 0; i < view.childCount(); ++i) {
            QAccessibleInterface* const control = view.child(i);
            focused += control->state().focused;
            const std::string present = shownBy(control),
                              heard =
                                  known.try_emplace(QAccessible::uniqueId(control), present).first->second;
            if (heard != present)
                faults += heard + " for " + present + "\n";
        }
        return focused == 1 ? faults : faults + std::to_string(focused) + " have the keys\n";
    }

private:
    // Texts are asked for where they are read.
    static std::string shownBy(QAccessibleInterface* control)
    {
        const QAccessible::State state = control->state();
        return control->text(QAccessible::Name).toStdString() + (state.checked ? " on" : "") +
               (state.disabled ? " disabled " : " ") +
               (control->textInterface() ? "" : control->text(QAccessible::Value).toStdString());
    }
    static void hear(QAccessibleEvent& event)
    {
        // Those of the view itself have an object.
        const auto found = event.object() ? known.end() : known.find(event.uniqueId());
        if (found != known.end())
            found->second = shownBy(event.accessibleInterface());
    }

    QAccessibleInterface& view;
    static inline std::map<QAccessible::Id, std::string> known;
};

int countControls(Cell& cell)
{
    const CellScope scope(cell);
    int count = 0;
    FindInTree(scope.shown().boxTree(), [&](Box& box) {
        count += AsControl(&box) && !box.is(BoxTypeNumber::DynamicModuleBox);
        return false;
    });
    return count;
}

}

TEST(ReadableControls, RandomUseIsHeardAsItShows)
{
    constexpr char const* controls[] = {
        "SliderBox[Dynamic[n$$], {0, 5, 1}]",
        "SliderBox[Dynamic[n$$], {0, 5, 1}, Enabled -> Dynamic[b$$]]",
        "ProgressIndicatorBox[Dynamic[n$$], {0, 5}]",
        "CheckboxBox[Dynamic[b$$]]",
        "CheckboxBox[Dynamic[b$$], Enabled -> False]",
        "OpenerBox[Dynamic[b$$]]",
        "RadioButtonBox[Dynamic[n$$], {2}]",
        "SetterBox[Dynamic[n$$], {3}, \"three\"]",
        "TogglerBox[Dynamic[n$$], {1 -> \"one\", 2 -> \"two\", 3 -> \"three\"}]",
        "InputFieldBox[Dynamic[n$$], Number]",
        "InputFieldBox[Dynamic[s$$], String]",
        "Slider2DBox[Dynamic[p$$]]",
        "PopupMenuBox[Dynamic[n$$], {1 -> \"one\", 2 -> \"two\"}, Enabled -> False]",
        "ButtonBox[\"go\", Enabled -> Dynamic[b$$]]",
    };
    constexpr char const* keys[] = {"Tab",  "Tab", "Tab",  "Shift-Tab", "Left",   "Right",     "Up",
                                    "Down", "End", "Home", "Space",     "Return", "Backspace", "5"};
    ServeScreenReaders();
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 8);
    for (unsigned seed = start; seed < end && !testing::Test::HasFailure(); ++seed) {
        std::mt19937 random(seed);
        const auto any = [&](auto const& list) { return list[random() % std::size(list)]; };
        std::string rows;
        for (unsigned i = 0, count = 2 + random() % 6; i < count; ++i)
            rows += std::string(i ? ", " : "") + "{\"\\\"row " + std::to_string(i) + "\\\"\", " +
                    any(controls) + "}";
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            "Cell[BoxData[DynamicModuleBox[{n$$ = 2, b$$ = True, s$$ = \"ab\", p$$ = {0.5, 0.5}}, GridBox[{" +
            rows + "}]]], \"Output\"]");
        notebook->filePath = "/Form.nb";
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        QApplication::processEvents();
        window->view().update();
        SelectContent(*notebook, *notebook->cells.first(), 0, 0);
        QAccessibleInterface* const view = QAccessible::queryAccessibleInterface(window->view().widget());
        ASSERT_EQ(view->childCount(), countControls(*notebook->cells.first())) << rows;
        Listener listener(*view);
        std::string trace = "SEED=" + std::to_string(seed) + " " + rows + "\n";
        for (int step = 0; step < 15 && notebook->selection.content; ++step) {
            char const* const key = any(keys);
            trace += std::string(key) + " ";
            DesktopEvent event = KeyPress(key);
            window->view().handleEvent(event);
            QApplication::processEvents();
            window->view().update();
            ASSERT_EQ(listener.faults(), "") << trace;
        }
    }
}
