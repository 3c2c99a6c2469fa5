#include "EditingScript.h"
#include "Support/Fixtures.h"

namespace {

class EditingFixture : public testing::TestWithParam<std::filesystem::path>
{
protected:
};

TEST_P(EditingFixture, GoesAsBefore)
{
    test::expectDump(GetParam(), test::runEditingScripts(test::readFile(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Editing, EditingFixture, testing::ValuesIn(test::fixtures("Editing", ".keys")),
                         test::fixtureName);

}
