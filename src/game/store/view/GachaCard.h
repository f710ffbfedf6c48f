#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

class GachaChest;

// One piece or gem that springs out of the chest: what it is, how many, and what they do to the one
// that the player had before.
class GachaCard : public Component {
public:
    struct Drawn {
        LookItem delta, before, after;
    };
    GachaCard(Object& object, const Drawn& drawn, GachaChest& chest);
    void Start() override;

    bool IsDone() const { return isDone; }
    void SpeedUp() { timeScale = 5; }

private:
    struct Level {
        int level = 0, count = 0, required = 0;  // most is 0 at the highest
        float Share() const { return required > 0 ? float(count) / float(required) : 1; }
    };
    Level LevelOf(const LookItem& item) const;

    void AddFace();
    void AddBar();
    void AddLevels();
    void AddColumns(const LookItem& item, int level, float left);

    Task<> Show();
    Task<> FlyIn();
    void FadeFace(float alpha);
    Task<> FillBar();
    Task<> Animate(double seconds, std::function<void(float)> step);
    Task<> Pause(double seconds) {
        return Animate(seconds, [](float) {});
    }
    std::string GetResultText() const;
    void ShowProgress(const Level& shown);

    const UiKit& ui;
    const Drawn drawn;
    GachaChest& chest;
    const Level old, next;
    const bool hasLevelUp;
    Rect& holder;
    Image& light;
    Color glow;  // of the light, once it shines
    Rect &piece, &title, &bar;
    Image* fill = nullptr;
    Label *progress = nullptr, *result = nullptr;
    std::vector<Rect*> levels;  // the piece as it was, and as it is
    double timeScale = 1;
    bool isDone = false;
};
