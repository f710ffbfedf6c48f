#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "game/battle/run/view/GraphicsServices.h"
#include "game/data/Data.h"
#include "game/data/Tables.h"
#include "game/profile/view/ChangeLook.h"
#include "tests/ui/GamePhone.h"

static ScrollView* FindList(Object& object) {
    if (object.name == "list") return object.Find<ScrollView>();
    for (auto& child : object.Children())
        if (ScrollView* list = FindList(*child)) return list;
    return nullptr;
}

TEST_CASE("an appearance that was not saved is reset when its editor closes") {
    GamePhone phone;
    phone.app.Get<AssetGroups>().LoadABFromMainScene();
    phone.app.Provide<Tables>(ResourceFolder());
    RegisterGraphicsServices(phone.app);
    auto& data = phone.app.Provide<Data>();
    data.me = std::make_shared<StructUser>();
    const StructAvatar avatarBefore = data.me->avatar;

    auto& editor = Open<ChangeLookScreen>(phone.app, "VCChangeLook");
    editor.Show();
    phone.Play(30);
    ScrollView* skinList = FindList(editor.object);
    REQUIRE(skinList);
    Rect& firstSkin = *skinList->content.object.Children().front()->Find<Rect>();
    firstSkin.onClick({firstSkin, {}, {}, 0});
    phone.PressBack();
    REQUIRE(phone.root.object.Children().back()->name == "Alert");

    // Accepting a friend's invitation closes all screens: the question, and the editor below it.
    const Task<> closing = phone.app.Get<Screens>().DismissAllVCs(false, false);
    phone.Play(20);
    CHECK(data.me->avatar == avatarBefore);
    CHECK(phone.CountChildren() == 0);
}
