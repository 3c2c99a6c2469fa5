// What users decide while the spelling is checked: about words, and about kinds of problems.
#pragma once

#include "Options/GlobalStyles.h"

#include <string_view>

class Notebook;
enum class TextResource : int;

// The word is right from now on: it leaves the list of wrong words, or joins that of the right ones.
void AcceptWord(Notebook& notebook, OptionScope scope, std::u16string_view word);

// Some problems are kinds of words, which one may not want to hear about.
bool CanStopReporting(TextResource problem);
void StopReporting(Notebook& notebook, OptionScope scope, TextResource problem);

// Is offered first when the word comes again, as long as the program runs.
void RememberReplacement(std::u16string_view word, std::u16string_view replacement);
