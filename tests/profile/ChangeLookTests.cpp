#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/Camera.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/battle/fighters/view/PlayerPortrait.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/battle/run/view/GraphicsServices.h"
#include "game/data/Data.h"
#include "game/data/StructAvatar.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/profile/view/ChangeLook.h"
#include "tests/ui/GamePhone.h"

namespace {

struct EditorPhone : GamePhone {
    EditorPhone() {
        app.Get<AssetGroups>().InitDependence();
        app.Get<AssetGroups>().LoadABFromMainScene();
        app.Provide<Tables>(ResourceFolder());
        RegisterGraphicsServices(app);
        app.Provide<Data>().me = std::make_shared<StructUser>();
    }

    StructUser& Me() { return *app.Get<Data>().me; }
    ChangeLookScreen& OpenEditor() {
        auto& editor = Open<ChangeLookScreen>(app, "VCChangeLook");
        editor.Show();
        Play(30);
        return editor;
    }
};

template <class C>
C* FindInside(Object& object) {
    if (C* component = object.Find<C>()) return component;
    for (auto& child : object.Children())
        if (C* component = FindInside<C>(*child)) return component;
    return nullptr;
}

}  // namespace

TEST_CASE("the avatar editor shows the player without weapons") {
    EditorPhone phone;
    phone.Me().equipLook.Set(int(ItemType::WEAPON),
                             LookItem{.id = 25, .typeItem = ItemType::WEAPON});  // two swords
    auto* portrait = FindInside<PortraitStage>(phone.OpenEditor().object);
    REQUIRE(portrait);
    CHECK(portrait->player.figure.figure.GetModel());
    const WeaponCharacter& weapons = portrait->player.figure.weapons;
    for (const WeakRef<Object>& weapon : {weapons.weaponBackRight, weapons.weaponBackLeft})
        CHECK(!(weapon && weapon->IsActive()));
}

TEST_CASE("an appearance that was not saved is reset when its editor closes") {
    EditorPhone phone;
    const StructAvatar avatarBefore = phone.Me().avatar;
    auto* skinList = FindInside<ScrollView>(phone.OpenEditor().object);
    REQUIRE(skinList);
    Rect& firstSkin = *skinList->content.object.Children().front()->Find<Rect>();
    firstSkin.onClick({firstSkin, {}, {}, 0});
    phone.PressBack();
    REQUIRE(phone.root.object.Children().back()->name == "Alert");

    // Accepting a friend's invitation closes all screens: the question, and the editor below it.
    const Task<> closing = phone.app.Get<Screens>().DismissAllVCs(false, false);
    phone.Play(20);
    CHECK(phone.Me().avatar == avatarBefore);
    CHECK(phone.CountChildren() == 0);
}
