#pragma once
#include <random>
#include <string>

// A night landscape as JPEG, for the profiles of people who are made up.
std::string PaintPhoto(std::mt19937& chance);
