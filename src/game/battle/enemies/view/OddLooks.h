#pragma once
#include <string>

class Enemy;

// What a few kinds show and no other does, by its name in the text of their looks: the giant's head
// goes after whom he is after, the bull's star hovers at its side until it is thrown, the little
// dragon frowns as it spits.
void AddOddLook(Enemy& enemy, const std::string& look);
