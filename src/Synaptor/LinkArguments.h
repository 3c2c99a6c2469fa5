// The words that say how a link is to be opened.
#pragma once

#include <string>

enum class LinkMode
{
    None,
    Loopback,
    Launch,
    ParentConnect,
    Connect,
    Listen
};

struct LinkArguments
{
    LinkMode mode = LinkMode::None;
    bool overTcp = false;
    std::string name;
    std::string host; // over TCP
    std::string port;
    bool hasKeyInInput = false; // of the listener, where its user has no directory in common with this one
};

// Words that are no link arguments are skipped, so a program may hand over its whole command line. False when
// one lacks its value or has another than those it may have.
[[nodiscard]] bool ReadLinkArguments(int wordCount, const char* const* words, LinkArguments& arguments);
