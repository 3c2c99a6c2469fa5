#include "Foundation/Errors/ErrorRecords.h"

#include "Foundation/Assertions.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Time1900.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <map>
#include <utility>

namespace {

constexpr std::size_t LongestRecordedText = 1023;
constexpr std::size_t LongestPendingText = 1 << 16;
const std::string MoreThanFits = "\\:2026";
constexpr std::size_t MostCountedMessages = 10'000;

const MessageServices noServices;
const MessageServices* services = &noServices;

ErrorRecord lastRecord, commonRecord;
ErrorRecord* pendingRecord = &commonRecord; // that of whoever tells his reports himself
bool echoesNextRecord = true;
bool isStartupComplete = false;
bool areErrorsPrinted = false;

struct MessageCounts
{
    std::map<std::pair<int, std::string>, int> byMessage;
    double lastCheck = 0;
    bool isPaused = false;
};
MessageCounts counts;

// Link text, cut between characters.
std::string cut(std::string text)
{
    if (text.size() <= LongestRecordedText)
        return text;
    const char* const end = text.data() + text.size();
    const char* last = text.data();
    for (const char* next = last; std::size_t(next - text.data()) <= LongestRecordedText;
         SYNextCharacter(&next, end))
        last = next;
    text.resize(std::size_t(last - text.data()));
    return text;
}

bool isForDialog(ErrorRecord const& record)
{
    return record.kind != MessageKind::None && record.actions & MessageAction::DialogBox;
}

// Each stands there once, where it came last.
std::string withLast(std::string const& texts, std::string const& text)
{
    const std::string gap = "\n\n";
    std::string all = gap + texts + gap;
    std::string const& last = all.size() + text.size() < LongestPendingText ? text : MoreThanFits;
    if (const std::size_t before = all.find(gap + last + gap); before != all.npos)
        all.erase(before, gap.size() + last.size());
    all += last;
    return all.substr(gap.size());
}

// What waits for the dialog, or stands in it unread, keeps its text: later reports stand below it.
void addToPending(ErrorRecord const& record)
{
    const bool isUnread = pendingRecord == &commonRecord && services->isErrorsDialogOpen();
    if (!isForDialog(*pendingRecord) && !isUnread) {
        if (record.kind == MessageKind::Error || !IsErrorDialogPending())
            *pendingRecord = record;
        return;
    }
    if (isForDialog(record) && pendingRecord->text != record.text) {
        pendingRecord->text = withLast(pendingRecord->text, record.text);
        pendingRecord->number = 0;
        pendingRecord->time = record.time;
    }
    if (record.kind == MessageKind::Error || pendingRecord->kind == MessageKind::None)
        pendingRecord->kind = record.kind;
    pendingRecord->actions = pendingRecord->actions | record.actions;
}

void echoToConsole(ErrorRecord const& record)
{
    const bool echoes = std::exchange(echoesNextRecord, true);
    if (!isStartupComplete)
        return;
    if (echoes && record.actions & MessageAction::PrintToConsole && !services->isNestedModalLoop()) {
        services->writeToConsole(String(record.text.c_str()));
        areErrorsPrinted |= NoDialogMode;
    }
    services->requestIdlePass();
}

}

MessageServices const& GetMessageServices()
{
    return *services;
}

void SetMessageServices(const MessageServices* newServices)
{
    services = newServices ? newServices : &noServices;
}

void MessageServices::dispatchConsoleMessage(String const& text, MessageNumber number) const
{
    ReportConsoleError(text, number);
}

ErrorRecord const& GetLastError()
{
    return lastRecord;
}

ErrorRecord const& GetPendingError()
{
    return *pendingRecord;
}

ReportsApart::ReportsApart(bool isApart)
    : before(std::exchange(pendingRecord, isApart ? &own : &commonRecord))
{}

ReportsApart::~ReportsApart()
{
    pendingRecord = before;
    if (own.kind != MessageKind::None)
        addToPending(own);
}

void RecordError(ErrorRecord record)
{
    lastRecord = std::move(record);
    lastRecord.text = cut(std::move(lastRecord.text));
    lastRecord.time = GetSteadyTime1900();
    addToPending(lastRecord);
    services->refreshErrorsDialog();
    echoToConsole(lastRecord);
}

void InitErrorReporting()
{
    lastRecord = commonRecord = {};
    echoesNextRecord = true;
    isStartupComplete = false;
    SetAssertionReporter(ReportInternalErrorMessage);
}

void MarkStartupComplete()
{
    isStartupComplete = true;
    lastRecord = commonRecord = {};
}

bool IsStartupComplete()
{
    return isStartupComplete;
}

bool IsErrorDialogPending()
{
    return pendingRecord->kind == MessageKind::Error;
}

bool IsErrorDialogActive()
{
    return IsErrorDialogPending() || pendingRecord->kind == MessageKind::Warning;
}

void ClearErrorDialogState()
{
    pendingRecord->kind = MessageKind::None;
    pendingRecord->actions = MessageAction::None;
}

void FlushErrorDialog(bool modal)
{
    if (NoLoopScope::isOpen()) {
        NoLoopScope::afterwards([modal] { FlushErrorDialog(modal); });
        return;
    }
    if (pendingRecord->kind == MessageKind::None)
        return;
    const MessageAction actions = pendingRecord->actions;
    if (actions & MessageAction::Beep) {
        services->beep();
        if (isStartupComplete && !(actions & MessageAction::DialogBox))
            services->explainBeep();
    }
    if (actions & MessageAction::DialogBox)
        ShowErrorsDialog(modal);
    ClearErrorDialogState();
}

void ShowErrorsDialog(bool modal)
{
    if (ServerMode || NoDialogMode) {
        const bool waits = isStartupComplete && pendingRecord->kind != MessageKind::None;
        std::string const& text = waits ? pendingRecord->text : lastRecord.text;
        std::fprintf(stderr, "%s\n", String(text.c_str()).toUTF8().c_str());
        areErrorsPrinted = true;
        // The start of a server stops at an error that waits.
        if (isStartupComplete || !ServerMode)
            ClearErrorDialogState();
        return;
    }
    if (NoLoopScope::isOpen()) {
        NoLoopScope::afterwards([modal] {
            if (pendingRecord->kind != MessageKind::None)
                ShowErrorsDialog(modal);
        });
        return;
    }
    static bool isOpen = false;
    const EntryGuard entry(isOpen);
    if (!entry)
        return;
    services->runErrorsDialog(modal);
    ClearErrorDialogState();
}

bool AreErrorsPrinted()
{
    return areErrorsPrinted;
}

void DisableNextConsoleEcho()
{
    echoesNextRecord = false;
}

bool MessageCountExceeded(MessageKind kind, MessageNumber number, std::string const& text)
{
    const std::optional<int> most = services->maxMessageCount();
    if (!most || number == int(TextResource::messageLimitReached) ||
        services->actions(kind) & MessageAction::Unsuppressible)
        return false;
    if (!counts.isPaused) {
        const double now = GetSteadyTime1900();
        const double quiet =
            services->messageCountResetTime().value_or(std::numeric_limits<double>::infinity());
        if (counts.lastCheck + quiet < now || counts.byMessage.size() > MostCountedMessages)
            ResetMessageCounts();
        counts.lastCheck = now;
    }
    int& told = counts.byMessage[{number.value, text}];
    const int count = told;
    told = std::min(count, *most) + 1;
    if (count == *most && kind == MessageKind::Console)
        ReportErrorOfObject(TextResource::messageLimitReached);
    return count >= *most;
}

void ResetMessageCounts()
{
    counts.byMessage.clear();
}

void BeginMessageCountPause()
{
    counts.isPaused = true;
    ResetMessageCounts();
}

void EndMessageCountPause()
{
    counts.isPaused = false;
}

bool IsMessageCountPaused()
{
    return counts.isPaused;
}
