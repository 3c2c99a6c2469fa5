// The text of a program as the cells that it shows as, found without reading the code: between them stand
// blank lines, or comments that name a style.
//
//     (* ::Package:: *)
//
//     (* ::Section::Closed:: *)
//     (*What it is for*)
//
//
//     twice[x_] := 2 x
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// "(* ::Section::Bold:: *)"
struct PackageSection
{
    std::string_view style;
    std::vector<std::string_view> options;
};
// Without a style when the line is no such comment, and nothing else.
PackageSection ReadPackageSection(std::string_view line);

bool IsClosedPackageSection(std::string_view line);

struct PackagePart
{
    std::uint32_t start = 0, length = 0; // without the last line end
    std::uint32_t sectionLength = 0;     // of the comment before it, with its line end; 0 for none
    bool isCode = true;                  // else each line is a comment

    friend bool operator==(PackagePart const&, PackagePart const&) = default;
};
// Code ends at so many blank lines, unless a bracket is open there or an operator wants its operand.
std::vector<PackagePart> DividePackage(std::string_view text, int blankLines);

// The comment that the text begins with, "(* ::Package:: … *)"; empty when there is none.
std::string_view PackageHeader(std::string_view text);

// A line of text in a comment of its own, and back. Whatever marks of comments stand in it, code behind it
// stays code.
std::string PackageComment(std::string_view line);
std::string_view TextOfPackageComment(std::string_view comment);
