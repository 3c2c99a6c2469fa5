// Dialogs as people use them: keys and clicks on the real windows.
#include "Platform/Waiting.h"

#include "Drawing/Screens.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/Ticks.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/DialogBuilder.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Platform/Dialogs/EducationalDialog.h"
#include "Platform/Dialogs/ErrorsDialog.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/EventUtilities.h"
#include "Platform/Printing/PrintJob.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/DialogLook.h"
#include "Support/SilentDisk.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <new>
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>
#include <QShortcut>
#include <QStyledItemDelegate>
#include <QTest>
#include <QTimer>
#include <QToolTip>
#include <QWheelEvent>
#include <set>

namespace {

class TagDialog final : public ItemDialog
{
public:
    explicit TagDialog(std::string name) : ItemDialog(DialogID::CellTags), name(std::move(name)) {}

    std::string name;
    std::vector<int> used;
    bool staysOpen = false;
    String complaint;

protected:
    void takeOverFromNew(ItemDialog& other) override { name = static_cast<TagDialog&>(other).name; }
    bool fillItems(bool created) override
    {
        if (created)
            item(CellTagsItem::TagsOfCells)
                .setItems(
                    std::vector<ControlItem>{{String(u"Lemma (short)"), String(u"Lemma")}, {String(u"b")}});
        return name != "refused";
    }
    bool itemUsed(int item, bool) override
    {
        used.push_back(item);
        tellDialogAtWork(complaint);
        return !staysOpen && (item == CellTagsItem::Close || item == CancelItem);
    }
};

CountedRef<TagDialog> open(std::string name, ItemDialog::Request const& request = {})
{
    test::loadFonts();
    const auto dialog = CountedRef<TagDialog>::make(std::move(name));
    ItemDialog::create(dialog, request);
    runUntil([&] { return dialog->isActive(); }, std::chrono::milliseconds(500));
    return dialog;
}

QWidget* controlOf(ItemDialog& dialog, int item)
{
    return dialog.item(item).controlWidget();
}

void click(ItemDialog& dialog, int item)
{
    QTest::mouseClick(controlOf(dialog, item), Qt::LeftButton);
}

// Does something once a modal dialog is open, in front of the one that is there.
void whenModal(std::function<void(QWidget&)> act, QWidget const* below = nullptr)
{
    GetMainLoop()->call([act, below] {
        QWidget* const modal = QApplication::activeModalWidget();
        if (modal && modal != below)
            act(*modal);
        else
            whenModal(act, below);
    });
}

}

TEST(DialogTest, ItemsAnswerToKeysAndClicks)
{
    const auto dialog = open("first");
    QWidget* const window = dialog->toolkitWidget();
    dialog->setFocus(&dialog->item(CellTagsItem::Tags));
    QTest::keyClicks(window->focusWidget(), QStringLiteral("ab"));
    EXPECT_EQ(u"ab", dialog->item(CellTagsItem::Tags).text().view());

    // What the program does is not told.
    dialog->item(CellTagsItem::Tags).setText(u"c");
    dialog->item(CellTagsItem::TagsOfCells).setValue(1);
    EXPECT_EQ((std::vector<int>{CellTagsItem::Tags, CellTagsItem::Tags}), dialog->used);
    EXPECT_EQ(u"Lemma", dialog->item(CellTagsItem::TagsOfCells).item(1).value.view());
    EXPECT_TRUE(dialog->item(CellTagsItem::TagsOfCells).chooseValue(u"b"));

    QTest::keyClick(window->focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(controlOf(*dialog, CellTagsItem::TagsOfCells), window->focusWidget()) << "as the rows stand";

    dialog->used.clear();
    QTest::keyClick(window->focusWidget(), Qt::Key_Return);
    EXPECT_EQ(std::vector<int>{CellTagsItem::Add}, dialog->used);
    click(*dialog, CellTagsItem::Remove);
    EXPECT_EQ(int(CellTagsItem::Remove), dialog->used.back());
    dialog->item(99).setText(u"nothing");
    EXPECT_TRUE(dialog->item(99).text().isEmpty());

    dialog->staysOpen = true;
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_EQ(int(ItemDialog::CancelItem), dialog->used.back());
    EXPECT_TRUE(dialog->isVisible());
    dialog->staysOpen = false;
    window->close();
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(nullptr, FindDialogWindow(DialogID::CellTags));
}

TEST(DialogTest, WhatIsTypedReachesTheFieldAfterAClickOnAText)
{
    test::loadFonts();
    const auto dialog = CountedRef<ItemDialog>::make(DialogID::KernelInput);
    ItemDialog::create(dialog, {});
    ASSERT_TRUE(runUntil([&] { return dialog->isActive(); }, std::chrono::milliseconds(500)));
    DesktopControl& question = dialog->item(KernelInputItem::Question);
    question.setText(u"How many?");
    dialog->setFocus(&dialog->item(KernelInputItem::Answer));
    dialog->setFocus(&question);
    QWidget* const text = question.controlWidget();
    question.selectText(0, 3);
    QTest::keyClick(text, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(text, dialog->toolkitWidget()->focusWidget()) << "it can be copied from";
    QTest::keyClicks(text, QStringLiteral("7"));
    EXPECT_EQ(u"7", dialog->item(KernelInputItem::Answer).text().view());
    EXPECT_EQ(controlOf(*dialog, KernelInputItem::Answer), dialog->toolkitWidget()->focusWidget());
    dialog->close();
}

TEST(DialogTest, WhatIsTypedReplacesWhatTheProgramHasWrittenThere)
{
    const auto dialog = open("first");
    DesktopControl& field = dialog->item(CellTagsItem::Tags);
    dialog->setFocus(&field);
    field.setText(u"Plots");
    QTest::keyClicks(field.controlWidget(), QStringLiteral("slider"));
    EXPECT_EQ(u"slider", field.text().view());
    dialog->close();
}

TEST(DialogTest, TheWheelChoosesNothing)
{
    test::loadFonts();
    const auto window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                        Rect{0, 0, 3200, 1600});
    const auto styles =
        CountedRef<DesktopControl>::make(window.get(), Rect{0, 0, 1600, 480}, ControlKind::PopUp);
    styles->setItems(std::vector<ControlItem>{{String(u"Title")}, {String(u"Text")}, {String(u"Input")}});
    styles->setValue(2);
    window->setVisible(true);
    for (const int distance : {120, -120}) {
        QWheelEvent turn({5, 5}, styles->controlWidget()->mapToGlobal(QPointF(5, 5)), {}, {0, distance}, {},
                         {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(styles->controlWidget(), &turn);
        EXPECT_EQ(styles->value(), 2);
    }
}

// Whoever sends a document can have him click twice where a question comes up.
TEST(DialogTest, TakesNoClickBeforeAnybodyHasSeenIt)
{
    constexpr int less = 300, enough = 700;
    const auto dialog = open("unseen");
    const auto clickThere = [&] {
        QWidget const* const button = controlOf(*dialog, CellTagsItem::Remove);
        QTest::mouseClick(dialog->toolkitWidget()->windowHandle(), Qt::LeftButton, {},
                          button->mapTo(button->window(), button->rect().center()));
    };
    for (int turn = 0; turn < 3; ++turn) {
        clickThere();
        runFor(less);
    }
    EXPECT_TRUE(dialog->used.empty()) << "he clicks on";
    runFor(enough);
    clickThere();
    EXPECT_EQ(std::vector<int>{CellTagsItem::Remove}, dialog->used);
    dialog->close();
}

TEST(DialogTest, ReturnTakesWhatIsTypedWhileProposalsShow)
{
    const auto dialog = open("first");
    dialog->item(CellTagsItem::Tags).setItems(std::vector<ControlItem>{{String(u"Lemma")}});
    dialog->setFocus(&dialog->item(CellTagsItem::Tags));
    const auto press = [&](Qt::Key key) {
        QWidget* const proposals = QApplication::activePopupWidget();
        QTest::keyClick(proposals ? proposals : controlOf(*dialog, CellTagsItem::Tags), key);
    };
    for (const bool isChosen : {false, true}) {
        dialog->item(CellTagsItem::Tags).setText(u"");
        press(Qt::Key_L);
        ASSERT_TRUE(QApplication::activePopupWidget());
        dialog->used.clear();
        if (isChosen)
            press(Qt::Key_Down);
        press(Qt::Key_Return);
        EXPECT_FALSE(QApplication::activePopupWidget());
        EXPECT_EQ(std::ranges::count(dialog->used, int(CellTagsItem::Add)), isChosen ? 0 : 1);
        EXPECT_EQ(isChosen ? u"Lemma" : u"l", dialog->item(CellTagsItem::Tags).text().view());
    }
    dialog->toolkitWidget()->close();
}

TEST(DialogTest, WordsOfOthersAreNoLinearSyntax)
{
    const auto dialog = open("pasted");
    DesktopControl& field = dialog->item(CellTagsItem::Tags);
    qobject_cast<QLineEdit*>(controlOf(*dialog, CellTagsItem::Tags))
        ->setText(QStringLiteral("a\uF7C1\uF7C9"));
    EXPECT_EQ(u"a\\!\\(", field.text().view());
    field.setText(u"a\uF7C1");
    EXPECT_EQ(u"a\uF7C1", field.text().view()) << "the program's own";
    dialog->toolkitWidget()->close();
}

TEST(DialogTest, OneForEachOwnerComesForwardAgain)
{
    const auto first = open("first"), second = open("second");
    EXPECT_EQ("second", first->name);
    EXPECT_FALSE(second->isVisible());

    const auto another = open("another", {.alwaysNew = true});
    const Rect a = first->globalContentBounds(), b = another->globalContentBounds();
    EXPECT_EQ((Point{320, 320}), (Point{b.left - a.left, b.top - a.top}));

    EXPECT_EQ(nullptr, ItemDialog::create(CountedRef<TagDialog>::make("refused"), {.instanceKey = 7}));
    EXPECT_EQ(nullptr, FindDialogWindow(DialogID::CellTags, nullptr, 7));

    // An owner that closes takes its dialogs along.
    auto owner = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                 Rect{0, 0, 1600, 1600});
    owner->setTitle(u"Untitled-1");
    const auto owned = open("owned", {.owner = owner.get()});
    EXPECT_EQ(u"Add or Remove Cell Tags: Untitled-1", owned->getTitle().view());
    CloseDialogsOfOwner(owner.get());
    EXPECT_FALSE(owned->isVisible());
    EXPECT_TRUE(first->isVisible());
    CloseDialogsOfOwner(nullptr);
    EXPECT_TRUE(OpenDialogs().empty());
}

TEST(DialogTest, StaysOnTheScreenWithItsButtons)
{
    const auto isWithinScreen = [](ItemDialog& dialog) {
        const Rect screen = GetScreenBoundsForWindow(&dialog), content = dialog.globalContentBounds();
        return content.left >= screen.left && content.top >= screen.top && content.right <= screen.right &&
               content.bottom <= screen.bottom;
    };
    // It was left so high on another screen.
    constexpr auto size = StyleOption::OptionInspectorSettingsWindowSize;
    CellStyle* const before = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(SetCellStylePoint(before, size, {4'800, 32'000}));
    const auto dialog = open("high", {.geometry = {.size = size}});
    EXPECT_TRUE(isWithinScreen(*dialog));

    const Rect screen = GetScreenBoundsForWindow(dialog.get());
    dialog->sizeTo(4'800, 4'800);
    dialog->moveTo({screen.left, screen.bottom - dialog->contentBounds().height()});
    dialog->complaint = String(u"A name is wanted.");
    dialog->staysOpen = true;
    click(*dialog, CellTagsItem::Add);
    EXPECT_TRUE(controlOf(*dialog, MessageLine)->isVisible());
    EXPECT_TRUE(isWithinScreen(*dialog));
    dialog->close();
    ApplyGlobalOptionChanges(before);
}

TEST(DialogTest, LeavesLettersOfMenusToThese)
{
    class Question final : public ItemDialog
    {
    public:
        Question() : ItemDialog(DialogID::TrustedPath) {}

    private:
        bool fillItems(bool) override
        {
            item(TrustedPathItem::Enable).setWithoutAltLetter();
            return true;
        }
    };
    test::loadFonts();
    const auto question = CountedRef<Question>::make();
    ASSERT_TRUE(ItemDialog::create(question, {}));
    for (const int item : {TrustedPathItem::Disable, TrustedPathItem::Enable}) {
        auto const* const button = qobject_cast<QAbstractButton*>(question->item(item).controlWidget());
        EXPECT_EQ(button->shortcut().isEmpty(), item == TrustedPathItem::Enable);
    }
    question->close();
}

// Every dialog can be used by keyboard and screen reader alone.
TEST(DialogTest, EveryItemHasALabelAndALetterOfItsOwn)
{
    test::loadFonts();
    for (DialogRow const& row : DialogRows) {
        SCOPED_TRACE(row.title);
        const auto dialog = CountedRef<ItemDialog>::make(row.id);
        ASSERT_TRUE(ItemDialog::create(dialog, {}));
        std::set<QChar> letters;
        for (QWidget* const widget : dialog->toolkitWidget()->findChildren<QWidget*>()) {
            auto* const label = qobject_cast<QLabel*>(widget);
            auto* const button = qobject_cast<QAbstractButton*>(widget);
            const QString text = button                    ? button->text()
                                 : label && label->buddy() ? label->text()
                                                           : QString();
            const int mark = text.indexOf(QLatin1Char('&'));
            const bool isTaken = mark >= 0 && !letters.insert(text[mark + 1].toLower()).second;
            EXPECT_FALSE(isTaken) << text.toStdString();
        }
        const Rect place = dialog->globalContentBounds();
        EXPECT_LT(place.width(), 700 * 16);
        EXPECT_LT(place.height(), 560 * 16);
        dialog->close();
    }
}

namespace {

// As the program fills them.
void fill(ItemDialog& dialog)
{
    for (DialogItemRow const& row : FindDialogRow(dialog.dialogID())->items) {
        const bool isEmpty = row.kind == DialogItemKind::Value || !*row.text;
        if (row.kind == DialogItemKind::Message)
            dialog.item(row.item).setText(u"What has happened is told in several sentences, none of which is "
                                          u"short.\nThe second one says what to do about it.");
        else if (isEmpty && (row.kind == DialogItemKind::Text || row.kind == DialogItemKind::Value))
            dialog.item(row.item).setText(u"Some words about it");
        else if (row.kind == DialogItemKind::PopUp || row.kind == DialogItemKind::List)
            dialog.item(row.item).setItems(std::vector<ControlItem>{
                {String(u"One")}, {String(u"/home/somebody/Documents/Notebooks/A long name for it.nb")}});
    }
    if (dialog.dialogID() == DialogID::OptionInspector) // options show as rows or as text
        dialog.setItemVisible(OptionInspectorItem::Text, false);
}

// Tab comes to each control again and again. Of radio buttons it takes one, and arrows the others.
std::string lostByTab(QWidget& dialog)
{
    std::set<QWidget*> reached;
    for (int presses = 0; presses < 80; ++presses) {
        QTest::keyClick(dialog.focusWidget() ? dialog.focusWidget() : &dialog, Qt::Key_Tab);
        if (presses >= 40)
            reached.insert(dialog.focusWidget());
    }
    std::string lost;
    for (QWidget* const control : dialog.findChildren<QWidget*>())
        if (control->isVisibleTo(&dialog) && control->isEnabled() && control->focusPolicy() & Qt::TabFocus &&
            !control->focusProxy() && !qobject_cast<QRadioButton*>(control) && !reached.contains(control))
            lost += test::nameOf(*control) + "; ";
    return lost;
}

// Down the window, and from left to right where things stand side by side.
std::string leapsOfTab(QWidget& dialog)
{
    std::string leaps;
    QWidget const* before = nullptr;
    QWidget* const first = dialog.nextInFocusChain();
    for (QWidget* next = first; next != &dialog; next = next->nextInFocusChain()) {
        if (!next->isVisibleTo(&dialog) || !(next->focusPolicy() & Qt::TabFocus) || next->focusProxy())
            continue;
        const QPoint from = before ? before->mapTo(&dialog, before->rect().bottomRight()) : QPoint();
        const QPoint to = next->mapTo(&dialog, next->rect().topLeft());
        if (before &&
            next->mapTo(&dialog, next->rect().bottomLeft()).y() <
                before->mapTo(&dialog, before->rect().topLeft()).y() &&
            to.x() < from.x())
            leaps += test::nameOf(*next) + " comes late\n";
        before = next;
    }
    return leaps;
}

}

TEST(DialogTest, ShowsAllOfItHoweverLargeTheLettersAre)
{
    test::loadFonts();
    const QFont usual = QApplication::font();
    for (const int size : {10, 20}) {
        QFont font = usual;
        font.setPointSize(size);
        QApplication::setFont(font);
        for (DialogRow const& row : DialogRows) {
            SCOPED_TRACE(std::string(row.title) + " in letters of " + std::to_string(size) + " points");
            const auto dialog = CountedRef<ItemDialog>::make(row.id);
            fill(*dialog);
            ASSERT_TRUE(ItemDialog::create(dialog, {}));
            QWidget& window = *dialog->toolkitWidget();
            EXPECT_EQ(test::faultsOfLook(window), "");
            EXPECT_EQ(leapsOfTab(window), "");
            EXPECT_EQ(lostByTab(window), "");
            if (auto* const first = qobject_cast<QPushButton*>(dialog->item(1).controlWidget())) {
                EXPECT_TRUE(first->isDefault() && first->isVisibleTo(&window)) << "Return presses nothing";
            }
            EXPECT_LE(window.width(), 1366);
            EXPECT_LE(window.height(), 730);
            // Nobody can make it too small for what it holds.
            window.resize(window.minimumSize());
            QCoreApplication::processEvents();
            EXPECT_EQ(test::faultsOfLook(window), "") << "made small";
            dialog->close();
        }
    }
    QApplication::setFont(usual);
}

TEST(DialogTest, ModalOnesReturnTheAnswer)
{
    test::loadFonts();
    whenModal([](QWidget& modal) { QTest::keyClick(&modal, Qt::Key_Return); });
    EXPECT_TRUE(EducationalDialog(DialogID::BreakTemplate));

    constexpr auto option = StyleOption::MessageOptionsIgnoreTagBoxDeletionWarning;
    ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), option, true));
    bool shown = false;
    whenModal([](QWidget& modal) { QTest::keyClick(&modal, Qt::Key_Escape); });
    EXPECT_FALSE(EducationalDialog(DialogID::BreakTemplate, option, &shown));
    EXPECT_TRUE(EducationalDialog(DialogID::BreakTemplate, option, &shown)) << "once is enough";
    whenModal(
        [](QWidget&) { click(*FindDialogWindow(DialogID::BreakTemplate), BreakTemplateItem::DontAskAgain); });
    EXPECT_TRUE(EducationalDialog(DialogID::BreakTemplate, option));
    EXPECT_FALSE(GetCellStyleBool(GetGlobalCellStyle(), option));
    EXPECT_TRUE(EducationalDialog(DialogID::BreakTemplate, option));
}

TEST(AlertTest, AnswersWithItsButtons)
{
    test::loadFonts();
    const DesktopAlert alert{.message = String(u"Save <b>changes</b>?"),
                             .defaultButton = AlertButton::Save,
                             .cancelButton = AlertButton::Cancel,
                             .otherButton = AlertButton::DiscardChanges};
    whenModal([](QWidget& modal) {
        EXPECT_EQ(Qt::PlainText, static_cast<QMessageBox&>(modal).textFormat());
        QTest::keyClick(&modal, Qt::Key_Return);
    });
    EXPECT_EQ(AlertButton::Save, alert.run());
    whenModal([](QWidget& modal) {
        EXPECT_FALSE(RunUserCommand({CommandOrOption::Copy})) << "no command runs behind a question";
        QTest::keyClick(&modal, Qt::Key_Escape);
    });
    EXPECT_EQ(AlertButton::Cancel, alert.run());

    whenModal([](QWidget& modal) {
        for (const char key : std::string_view("did and discs")) // somebody types on
            QTest::keyClick(modal.focusWidget(), key);
        for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Space, Qt::Key_Tab, Qt::Key_Space}) // in a formula
            QTest::keyClick(modal.focusWidget(), key);
        EXPECT_TRUE(modal.isVisible());
        QTest::qWait(750);
        QTest::keyClick(modal.focusWidget(), Qt::Key_Down); // to the next cell, and on
        for (const char key : std::string_view("or so "))
            QTest::keyClick(modal.focusWidget(), key);
        EXPECT_TRUE(modal.isVisible());
        EXPECT_TRUE(static_cast<QMessageBox&>(modal).defaultButton()->hasFocus());
        QTest::qWait(750);
        QTest::keyClick(modal.focusWidget(), Qt::Key_Tab);
        QTest::keyClick(modal.focusWidget(), Qt::Key_Space);
    });
    EXPECT_EQ(AlertButton::DiscardChanges, alert.run());

    // Nobody is there: nothing may wait, and nothing may be lost.
    NoDialogMode = true;
    EXPECT_EQ(AlertButton::Cancel, alert.run());
    EXPECT_TRUE(EducationalDialog(DialogID::ExplainBeep));
    NoDialogMode = false;
}

TEST(AlertTest, BlocksItsDocumentAndEarlierDialogs)
{
    test::loadFonts();
    std::vector<CountedRef<DesktopWindow>> documents;
    for (int i = 0; i < 2; ++i) {
        documents.push_back(CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                            Rect{0, 0, 3200, 3200}));
        documents.back()->setVisible(true);
    }
    const auto ask = [&](std::size_t document) {
        DesktopAlert{.message = String(u"?"), .parent = documents[document].get()}.run();
    };
    whenModal([&](QWidget& first) {
        EXPECT_EQ(Qt::WindowModal, first.windowModality());
        whenModal(
            [](QWidget& second) {
                EXPECT_EQ(Qt::ApplicationModal, second.windowModality())
                    << "whoever has asked first would wait with the answer in his hands";
                QTest::keyClick(&second, Qt::Key_Escape);
            },
            &first);
        ask(1);
        QTest::keyClick(&first, Qt::Key_Escape);
    });
    ask(0);
}

TEST(AlertTest, WarningsCanBeTurnedOff)
{
    test::loadFonts();
    constexpr auto option = StyleOption::MessageOptionsTeXPasteWarning;
    ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), option, true));
    whenModal([](QWidget& modal) {
        for (QAbstractButton* const button : static_cast<QMessageBox&>(modal).buttons())
            if (button->property("answer") == int(AlertButton::DontShowAgain))
                return button->click();
    });
    EXPECT_EQ(AlertButton::DontShowAgain, AskWarning({option}, u"Sure?", {}));
    EXPECT_EQ(AlertButton::YesByDefault, AskWarning({option}, u"Sure?", {}));
}

TEST(ProgressTest, ShowsOnlyWhatTakesLong)
{
    test::loadFonts();
    ProgressScope progress(u"Working…");
    progress.show(1, 4, {}, true);
    EXPECT_EQ(nullptr, FindDialogWindow(DialogID::Progress));
    runFor(700);
    const std::uint32_t start = TickCount();
    progress.show(1, 4);
    const ItemDialog* const dialog = FindDialogWindow(DialogID::Progress);
    ASSERT_TRUE(dialog);
    EXPECT_EQ(25, dialog->item(ProgressItem::Done).value());
    EXPECT_EQ(u"Working…", dialog->item(ProgressItem::Message).text().view());
    progress.show(2, 4);
    constexpr std::uint32_t Pause = 20;
    if (TickCount() - start < Pause) {
        EXPECT_EQ(25, dialog->item(ProgressItem::Done).value()) << "changes come with pauses";
    }
    progress.show(2, 4, u"Still working", true);
    EXPECT_EQ(50, dialog->item(ProgressItem::Done).value());
}

TEST(ProgressTest, ComesWithinALongStepUnlessItIsNeverToBeSeen)
{
    test::loadFonts();
    for (const ProgressDelay delay : {ProgressDelay::Never, ProgressDelay::Short}) {
        const ProgressScope progress(u"Working…", delay, true);
        ProgressScope step(u"Step");
        step.show(1, 4);
        EXPECT_EQ(nullptr, FindDialogWindow(DialogID::Progress));
        runFor(700);
        step.show(2, 4);
        const ItemDialog* const dialog = FindDialogWindow(DialogID::Progress);
        ASSERT_EQ(delay == ProgressDelay::Short, dialog != nullptr);
        if (dialog) {
            EXPECT_EQ(u"Working…", dialog->item(ProgressItem::Message).text().view());
            EXPECT_TRUE(dialog->item(ProgressItem::Stop).controlWidget()->isVisible());
        }
    }
}

TEST(ProgressTest, ComesAheadOfWorkThatShowsNothing)
{
    test::loadFonts();
    ProgressScope progress(u"Working…", ProgressDelay::Short, true);
    progress.showAhead();
    const ItemDialog* const dialog = FindDialogWindow(DialogID::Progress);
    ASSERT_TRUE(dialog);
    EXPECT_TRUE(dialog->toolkitWidget()->windowHandle()->isExposed());
    EXPECT_FALSE(dialog->item(ProgressItem::Stop).controlWidget()->isVisible());
}

TEST(ProgressTest, HandlesNoEventsWhileAnExceptionLeavesIt)
{
    test::loadFonts();
    bool isHandled = false;
    QObject context;
    try {
        ProgressScope progress(u"Working…", ProgressDelay::Short, true);
        progress.showAhead();
        QTimer::singleShot(0, &context, [&] { isHandled = true; });
        throw std::bad_alloc();
    } catch (std::bad_alloc const&) {
        EXPECT_FALSE(isHandled);
    }
    EXPECT_EQ(nullptr, FindDialogWindow(DialogID::Progress));
}

TEST(ProgressTest, LeavesTheKeyboardToWhoeverTypes)
{
    test::loadFonts();
    QLineEdit field;
    field.show();
    field.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    {
        ProgressScope progress(u"Working…", ProgressDelay::Short, true);
        runFor(700);
        progress.show(0, 0);
        const ItemDialog* const dialog = FindDialogWindow(DialogID::Progress);
        ASSERT_TRUE(dialog);
        EXPECT_EQ(QApplication::activeWindow(), &field);
        runFor(700); // the user sees it
        EXPECT_FALSE(IsInterruptPending());
        // Some desktops give keys to each new window.
        QWindow* const window = dialog->toolkitWidget()->windowHandle();
        QWidget const* const stop = dialog->item(ProgressItem::Stop).controlWidget();
        QTimer::singleShot(0, &field, [&] {
            QTest::keyClicks(&field, QStringLiteral("a"));
            QTest::keyClick(window, Qt::Key_B);
            QTest::mouseClick(window, Qt::LeftButton, {}, stop->mapTo(stop->window(), stop->rect().center()));
        });
        EXPECT_TRUE(IsInterruptPending());
    }
    runFor(50);
    EXPECT_EQ(field.text(), QStringLiteral("ab"));
}

// A large file was opened from the desktop.
TEST(ProgressTest, TakesKeysItselfBeforeThereIsAnyOtherWindow)
{
    test::loadFonts();
    ProgressScope progress(u"Working…", ProgressDelay::Short, true);
    runFor(700);
    progress.show(0, 0);
    const ItemDialog* const dialog = FindDialogWindow(DialogID::Progress);
    ASSERT_TRUE(dialog);
    ASSERT_TRUE(QTest::qWaitForWindowActive(dialog->toolkitWidget()));
    EXPECT_FALSE(IsInterruptPending());
    QTimer::singleShot(0, dialog->toolkitWidget(),
                       [&] { QTest::keyClick(dialog->toolkitWidget()->windowHandle(), Qt::Key_Return); });
    EXPECT_TRUE(IsInterruptPending());
}

TEST(ProgressTest, TakesTheKeyThatItsWindowNamesOrThatHasStoppedIt)
{
    test::loadFonts();
    MarkStartupComplete();
    QLineEdit field;
    field.show();
    field.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    int commands = 0;
    QShortcut command(QKeySequence(Qt::CTRL | Qt::Key_Period), &field);
    QObject::connect(&command, &QShortcut::activated, &command, [&] { ++commands; });
    struct
    {
        bool isShown, isStopped;
        int commands;
    } const cases[] = {{true, false, 0}, {false, true, 0}, {false, false, 1}};
    for (auto const& [isShown, isStopped, expected] : cases) {
        commands = 0;
        {
            ProgressScope progress(u"Printing…", ProgressDelay::Short, true);
            runFor(isShown ? 700 : 250);
            progress.show(0, 0);
            EXPECT_EQ(isShown, FindDialogWindow(DialogID::Progress) != nullptr);
            QTimer::singleShot(0, &field, [&] {
                QTest::keyClick(field.windowHandle(), Qt::Key_Period, Qt::ControlModifier);
                QTest::keyClick(field.windowHandle(), Qt::Key_A);
            });
            EXPECT_TRUE(IsInterruptPending());
            if (isStopped)
                EXPECT_TRUE(IsUserInterrupting());
        }
        runFor(50);
        EXPECT_EQ(expected, commands);
    }
    EXPECT_EQ(field.text(), QStringLiteral("aaa"));
}

TEST(ErrorsDialogTest, ShowsTheWaitingReportAndFollowsTheNextOnes)
{
    test::loadFonts();
    MarkStartupComplete();
    ReportError(kUntranslatedMessage,
                "First \\[Alpha] of some words that need more than one line of the dialog, "
                "and are all to be seen at once, without a bar at any side.");
    OpenErrorsDialog(false);
    const ItemDialog* const dialog = FindDialogWindow(DialogID::Errors);
    ASSERT_TRUE(dialog);
    runFor(50);
    for (QScrollBar const* const bar : dialog->toolkitWidget()->findChildren<QScrollBar*>())
        EXPECT_FALSE(bar->isVisible());
    const auto shown = [&] { return dialog->item(ErrorsItem::Message).text(); };
    EXPECT_TRUE(shown().view().starts_with(u"First α"));
    EXPECT_FALSE(dialog->item(ErrorsItem::Age).isVisible());
    EXPECT_FALSE(IsErrorDialogActive()) << "a report is shown once";
    ReportError(kUntranslatedMessage, "Second");
    RefreshErrorsDialog();
    EXPECT_TRUE(shown().view().starts_with(u"Second"));
    std::string words = "A kernel has stopped. Its last words:";
    for (int line = 0; line < 30; ++line)
        words += "\n" + std::to_string(line);
    ReportError(kUntranslatedMessage, "%s", words);
    RefreshErrorsDialog();
    auto const* const area = qobject_cast<QPlainTextEdit*>(dialog->item(ErrorsItem::Message).controlWidget());
    ASSERT_TRUE(area);
    EXPECT_GT(area->verticalScrollBar()->maximum(), 0);
    EXPECT_EQ(area->verticalScrollBar()->value(), 0) << "it is read from its beginning on";
    CloseDialogsOfOwner(nullptr);
    ClearErrorDialogState();
}

TEST(ErrorsDialogTest, ShowsAButtonForReturnOnlyWhileItGetsTheKeys)
{
    test::loadFonts();
    MarkStartupComplete();
    QLineEdit field;
    field.show();
    field.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    ReportError(kUntranslatedMessage, "Words");
    OpenErrorsDialog(false);
    const ItemDialog* const dialog = FindDialogWindow(DialogID::Errors);
    ASSERT_TRUE(dialog);
    auto const* const button = qobject_cast<QPushButton*>(dialog->item(ErrorsItem::OK).controlWidget());
    runFor(50);
    EXPECT_EQ(QApplication::activeWindow(), &field);
    EXPECT_FALSE(button->isDefault());
    dialog->toolkitWidget()->activateWindow();
    runFor(50);
    EXPECT_TRUE(button->isDefault());
    field.activateWindow();
    runFor(50);
    EXPECT_FALSE(button->isDefault());
    CloseDialogsOfOwner(nullptr);
    ClearErrorDialogState();
}

TEST(FileDialogTest, GivesNamesTheSuffixOfTheirFormat)
{
    test::loadFonts();
    ChooserDialog dialog{.purpose = ChooserDialog::Save, .folder = "/tmp", .name = "unused"};
    dialog.formats = {{String(u"Text"), {"*.txt"}, "txt"}, {String(u"Notebook (all)"), {"*.nb"}, "nb"}};
    dialog.format = 1;
    whenModal([](QWidget& modal) { static_cast<QDialog&>(modal).accept(); });
    ASSERT_TRUE(dialog.run());
    EXPECT_EQ(std::vector<std::string>{"/tmp/unused.nb"}, dialog.paths);
    EXPECT_EQ(1, dialog.format);
    whenModal([](QWidget& modal) { QTest::keyClick(&modal, Qt::Key_Escape); });
    EXPECT_FALSE(dialog.run());
    for (auto const& [typed, saved] : {std::pair("index.nb", "index.nbl"), {"Dr. N", "Dr. N.nbl"}}) {
        ChooserDialog published{.purpose = ChooserDialog::Save, .folder = "/tmp", .name = "unused"};
        published.formats = {{String(u"Notebook"), {"*.nbl"}, "nbl"}};
        whenModal([name = QString(typed)](QWidget& modal) {
            modal.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(name);
            static_cast<QDialog&>(modal).accept();
        });
        ASSERT_TRUE(published.run());
        EXPECT_EQ(std::vector{std::string("/tmp/") + saved}, published.paths);
    }
}

TEST(FileDialogTest, GoesOnceNobodyWaitsForItsAnswer)
{
    test::loadFonts();
    int looks = 0;
    const AwaitedScope awaited([&] { return ++looks < 2; });
    ChooserDialog dialog{.purpose = ChooserDialog::Save, .folder = "/tmp", .name = "unused"};
    EXPECT_FALSE(dialog.run());
    RGBColor color{};
    EXPECT_FALSE(PickColorWithDialog(color));
    EXPECT_EQ(looks, 3);
}

TEST(FileDialogTest, KeepsWhatIsTypedWhileADiskIsSilent)
{
    test::loadFonts();
    ChooserDialog dialog{.purpose = ChooserDialog::Save, .folder = "/tmp", .name = "unused"};
    const auto typeAndAccept = [](QWidget& modal) {
        auto* const field = modal.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        field->end(false);
        const test::SilentDisk silent;
        QTest::keyClick(field, Qt::Key_Y);
        field->insert(QStringLiteral("z"));
        EXPECT_EQ(QStringLiteral("unusedyz"), field->text());
        QTest::keyClick(field, Qt::Key_Return);
        static_cast<QDialog&>(modal).accept();
        EXPECT_TRUE(modal.isVisible());
    };
    whenModal([&](QWidget& modal) {
        typeAndAccept(modal);
        QTest::keyClick(&modal, Qt::Key_Escape);
        EXPECT_FALSE(modal.isVisible());
    });
    EXPECT_FALSE(dialog.run());
    whenModal([&](QWidget& modal) {
        typeAndAccept(modal);
        QTest::keyClick(modal.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")), Qt::Key_Return);
        EXPECT_FALSE(modal.isVisible());
    });
    ASSERT_TRUE(dialog.run());
    EXPECT_EQ(std::vector<std::string>{"/tmp/unusedyz"}, dialog.paths);
}

TEST(FileDialogTest, BeginsWhereTheLastOneWasWithoutTheToolkit)
{
    test::loadFonts();
    const auto leave = [](QWidget& modal) {
        EXPECT_EQ(QStringLiteral("/tmp"), static_cast<QFileDialog&>(modal).directory().path());
        QTest::keyClick(&modal, Qt::Key_Escape);
    };
    for (char const* const folder : {"/tmp", ""}) {
        whenModal(leave);
        EXPECT_FALSE(ChooserDialog{.folder = folder}.run());
        EXPECT_EQ(QDir::currentPath(), QFileDialog().directory().path());
    }
}

TEST(FileDialogTest, SavesUnderTheNameThatWasTyped)
{
    test::loadFonts();
    const test::TemporaryDirectory folder;
    ChooserDialog dialog{.purpose = ChooserDialog::Save, .folder = folder.path(), .name = "unused"};
    const auto typeName = [](QWidget& modal) {
        modal.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))
            ->setText(QStringLiteral("my \"last\" plan"));
    };
    whenModal([&](QWidget& modal) {
        typeName(modal);
        static_cast<QDialog&>(modal).accept();
    });
    ASSERT_TRUE(dialog.run());
    const std::string named = folder / "my \"last\" plan";
    EXPECT_EQ(dialog.paths, std::vector{named});
    folder.write("my \"last\" plan", "older");
    whenModal([&](QWidget& modal) {
        typeName(modal);
        whenModal([](QWidget& question) { static_cast<QDialog&>(question).reject(); }, &modal);
        static_cast<QDialog&>(modal).accept();
        EXPECT_TRUE(modal.isVisible());
        static_cast<QDialog&>(modal).reject();
    });
    EXPECT_FALSE(dialog.run());
}

TEST(FileDialogTest, OpensTheFileWhoseWholePathIsTyped)
{
    test::loadFonts();
    const test::TemporaryDirectory folder;
    const std::string plan = folder.write("plan.nb", "");
    for (const ChooserDialog::Purpose purpose : {ChooserDialog::Open, ChooserDialog::OpenSeveral}) {
        ChooserDialog dialog{.purpose = purpose, .folder = folder.path()};
        whenModal([&](QWidget& modal) {
            auto* const field = modal.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
            ASSERT_TRUE(QTest::qWaitForWindowActive(&modal));
            field->setFocus();
            QTest::keyClicks(field, QString::fromStdString(plan));
            // The completion's list has the toolkit do so.
            auto* const files = modal.findChild<QAbstractItemView*>(QStringLiteral("listView"));
            files->selectionModel()->select(files->rootIndex(),
                                            QItemSelectionModel::Select | QItemSelectionModel::Rows);
            QTest::keyClick(field, Qt::Key_Return);
            if (modal.isVisible())
                static_cast<QDialog&>(modal).reject();
        });
        EXPECT_TRUE(dialog.run());
        EXPECT_EQ(dialog.paths, std::vector{plan});
    }
}

TEST(FileDialogTest, BeginsElsewhereWhileTheHomeFolderIsSilent)
{
    test::loadFonts();
    const QString home = QDir::homePath(), workingFolder = QDir::currentPath();
    ASSERT_NE(workingFolder, QStringLiteral("/var/tmp"));
    whenModal([&](QWidget& modal) {
        EXPECT_EQ(static_cast<QFileDialog&>(modal).directory().path(), QStringLiteral("/var/tmp"));
        EXPECT_EQ(QDir::currentPath(), QStringLiteral("/var/tmp"));
        EXPECT_EQ(QDir::homePath(), home) << "programs that start meanwhile need it";
        // Whoever told more would have looked there.
        EXPECT_EQ(
            static_cast<QFileDialog&>(modal).iconProvider()->type(QFileInfo(QStringLiteral("titration.txt"))),
            QStringLiteral("txt"));
        QTest::keyClick(&modal, Qt::Key_Escape);
    });
    {
        const test::SilentDisk silent;
        EXPECT_FALSE(ChooserDialog{.folder = home.toStdString()}.run());
    }
    EXPECT_EQ(QDir::homePath(), home);
    EXPECT_TRUE(QTest::qWaitFor([&] { return QDir::currentPath() == workingFolder; }));
}

// A program that somebody has sent would look like a notebook.
TEST(FileDialogTest, ShowsNamesInTheOrderOfTheirLetters)
{
    test::loadFonts();
    whenModal([](QWidget& modal) {
        for (char const* const list : {"listView", "treeView"}) {
            auto* const view = modal.findChild<QAbstractItemView*>(QLatin1String(list));
            auto* const names = qobject_cast<QStyledItemDelegate*>(view->itemDelegate());
            ASSERT_TRUE(names);
            EXPECT_EQ(names->displayText(QStringLiteral("a\u202Ebn.\u202Cq"), {}),
                      QStringLiteral("a<202e>bn.<202c>q"));
            EXPECT_EQ(names->displayText(QStringLiteral("\u05D0\u200D.nb"), {}),
                      QStringLiteral("\u05D0\u200D.nb"));
        }
        QTest::keyClick(&modal, Qt::Key_Escape);
    });
    EXPECT_FALSE(ChooserDialog{.folder = "/tmp"}.run());
}

TEST(PrintDialogTest, LooksAtNoSilentDisk)
{
    test::loadFonts();
    PrintJob job({.title = "x", .paper = {0, 0, PointsToFixCoord(595), PointsToFixCoord(842)}});
    whenModal([](QWidget& modal) {
        auto* const printers = modal.findChild<QComboBox*>(QStringLiteral("printers"));
        printers->setCurrentIndex(printers->count() - 1); // the file
        auto* const field = modal.findChild<QLineEdit*>(QStringLiteral("filename"));
        const QString name = field->text();
        const test::SilentDisk silent;
        field->insert(QStringLiteral("y"));
        EXPECT_EQ(name + QStringLiteral("y"), field->text());
        QTest::mouseClick(modal.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok), Qt::LeftButton);
        EXPECT_TRUE(modal.isVisible());
        EXPECT_TRUE(QToolTip::isVisible()) << "why nothing is printed";
        QTest::keyClick(&modal, Qt::Key_Escape);
        EXPECT_FALSE(modal.isVisible());
    });
    EXPECT_FALSE(job.askUser(nullptr));
}

TEST(PrintDialogTest, ProposesAFileBesideThatOfTheDocument)
{
    test::loadFonts();
    const auto proposedFor = [](std::string const& folder) {
        std::string proposed;
        whenModal([&](QWidget& modal) {
            proposed = modal.findChild<QLineEdit*>(QStringLiteral("filename"))->text().toStdString();
            QTest::keyClick(&modal, Qt::Key_Escape);
        });
        PrintJob({.title = "levels.nb", .folder = folder}).askUser(nullptr);
        return std::filesystem::path(proposed);
    };
    const std::filesystem::path own = std::filesystem::path(testing::TempDir()) / "lecture";
    std::filesystem::create_directory(own);
    EXPECT_EQ(proposedFor(own), own / "levels.pdf");
    std::filesystem::remove(own);
    for (char const* const folder : {own.c_str(), ""}) {
        const std::filesystem::path proposed = proposedFor(folder);
        EXPECT_EQ(proposed.filename(), "levels.pdf");
        EXPECT_TRUE(std::filesystem::is_directory(proposed.parent_path())) << proposed;
    }
}

// The toolkit's page shows the printer's margins once it was cancelled.
TEST(PrintDialogTest, ProposesTheMarginsOfTheDocumentUntilOthersAreChosen)
{
    test::loadFonts();
    constexpr FixCoord inch = 72 * FixCoordsPerPoint;
    constexpr Rect margins = {inch, inch, inch, inch};
    PrintJob job(
        {.title = "x", .paper = {0, 0, PointsToFixCoord(595), PointsToFixCoord(842)}, .margins = margins});
    whenModal([](QWidget& modal) {
        auto* const printers = modal.findChild<QComboBox*>(QStringLiteral("printers"));
        printers->setCurrentIndex(printers->count() - 1); // the file
        for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) {
            whenModal([key](QWidget& page) { QTest::keyClick(&page, key); }, &modal);
            modal.findChild<QPushButton*>(QStringLiteral("properties"))->click();
        }
        static_cast<QDialog&>(modal).accept();
    });
    ASSERT_TRUE(job.askUser(nullptr));
    EXPECT_EQ(job.settings().margins, margins);
}

// On some desktops any window would come forward.
TEST(FileDialogTest, GivesTheKeyboardBackToTheWindowBelow)
{
    test::loadFonts();
    QWidget other, below;
    other.show();
    below.show();
    below.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&below));
    ChooserDialog dialog{.purpose = ChooserDialog::Save, .folder = testing::TempDir(), .name = "unused"};
    whenModal([](QWidget& modal) { static_cast<QDialog&>(modal).accept(); });
    ASSERT_TRUE(dialog.run());
    runFor(50);
    EXPECT_EQ(QApplication::activeWindow(), &below);
}
