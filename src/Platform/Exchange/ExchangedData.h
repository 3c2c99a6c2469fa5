// What goes to other programs and comes from them, by the clipboard or the mouse: the same content in several
// flavours, of which the reader takes the best. A flavour without data is promised, and made when somebody
// asks.
#pragma once

#include "Foundation/Geometry.h"

#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

class DesktopView;
class QMimeData;

enum class ExchangeFormat : std::uint8_t
{
    Cells, // the program's own
    Text,  // UTF-8, lines end with a line feed
    RichText,
    MathML,
    PDF,
    Picture, // PNG
    TIFF,
    PostScript,
    Sound, // WAV
    Movie,
    Files, // paths, a line each
    HelpTopic,
    SVG
};

struct FormattedData
{
    ExchangeFormat flavor;
    std::optional<std::string> data{};
    bool isBeingMade = false;
};

struct ExchangedItem
{
    std::vector<FormattedData> flavors{};

    void addFormat(ExchangeFormat flavor, std::optional<std::string> data = {})
    {
        flavors.push_back({flavor, std::move(data)});
    }
};

// Makes what was promised; nothing when it cannot any more.
using PromiseKeeper = std::function<std::optional<std::string>(ExchangeFormat flavor)>;

struct ExchangedData
{
    std::vector<ExchangedItem> items{};
    PromiseKeeper keepPromise{};
};

// What another program, or this one, offers. Its data is to be checked like that of a file.
class OfferedData
{
public:
    explicit OfferedData(const QMimeData* data);

    bool isEmpty() const { return types_.empty(); }
    bool has(ExchangeFormat flavor) const;
    std::optional<std::string> data(ExchangeFormat flavor) const;

private:
    const QMimeData* data_;
    // Asked for once: while the other program is silent, each question waits for seconds.
    std::map<ExchangeFormat, char const*> types_;
};

// Good until the program looks at its events again.
OfferedData GetSystemClipboard();
// An empty one clears the clipboard.
void PutSystemClipboard(ExchangedData drag);
// Whether what is there now was put there by PutSystemClipboard.
bool OwnsSystemClipboard();
// Renders what is promised, so that it outlives the program: cells and texts, and all else for which there is
// the patience.
void RenderPromisedData(std::chrono::duration<double> patience = std::chrono::hours(1));

// Many desktops keep beside the clipboard what was selected last, in any program; a click with the middle
// button puts it there. Only text goes this way.
std::optional<std::string> GetSelectedText();
// The text is asked for when somebody wants it; nothing when it is selected no more.
void PutSelectedText(std::function<std::optional<std::string>()> text);
// As if another program offered it.
void OfferText(std::string const& text, std::function<void(OfferedData const&)> const& take);

enum class DropAction : std::uint8_t
{
    None,
    Copy,
    Move
};
// Runs a drag that a press in the view has begun, and answers what became of it.
DropAction TrackDrag(DesktopView* view, ExchangedData drag);

// For the platform's own code; the toolkit takes it over.
QMimeData* MakeMimeData(ExchangedData drag);
