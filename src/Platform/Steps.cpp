#include "Platform/Steps.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace {

char closingOf(char opening)
{
    return opening == '"' ? '"' : opening == '[' ? ']' : opening == '{' ? '}' : '\0';
}

// Behind the sign that closes the one at the beginning, with all that stands between; npos without any.
std::size_t endOfGroup(std::string_view text)
{
    const char closing = closingOf(text.front());
    std::size_t end = 1;
    while (end < text.size() && text[end] != closing) {
        const std::size_t inner = closing != '"' && closingOf(text[end]) ? endOfGroup(text.substr(end)) : 1;
        if (inner == text.npos)
            return text.npos;
        end += inner;
    }
    return end < text.size() ? end + 1 : text.npos;
}

bool isBlank(char c)
{
    return c == ' ' || c == '\n' || c == '\t';
}

// What is quoted or in brackets may hold blanks where a step begins with a sign.
std::size_t endOfWord(std::string_view text)
{
    constexpr std::string_view signs = "\"~!?{[";
    const bool hasGroups = signs.find(text.front()) != signs.npos;
    std::size_t end = 0;
    while (end < text.size() && !isBlank(text[end])) {
        const std::size_t group =
            hasGroups && closingOf(text[end]) ? endOfGroup(text.substr(end)) : std::size_t(1);
        end += group == text.npos ? 1 : group;
    }
    return end;
}

// Takes "*3" from the end.
int takeCount(std::string_view& word)
{
    const std::size_t star = word.rfind('*');
    if (star == word.npos || star == 0 || star + 1 == word.size())
        return 1;
    int count = 1;
    char const* const end = word.data() + word.size();
    if (std::from_chars(word.data() + star + 1, end, count).ptr != end)
        return 1;
    word = word.substr(0, star);
    return count;
}

template <class Number>
bool takeNumber(std::string_view& text, Number& number)
{
    auto const [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(std::size_t(end - text.data()));
    return error == std::errc();
}

bool takeSign(std::string_view& text, char sign)
{
    const bool isThere = text.starts_with(sign);
    text.remove_prefix(isThere);
    return isThere;
}

// "90,10", or "7.5" for a place in a character.
bool takePlace(std::string_view& text, StepPlace& place)
{
    if (!takeNumber(text, place.x))
        return false;
    place.isCharacter = !takeSign(text, ',');
    return place.isCharacter || takeNumber(text, place.y);
}

// Shift-@2:90,10-120,10
std::optional<StepPress> readPress(std::string_view word)
{
    const std::size_t at = word.find('@');
    if (at == word.npos || at + 1 == word.size())
        return std::nullopt;
    StepPress press;
    if (at > 0) {
        const DesktopEvent key = KeyPress(std::string(word.substr(0, at)) + "a");
        if (word[at - 1] != '-' || !key.keyCode)
            return std::nullopt;
        press.modifiers = key.modifiers;
    }
    word.remove_prefix(at + 1);
    const bool hasCell = takeNumber(word, press.cell);
    if (word.empty())
        return hasCell ? std::optional(press) : std::nullopt;
    const bool isPlace = takeSign(word, ':') && takePlace(word, press.from) &&
                         (!takeSign(word, '-') || takePlace(word, press.to.emplace()));
    return isPlace && word.empty() ? std::optional(press) : std::nullopt;
}

// Between the quotes or brackets behind the sign; nothing where they are missing.
std::optional<std::string> inside(std::string_view word, std::string_view sign)
{
    if (!word.starts_with(sign) || word.size() < sign.size() + 1 || word.back() != closingOf(sign.back()))
        return std::nullopt;
    return std::string(word.substr(sign.size(), word.size() - sign.size() - 1));
}

constexpr std::pair<std::string_view, Step::Kind> Signs[] = {{"\"", Step::Text},      {"~\"", Step::Composed},
                                                             {"~=\"", Step::Settled}, {"{", Step::MenuItem},
                                                             {"[", Step::DialogItem}, {"?\"", Step::Wait}};

bool isCommand(std::string_view word)
{
    return word.size() > 1 && word[0] == '!' && word[1] >= 'A' && word[1] <= 'Z';
}

Step readStep(std::string_view word)
{
    std::string_view step = word;
    const int count = takeCount(step);
    for (auto const& [sign, kind] : Signs)
        if (std::optional<std::string> text = inside(step, sign))
            return {kind, *std::move(text), count};
    if (isCommand(step))
        return {Step::Command, std::string(step.substr(1)), count};
    if (KeyPress(step).keyCode)
        return {Step::Key, std::string(step), count};
    if (const std::optional<StepPress> press = readPress(step))
        return {Step::Press, std::string(step), count, *press};
    return {Step::Word, std::string(word)};
}

}

std::vector<Step> ReadSteps(std::string_view text)
{
    std::vector<Step> steps;
    for (;;) {
        text.remove_prefix(std::size_t(std::ranges::find_if_not(text, isBlank) - text.begin()));
        if (text.empty())
            return steps;
        const std::size_t end = endOfWord(text);
        steps.push_back(readStep(text.substr(0, end)));
        text.remove_prefix(end);
    }
}

std::string StepPlayer::play(std::string_view steps)
{
    for (Step const& step : ReadSteps(steps))
        play(step);
    return std::exchange(faults, {});
}

void StepPlayer::play(Step const& step)
{
    if (step.kind == Step::Command)
        return runCommand(step);
    for (int time = 1; time <= step.count; ++time)
        playOnce(step, time);
}

void StepPlayer::runCommand(Step const& step)
{
    const std::size_t colon = std::min(step.text.find(':'), step.text.size());
    CommandRecord record{CommandNumberFromName(step.text.substr(0, colon)), step.count};
    if (record.command == CommandOrOption::None)
        return complain("no such command: " + step.text);
    if (isHere && !isHere(record.command))
        return complain(std::string("only the whole program has this command: ") +
                        CommandName(record.command));
    if (colon < step.text.size())
        record.argument = ParseStringToExpr(step.text.substr(colon + 1));
    command(record);
}

void StepPlayer::pressKey(Step const& step)
{
    constexpr int anyCellType = 0;
    const DesktopEvent event = KeyPress(step.text);
    const std::vector<CommandRecord> commands = TranslateKeyEvent(anyCellType, KeyContext::Plain, event);
    if (isHere && std::ranges::none_of(commands, isHere, &CommandRecord::command))
        return complain("only the whole program has this key: " + step.text);
    key(event);
}

void StepPlayer::playOnce(Step const& step, int time)
{
    switch (step.kind) {
    case Step::Text:
    case Step::Word:
        for (const char16_t character : FromUTF8(step.text))
            type({&character, 1});
        return;
    case Step::Composed:
    case Step::Settled:
        return compose(FromUTF8(step.text), step.kind == Step::Settled);
    case Step::Key:
        return pressKey(step);
    case Step::Press: {
        // Only the last of several clicks drags.
        StepPress one = step.press;
        if (time < step.count)
            one.to.reset();
        return press(one, time);
    }
    case Step::MenuItem:
        return chooseMenuItem(step.text);
    case Step::DialogItem:
        return useDialogItem(step.text);
    case Step::Wait:
        return waitFor(step.text);
    case Step::Command:
        break;
    }
}

void StepPlayer::compose(std::u16string_view text, bool)
{
    complain("nothing is composed here: " + ToUTF8(text));
}

void StepPlayer::chooseMenuItem(std::string const& path)
{
    complain("no menus here: " + path);
}

void StepPlayer::useDialogItem(std::string const& item)
{
    complain("no dialogs here: " + item);
}

void StepPlayer::waitFor(std::string const& text)
{
    complain("nothing to wait for here: " + text);
}
