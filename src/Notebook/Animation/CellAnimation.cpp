#include "Notebook/Animation/CellAnimation.h"

#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Transform2D.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventTracker.h"
#include "Platform/Sound/SoundOutput.h"

#include <algorithm>
#include <array>
#include <string>

namespace {

using Frames = std::vector<LiveRef<Cell>>;

constexpr int Whole = FixCoordsPerPoint; // options of the animation count so
constexpr double ShortestFrame = 1.0 / 30;

FrameCycle cycleOf(Cell const& cell)
{
    const int repetitions = GetCellStyleInt(cell.style(), StyleOption::AnimationCycleRepetitions);
    const int offset = GetCellStyleInt(cell.style(), StyleOption::AnimationCycleOffset);
    return {repetitions < 0 ? FrameCycle::Endless : repetitions / Whole, offset / Whole};
}

std::vector<FrameCycle> cyclesOf(Frames const& frames)
{
    std::vector<FrameCycle> cycles;
    for (LiveRef<Cell> const& frame : frames)
        cycles.push_back(cycleOf(*frame));
    return cycles;
}

// Of a closed group all cells are frames, though only its first one shows.
Frames framesOf(Notebook const& notebook)
{
    Frames all, shown;
    for (Cell* const cell : SelectedCells(notebook)) {
        if (!cell->isOn(StyleOption::CellOpen))
            continue;
        all.emplace_back(*cell);
        if (!cell->isHidden)
            shown.emplace_back(*cell);
    }
    return shown.size() > 1 ? shown : all;
}

PictureContent* pictureIn(Cell& cell)
{
    return dynamic_cast<PictureContent*>(CellScope(cell).native());
}

// What the buttons and their keys do.
enum Act
{
    PlayBackward,
    PlayBackAndForth,
    PlayForward,
    Pause,
    Slower,
    Faster
};
constexpr double Held = 1.0 / 3;
constexpr std::array<NotebookWindow::StatusButton, 6> Buttons = {{{u"\u2190", u"Play Backward"},
                                                                  {u"\u21C4", u"Play Back and Forth"},
                                                                  {u"\u2192", u"Play Forward"},
                                                                  {u"\u2016", u"Pause or Go On"},
                                                                  {u"\u2212", u"Slower", Held},
                                                                  {u"+", u"Faster", Held}}};

class CellAnimation final : public EventTracker
{
public:
    CellAnimation(Notebook& notebook, Frames shown, AnimationRequest const& request)
        : EventTracker(notebook.window(), notebook, *shown.front()), shown(notebook),
          frames(std::move(shown)), order(cyclesOf(frames), request.mode), frameTime(request.frameTime),
          cellCount(notebook.cells.size())
    {}

    void start(double duration)
    {
        place = findPlace();
        shownIn().setStatusButtons(Buttons, [self = LiveRef<CellAnimation>(*this)](int button) {
            if (self)
                self->act(Act(button));
        });
        shownIn().setScrollSteps(order.count(), [self = LiveRef<CellAnimation>(*this)](int frame) {
            if (self)
                self->leadTo(frame);
        });
        timer = GetMainLoop()->makeTimer([this] { step(); });
        waiting = GetMainLoop()->makeTimer([this] { showWhenDrawn(); });
        lastDrawn = order.current();
        if (duration > 0) {
            end = GetMainLoop()->makeTimer([this] { dispose(); });
            end->start(duration, false);
        }
        showFrame();
    }

    bool trackKeyDown(DesktopWindow* keyWindow, DesktopEvent const& event,
                      CommandRecord const& record) override
    {
        if (keyWindow != window.get())
            return false;
        switch (record.command) {
        case CommandOrOption::MovePrevious:
            act(PlayBackward);
            return true;
        case CommandOrOption::MoveNext:
            act(PlayForward);
            return true;
        case CommandOrOption::MovePreviousLine:
        case CommandOrOption::MoveNextLine:
            stepBy(record.command == CommandOrOption::MoveNextLine);
            return true;
        default:
            if (!takeCharacter(event.text.isEmpty() ? u'\0' : event.text.view().front()))
                dispose();
            return true;
        }
    }
    bool trackCommand(DesktopWindow*, CommandRecord const&) override
    {
        dispose();
        return false;
    }
    bool trackMouseDown(DesktopWindow* pressed, DesktopEvent const* event) override
    {
        if (!event || pressed != window.get())
            return false;
        dispose();
        return true;
    }
    bool trackModifiersChanged() override { return false; }
    bool trackOwnsCell(Cell const*) const override { return false; }
    void trackDraw(DesktopWindow* drawn, Graphics& graphics) override
    {
        if (drawn != window.get() || !areFramesThere())
            return;
        if (movieFrame) {
            graphics.drawBitmap(movieFrame.get(), placeInView());
            return;
        }
        draw(graphics, order.current());
        if (isDrawn(order.current())) {
            lastDrawn = order.current();
            return;
        }
        // The one before stays for so long.
        draw(graphics, lastDrawn);
        showWhenDrawn();
    }

private:
    void draw(Graphics& graphics, int number) const
    {
        Cell& frame = *frames[std::size_t(number)];
        const Rect area = placeInView();
        const ClipScope clip(graphics, area);
        PaintBackgroundRect(graphics, area, frame.style()->font->background, shown->windowFrame());
        if (!IsCellValid(frame))
            LayoutCell(frame);
        graphics.gsave();
        Transform2D toPlace;
        toPlace.translate(FixCoordToPoints(area.left - frame.frame.content.left),
                          FixCoordToPoints(area.top - frame.frame.content.top));
        graphics.concatTransform(toPlace);
        ResetPen(graphics);
        DrawContentOfCell(graphics, frame, frame.frame.content);
        graphics.grestore();
    }
    bool isDrawn(int number) const
    {
        PictureContent const* const picture = pictureIn(*frames[std::size_t(number)]);
        return !picture || picture->isDrawn();
    }

    // Nothing is drawn until then: that would only hold up the picture.
    void showWhenDrawn()
    {
        constexpr double soon = 0.01;
        if (!areFramesThere())
            return;
        if (isDrawn(order.current()))
            invalidate();
        else
            waiting->start(soon, false);
    }

    NotebookWindow& shownIn() const { return static_cast<NotebookWindow&>(*shown->window()); }

    void letGo() override
    {
        for (std::unique_ptr<MainLoop::Timer>* const each : {&timer, &waiting, &end})
            each->reset();
        player = nullptr;
        if (!shown || !shown->window())
            return;
        shownIn().setStatusButtons({}, nullptr);
        shownIn().setScrollSteps(0, nullptr);
        shownIn().setStatusText({});
        invalidate();
    }

    bool areFramesThere() const
    {
        return shown && shown->window() && std::ranges::all_of(frames, [](LiveRef<Cell> const& frame) {
                   return frame && OutermostCell(*frame).isLinked();
               });
    }

    // As large as the largest frame, where the first one stands that shows.
    Rect findPlace()
    {
        Rect largest = EmptyRect;
        for (LiveRef<Cell> const& frame : frames) {
            if (!IsCellValid(*frame))
                LayoutCell(*frame);
            Rect const& content = frame->frame.content;
            if (!frame->isHidden && !reference)
                reference = frame;
            largest.right = std::max(largest.right, content.width());
            largest.bottom = std::max(largest.bottom, content.height());
        }
        return reference ? largest : EmptyRect;
    }
    Rect placeInView() const
    {
        const Point corner = shownIn().view().placeOf(*reference);
        Rect area = place;
        OffsetRect(area, corner.x + reference->frame.content.left, corner.y + reference->frame.content.top);
        return area;
    }
    void invalidate()
    {
        if (reference && shown->window())
            shownIn().view().DesktopView::invalidate();
    }

    void step()
    {
        if (!areFramesThere() || shown->cells.size() != cellCount) {
            dispose();
            return;
        }
        order.next();
        showFrame();
    }

    void showFrame()
    {
        Cell& frame = *frames[std::size_t(order.current())];
        movieFrame = nullptr;
        PictureContent* const picture = pictureIn(frame);
        Picture const* const movie =
            picture && frame.type == CellType::Movie ? picture->getPicture() : nullptr;
        player = movie ? movie->play() : nullptr;
        if (picture)
            picture->playSounds(SoundMode::Interrupt);
        tellState();
        invalidate();
        if (player)
            playMovie(timeOfFrame());
        else
            awaitNextFrame();
    }

    double timeOfFrame() const
    {
        CellStyle const* const style = frames[std::size_t(order.current())]->style();
        return frameTime >= 0 ? frameTime : GetCellStyleDouble(style, StyleOption::AnimationDisplayTime);
    }
    void awaitNextFrame()
    {
        constexpr double shortest = 0.001;
        if (!isPaused)
            timer->start(std::max(timeOfFrame(), shortest), false);
    }

    // It is shown to its end, as fast as frames of a quarter of a second would be.
    void playMovie(double time)
    {
        constexpr double usualTime = 0.25;
        const double rate = time > 0 ? usualTime / time : 1;
        player->onFrame = [this](CountedRef<Bitmap> picture) {
            if (!picture && !isPaused) {
                timer->start(0, false);
                return;
            }
            movieFrame = std::move(picture);
            invalidate();
        };
        if (!order.isForward())
            player->seek(player->duration());
        player->setRate(order.isForward() ? rate : -rate);
        if (!isPaused)
            player->start();
    }

    // How it plays, and where it stands.
    void tellState() const
    {
        const AnimationMode mode = order.getMode();
        const int played = int(mode == AnimationMode::AsRemembered ? ModeOfCycles(cyclesOf(frames)) : mode);
        for (const Act button : {PlayBackward, PlayBackAndForth, PlayForward})
            shownIn().setStatusButtonMarked(button, played == button + 1);
        shownIn().setStatusButtonMarked(Pause, isPaused);
        const std::string text = std::to_string(order.current() + 1) + " / " + std::to_string(order.count());
        shownIn().setStatusText(String(text).view());
        shownIn().showScrollStep(order.current());
    }

    void act(Act what)
    {
        if (!areFramesThere())
            return dispose();
        switch (what) {
        case PlayBackward:
        case PlayBackAndForth:
        case PlayForward:
            remember(AnimationMode(int(what) + 1));
            order.setMode(AnimationMode::AsRemembered, what != PlayBackward);
            isPaused = false;
            return step();
        case Pause:
            isPaused = !isPaused;
            tellState();
            if (isPaused)
                timer->stop();
            if (player) {
                if (isPaused)
                    player->stop();
                else
                    player->start();
            } else if (!isPaused)
                step();
            return;
        case Slower:
        case Faster:
            constexpr double slower = 1.3, faster = 0.77;
            return setTimes([&](double time) {
                return std::max(time * (what == Slower ? slower : faster), ShortestFrame);
            });
        }
    }

    void stepBy(bool isForward)
    {
        remember(isForward ? AnimationMode::ForwardOnly : AnimationMode::Backward);
        order.setMode(AnimationMode::AsRemembered, isForward);
        timer->stop();
        isPaused = true;
        step();
    }

    // By the scroll bar; a running animation goes on from there.
    void leadTo(int frame)
    {
        if (!areFramesThere())
            return dispose();
        timer->stop();
        order.show(frame);
        showFrame();
    }

    // False for a character that means nothing here.
    bool takeCharacter(char16_t character)
    {
        constexpr double ticks[] = {120, 60, 30, 12, 8, 5, 2, 1, 0};
        if (character >= u'1' && character <= u'9')
            setTimes([&](double) { return ticks[character - u'1'] / 60; });
        else if (character == u'p' || character == u'P' || character == u' ')
            act(Pause);
        else if (character == u'c')
            act(PlayBackAndForth);
        else if (character == u',' || character == u'<')
            act(Slower);
        else if (character == u'.' || character == u'>')
            act(Faster);
        else
            return false;
        return true;
    }

    bool mayChange()
    {
        if (!IsSelectionProtected(*shown, SelectionChange::Edit))
            return true;
        ReportError(TextResource::selectionNotEditable);
        return false;
    }

    template <class Change>
    void setStyles(Change const& change)
    {
        CellListEdit edit(*shown);
        for (std::size_t i = 0; i < frames.size(); ++i)
            edit.setStyle(*frames[i], frames[i]->styleName, change(frames[i]->ownStyle(), i));
    }

    void setTimes(std::function<double(double)> const& change)
    {
        if (!mayChange())
            return;
        frameTime = AnimationRequest::Own;
        setStyles([&](CellStyle* style, std::size_t i) {
            constexpr StyleOption option = StyleOption::AnimationDisplayTime;
            return SetCellStyleDouble(style, option, change(GetCellStyleDouble(frames[i]->style(), option)));
        });
        if (!player)
            awaitNextFrame();
    }

    void remember(AnimationMode mode)
    {
        if (!mayChange())
            return;
        const std::vector<FrameCycle> cycles = CyclesForMode(int(frames.size()), mode);
        setStyles([&](CellStyle* style, std::size_t i) {
            const int repetitions = cycles[i].repetitions == FrameCycle::Endless
                                        ? int(InfiniteCount::Infinity)
                                        : cycles[i].repetitions * Whole;
            style = SetCellStyleInt(style, StyleOption::AnimationCycleRepetitions, repetitions);
            return SetCellStyleInt(style, StyleOption::AnimationCycleOffset, cycles[i].offset * Whole);
        });
        order.setCycles(cycles);
    }

    LiveRef<Notebook> const shown;
    Frames const frames;
    FrameOrder order;
    double frameTime;
    int const cellCount;     // of the notebook, when it began
    LiveRef<Cell> reference; // in whose place all are shown
    Rect place = EmptyRect;  // from the corner of its content
    bool isPaused = false;
    int lastDrawn = 0;
    std::unique_ptr<MainLoop::Timer> timer, waiting, end;
    std::unique_ptr<MoviePlayer> player;
    CountedRef<Bitmap> movieFrame;
};

LiveRef<CellAnimation>& current()
{
    static LiveRef<CellAnimation> animation;
    return animation;
}

}

bool IsAnimating()
{
    return bool(current());
}

bool AnimateSelection(Notebook& notebook, AnimationRequest const& request)
{
    if (current())
        current()->dispose();
    Frames frames = framesOf(notebook);
    const bool isFilm = frames.size() > 1;
    if (!isFilm && PlaySelectedMovies(notebook))
        return true;
    if (!isFilm || !WindowOf(notebook) || !GetMainLoop() ||
        std::ranges::all_of(frames, [](LiveRef<Cell> const& frame) { return frame->isHidden; })) {
        ReportError(TextResource::noFrameForAnimation);
        return false;
    }
    current() = StartTracker<CellAnimation>(notebook, std::move(frames), request);
    current()->start(request.duration);
    return true;
}
