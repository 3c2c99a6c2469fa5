// What goes over the clipboard and by the mouse, in its flavours.
#include "Platform/Waiting.h"

#include "Platform/DesktopEvent.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Exchange/ExchangedData.h"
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
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Text, "a\nβ");
    item.addFormat(ExchangeFormat::PDF);
    PutSystemClipboard({{item}, [&](ExchangeFormat) {
                            ++promises;
                            return std::optional<std::string>("%PDF");
                        }});
    EXPECT_TRUE(GetSystemClipboard().has(ExchangeFormat::PDF));
    EXPECT_FALSE(GetSystemClipboard().has(ExchangeFormat::MathML));
    EXPECT_EQ(0, promises);
    EXPECT_EQ("%PDF", GetSystemClipboard().data(ExchangeFormat::PDF));
    EXPECT_EQ("a\nβ", GetSystemClipboard().data(ExchangeFormat::Text));
    RenderPromisedData();
    EXPECT_EQ("%PDF", GetSystemClipboard().data(ExchangeFormat::PDF));
    EXPECT_EQ(1, promises) << "what was made once is kept";

    // Another program's.
    QGuiApplication::clipboard()->setText(QStringLiteral("x\r\ny"));
    EXPECT_EQ("x\ny", GetSystemClipboard().data(ExchangeFormat::Text));
    PutSystemClipboard({});
    EXPECT_FALSE(GetSystemClipboard().has(ExchangeFormat::Text));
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
        EXPECT_EQ(OfferedData(&data).data(ExchangeFormat::Text), expected);
    }
}

TEST(DragTest, WhileAPromiseIsKeptOthersMayAskAndCopy)
{
    for (const bool isCopiedOver : {false, true}) {
        int promises = 0;
        ExchangedItem item;
        item.addFormat(ExchangeFormat::RichText);
        item.addFormat(ExchangeFormat::Text);
        PutSystemClipboard({{item}, [&](ExchangeFormat flavor) -> std::optional<std::string> {
                                ++promises;
                                if (flavor == ExchangeFormat::Text)
                                    return "text";
                                EXPECT_EQ("", GetSystemClipboard().data(ExchangeFormat::RichText));
                                EXPECT_EQ("text", GetSystemClipboard().data(ExchangeFormat::Text));
                                if (isCopiedOver)
                                    QGuiApplication::clipboard()->setText(QStringLiteral("other"));
                                return "{\\rtf1}";
                            }});
        if (isCopiedOver)
            RenderPromisedData();
        else
            EXPECT_EQ("{\\rtf1}", GetSystemClipboard().data(ExchangeFormat::RichText));
        EXPECT_EQ(2, promises);
        EXPECT_EQ(isCopiedOver ? "other" : "text", GetSystemClipboard().data(ExchangeFormat::Text));
    }
    PutSystemClipboard({});
}

// A program that ends makes no pictures of thousands of formulas.
TEST(DragTest, OnlyCellsAndTextsAreWorthAnyWait)
{
    ExchangedItem item;
    for (const ExchangeFormat flavor :
         {ExchangeFormat::Cells, ExchangeFormat::RichText, ExchangeFormat::Text})
        item.addFormat(flavor);
    PutSystemClipboard({{item}, [](ExchangeFormat) {
                            return std::optional<std::string>(IsUserInterrupting() ? "" : "whole");
                        }});
    RenderPromisedData(std::chrono::seconds(0));
    EXPECT_EQ("whole", GetSystemClipboard().data(ExchangeFormat::Cells));
    EXPECT_EQ("whole", GetSystemClipboard().data(ExchangeFormat::Text));
    EXPECT_FALSE(GetSystemClipboard().has(ExchangeFormat::RichText));
    PutSystemClipboard({});
}

TEST(DragTest, WhatCouldNotBeMadeIsAskedForAgain)
{
    int promises = 0;
    ExchangedItem item;
    item.addFormat(ExchangeFormat::RichText);
    PutSystemClipboard({{item}, [&](ExchangeFormat) -> std::optional<std::string> {
                            if (++promises == 1)
                                throw std::bad_alloc();
                            return promises > 2 ? std::optional<std::string>("{\\rtf1}") : std::nullopt;
                        }});
    EXPECT_EQ("", GetSystemClipboard().data(ExchangeFormat::RichText)) << "memory ran out";
    EXPECT_EQ("", GetSystemClipboard().data(ExchangeFormat::RichText));
    EXPECT_EQ("{\\rtf1}", GetSystemClipboard().data(ExchangeFormat::RichText));
    PutSystemClipboard({});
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
    GetSystemClipboard();
    QGuiApplication::clipboard()->setMimeData(new SilentData(questions));
    for (const ExchangeFormat flavor :
         {ExchangeFormat::Cells, ExchangeFormat::Text, ExchangeFormat::Files, ExchangeFormat::Picture}) {
        EXPECT_FALSE(GetSystemClipboard().has(flavor));
        EXPECT_FALSE(GetSystemClipboard().data(flavor));
    }
    EXPECT_EQ(1, questions);
    QGuiApplication::clipboard()->setText(QStringLiteral("new"));
    EXPECT_EQ("new", GetSystemClipboard().data(ExchangeFormat::Text));
}

TEST(DragTest, ViewsTakeWhatTheyAccept)
{
    class TargetView final : public DrawnView
    {
    public:
        using DrawnView::DrawnView;
        bool handleEvent(DesktopEvent& event) override
        {
            const OfferedData* offered = nullptr;
            if (!event.getParameter(EventParameter::Offered, offered) || !offered->has(ExchangeFormat::Files))
                return false;
            if (event.kind == EventKind::Dropped)
                dropped = *offered->data(ExchangeFormat::Files);
            event.setParameter(EventParameter::DropAction, DropAction::Copy);
            return true;
        }
        std::string dropped;
    };
    const auto window = CountedRef<DesktopWindow>::make(WindowClass::Document, 0, Rect{0, 0, 1600, 1600});
    const auto view = CountedRef<TargetView>::make(window.get(), window->contentBounds());
    view->setAcceptsDrags(true);
    const auto drop = [&](ExchangeFormat flavor, std::initializer_list<std::string> texts) {
        ExchangedData drag;
        for (std::string const& text : texts)
            drag.items.emplace_back().addFormat(flavor, text);
        const std::unique_ptr<QMimeData> data(MakeMimeData(std::move(drag)));
        // The toolkit drops only where the drag has been let in.
        QDragEnterEvent entering({5, 5}, Qt::CopyAction | Qt::MoveAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view->widget(), &entering);
        QDropEvent event({5, 5}, Qt::CopyAction | Qt::MoveAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(view->widget(), &event);
        return event.isAccepted() ? event.dropAction() : Qt::IgnoreAction;
    };
    EXPECT_EQ(Qt::IgnoreAction, drop(ExchangeFormat::Text, {"text"}));
    EXPECT_EQ(Qt::CopyAction, drop(ExchangeFormat::Files, {"/a b", "/c"}));
    EXPECT_EQ("/a b\n/c", view->dropped);
}
