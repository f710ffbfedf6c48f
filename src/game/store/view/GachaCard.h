#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

class GachaChest;

// A card for one item or gem that comes out of a chest. It shows the name and the number of copies,
// and how they change the level of the player's item.
class GachaCard : public Component {
public:
    struct ItemFromChest {
        LookItem delta;   // the item, with the number of copies from the chest
        LookItem before;  // the item, with the number of copies that the player had before
        LookItem after;   // the item, with the number of copies that the player has now
    };
    GachaCard(Object& object, const ItemFromChest& drawn, GachaChest& chest);
    void Start() override;

    bool IsDone() const { return isAnimationDone; }
    void SpeedUpCardAnimation() { timeScale = 5; }

private:
    struct Level {                   // level of an item, and progress towards its next level
        int level = 0;               // level of the item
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

    Task<> Show();  // runs the whole animation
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
    Label* progress = nullptr;  // collected and missing copies
    Label* result = nullptr;    // how the item has changed
    // Empty if the level stays the same.
    std::vector<Rect*> levelUpPanels;  // attributes before and after the item's level-up
    double timeScale = 1;              // speed of the animation
    bool isAnimationDone = false;
};
