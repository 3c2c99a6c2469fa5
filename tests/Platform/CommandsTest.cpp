// The road of a command: who may run it, who sees it first, and what happens when its window closes
// meanwhile.
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Platform/Waiting.h"

#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventTracker.h"

#include <gtest/gtest.h>
#include <new>

namespace {

constexpr Rect Place{1600, 1600, 1600 + 200 * 16, 1600 + 100 * 16};

std::vector<std::string> steps;
CountedRef<DesktopWindow> window;

bool noteCommand(CommandCall& call)
{
    steps.push_back(std::string("run ") + CommandName(call.record.command));
    return true;
}

bool takeAllMemory(CommandCall&)
{
    throw std::bad_alloc();
}

constexpr CommandHandler Handlers[] = {
    {CommandOrOption::Clear, takeAllMemory},
    {CommandOrOption::Copy, noteCommand},
    {{CommandOrOption::MovePrevious, CommandOrOption::MoveNext}, noteCommand},
};

class NotingTracker final : public EventTracker
{
public:
    using EventTracker::EventTracker;
    bool trackCommand(DesktopWindow*, CommandRecord const&) override
    {
        steps.push_back("track");
        if (closesWindow)
            ::window = nullptr;
        return takes;
    }
    bool takes = false;
    bool closesWindow = false;
};

class NotingRules final : public CommandRules
{
public:
    NotingRules() { SetCommandRules(this); }
    ~NotingRules() override { SetCommandRules(nullptr); }
    DesktopWindow* documentWindow() const override { return ::window.get(); }
    bool hasWhatItNeeds(CommandCall const& call) const override { return call.record.command != forbidden; }
    bool offerToEventFunctions(CommandCall const&) override
    {
        steps.push_back("event");
        return takes;
    }
    CommandOrOption forbidden = CommandOrOption::None;
    bool takes = false;
};

class CommandsTest : public testing::Test
{
protected:
    CommandsTest()
    {
        [[maybe_unused]] static const bool isAdded = (AddCommandHandlers(Handlers), true);
        window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
        steps.clear();
    }
    ~CommandsTest() override
    {
        if (tracker)
            tracker->dispose();
        window = nullptr;
    }
    void track() { tracker = StartTracker<NotingTracker>(window.get(), nullptr, nullptr); }

    NotingRules rules;
    LiveRef<NotingTracker> tracker;
};

using Log = std::vector<std::string>;

}

TEST_F(CommandsTest, GoFromTheRulesOverTrackersToTheirFunction)
{
    track();
    EXPECT_TRUE(RunUserCommand({CommandOrOption::Copy}));
    EXPECT_EQ((Log{"event", "track", "run Copy"}), steps);

    // Code asks neither the rules nor the event functions.
    steps.clear();
    rules.forbidden = CommandOrOption::Copy;
    EXPECT_FALSE(RunUserCommand({CommandOrOption::Copy}));
    EXPECT_TRUE(RunCommand(window.get(), {CommandOrOption::Copy}));
    EXPECT_EQ((Log{"track", "run Copy"}), steps);

    steps.clear();
    tracker->takes = true;
    EXPECT_TRUE(RunCommand(nullptr, {CommandOrOption::MoveNext}));
    rules.takes = true;
    EXPECT_TRUE(RunUserCommand({CommandOrOption::MoveNext}));
    EXPECT_EQ((Log{"track", "event"}), steps);

    tracker->takes = false;
    EXPECT_FALSE(RunCommand(window.get(), {CommandOrOption::None}));
    EXPECT_TRUE(HasCommandHandler(CommandOrOption::MovePrevious));
    EXPECT_FALSE(HasCommandHandler(CommandOrOption::Dump));
}

TEST_F(CommandsTest, StopWhenTheirWindowCloses)
{
    track();
    tracker->closesWindow = true;
    RunUserCommand({CommandOrOption::Copy});
    EXPECT_EQ((Log{"event", "track"}), steps);
}

// One that ends in the midst of the walk neither stops the others nor is asked again.
TEST_F(CommandsTest, TrackersEndThemselves)
{
    const LiveRef<EventTracker> first = StartTracker<EventTracker>(window.get(), nullptr, nullptr);
    const LiveRef<EventTracker> late =
        StartTracker<EventTracker>(window.get(), nullptr, nullptr, TrackerPhase::After);
    track();
    EXPECT_TRUE(RunCommand(window.get(), {CommandOrOption::Copy}));
    EXPECT_EQ((Log{"track", "run Copy"}), steps);
    EXPECT_FALSE(first);
    EXPECT_TRUE(late);

    const DesktopEvent key(EventKind::KeyDown);
    EXPECT_TRUE(EventTrackerList::shared().trackKeyDown(window.get(), key, {}, TrackerPhase::After));
    EXPECT_FALSE(late);
    EXPECT_FALSE(EventTrackerList::shared().trackKeyDown(window.get(), key, {}, TrackerPhase::After));
}

// The program, and all that is open, goes on.
TEST_F(CommandsTest, FailAloneWhereMemoryEnds)
{
    ResetMessageCounts();
    EXPECT_FALSE(RunCommand(window.get(), {.command = CommandOrOption::Clear}));
    EXPECT_EQ(GetLastError().number, int(TextResource::outOfMemory));
}
