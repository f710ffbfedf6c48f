#pragma once
#include "game/kit/view/UiKit.h"

// How players bring others into the game: a code to copy, and the place for another's. Both sides
// get moon dust.
class FriendsVsInviteHeader final : public Component {
public:
    static constexpr float height = 29;  // units; 39 wide

    explicit FriendsVsInviteHeader(Object& object);

private:
    void OnButton();
    Task<> OnInput();
    void TellOfInput();

    bool hasSuccessInput = false;  // the player has named who brought them
};
