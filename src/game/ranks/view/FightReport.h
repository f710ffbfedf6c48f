#pragma once

class Object;

// Sends the result of a ranked duel or of an attack on a guild to the game server when the fight
// ends. The result screen opens after the server has answered. Players can also leave earlier.
// Other battles are not reported.
void ReportResultWhenFightEnds(Object& scene);  // the scene must already have its story
