#pragma once

// Returns whether this is a build for players, which lacks the features for developers and tests.
bool IsShippingBuild();
