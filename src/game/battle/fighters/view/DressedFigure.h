#pragma once
#include "game/battle/fighters/view/WeaponCharacter.h"

// The body of a figure that wears equipment like a player: players, NPCs, bosses and portraits. The
// models of its items are merged into one model with a common skeleton, in the avatar's colours.
class DressedFigure final : public Component {
public:
    // `bones` is the model that provides the skeleton; it can have parts of its own, such as wings.
    // `group` is Look for players and Character for enemies and NPCs.
    explicit DressedFigure(Object& object, Models::Group group = Models::Look,
                           std::string bones = "Player");

    // Returns false and shows nothing if this version of the game lacks an item, style or colour.
    bool Dress(const StructUser& user, LookOptions options = {});
    bool Dress(const EquippedItems& worn, const StructAvatar* avatar, LookOptions options = {});
    bool SetAvatar(const StructAvatar& avatar);  // keeps the clothes
    void Clear();
    void Blink();
    // Changes the eyes until the next call; "" restores the avatar's eyes.
    void SetEyes(const std::string& eyes);

    ModelRenderer& figure;
    WeaponCharacter& weapons;

private:
    bool Build();
    // Returns null if a model is missing.
    std::shared_ptr<const GpuModel> Merge(const std::vector<std::string>& pieces) const;
    std::shared_ptr<const GpuModel> WithEyes(const std::string& eyes) const;

    const Models::Group group;
    const std::string skeletonName;
    EquippedItems equippedItems;
    std::optional<StructAvatar> avatar;
    LookOptions options;
    std::vector<std::string> pieces;
    // Models with open and with closed eyes.
    std::shared_ptr<const GpuModel> openEyesShape, closedEyesShape;
};
