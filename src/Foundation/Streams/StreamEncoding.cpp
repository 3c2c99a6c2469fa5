#include "Foundation/Streams/StreamEncoding.h"

namespace {

class PlainUnicode : public StreamEncoding
{
public:
    CharacterSetKind kind() const override { return CharacterSetKind::Unicode; }
    int codeOf(Unicode character) const override { return character; }
    bool keepsASCII() const override { return true; }
};

const PlainUnicode plainUnicode;
const StreamFonts noFonts;
const StreamFonts* current = &noFonts;

}

Font* StreamFonts::fontForWriting(Font* font) const
{
    return font;
}

const StreamEncoding& StreamFonts::encodingOf(Font*) const
{
    return plainUnicode;
}

StreamFonts const& GetStreamFonts()
{
    return *current;
}

void SetStreamFonts(const StreamFonts* fonts)
{
    current = fonts ? fonts : &noFonts;
}
