#pragma once

class App;

// Starts the music of the battle's map. Does nothing in the first story and in snowball fights,
// which start their own music later.
void PlayForBattleScene(App& app);
void PlayMusicForRoom(App& app);  // changes the music in two rooms of the first story
void SFXVictory(App& app);        // stops the music and plays the sound of a won battle
