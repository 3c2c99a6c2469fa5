// How people call functions: ln and sin, as books write them, and what pocket calculators and other programs
// have.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// What shows something is called as well, as Disk({0, 0}) in a figure. So is the algebra where it is missing:
// whoever asks for it learns what to install.
bool IsKnownFunction(std::string_view name);
// The function that has this name at school, also where the user has another one. Empty without any.
std::string FunctionOfSystem(std::string_view written);
// As sin in sin(x) = x/2, where nobody says what a function is to be.
bool StandsInEquations(std::string_view function);
// How a name before round brackets is called: Sin for sin. Empty where it is a factor: a letter, a name that
// nobody knows, or one to which the user has given a value.
std::string FunctionMeantBy(std::string_view written);
// Of functions whose names are those of letters: N and gamma, not sin.
bool IsAlsoLetter(std::string_view written);
// Of a name that would be a function if it had no value, such as mean after mean = 5.
bool IsFactorByItsValue(std::string_view written);
// All such names, in small letters: sin, solve, stdev.
std::vector<std::string> NamesAtSchool();
// How books write a function of the kernel; empty where they have no name for it.
std::string_view NameInBooks(std::string_view function);
// The function that books write as sin⁻¹; empty where there is none.
std::string InverseInBooks(std::string_view function);
