// Commands that start kernels, with values that a shell would take for more than they are.
#include "Kernels/Launch/LaunchTemplates.h"
#include "Synaptor/Synaptor.h"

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

    for (std::string const program : {"/a b/c", "/it's", "/my \"own\" one"}) {
        const std::vector<std::string> words =
            FillLinkArguments("-linkmode launch  -linkname '\"`x`\"'", {{"x", program}});
        ASSERT_EQ(words.size(), 4u);
        char word[100];
        char* started[10];
        EXPECT_EQ(SYStringToArgv(words[3].c_str(), word, started, 10), 1);
        EXPECT_EQ(word, program);
    }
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
