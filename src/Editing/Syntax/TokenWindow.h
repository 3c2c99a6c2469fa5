// Tokens that were taken off a line to be scanned again, and their characters. A box whose characters are
// still one token comes out as it went in.
#pragma once

#include "Boxes/Box.h"
#include "Editing/Syntax/LexToken.h"

#include <string>
#include <vector>

class TokenWindow
{
public:
    // Holds only characters that can be scanned again, and no token that the parser put in.
    static bool isToken(Box const& box);

    void append(BoxSlot token);
    // Forgets what has been taken.
    void clear();

    // Whether everything has been taken.
    bool isEmpty() const { return at == text.size(); }
    std::u16string_view rest() const { return std::u16string_view(text).substr(at); }

    // Character escapes become their characters. The caret counts from the start.
    void resolveEscapes(int& caret);

    // Whether the next box stands for exactly this token.
    bool holdsNext(LexedToken const& token) const;
    // Where a box in the next characters ends with the mark of a number and a sign follows, that is no sign
    // of the precision: 1.5` - 2. Answers how many characters there are up to it.
    int lengthUpToSign(int length) const;
    // A character that nobody knows here may be an operator, so its name joins only letters that it stood
    // with in one box. Answers how many characters there are up to where they part.
    int lengthUpToUnknownName(int length) const;
    // How many of the next characters are styled alike.
    int lengthInOneStyle(int length);
    // The box of the next token, which is styled as its characters were.
    BoxSlot take(LexedToken const& token);
    // The same characters with another meaning: the replacement is styled as they were.
    void replaceNext(std::size_t length, BoxSlot& replacement);
    // What has not been taken, box by box. The rest of a box that was cut is text nobody has scanned.
    std::vector<BoxSlot> takeRest();

private:
    struct Part
    {
        BoxSlot box;
        std::size_t start, end;
        bool isChanged = false; // the text is no longer that of the box
    };

    void advance(std::size_t end);
    void openTokensOfPieces(std::size_t end);
    BoxSlot takePiece(std::size_t end, LexicalClass const* info);
    std::size_t endOfStyle(std::size_t end) const;

    std::u16string text;
    std::vector<Part> parts;
    std::size_t at = 0;
    std::size_t next = 0; // the part that holds this place
};
