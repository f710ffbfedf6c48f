#pragma once

class Object;

// Sends the result of a ranked duel or of an attack on a guild to the game server when the fight
// ends. The result screen opens after the server has accepted the result. Does nothing for other
// battles. The scene must already have its story, the component that controls the fight.
void ReportResultWhenFightEnds(Object& scene);
