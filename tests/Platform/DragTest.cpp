// What goes over the clipboard and by the mouse, in its flavours.
#include "Platform/Waiting.h"

#include "Platform/Exchange/MacDrag.h"
#include "Platform/MacEvent.h"
#include "Platform/MacView.h"
#include "Platform/MacWindow.h"
#include "Platform/UserInterrupt.h"

#include <gtest/gtest.h>
#include <new>
#include <QClipboard>
#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QWidget>
#include <thread>

TEST(DragTest, TheClipboardKeepsItsPromisesWhenAsked)
{
    int promises = 0;
    MacDragItem item;
    item.addFlavor(Flavor::Text, "a\nβ");
    item.addFlavor(Flavor::PDF);
    PutSystemScrap({{item}, [&](Flavor) {
                        ++promises;
                        return std::optional<std::string>("%PDF");
                    }});
    EXPECT_TRUE(GetSystemScrap().has(Flavor::PDF));
    EXPECT_FALSE(GetSystemScrap().has(Flavor::MathML));
    EXPECT_EQ(0, promises);
    EXPECT_EQ("%PDF", GetSystemScrap().data(Flavor::PDF));
    EXPECT_EQ("a\nβ", GetSystemScrap().data(Flavor::Text));
    CallInScrapPromises();
    EXPECT_EQ("%PDF", GetSystemScrap().data(Flavor::PDF));
    EXPECT_EQ(1, promises) << "what was made once is kept";

    // Another program's.
    QGuiApplication::clipboard()->setText(QStringLiteral("x\r\ny"));
    EXPECT_EQ("x\ny", GetSystemScrap().data(Flavor::Text));
    PutSystemScrap({});
    EXPECT_FALSE(GetSystemScrap().has(Flavor::Text));
}

// It may take long, and other programs don't wait.
TEST(DragTest, KeepsTheExponentsOfPages)
{
    constexpr char const* cases[][3] = {
        {"1030 and 2\u00D71030 kg[1]", "<p>1030 and 2&times;10<sup>30</sup>&nbsp;kg<sup>[1]</sup></p>",
         "1030 and 2\u00D710\u00B3\u2070 kg[1]"},
        {"a\n\n\u2022 10\u221211 m\n",
         "<p>a</p><ul><li>10<span style='vertical-align: super'>\u221211</span> m",
         "a\n\n\u2022 10\u207B\u00B9\u00B9 m\n"},
        {"x2 elsewhere", "<link rel=stylesheet href='file:///dev/zero'><p>y<sup>2</sup>", "x2 elsewhere"}};
    for (auto const& [text, html, expected] : cases) {
        QMimeData data;
        data.setText(QString::fromUtf8(text));
        data.setHtml(QString::fromUtf8(html));
        EXPECT_EQ(OfferedData(&data).data(Flavor::Text), expected);
    }
}

TEST(DragTest, WhileAPromiseIsKeptOthersMayAskAndCopy)
{
    for (const bool isCopiedOver : {false, true}) {
        int promises = 0;
        MacDragItem item;
        item.addFlavor(Flavor::RichText);
        item.addFlavor(Flavor::Text);
        PutSystemScrap({{item}, [&](Flavor flavor) -> std::optional<std::string> {
                            ++promises;
                            if (flavor == Flavor::Text)
                                return "text";
                            EXPECT_EQ("", GetSystemScrap().data(Flavor::RichText));
                            EXPECT_EQ("text", GetSystemScrap().data(Flavor::Text));
                            if (isCopiedOver)
                                QGuiApplication::clipboard()->setText(QStringLiteral("other"));
                            return "{\\rtf1}";
                        }});
        if (isCopiedOver)
            CallInScrapPromises();
        else
            EXPECT_EQ("{\\rtf1}", GetSystemScrap().data(Flavor::RichText));
        EXPECT_EQ(2, promises);
        EXPECT_EQ(isCopiedOver ? "other" : "text", GetSystemScrap().data(Flavor::Text));
    }
    PutSystemScrap({});
}

// A program that ends makes no pictures of thousands of formulas.
TEST(DragTest, OnlyCellsAndTextsAreWorthAnyWait)
{
    MacDragItem item;
    for (const Flavor flavor : {Flavor::Cells, Flavor::RichText, Flavor::Text})
        item.addFlavor(flavor);
    PutSystemScrap(
        {{item}, [](Flavor) { return std::optional<std::string>(IsUserInterrupting() ? "" : "whole"); }});
    CallInScrapPromises(std::chrono::seconds(0));
    EXPECT_EQ("whole", GetSystemScrap().data(Flavor::Cells));
    EXPECT_EQ("whole", GetSystemScrap().data(Flavor::Text));
    EXPECT_FALSE(GetSystemScrap().has(Flavor::RichText));
    PutSystemScrap({});
}

TEST(DragTest, WhatCouldNotBeMadeIsAskedForAgain)
{
    int promises = 0;
    MacDragItem item;
    item.addFlavor(Flavor::RichText);
    PutSystemScrap({{item}, [&](Flavor) -> std::optional<std::string> {
                        if (++promises == 1)
                            throw std::bad_alloc();
                        return promises > 2 ? std::optional<std::string>("{\\rtf1}") : std::nullopt;
                    }});
    EXPECT_EQ("", GetSystemScrap().data(Flavor::RichText)) << "memory ran out";
    EXPECT_EQ("", GetSystemScrap().data(Flavor::RichText));
    EXPECT_EQ("{\\rtf1}", GetSystemScrap().data(Flavor::RichText));
    PutSystemScrap({});
}

TEST(DragTest, AProgramThatIsSilentIsAskedOnce)
{
    class SilentData final : public QMimeData
    {
    public:
        explicit SilentData(int& questions) : questions(questions) {}
        QStringList formats() const override
        {
            ++questions;
            std::this_thread::sleep_for(std::chrono::milliseconds(1100));
            return {};
        }
        QVariant retrieveData(QString const&, QMetaType) const override
        {
            ++questions;
            return {};
        }
        int& questions;
    };
    int questions = 0;
    GetSystemScrap();
    QGuiApplication::clipboard()->setMimeData(new SilentData(questions));
    for (const Flavor flavor : {Flavor::Cells, Flavor::Text, Flavor::Files, Flavor::Picture}) {
        EXPECT_FALSE(GetSystemScrap().has(flavor));
        EXPECT_FALSE(GetSystemScrap().data(flavor));
    }
    EXPECT_EQ(1, questions);
    QGuiApplication::clipboard()->setText(QStringLiteral("new"));
    EXPECT_EQ("new", GetSystemScrap().data(Flavor::Text));
}

TEST(DragTest, ViewsTakeWhatTheyAccept)
{
    class TargetView final : public MacCustomView
    {
    public:
        using MacCustomView::MacCustomView;
        bool handleEvent(MacEvent& event) override
        {
            const OfferedData* offered = nullptr;
            if (!event.getParameter(EventParameter::Offered, offered) || !offered->has(Flavor::Files))
                return false;
            if (event.kind == EventKind::Dropped)
                dropped = *offered->data(Flavor::Files);
            event.setParameter(EventParameter::DropAction, DropAction::Copy);
            return true;
        }
        std::string dropped;
    };
    const auto window = FERef<MacWindow>::make(WindowClass::Document, 0, NRect{0, 0, 1600, 1600});
    const auto view = FERef<TargetView>::make(window.get(), window->contentBounds());
    view->setAcceptsDrags(true);
    const auto drop = [&](Flavor flavor, std::initializer_list<std::string> texts) {
        MacDrag drag;
        for (std::string const& text : texts)
            drag.items.emplace_back().addFlavor(flavor, text);
        const std::unique_ptr<QMimeData> data(MakeMimeData(std::move(drag)));
        // The toolkit drops only where the drag has been let in.
        QDragEnterEvent entering({5, 5}, Qt::CopyAction | Qt::MoveAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view->widget(), &entering);
        QDropEvent event({5, 5}, Qt::CopyAction | Qt::MoveAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view->widget(), &event);
        return event.isAccepted() ? event.dropAction() : Qt::IgnoreAction;
    };
    EXPECT_EQ(Qt::IgnoreAction, drop(Flavor::Text, {"text"}));
    EXPECT_EQ(Qt::CopyAction, drop(Flavor::Files, {"/a b", "/c"}));
    EXPECT_EQ("/a b\n/c", view->dropped);
}
