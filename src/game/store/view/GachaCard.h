#pragma once
#include "game/data/LookItem.h"
#include "game/ui/view/UiKit.h"

class GachaChest;

// A card for one item or gem that comes out of a chest. It shows the name and the number of copies,
// and how they change the level of the player's item.
class GachaCard : public Component {
public:
    struct ItemFromChest {
        LookItem delta;   // the item, with the number of copies from the chest
        LookItem before;  // the item, with the number of copies that the player had before
        LookItem after;   // the item, with the sum of both numbers
    };
    GachaCard(Object& object, const ItemFromChest& drawn, GachaChest& chest);
    void Start() override;

    bool IsDone() const { return isAnimationDone; }
    void SpeedUpCardAnimation() { timeScale = 5; }

private:
    // Level of an item, and progress towards its next level. For gems: the number of whole gems,
    // and the fragments of another one.
    struct Level {
        int level = 0;
        int count = 0;               // collected copies towards the next level
        int copiesForNextLevel = 0;  // 0 at the highest level
        float GetFractionOfNextLevel() const {
            return copiesForNextLevel > 0 ? float(count) / float(copiesForNextLevel) : 1;
        }
    };
    Level GetItemLevel(const LookItem& item) const;

    void AddItemPicture();
    void AddProgressBar();
    void AddLevelPanels();
    void AddLevelPanel(const LookItem& item, int level, float left);

    Task<> Show();
    Task<> AnimateItemFlyIn();
    void SetBackgroundAlpha(float alpha);
    Task<> AnimateProgressBar();
    Task<> Animate(double seconds, std::function<void(float)> step);
    Task<> WaitForAnimation(double seconds) {
        return Animate(seconds, [](float) {});
    }
    std::string GetDrawResultText() const;
    void ShowItemProgress(const Level& shown);

    const UiKit& ui;
    const ItemFromChest drawn;
    GachaChest& chest;
    const Level levelBeforeDraw, levelAfterDraw;
    const bool hasLevelUp;
    Rect& holder;
    Image& glowImage;
    Color glowColor;  // colour of `glowImage` after it has faded in
    Rect &itemPicture, &title, &progressBar;
    Image* progressFill = nullptr;
    Label* progress = nullptr;
    Label* result = nullptr;  // text about the new level, missing copies or a refund
    // Attributes before and after the item's level-up. Empty if the level stays the same, and for
    // gems.
    std::vector<Rect*> levelUpPanels;
    double timeScale = 1;
    bool isAnimationDone = false;
};
