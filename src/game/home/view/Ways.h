#pragma once

class App;

// The ways from home to other ways to play. Who is looking for a match is told to wait.
void OpenSeasonalRank(App& app);

// Plays alone at once, to try things out.
void OnHost(App& app);
