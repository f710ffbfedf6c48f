#pragma once
#include "game/battle/treasures/view/TreasurePanel.h"

// Panels for goods of merchants and chests. They close automatically when nothing is left, because
// an open panel prevents the player from leaving the room.

void OpenShop(App& app);

// The merchant's goods with their prices.
class ShopPanel final : public Component {
public:
    explicit ShopPanel(Object& object);
    void Update() override;
    void OnDestroy() override;

private:
    struct ShopItem {
        std::int32_t id;
        Rect& card;
        Image& priceBackground;
        Label& priceLabel;
    };
    void AddShopItem(std::int32_t id);
    void Buy(std::int32_t id, Rect& card);

    TreasurePanel& panel;
    Label& coinLabel;
    std::vector<ShopItem> items;
};

// The contents of a chest: a treasure, and possibly a photo of the companion.
class ChestPanel final : public Component {
public:
    ChestPanel(Object& object, class ChestView& chest);
    void Update() override;
    void OnDestroy() override;

private:
    void AddTreasure(std::int32_t id);
    void AddPhotoCard();

    TreasurePanel& panel;
    WeakRef<ChestView> chest;
    std::int32_t treasureId = 0;
    Rect* treasureCard = nullptr;
};

// The contents of a chest in a timed fight: three families of treasures, of which the player can
// choose one.
class ChestPanelSeasonRank final : public Component {
public:
    ChestPanelSeasonRank(Object& object, ChestView& chest);
    void Update() override;
    void OnDestroy() override;

private:
    void AddTreasureFamily(std::int32_t familyId);
    void ChooseTreasureFamily(std::int32_t familyId, const Rect& card);

    TreasurePanel& panel;
    WeakRef<ChestView> chest;
};
