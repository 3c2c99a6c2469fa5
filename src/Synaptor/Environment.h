// Owns the links of a program.
#pragma once

#include "Synaptor/Link.h"

#include <memory>
#include <vector>

class SYEnvironment
{
public:
    SYEnvironment() = default;
    ~SYEnvironment();
    SYEnvironment(SYEnvironment const&) = delete;

    SYLink* open();
    void close(SYLink* link);
    // A closed link whose last handle came back.
    void forget(SYLink* link);

private:
    std::vector<std::unique_ptr<SYLink>> links;
    std::vector<std::unique_ptr<SYLink>> closedLinks;
};
