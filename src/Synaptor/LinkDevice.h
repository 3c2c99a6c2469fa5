// What carries the data of a link out of the program and into it. Links in memory have none.
#pragma once

#include "Synaptor/Tokens/TokenWriter.h"

class LinkDevice : public TokenCarrier
{
public:
    // Waits until another complete expression can be read. False when none will come, or when waiting was
    // given up; `error` or SYErrorAborted then says why.
    virtual bool fetch() = 0;
    // The same without waiting: of a file all can be had, of a peer what has arrived.
    virtual bool fetchArrived() = 0;
    // Whether `fetch` would answer at once. Never waits.
    virtual bool isReady() = 0;
    // Whether that can change by itself.
    virtual bool hasPeer() const { return false; }
    // Hands over the complete expressions that were put.
    virtual bool flush() = 0;
    // Sends what is left and ends the data.
    virtual void close() = 0;
    // Why nothing more can be read, once that is so; 0 before.
    virtual int error() const = 0;

    virtual bool connect() { return true; }
    virtual bool putMessage(int) { return false; }
    virtual const char* name() const { return nullptr; }
    virtual bool describe(unsigned long, int*) { return false; }
};
