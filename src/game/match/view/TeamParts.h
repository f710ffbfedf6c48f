#pragma once

class Rect;

// What shows the player's team wherever it waits for its next battle, each on a rectangle that is
// placed already.
void LetLeaveTeam(Rect& button);     // which is there while the player can part from the friend
void ShowFriendStatus(Rect& place);  // which is there while the friend cannot play
