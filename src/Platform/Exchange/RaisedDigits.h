#pragma once

#include <QString>

// 10³⁰ is 1030 in the plain text that a browser copies, and only its HTML says that the 30 is raised. The
// text with such exponents.
QString WithRaisedDigits(QString text, QString const& html);
