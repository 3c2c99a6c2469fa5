#include "Platform/Toolkit/AltLetters.h"

namespace {

// What keyboards have with Alt: Latin, Greek and Cyrillic letters.
bool canStandWithAlt(QChar letter)
{
    constexpr char16_t EndOfAlphabets = 0x530;
    return letter.isLetterOrNumber() && letter < QChar(EndOfAlphabets);
}

// The wanted one, the first letter of a word when it is free, or any other. Behind a tab stands the key.
qsizetype findLetter(QString const& text, QSet<QChar> const& taken, QChar wanted)
{
    const qsizetype end = text.indexOf(QLatin1Char('\t')) < 0 ? text.size() : text.indexOf(QLatin1Char('\t'));
    const qsizetype place = wanted.isNull() ? -1 : text.indexOf(wanted, 0, Qt::CaseInsensitive);
    if (place >= 0 && place < end && !taken.contains(wanted.toLower()))
        return place;
    for (const bool isWordStart : {true, false})
        for (qsizetype i = 0; i < end; ++i)
            if (canStandWithAlt(text[i]) && !taken.contains(text[i].toLower()) &&
                (!isWordStart || i == 0 || text[i - 1].isSpace()))
                return i;
    return -1;
}

}

QString WithAltLetter(QString text, QSet<QChar>& taken, QChar wanted)
{
    const QChar doubled(0);
    text.replace(QLatin1String("&&"), QString(doubled)).remove(QLatin1Char('&'));
    if (const qsizetype place = findLetter(text, taken, wanted); place >= 0) {
        taken.insert(text[place].toLower());
        text.insert(place, QLatin1Char('&'));
    }
    return text.replace(doubled, QLatin1String("&&"));
}

QString WithAltDigit(QString const& text, QSet<QChar>& taken)
{
    for (char16_t digit = u'1'; digit <= u'9'; ++digit)
        if (!taken.contains(QChar(digit))) {
            taken.insert(QChar(digit));
            return QLatin1Char('&') + QString(QChar(digit)) + QLatin1Char(' ') + text;
        }
    return text;
}
