#include "Support/BoxFixtures.h"

INSTANTIATE_TEST_SUITE_P(Graphics, BoxFixture, test::boxFixtures("Graphics"), test::fixtureName);
