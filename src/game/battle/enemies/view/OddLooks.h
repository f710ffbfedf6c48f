#pragma once
class Enemy;

// Gives the few kinds that have one what no other shows: the giant's head goes after whom he is
// after, the bull's star hovers at its side until it is thrown, the little dragon frowns as it
// spits.
void AddOddLooks(Enemy& enemy);
