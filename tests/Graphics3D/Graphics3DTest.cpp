#include "Support/BoxFixtures.h"

INSTANTIATE_TEST_SUITE_P(Graphics3D, BoxFixture, test::boxFixtures("Graphics3D"), test::fixtureName);
