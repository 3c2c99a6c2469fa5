// The underlined letters by which Alt reaches menus, items and buttons. For the platform's own sources only.
#pragma once

#include <QSet>
#include <QString>

// The property of a button that has none.
constexpr char WithoutAltLetter[] = "withoutAltLetter";

// The text with a letter that no other has taken yet, the wanted one if it is there, or without one. A
// doubled & is the sign itself.
QString WithAltLetter(QString text, QSet<QChar>& taken, QChar wanted = {});
// With the next digit before it; the tenth has none.
QString WithAltDigit(QString const& text, QSet<QChar>& taken);
