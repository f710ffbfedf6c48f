#pragma once

class App;

// Starts the music of the battle's map. Does nothing in the first story, which has its own music,
// and in snowball fights, where the previous music continues until the countdown.
void PlayForBattleScene(App& app);
void PlayMusicForRoom(App& app);  // changes the music in two rooms of the first story
void SFXVictory(App& app);        // stops the music and plays the sound of a won battle
