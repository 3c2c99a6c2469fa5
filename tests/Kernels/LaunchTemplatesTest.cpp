// Commands that start kernels, with values that a shell would take for more than they are.
#include "Kernels/Launch/LaunchTemplates.h"

#include <gtest/gtest.h>

TEST(LaunchTemplates, AValueStaysOneWord)
{
    constexpr struct
    {
        char const *text, *value, *filled;
    } cases[] = {
        {"run `x`", "plain-1.5/a", "run plain-1.5/a"},
        {"run `x`", "a b", "run 'a b'"},
        {"run `x` y", "$(rm)", "run '$(rm)' y"},
        {"run '`x`'", "it's; rm", R"(run 'it'\''s; rm')"},
        {"run \"`x`\"", "a\"`id`$HOME", R"(run "a\"\`id\`\$HOME")"},
        {"run `unknown` `x`", "1", "run `unknown` 1"},
        {"run `x", "1", "run `x"},
    };
    for (auto const& [text, value, filled] : cases)
        EXPECT_EQ(FillShellCommand(text, {{"x", value}}), filled);

    const std::vector<std::string> words = {"-linkmode", "launch", "-linkname", "\"/a b/c\""};
    EXPECT_EQ(FillLinkArguments("-linkmode launch  -linkname '\"`x`\"'", {{"x", "/a b/c"}}), words);
}

TEST(LaunchTemplates, AWordPassesTwoShells)
{
    constexpr struct
    {
        char const *path, *command;
    } cases[] = {
        {"kernel", "ssh there kernel"},
        {"~/bin/kernel", "ssh there '~/bin/kernel'"},
        {"~/my kernel", R"(ssh there '~/'\''my kernel'\''')"},
        {"/a;id", R"(ssh there ''\''/a;id'\''')"},
    };
    for (auto const& [path, command] : cases)
        EXPECT_EQ(FillShellCommand("ssh there `x`", {{"x", WordForShellThere(path)}}), command);
}
