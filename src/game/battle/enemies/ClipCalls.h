#pragma once
struct ClipEvent;
class Enemy;

// Does what a clip of an enemy calls, at the moments that the text of its machine gives. Servers
// play the clips too: they move the enemies and send their shots, while each client tests the blows
// against its own player.
void RunClipCall(Enemy& enemy, const ClipEvent& event);
