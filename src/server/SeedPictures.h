#pragma once
#include <string>

#include "server/Chance.h"

// The head of one of the game's creatures as JPEG, for the profiles of people who are made up.
std::string PaintPhoto(Chance& chance);

std::string PaintBan();  // what stands in place of a photo that nobody may see
