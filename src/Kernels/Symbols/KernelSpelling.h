// Some kernels know how words are spelt.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// What the kernel of the document in front suggests for the word. Empty when it has nothing to say, and,
// after a message, when it is busy or there is none.
std::vector<std::u16string> KernelSpellingSuggestions(std::u16string_view word);

void InitKernelSpelling();
