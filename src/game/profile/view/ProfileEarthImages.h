#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

// A player's six photos. The signed-in player's own can be added and deleted here.
class ProfileEarthImages : public Component {
public:
    // Without a user, the signed-in player's.
    explicit ProfileEarthImages(Object& object, std::shared_ptr<StructUser> user = {},
                                int shown = 6);

    static constexpr float width = 43, height = 29.5f;  // units, of two rows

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
