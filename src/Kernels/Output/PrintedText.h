// Printed text is collected and written into cells a few times a second, however many pieces it comes in.
#pragma once

#include <string>

struct PacketOrigin;

// Line ends become line feeds, and zero characters go.
std::u16string NormalizedKernelText(std::u16string_view text);
std::u16string TrimmedKernelText(std::u16string_view text);

void PrintText(PacketOrigin const& origin, std::u16string_view text);
