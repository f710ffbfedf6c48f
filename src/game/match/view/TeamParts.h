#pragma once

class Rect;

// Add elements that are only visible while the player has a team and is not searching for a battle.
// Their rectangle must already be placed.
void AddLeaveTeamButton(Rect& button);  // adds the button with which the player leaves the team
void ShowFriendStatus(Rect& place);     // adds a text that is shown while the friend cannot play
