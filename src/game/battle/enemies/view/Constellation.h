#pragma once

class Character;

// What a nightmare leaves once it has been put to sleep: its constellation, which drifts a little
// away from who has done it. Bosses leave none.
void SpawnConstellation(const Character& enemy);
