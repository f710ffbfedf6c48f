#pragma once
#include <string>

#include "server/Chance.h"

// A night landscape as JPEG, for the profiles of people who are made up.
std::string PaintPhoto(Chance& chance);
