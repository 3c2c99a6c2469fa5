// How a kernel is started and spoken to. The option EvaluatorNames holds settings for each name.
#pragma once

#include "Expressions/ExprObject.h"
#include "Kernels/Launch/LaunchTemplates.h"

#include <string>
#include <vector>

struct LivePlace;

struct EvaluatorConfig
{
    EvaluatorConfig(); // the texts of the resources
    // From a rule of EvaluatorNames; what is damaged in it keeps its usual value.
    explicit EvaluatorConfig(ExprObject const& rule);

    std::string name;
    bool isLocal = true;
    bool usesPackets = true; // false for a program that is sent plain expressions
    bool translatesReturns = false;
    bool appendsNameToLabels = false;
    bool startsWithProgram = false;
    std::string executable; // a path of this machine, or a name on the host
    std::string host, login;
    std::string menuListing = "Automatic"; // "None" keeps it out of the menus
    std::vector<std::string> packetNames;  // that the kernel serves for others

    // How the link is opened, and what a shell runs then: templates, which the values fill.
    std::string linkArguments, loginScript;
    LaunchValues values() const;
    LaunchValues scriptValues(std::string const& linkName = {}) const;
    // All that it starts, for the user to look at.
    std::string command() const;

private:
    void read(std::string_view option, ExprObject const& value);
    void takeUsualTemplates();
};

// Of all evaluators that can be chosen there, the first of each name.
std::vector<EvaluatorConfig> EvaluatorsFor(LivePlace const& place);
struct FoundEvaluator
{
    EvaluatorConfig config;
    bool isForeign = false; // a notebook has brought it, not the user
};
// What the user would start by that name, and when the program was written; empty when he has not configured
// it.
std::string ProgramToStart(std::string_view name);
// False when nobody has configured it.
bool FindEvaluator(std::string_view name, LivePlace const& place, FoundEvaluator& found);
