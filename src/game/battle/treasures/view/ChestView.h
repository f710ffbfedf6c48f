#pragma once
#include "game/kit/view/UiKit.h"

// A chest in a room, as its player finds it: closed, open with its panel on show, and closed again
// over what is left.
class ChestView final : public Component {
public:
    explicit ChestView(Object& chest) : Component(chest) {}

    void Open();
    void Close();  // with its panel

    bool HasPhoto() const;  // of the companion; nobody has one of somebody who is not there
    void TakePhoto() { hasTakenPhoto = true; }
    bool IsAllSoldOut() const;

private:
    bool isOpening = false, hasTakenPhoto = false;
};
