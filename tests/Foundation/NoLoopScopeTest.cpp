#include "Foundation/NoLoopScope.h"
#include "Support/PlainMainLoop.h"

#include <gtest/gtest.h>
#include <new>
#include <string>

namespace {

TEST(NoLoopScopes, WhatIsPutOffRunsInOrderAfterTheOutermost)
{
    std::string order;
    const auto add = [&order](char c) { return [&order, c] { order += c; }; };
    NoLoopScope::afterwards(add('a'));
    EXPECT_EQ(order, "a");
    {
        const NoLoopScope outer;
        EXPECT_TRUE(NoLoopScope::isOpen());
        NoLoopScope::afterwards(add('b'));
        {
            const NoLoopScope inner;
            NoLoopScope::afterwards([&] {
                EXPECT_FALSE(NoLoopScope::isOpen());
                const NoLoopScope next;
                NoLoopScope::afterwards(add('d'));
                order += 'c';
            });
        }
        NoLoopScope::afterwards(add('e'));
        EXPECT_EQ(order, "a");
    }
    EXPECT_EQ(order, "abcde");
    EXPECT_FALSE(NoLoopScope::isOpen());
}

TEST(NoLoopScopes, ExceptionsStopNothingThatWasPutOff)
{
    test::PlainMainLoop loop;
    bool ran = false;
    const auto walk = [&ran] {
        const NoLoopScope scope;
        NoLoopScope::afterwards([] { throw std::bad_alloc(); });
        NoLoopScope::afterwards([&ran] { ran = true; });
        throw std::string("the walk's own");
    };
    EXPECT_THROW(walk(), std::string);
    EXPECT_TRUE(ran);
    EXPECT_FALSE(NoLoopScope::isOpen());
    EXPECT_THROW(loop.runFor(0.01), std::bad_alloc);
}

}
