// What goes between the program and its kernels, for who looks for errors there: the option
// PrintKernelDynamicTraffic has it printed, with True in full.
#pragma once

#include <string_view>

class ExprObject;
class SYLink;
struct KernelRef;

bool IsTrafficPrinted();
void PrintTraffic(std::string_view text, ExprObject const* expression = nullptr);
// "… on MAIN link"
void PrintTrafficOnLink(std::string_view text, KernelRef const& kernel, SYLink const* link,
                        ExprObject const* expression = nullptr);
