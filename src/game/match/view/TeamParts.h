#pragma once

class Rect;

// Add elements that are only visible while the player has a team and is not searching for a battle.
// Their rectangle must already be placed.
void AddLeaveTeamButton(Rect& button);
void ShowFriendStatus(Rect& place);  // a text, only shown while the friend cannot play
