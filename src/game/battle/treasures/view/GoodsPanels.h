#pragma once
#include "game/battle/treasures/view/TreasurePanel.h"

// These close by themselves once nothing is left: who has it all goes on, and holds nobody back.

void OpenShop(App& app);

// What the merchant sells, each with its price. A good that the server does not sell comes back.
class ShopPanel final : public Component {
public:
    explicit ShopPanel(Object& object);
    void Update() override;
    void OnDestroy() override;

private:
    struct ShopItem {
        std::int32_t id;
        Rect& card;
        Image& price;
        Label& number;
    };
    void AddShopItem(std::int32_t id);
    void Buy(std::int32_t id, Rect& card);

    TreasurePanel& panel;
    Label& coins;
    std::vector<ShopItem> items;
};

// What a chest holds: a treasure, and a photo of the companion.
class ChestPanel final : public Component {
public:
    ChestPanel(Object& object, class ChestView& chest);
    void Update() override;
    void OnDestroy() override;

private:
    void AddTreasure(std::int32_t id);
    void AddPhoto();

    TreasurePanel& panel;
    WeakRef<ChestView> chest;
    std::int32_t id = 0;  // of the treasure
    Rect* treasureCard = nullptr;
};

// What a chest of a timed fight holds: three families of treasures, of which the player gets one.
class ChestPanelSeasonRank final : public Component {
public:
    ChestPanelSeasonRank(Object& object, ChestView& chest);
    void Update() override;
    void OnDestroy() override;

private:
    void AddFamily(std::int32_t family);
    void Choose(std::int32_t family, const Rect& card);

    TreasurePanel& panel;
    WeakRef<ChestView> chest;
};
