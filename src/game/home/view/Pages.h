#pragma once
#include <string>

class App;

// The pages that home leads to.
void OpenSettings(App& app);
void OpenAccount(App& app);                      // where players delete theirs
void OpenCredits(App& app);                      // who made the game, and whose work is in it
void OpenWeb(App& app, const std::string& url);  // of the game server's: the user agreement
void OpenMore(App& app);                         // friends, boards, the book of all equipment
void ShowPromotions(App& app);                   // what the festival gives away and sells

// What each level unlocks. To open it is to see one's own level: it ends the call to do so on the
// home screen.
void OpenLevelScreen(App& app);

// What each level brings: moon dust for all, and more for who has bought the second column.
void OpenLevelRewards(App& app);

// The four tasks of a mini game's players, each worth 100 moon dust once, and what to do where
// notifications have been refused.
void OpenOnboarding(App& app);
void UnableToNotify(App& app);

// Other ways to play. Who is looking for a match is told to wait.
void OpenSeasonalRank(App& app);
void OnHost(App& app);  // alone at once, to try things out
