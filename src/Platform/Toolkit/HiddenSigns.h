// How texts of others show the characters that nobody would see.
#pragma once

#include <QString>

inline QString SignOfHidden(QChar character)
{
    return QStringLiteral("<%1>").arg(character.unicode(), 4, 16, QLatin1Char('0'));
}
