#pragma once
#include "game/battle/fighters/view/WeaponCharacter.h"

// The body of whoever dresses like a player: players, people of the dream, bosses, portraits. Its
// bones carry the models of an outfit, merged to one, in the colours of the avatar.
class DressedFigure final : public Component {
public:
    // What the bones bring may have parts of its own: wings, a sandwich.
    // Players have looks of their own; those of characters are enemies and people.
    explicit DressedFigure(Object& object, Models::Group group = Models::Look,
                           std::string bones = "Player");

    // False, and nothing to be seen, when this version lacks a piece, style or colour.
    bool Dress(const StructUser& user, LookOptions options = {});
    bool Dress(const EquippedItems& worn, const StructAvatar* avatar, LookOptions options = {});
    bool SetAvatar(const StructAvatar& avatar);  // in the same clothes
    void Clear();
    void Blink();
    void SetEyes(const std::string& eyes);  // for a while; "": its own again

    ModelRenderer& figure;
    WeaponCharacter& weapons;

private:
    bool Build();
    // Null when a piece is missing.
    std::shared_ptr<const GpuModel> Merge(const std::vector<std::string>& pieces) const;
    std::shared_ptr<const GpuModel> WithEyes(const std::string& eyes) const;

    const Models::Group group;
    const std::string skeletonName;
    EquippedItems equippedItems;
    std::optional<StructAvatar> avatar;
    LookOptions options;
    std::vector<std::string> pieces;
    std::shared_ptr<const GpuModel> openEyesShape, closedEyesShape;  // its eyes
};
