#pragma once
#include <string>

class App;

void OpenSettingsScreen(App& app);
void OpenAccountScreen(App& app);  // the screen on which players can delete their account
void OpenCreditsScreen(App& app);  // the makers of the game and the authors of third-party parts
void OpenWeb(App& app, const std::string& url);  // shows only the text of the web page
void OpenMoreScreen(App& app);  // leads to player search, leaderboards and the like
void ShowPromotions(App& app);  // the gifts and packs of the current festival

// Shows what each level unlocks. Opening it also marks the latest level-up as seen.
void OpenPlayerLevelScreen(App& app);

// Shows the rewards for reaching each level: moon dust for everybody, and more for players who have
// bought the extended rewards.
void OpenLevelRewards(App& app);

// For players of the mini game, the edition that runs inside another app. They cannot open these
// two yet.
void OpenOnboarding(App& app);  // four tasks, such as sharing the game
void UnableToNotify(App& app);  // explains how to allow notifications after a refusal

// Open other game modes, or tell the player why that is not possible now.
void OpenSeasonalRank(App& app);
void OnHost(App& app);  // starts a battle alone without a search, for tests by developers
