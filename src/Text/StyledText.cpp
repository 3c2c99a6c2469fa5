#include "Text/StyledText.h"

#include "Foundation/Assertions.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Platform/CharacterClusters.h"

#include <algorithm>

StyledText::StyledText(TextFormat const& format) : StyledText({}, format)
{}

StyledText::StyledText(std::u16string text, TextFormat const& format)
    : characters(std::move(text)), formats(format, int(characters.size()))
{
    textSettings.style = formats[0].style;
    softSeparators = FontSubstitutesOperators(textSettings.style->font);
}

std::u16string_view StyledText::text(int start, int end) const
{
    return text().substr(std::size_t(start), std::size_t(end - start));
}

bool StyledText::isWithinCharacter(int position) const
{
    return position > 0 && IsWithinCluster(characters, std::size_t(position));
}

TextObject* StyledText::objectAt(int position) const
{
    return position >= 0 && position < length() ? formats.at(position).object.get() : nullptr;
}

bool StyledText::hasStyledRuns() const
{
    return std::ranges::any_of(formats.all(), [](TextRun const& run) {
        return run.object || run.styleName || CellStyleSetsAny(run.style);
    });
}

bool StyledText::isDeletable(int start, int end) const
{
    for (int i = formats.indexAt(start); i < formats.count() && formats[i].start < end; ++i)
        if (formats[i].object && !formats[i].object->isDeletable())
            return false;
    return true;
}

void StyledText::replace(int start, int end, std::u16string_view inserted, TextFormat const& format)
{
    replace(start, end, inserted, FormatRuns(format, int(inserted.size())));
}

void StyledText::replace(int start, int end, StyledText const& inserted)
{
    replace(start, end, inserted.characters, inserted.formats);
}

void StyledText::insert(int position, std::unique_ptr<TextObject> object, TextFormat const& format)
{
    FormatRuns run;
    run.append(format, std::move(object));
    replace(position, position, std::u16string_view(&ObjectCharacter, 1), std::move(run));
}

void StyledText::replace(int start, int end, std::u16string_view inserted, FormatRuns runs)
{
    if (!CheckThat(0 <= start && start <= end && end <= length()))
        return;
    marks.textChanges(*this, start, end);
    putIn(start, end, inserted, std::move(runs));
}

void StyledText::putIn(int start, int end, std::u16string_view inserted, FormatRuns runs)
{
    formats.replace(start, end, std::move(runs));
    characters.replace(std::size_t(start), std::size_t(end - start), inserted);
    lineTable.textReplaced(start, end - start, int(inserted.size()));
}

void StyledText::exchange(int start, int end, StyledText& other)
{
    StyledText replaced = copy(start, end);
    putIn(start, end, other.characters, other.formats);
    // Without characters it still has a format, in which somebody may type.
    if (isEmpty())
        formats = other.formats;
    other = std::move(replaced);
}

StyledText StyledText::copy(int start, int end) const
{
    StyledText copied;
    copied.characters = text(start, end);
    copied.formats = formats.copy(start, end);
    copied.textSettings = textSettings;
    copied.softSeparators = softSeparators;
    copied.owner = owner;
    return copied;
}

void StyledText::changeFormat(int start, int end, std::function<void(TextRun&)> const& changeRun)
{
    marks.textChanges(*this, start, end);
    formats.change(start, end, changeRun);
    lineTable.invalidate(start, end);
}

void StyledText::markStylesInUse() const
{
    MarkCellStyleInUse(textSettings.style);
    formats.markStylesInUse();
}

std::size_t StyledText::bytes() const
{
    std::size_t size = characters.size() * sizeof(char16_t);
    for (TextRun const& run : formats.all())
        if (run.object)
            size += run.object->size().bytes;
    return size;
}

void StyledText::setSettings(TextSettings const& settings)
{
    TextSettings complete = settings;
    if (!complete.style)
        complete.style = GetBaseCellStyle();
    if (complete == textSettings)
        return;
    textSettings = std::move(complete);
    softSeparators = FontSubstitutesOperators(textSettings.style->font);
    lineTable.invalidateAll();
}

void StyledText::invalidate(int start, int end)
{
    lineTable.invalidate(std::clamp(start, 0, length()), std::clamp(end, 0, length()));
}

std::span<TextLine const> StyledText::lines() const
{
    return lineTable.linesOf(*this);
}

Rect StyledText::takeChangedArea()
{
    return lineTable.takeChangedArea(*this);
}

int StyledText::lineAt(int position) const
{
    const std::span<TextLine const> all = lines();
    const auto next = std::ranges::upper_bound(all, position, {}, &TextLine::start);
    return std::max(int(next - all.begin()) - 1, 0);
}

FixCoord StyledText::height() const
{
    return lines().back().bottom();
}

FixCoord StyledText::widthNeeded() const
{
    const FixCoord justified =
        textSettings.wraps ? FixCoord(textSettings.width * textSettings.justification) : 0;
    FixCoord width = 0;
    for (TextLine const& line : lines())
        width = std::max({width, line.indent + line.width, line.endsHard() ? 0 : justified});
    return width;
}
