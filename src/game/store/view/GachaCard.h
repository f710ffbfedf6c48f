#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

class GachaChest;

// A card for one item or gem that comes out of a chest. It shows the name and the number of copies,
// and how they change the level of the player's item.
class GachaCard : public Component {
public:
    struct DrawnItem {
        LookItem delta, before, after;
    };
    GachaCard(Object& object, const DrawnItem& drawn, GachaChest& chest);
    void Start() override;

    bool IsDone() const { return isDone; }
    void SpeedUp() { timeScale = 5; }

private:
    struct Level {
        // `required` is the number of copies for the next level; 0 at the highest level
        int level = 0, count = 0, required = 0;
        float Share() const { return required > 0 ? float(count) / float(required) : 1; }
    };
    Level GetItemLevel(const LookItem& item) const;

    void AddItemPicture();
    void AddProgressBar();
    void AddLevelPanels();
    void AddLevelPanel(const LookItem& item, int level, float left);

    Task<> Show();
    Task<> FlyIn();
    void SetBackgroundAlpha(float alpha);
    Task<> FillBar();
    Task<> Animate(double seconds, std::function<void(float)> step);
    Task<> Pause(double seconds) {
        return Animate(seconds, [](float) {});
    }
    std::string GetResultText() const;
    void ShowProgress(const Level& shown);

    const UiKit& ui;
    const DrawnItem drawn;
    GachaChest& chest;
    const Level old, next;
    const bool hasLevelUp;
    Rect& holder;
    Image& glowImage;
    Color glowColor;  // colour of `glowImage` after it has faded in
    Rect &itemPicture, &title, &progressBar;
    Image* progressFill = nullptr;
    Label *progress = nullptr, *result = nullptr;
    // Panels with the attributes before and after a level-up. Empty if the level stays the same.
    std::vector<Rect*> levelPanels;
    double timeScale = 1;
    bool isDone = false;
};
