#pragma once

class Rect;

// These elements are only visible while the player has a team and is not searching for a battle.
void AddLeaveTeamButton(Rect& button);  // adds the action to an existing button
void ShowFriendStatus(Rect& place);     // a text, only shown while the friend cannot play
