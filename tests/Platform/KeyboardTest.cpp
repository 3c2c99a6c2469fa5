// Keys as keyboards of many countries have them.
#include "Platform/Waiting.h"

#include "Foundation/System/MainLoop.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"
#include "Platform/Menus/DesktopMenu.h"
#include "Platform/Toolkit/DeadKeys.h"
#include "Platform/Toolkit/InputQueue.h"

#include <gtest/gtest.h>
#include <memory>
#include <QFile>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QShortcut>
#include <QTemporaryDir>
#include <QTest>
#include <QWidget>
#include <QWindow>
#include <utility>

// How the desktop's keys come: they wait until all that it has sent is read.
QT_BEGIN_NAMESPACE
class Q_GUI_EXPORT QWindowSystemInterface
{
public:
    struct AsynchronousDelivery;
    template <class Delivery>
    static bool handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                               QString const& text, bool isRepeated, ushort count);
};
QT_END_NAMESPACE

namespace {

class TypedView final : public DrawnView
{
public:
    using DrawnView::DrawnView;
    std::u16string text;
    bool isFormula = false;

    bool acceptsFocus() const override { return true; }
    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::InputMethodPosition)
            event.setParameter(EventParameter::IsFormula, isFormula);
        if (event.kind != EventKind::KeyDown && event.kind != EventKind::TextTyped)
            return true;
        text += event.text.view();
        return event.modifiers == 0;
    }
};

class Keyboard : public testing::Test
{
protected:
    void SetUp() override
    {
        window->setVisible(true);
        window->select();
        window->setFocus(view.get());
        ASSERT_TRUE(runUntil([&] { return window->isActive() && QGuiApplication::focusObject(); }));
        runFor(20);
    }

    const CountedRef<DesktopWindow> window = CountedRef<DesktopWindow>::make(
        WindowClass::Document, StandardWindowAttributes, Rect{0, 0, 3200, 1600});
    const CountedRef<TypedView> view = CountedRef<TypedView>::make(window.get(), window->contentBounds());
};

}

// Questions that come meanwhile take no keys.
TEST_F(Keyboard, TellsWritingFromCommands)
{
    struct
    {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        bool isWriting;
    } const cases[] = {{Qt::Key_A, {}, true},
                       {Qt::Key_Return, Qt::ShiftModifier, false},
                       {Qt::Key_A, Qt::ShiftModifier, true},
                       {Qt::Key_Left, {}, true},
                       {Qt::Key_A, Qt::AltModifier, false}};
    QWindow* const desktop = window->toolkitWidget()->windowHandle();
    for (auto const& each : cases) {
        QTest::keyClick(desktop, each.key, each.modifiers);
        EXPECT_EQ(IsUserWriting(), each.isWriting) << each.key;
    }
    QTest::keyClick(desktop, Qt::Key_A);
    QTest::mouseClick(desktop, Qt::LeftButton, {}, {20, 20});
    EXPECT_FALSE(IsUserWriting());
}

TEST_F(Keyboard, LeavesComposedTextAndShortcutsInTheirPlace)
{
    QWidget* const widget = window->toolkitWidget();
    const QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_R), widget, [&] { view->text += u'!'; });
    const auto press = [&](int key, QString const& text, Qt::KeyboardModifiers modifiers = {}) {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
            QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::AsynchronousDelivery>(
                widget->windowHandle(), type, key, modifiers, text, false, 1);
    };
    press(Qt::Key_A, QStringLiteral("a"));
    press(Qt::Key_Dead_Circumflex, {});
    press(Qt::Key_Space, QStringLiteral(" ")); // as people type that sign elsewhere
    press(Qt::Key_Space, QStringLiteral(" "));
    QInputMethodEvent composed;
    composed.setCommitString(QStringLiteral("\u00ea"));
    QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
    press(Qt::Key_2, QStringLiteral("2"));
    press(Qt::Key_R, {}, Qt::ControlModifier);
    press(Qt::Key_3, QStringLiteral("3"));
    runFor(100);
    EXPECT_EQ(u"a^ \u00ea2!3", view->text);
}

// The desktop goes on sending keys to the old one until it has changed over.
TEST_F(Keyboard, IsForTheWindowThatAShortcutBringsUp)
{
    const CountedRef<DesktopWindow> next = CountedRef<DesktopWindow>::make(
        WindowClass::Document, StandardWindowAttributes, Rect{0, 0, 3200, 1600});
    const CountedRef<TypedView> typedNext = CountedRef<TypedView>::make(next.get(), next->contentBounds());
    QWidget* const widget = window->toolkitWidget();
    const QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_R), widget, [&] {
        next->setVisible(true);
        next->select();
        next->setFocus(typedNext.get());
    });
    const auto press = [&](int key, QString const& text, Qt::KeyboardModifiers modifiers = {}) {
        QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::AsynchronousDelivery>(
            widget->windowHandle(), QEvent::KeyPress, key, modifiers, text, false, 1);
    };
    press(Qt::Key_A, QStringLiteral("a"));
    press(Qt::Key_R, {}, Qt::ControlModifier);
    press(Qt::Key_B, QStringLiteral("b"));
    press(Qt::Key_C, QStringLiteral("c"));
    runFor(100);
    EXPECT_EQ(u"a", view->text);
    EXPECT_EQ(u"bc", typedNext->text);
}

// As Korean ones do: a click elsewhere settles the syllable, and they do it again.
// Who knows the menu types on at once.
TEST_F(Keyboard, WaitsForWhatAChoiceFromAMenuMakes)
{
    const auto menu = CountedRef<DesktopMenu>::make();
    menu->appendItem(u"One");
    GetMainLoop()->call([&] {
        for (auto const& [key, text] : {std::pair{Qt::Key_Return, "\r"}, std::pair{Qt::Key_A, "a"}})
            QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::AsynchronousDelivery>(
                window->toolkitWidget()->windowHandle(), QEvent::KeyPress, key, {}, QLatin1String(text),
                false, 1);
    });
    view->text += menu->popUpWhileTyping({160, 160}, *window) == 1 ? u"One" : u"none";
    runFor(20);
    EXPECT_EQ(u"Onea", view->text);
}

TEST_F(Keyboard, TakesTextOfResetInputMethodsOnce)
{
    const auto compose = [](QString const& open, QString const& settled) {
        QInputMethodEvent composed(open, {});
        composed.setCommitString(settled);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
    };
    const QString syllable = QStringLiteral("\uD55C");
    ResetInputMethod(u"\uD55C");
    compose({}, {});
    compose({}, syllable);
    EXPECT_EQ(u"", view->text);
    compose({}, syllable);
    EXPECT_EQ(u"\uD55C", view->text);
    ResetInputMethod(u"\uD55C");
    compose(syllable, {});
    compose({}, syllable);
    EXPECT_EQ(u"\uD55C\uD55C", view->text) << "typed anew";
}

// Also of keys that came all at once, and of those that had to wait.
TEST_F(Keyboard, KeepsDeadKeysThatMakeNoLetter)
{
    constexpr quint32 DeadAcute = 0xfe51, Shift = 0xffe1, KeyOfSign = 48, KeyOfShift = 50, KeyOfF = 41,
                      KeyOfLetter = 34;
    const auto typeBehindDeadKey = [&](quint32 time, quint32 pause, int key, QString const& text) {
        quint32 at = time;
        for (auto const& [sign, number] :
             {std::pair{quint32('f'), KeyOfF}, std::pair{DeadAcute, KeyOfSign}, std::pair{Shift, KeyOfShift},
              std::pair{quint32('['), KeyOfLetter}})
            DeadKeys::shared().follow(sign, number, at += pause);
        const auto press = [&](int pressed, quint32 number, QString const& typed, quint32 when) {
            QKeyEvent event(QEvent::KeyPress, pressed, Qt::NoModifier, number, 0, 0, typed);
            event.setTimestamp(when);
            InputQueue::shared().pass(window->toolkitWidget()->windowHandle(), event);
        };
        press(Qt::Key_F, KeyOfF, QStringLiteral("f"), time + pause);
        press(key, KeyOfLetter, text, at);
        press(key, KeyOfLetter, text, at + 1);
    };
    typeBehindDeadKey(100, 1, Qt::Key_BracketLeft, QStringLiteral("["));
    typeBehindDeadKey(200, 0, Qt::Key_BracketLeft, QStringLiteral("["));
    typeBehindDeadKey(300, 1, Qt::Key_Backspace, {});
    EXPECT_EQ(u"f'[[f'[[f'", view->text);
}

// Typed ahead, they were read where formulas stood, or come where no input method is on.
TEST_F(Keyboard, KnowsTheRulesOfTheUserWithoutHisDisk)
{
    const QByteArray home = qgetenv("HOME"), settings = qgetenv("XDG_CONFIG_HOME");
    const auto kept = [] {
        qunsetenv("XCOMPOSEFILE");
        KeepCompositions();
        QFile file(qEnvironmentVariable("XCOMPOSEFILE"));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    };
    {
        const QTemporaryDir folder;
        qputenv("HOME", folder.path().toLocal8Bit());
        qputenv("XDG_CONFIG_HOME", folder.path().toLocal8Bit());
        EXPECT_EQ(kept(), "include \"%L\"\n");
        const QByteArray rule = "<Multi_key> <q> : \"Q\"\n";
        QFile own(folder.filePath(QStringLiteral(".XCompose")));
        ASSERT_TRUE(own.open(QFile::WriteOnly) && own.write(rule) && own.flush());
        EXPECT_EQ(kept(), rule);
    }
    qunsetenv("XCOMPOSEFILE");
    qputenv("HOME", home);
    if (settings.isNull())
        qunsetenv("XDG_CONFIG_HOME");
    else
        qputenv("XDG_CONFIG_HOME", settings);
}

TEST_F(Keyboard, JoinsDeadKeysThatComeAsKeys)
{
    const auto type = [&](int key, QString const& text) {
        QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, text);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &press);
    };
    for (const bool isFormula : {false, true}) {
        view->isFormula = isFormula;
        for (char const* const letter : {"e", "k", " "}) {
            type(Qt::Key_Dead_Circumflex, {});
            type(Qt::Key_Shift, {});
            type(QChar::toUpper(uint(*letter)), QString::fromLatin1(letter));
        }
    }
    EXPECT_EQ(u"\u00EA^k^^e^k^", view->text);
}

// What is typed ahead is composed where a text stands, and may be for the formula behind it.
TEST_F(Keyboard, TakesComposedPowersApartInFormulas)
{
    constexpr quint32 DeadCircumflex = 0xfe52, KeyOfSign = 49, KeyOfLetter = 38;
    const auto compose = [] {
        QInputMethodEvent composed;
        composed.setCommitString(QStringLiteral("\u00E2"));
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composed);
    };
    for (const bool isFormula : {false, true}) {
        view->isFormula = isFormula;
        DeadKeys::shared().follow(DeadCircumflex, KeyOfSign, 400);
        DeadKeys::shared().follow('a', KeyOfLetter, 401);
        compose();
        compose(); // without a dead key
    }
    EXPECT_EQ(u"\u00E2\u00E2^a\u00E2", view->text);
}

TEST_F(Keyboard, HasDigitsForShortcutsWhereTheyNeedShift)
{
    const QShortcut shortcut(QKeySequence(Qt::ALT | Qt::Key_7), window->toolkitWidget(),
                             [&] { view->text += u'!'; });
    constexpr quint32 KeyOfSeven = 16, KeyBesideReturn = 51;
    for (const quint32 key : {KeyOfSeven, KeyBesideReturn}) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Egrave, Qt::AltModifier, key, 0, 0);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &press);
    }
    runFor(20);
    EXPECT_EQ(u"!", view->text);
}

// Typed ahead, they wait behind another.
TEST_F(Keyboard, KeepsShortcutsThatWaitedWhateverShiftDoesToTheirKeys)
{
    constexpr quint32 AltGr = 0x80, KeyOfSeven = 16, KeyOfZero = 19;
    QWidget* const widget = window->toolkitWidget();
    const QShortcut style(QKeySequence(Qt::ALT | Qt::Key_7), widget, [&] { view->text += u'7'; });
    const QShortcut formula(QKeySequence(Qt::CTRL | Qt::Key_Equal), widget, [&] { view->text += u'='; });
    const QShortcut size(QKeySequence(Qt::CTRL | Qt::Key_0), widget, [&] { view->text += u'0'; });
    const QKeyEvent typed[] = {
        {QEvent::KeyPress, Qt::Key_Bar, Qt::ControlModifier, 15, 0, AltGr},
        {QEvent::KeyPress, Qt::Key_7, Qt::AltModifier | Qt::ShiftModifier, KeyOfSeven, 0, 0},
        {QEvent::KeyPress, Qt::Key_Egrave, Qt::AltModifier, KeyOfSeven, 0, 0},
        {QEvent::KeyPress, Qt::Key_Equal, Qt::ControlModifier | Qt::ShiftModifier, KeyOfZero, 0, 0},
        {QEvent::KeyPress, Qt::Key_Plus, Qt::ControlModifier | Qt::ShiftModifier, KeyOfZero, 0, 0},
        {QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, 53, 0, 0, QStringLiteral("x")}};
    for (QKeyEvent const& press : typed) {
        const std::unique_ptr<QEvent> sent(press.clone());
        QCoreApplication::sendEvent(widget->windowHandle(), sent.get());
    }
    runFor(20);
    EXPECT_EQ(u"77=x", view->text);
}

TEST_F(Keyboard, TakesTheSignOfAShortcutWithAltGrAsItWasTyped)
{
    constexpr quint32 KeyOfBar = 15, AltGr = 0x80;
    const QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_Bar), window->toolkitWidget(),
                             [&] { view->text += u'!'; });
    QWindow* const handle = window->toolkitWidget()->windowHandle();
    for (const quint32 held : {quint32(0), AltGr}) {
        QKeyEvent question(QEvent::ShortcutOverride, Qt::Key_Bar, Qt::ControlModifier, KeyOfBar, 0, held);
        question.ignore();
        QCoreApplication::sendEvent(handle, &question);
        EXPECT_EQ(held == AltGr, question.isAccepted()) << "the toolkit would look the key up";
    }
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Bar, Qt::ControlModifier, KeyOfBar, 0, AltGr);
    QCoreApplication::sendEvent(handle, &press);
    runFor(20);
    EXPECT_EQ(u"!", view->text);
}

TEST_F(Keyboard, HasAPointForFormulasWhereTheKeypadHasAComma)
{
    for (const bool isFormula : {false, true}) {
        view->isFormula = isFormula;
        for (const Qt::KeyboardModifiers modifiers : {Qt::KeypadModifier, Qt::NoModifier}) {
            QKeyEvent press(QEvent::KeyPress, Qt::Key_Comma, modifiers, QStringLiteral(","));
            QCoreApplication::sendEvent(QGuiApplication::focusObject(), &press);
        }
    }
    EXPECT_EQ(u",,.,", view->text);
}
