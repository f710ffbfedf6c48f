#pragma once

class Object;

// Reports what the player has fought alone, a ranked duel or an attack on a guild, to the game
// server as it ends. They see the result once the server has answered, or leave without it. Other
// battles have nothing to report.
void ReportFightOnEnd(Object& scene);  // which has its chapter already
