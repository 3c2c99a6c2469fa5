// The underlined letters by which Alt reaches menus, items and buttons. For the platform's own sources only.
#pragma once

#include <QSet>
#include <QString>

// The text with a letter that no other has taken yet, or without one. A doubled & is the sign itself.
QString WithAltLetter(QString text, QSet<QChar>& taken);
