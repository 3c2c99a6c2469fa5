#include "Support/BoxFixtures.h"

INSTANTIATE_TEST_SUITE_P(Graphics2D, BoxFixture, test::boxFixtures("Graphics2D"), test::fixtureName);
