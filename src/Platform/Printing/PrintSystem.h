// The print system's own library, which is there wherever there is a printer.
#pragma once

#include <QByteArray>
#include <stop_token>
#include <string>
#include <vector>

class PrintSystem
{
public:
    PrintSystem();

    int countPrinters() const;
    // Waits for the answer of the print system, whatever that is.
    void askFor(QByteArray const& queue) const;

    struct Option
    {
        char const *name, *value;
    };
    // Empty, or what it says about the failure. Of a job that is given up, also while the print system is
    // silent, nothing is printed once it answers again.
    std::string print(QByteArray const& queue, QByteArray const& title, std::string const& document,
                      std::vector<Option> const& options, std::stop_token const& givenUp) const;

private:
    template <class Function>
    Function function(char const* name) const;

    void* const library;
};
