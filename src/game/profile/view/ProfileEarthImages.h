#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

// A player's six photos. The signed-in player can add and delete their own here.
class ProfileEarthImages : public Component {
public:
    // Without `user`, it shows the photos of the signed-in player.
    explicit ProfileEarthImages(Object& object, std::shared_ptr<StructUser> user = {},
                                int shown = 6);

    // Size in layout units, for two rows of photos.
    static constexpr float width = 43, height = 29.5f;

private:
    struct Cell {
        Rect* rect;
        Image *image, *button;
    };

    void AddCell(int index);
    void SetTransform(int index);
    std::string NameAt(int index) const;

    void Tap(int index);
    void TapButton(int index);
    void View(int index);
    void Add();
    void Delete(int index);
    Task<> DeleteAsync(std::string name);

    UiKit& ui;
    const bool isMe;
    const std::shared_ptr<StructUser> user;
    std::vector<Cell> cells;
};
