#pragma once
#include "game/home/Offers.h"
#include "game/ui/view/UiKit.h"

// The column of small buttons on the left of the home screen, which open offers.
class OfferStrip : public Component {
public:
    explicit OfferStrip(Object& object);

private:
    void AddOfferCell(PopupType type, int index);
    void OnClick(PopupType type, Image& picture);
    std::string GetOfferPicture(PopupType type) const;

    const UiKit& ui;
    const Data& data;
    Rect& rect;
};

// Opens an offer, but not the rewards for levels: use OpenLevelRewards for them.
// `isAbleToDestroyInAnimShowing` means that the player can close the offer while it is still
// appearing.
void OpenOffer(App& app, PopupType type, bool isAbleToDestroyInAnimShowing);
