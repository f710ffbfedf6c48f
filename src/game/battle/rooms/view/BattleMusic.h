#pragma once

class App;

// Starts the music of the battle's map. The first story has music of its own, and the snowball
// fight keeps what played before.
void PlayForBattleScene(App& app);
void PlayMusicForRoom(App& app);  // two rooms of that story change it
void SFXVictory(App& app);        // the battle is won: it falls silent but for this
