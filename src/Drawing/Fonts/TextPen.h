// Where each character of a run of text stands. Whoever measures text, breaks it into lines, finds a place in
// it or draws it goes along it with a pen, so that all of them agree.
#pragma once

#include "Drawing/Fonts/MeasuredFont.h"

class TextPen
{
public:
    explicit TextPen(Font* font, FixCoord start = 0)
        : font_(&MeasurementsOf(font)), isKerned_(font->description.isKerned && font_->canKern()), x_(start)
    {}

    bool isKerned() const { return isKerned_; }

    // Sets the next character, which ends there.
    void put(char32_t character) { put(character, endWith(character)); }
    void put(char32_t character, FixCoord end)
    {
        x_ = end;
        last_ = isKerned_ ? character : 0;
    }
    // Where the next character would end.
    FixCoord endWith(char32_t character) const { return x_ + font_->step(last_, character); }
    // Where the last one ends.
    FixCoord end() const { return x_; }
    // Sets the next character; answers where it stands.
    FixCoord place(char32_t character)
    {
        put(character);
        return x_ - font_->advance(character);
    }

    void leaveRoom(FixCoord width) { x_ += width; }
    // The next character begins another run.
    void lift() { last_ = 0; }

private:
    MeasuredFont* font_;
    bool isKerned_;
    char32_t last_ = 0;
    FixCoord x_;
};
