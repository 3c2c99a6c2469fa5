// The road of a command: who may run it, who sees it first, and what happens when its window closes
// meanwhile.
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Platform/Waiting.h"

#include "Platform/Commands.h"
#include "Platform/EventTracker.h"
#include "Platform/MacEvent.h"
#include "Platform/MacView.h"
#include "Platform/MacWindow.h"

#include <gtest/gtest.h>
#include <new>

namespace {

constexpr NRect Place{1600, 1600, 1600 + 200 * 16, 1600 + 100 * 16};

std::vector<std::string> steps;
FERef<MacWindow> window;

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
    {NMenuCommand::Clear, takeAllMemory},
    {NMenuCommand::Copy, noteCommand},
    {{NMenuCommand::MovePrevious, NMenuCommand::MoveNext}, noteCommand},
};

class NotingTracker final : public EventTracker
{
public:
    using EventTracker::EventTracker;
    bool trackCommand(MacWindow*, MenuCommandRecord const&) override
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
    MacWindow* documentWindow() const override { return ::window.get(); }
    bool hasWhatItNeeds(CommandCall const& call) const override { return call.record.command != forbidden; }
    bool offerToEventFunctions(CommandCall const&) override
    {
        steps.push_back("event");
        return takes;
    }
    NMenuCommand forbidden = NMenuCommand::None;
    bool takes = false;
};

class CommandsTest : public testing::Test
{
protected:
    CommandsTest()
    {
        [[maybe_unused]] static const bool isAdded = (AddCommandHandlers(Handlers), true);
        window = FERef<MacWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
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
    EXPECT_TRUE(DispatchMenuCommand({NMenuCommand::Copy}));
    EXPECT_EQ((Log{"event", "track", "run Copy"}), steps);

    // Code asks neither the rules nor the event functions.
    steps.clear();
    rules.forbidden = NMenuCommand::Copy;
    EXPECT_FALSE(DispatchMenuCommand({NMenuCommand::Copy}));
    EXPECT_TRUE(DoMenuCommand(window.get(), {NMenuCommand::Copy}));
    EXPECT_EQ((Log{"track", "run Copy"}), steps);

    steps.clear();
    tracker->takes = true;
    EXPECT_TRUE(DoMenuCommand(nullptr, {NMenuCommand::MoveNext}));
    rules.takes = true;
    EXPECT_TRUE(DispatchMenuCommand({NMenuCommand::MoveNext}));
    EXPECT_EQ((Log{"track", "event"}), steps);

    tracker->takes = false;
    EXPECT_FALSE(DoMenuCommand(window.get(), {NMenuCommand::None}));
    EXPECT_TRUE(HasCommandHandler(NMenuCommand::MovePrevious));
    EXPECT_FALSE(HasCommandHandler(NMenuCommand::Dump));
}

TEST_F(CommandsTest, StopWhenTheirWindowCloses)
{
    track();
    tracker->closesWindow = true;
    DispatchMenuCommand({NMenuCommand::Copy});
    EXPECT_EQ((Log{"event", "track"}), steps);
}

// One that ends in the midst of the walk neither stops the others nor is asked again.
TEST_F(CommandsTest, TrackersEndThemselves)
{
    const LiveRef<EventTracker> first = StartTracker<EventTracker>(window.get(), nullptr, nullptr);
    const LiveRef<EventTracker> late =
        StartTracker<EventTracker>(window.get(), nullptr, nullptr, TrackerPhase::After);
    track();
    EXPECT_TRUE(DoMenuCommand(window.get(), {NMenuCommand::Copy}));
    EXPECT_EQ((Log{"track", "run Copy"}), steps);
    EXPECT_FALSE(first);
    EXPECT_TRUE(late);

    const MacEvent key(EventKind::KeyDown);
    EXPECT_TRUE(EventTrackerList::shared().trackKeyDown(window.get(), key, {}, TrackerPhase::After));
    EXPECT_FALSE(late);
    EXPECT_FALSE(EventTrackerList::shared().trackKeyDown(window.get(), key, {}, TrackerPhase::After));
}

// The program, and all that is open, goes on.
TEST_F(CommandsTest, FailAloneWhereMemoryEnds)
{
    ResetMessageCounts();
    EXPECT_FALSE(DoMenuCommand(window.get(), {.command = NMenuCommand::Clear}));
    EXPECT_EQ(GetLastError().number, int(TextResource::outOfMemory));
}
