#include "Support/BoxFixtures.h"

INSTANTIATE_TEST_SUITE_P(Layout, BoxFixture, test::boxFixtures("Layout"), test::fixtureName);
