#include <GLES3/gl3.h>
#include <doctest/doctest.h>

#include <algorithm>

#include "engine/screen/3d/GpuModel.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/data/LookItem.h"
#include "game/data/StructUser.h"
#include "game/home/view/HomeIsle.h"
#include "tests/battle/view/OffscreenClient.h"

static void EquipItem(StructUser& user, ItemType type, int id) {
    LookItem item;
    item.id = id;
    item.typeItem = type;
    user.equipLook.Set(int(type), item);
}

TEST_CASE(
    "the home screen loads the player's 3D figure only once, and hides a companion who wears "
    "unknown items") {
    OffscreenClient client;
    auto& isle = client.app.root.AddChild("isle").Add<HomeIsle>();
    StructUser user, secondUser, userWithUnknownItem;
    EquipItem(user, ItemType::HEAD, 14);
    EquipItem(userWithUnknownItem, ItemType::TOP, 999);

    isle.player.Show(user);
    const GpuModel* shape = isle.player.figure.figure.GetModel().get();
    CHECK(shape != nullptr);
    isle.player.Show(secondUser);
    CHECK(isle.player.figure.figure.GetModel().get() == shape);

    isle.ShowCompanion(userWithUnknownItem);
    CHECK(isle.companion.figure.figure.GetModel().get() == nullptr);
    isle.ShowCompanion(secondUser);
    CHECK(isle.companion.figure.figure.GetModel().get() != nullptr);
    CHECK(isle.companion.object.IsActive());
    isle.HideCompanion();
    CHECK(!isle.companion.object.IsActive());
}

TEST_CASE("a player's 3D portrait is already visible in the first frame of its screen") {
    OffscreenClient client;
    auto& canvas = client.app.Provide<Canvas>(client.app);
    auto& portrait = client.app.root.AddChild("portrait").Add<PortraitStage>(glm::ivec2(54, 96));
    portrait.player.Show(StructUser());
    Rect& page = client.app.root.AddChild("page").Add<Rect>();
    page.Add<Image>("", Color(0, 0, 1, 1));
    page.AddChild("image").setTransform(54, 96, 0, 0).Add<Image>().texture = portrait.GetTexture();
    canvas.Draw();
    std::vector<glm::u8vec4> pixels(54 * 96);
    glReadPixels(0, 0, 54, 96, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    const auto brightPixelCount =
        std::ranges::count_if(pixels, [](glm::u8vec4 p) { return p.r > 100; });
    CHECK(brightPixelCount > 300);  // bright pixels: the face, the hands and the pyjamas
    // The blue page is visible behind the portrait.
    CHECK(pixels[54 * 90 + 2] == glm::u8vec4(0, 0, 255, 255));
}

TEST_CASE(
    "a swipe turns the player's figure on the home screen, and it turns back when a friend joins") {
    OffscreenClient client;
    client.app.Provide<Canvas>(client.app);
    auto& isle = client.app.root.AddChild("isle").Add<HomeIsle>();
    const auto& playerTransform = *isle.player.object.Find<Transform>();
    const float yawBefore = playerTransform.Yaw(), screenWidth = float(client.window.size.Get().x);
    const auto getTurnedAngle = [&] {
        return std::remainder(playerTransform.Yaw() - yawBefore, 360);
    };
    const auto swipe = [&] {
        client.window.fingerTouched.Emit({0, FingerEvent::Down, {5, 30}});
        client.window.fingerTouched.Emit({0, FingerEvent::Move, {5 + screenWidth / 8, 40}});
        client.window.fingerTouched.Emit({0, FingerEvent::Move, {5 + screenWidth / 4, 30}});
        client.window.fingerTouched.Emit({0, FingerEvent::Up, {5 + screenWidth / 4, 30}});
    };
    isle.stage.showsModels = false;  // as when a screen covers the isle
    swipe();
    CHECK(getTurnedAngle() == 0);
    isle.stage.showsModels = true;
    swipe();
    CHECK(getTurnedAngle() == doctest::Approx(-90));
    isle.ShowCompanion(StructUser());
    client.Play(0.4);
    CHECK(getTurnedAngle() == doctest::Approx(0).epsilon(0.01));
    CHECK(playerTransform.position.x != 0);
}

TEST_CASE("hair does not stick out of a helmet") {
    OffscreenClient client;
    client.app.root.Add<Stage>();
    auto& figure = client.app.root.AddChild("traveller").Add<DressedFigure>();
    const auto getHeight = [&](int hair) {
        StructUser user;
        EquipItem(user, ItemType::HEAD, 13);
        user.avatar.hair = hair;
        REQUIRE(figure.Dress(user));
        const GpuModel& shape = *figure.figure.GetModel();
        return shape.middle.y + shape.halfSize.y;
    };
    const float normalHeight = getHeight(1);
    for (int hairStyle : {7, 8}) CHECK(getHeight(hairStyle) == doctest::Approx(normalHeight));
}

TEST_CASE("a portrait shows no weapons of the player whom it showed before") {
    OffscreenClient client;
    client.app.root.Add<Stage>();
    auto& figure = client.app.root.AddChild("portrait").Add<DressedFigure>();
    const auto countVisibleWeapons = [&](int weapon, int top) {
        StructUser user;
        EquipItem(user, ItemType::WEAPON, weapon);
        EquipItem(user, ItemType::TOP, top);
        figure.Dress(user, {.inPortraitMode = true});
        const WeaponCharacter& weapons = figure.weapons;
        int count = 0;
        for (const WeakRef<Object>& weapon : {weapons.weaponBackRight, weapons.weaponBackLeft})
            count += weapon && weapon->IsActive();
        return count;
    };
    constexpr int sword = 17, pairOfSwords = 25, unknownTop = 999;
    CHECK(countVisibleWeapons(pairOfSwords, 1) == 2);
    CHECK(countVisibleWeapons(sword, 1) == 1);
    CHECK(countVisibleWeapons(pairOfSwords, 1) == 2);
    CHECK(countVisibleWeapons(sword, unknownTop) == 0);
}

TEST_CASE("a player's figure shows the right weapons during each attack") {
    OffscreenClient client;
    client.app.root.Add<Stage>();
    using enum WeaponShowType;
    // `visibleWeapons` has a letter for each visible weapon and "-" for each hidden one.
    // M, m: in the right and in the left hand. B, b: on the right and on the left side of the back.
    // T: the additional sword for thunder attacks. N: the weapon of the treasure Nothung.
    struct {
        WeaponType type;
        bool isPlayer, hasExtraWeapons;
        WeaponShowType shownWeapons;
        const char* visibleWeapons;
    } cases[] = {
        {WeaponType::SWORD, true, false, ONLYBACK, "- - B - - -"},
        {WeaponType::SWORD, true, false, ONLYMAINWEAPON, "M - - - - -"},
        {WeaponType::SWORD, true, false, ONLYNOTHUNG, "M - - - - -"},
        {WeaponType::SWORD, true, true, ONLYNOTHUNG, "- - - - - N"},
        {WeaponType::SWORD, true, true, MAINWEAPONANDTHUNDER, "M - - - T -"},
        {WeaponType::SWORD, false, true, ONLYMAINWEAPON, "M - - - T -"},
        {WeaponType::DUALSWORD, true, false, ONLYMAINWEAPON, "M m - - - -"},
        {WeaponType::DUALSWORD, true, false, ONLYBACK, "- - B b - -"},
        {WeaponType::DUALSWORD, true, true, MAINRIGHTANDBACKLEFT, "M - - b - -"},
    };
    for (const auto& c : cases) {
        Object& object = client.app.root.AddChild("fighter");
        auto& figure = c.isPlayer ? object.Add<DressedFigure>()
                                  : object.Add<DressedFigure>(Models::Character, "141");
        REQUIRE(figure.Dress({.weapon = 25, .weaponType = c.type}, nullptr));
        WeaponCharacter& weapons = figure.weapons;
        if (c.hasExtraWeapons) {
            weapons.AddWeaponLeft();
            weapons.AddWeaponRight2();
        }
        weapons.Show(c.shownWeapons);
        client.Play(0.3);
        const auto getLetter = [](const WeakRef<Object>& weapon, char letter) {
            return std::string(1, weapon && weapon->IsActive() ? letter : '-');
        };
        CHECK(getLetter(weapons.weaponMainRight, 'M') + " " +
                  getLetter(weapons.weaponMainLeft, 'm') + " " +
                  getLetter(weapons.weaponBackRight, 'B') + " " +
                  getLetter(weapons.weaponBackLeft, 'b') + " " +
                  getLetter(weapons.weaponThunder, 'T') + " " +
                  getLetter(weapons.weaponNothung, 'N') ==
              c.visibleWeapons);
        object.Destroy();
    }
}
