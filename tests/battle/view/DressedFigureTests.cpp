#include <GLES3/gl3.h>
#include <doctest/doctest.h>

#include <algorithm>

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/home/view/HomeIsle.h"
#include "tests/battle/view/Theatre.h"

static void Wear(StructUser& user, ItemType type, int id) {
    LookItem item;
    item.id = id;
    item.typeItem = type;
    user.equipLook.Set(int(type), item);
}

TEST_CASE("a portrait keeps its first user's appearance, and unknown items hide it") {
    Theatre theatre;
    auto& isle = theatre.app.root.AddChild("isle").Add<HomeIsle>();
    StructUser user, other, newer;
    Wear(user, ItemType::HEAD, 14);
    Wear(newer, ItemType::TOP, 999);

    isle.player.Show(user);
    const GpuModel* shape = isle.player.figure.figure.GetShape().get();
    CHECK(shape != nullptr);
    isle.player.Show(other);
    CHECK(isle.player.figure.figure.GetShape().get() == shape);

    isle.ShowFriend(newer);
    CHECK(isle.companion.figure.figure.GetShape().get() == nullptr);
    isle.ShowFriend(other);
    CHECK(isle.companion.figure.figure.GetShape().get() != nullptr);
    CHECK(isle.companion.object.IsActive());
    isle.HideFriend();
    CHECK(!isle.companion.object.IsActive());
}

TEST_CASE("a portrait is drawn before the screen that contains it") {
    Theatre theatre;
    auto& canvas = theatre.app.Provide<Canvas>(theatre.app);
    auto& portrait = theatre.app.root.AddChild("portrait").Add<PortraitStage>(glm::ivec2(54, 96));
    portrait.player.Show(StructUser());
    Rect& page = theatre.app.root.AddChild("page").Add<Rect>();
    page.Add<Image>("", Color(0, 0, 1, 1));
    page.AddChild("image").setTransform(54, 96, 0, 0).Add<Image>().texture = portrait.Texture();
    canvas.Draw();
    std::vector<glm::u8vec4> pixels(54 * 96);
    glReadPixels(0, 0, 54, 96, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    const auto shown = std::ranges::count_if(pixels, [](glm::u8vec4 p) { return p.r > 100; });
    CHECK(shown > 300);  // bright pixels: the face, the hands and the pyjamas
    // The blue page is visible behind the portrait.
    CHECK(pixels[54 * 90 + 2] == glm::u8vec4(0, 0, 255, 255));
}

TEST_CASE("a swipe turns the player on the isle, and a friend's arrival turns them back") {
    Theatre theatre;
    theatre.app.Provide<Canvas>(theatre.app);
    auto& isle = theatre.app.root.AddChild("isle").Add<HomeIsle>();
    const auto& stand = *isle.player.object.Find<Transform>();
    const float before = stand.Yaw(), wide = float(theatre.window.size.Get().x);
    const auto turned = [&] { return std::remainder(stand.Yaw() - before, 360); };
    const auto swipe = [&] {
        theatre.window.touched.Emit({0, FingerEvent::Down, {5, 30}});
        theatre.window.touched.Emit({0, FingerEvent::Move, {5 + wide / 8, 40}});
        theatre.window.touched.Emit({0, FingerEvent::Move, {5 + wide / 4, 30}});
        theatre.window.touched.Emit({0, FingerEvent::Up, {5 + wide / 4, 30}});
    };
    isle.stage.isOn = false;  // as when a screen covers the isle
    swipe();
    CHECK(turned() == 0);
    isle.stage.isOn = true;
    swipe();
    CHECK(turned() == doctest::Approx(-90));
    isle.ShowFriend(StructUser());
    theatre.Play(0.4);
    CHECK(turned() == doctest::Approx(0).epsilon(0.01));
    CHECK(stand.position.x != 0);
}

TEST_CASE("hair does not stick out of a helmet") {
    Theatre theatre;
    theatre.app.root.Add<Stage>();
    auto& figure = theatre.app.root.AddChild("traveller").Add<DressedFigure>();
    const auto height = [&](int hair) {
        StructUser user;
        Wear(user, ItemType::HEAD, 13);
        user.avatar.hair = hair;
        REQUIRE(figure.Dress(user));
        const GpuModel& shape = *figure.figure.GetShape();
        return shape.middle.y + shape.half.y;
    };
    const float usual = height(1);
    for (int high : {7, 8}) CHECK(height(high) == doctest::Approx(usual));
}

TEST_CASE("each attack shows the right weapons") {
    Theatre theatre;
    theatre.app.root.Add<Stage>();
    using enum WeaponShowType;
    // `visibleWeapons` has a letter for each visible weapon: main right, main left, back right,
    // back left, thunder, Nothung.
    struct {
        WeaponType type;
        bool isPlayer, hasMore;
        WeaponShowType shown;
        const char* seen;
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
        Object& object = theatre.app.root.AddChild("fighter");
        auto& figure = c.isPlayer ? object.Add<DressedFigure>()
                                  : object.Add<DressedFigure>(Models::Character, "141");
        REQUIRE(figure.Dress({.weapon = 25, .weaponType = c.type}, nullptr));
        WeaponCharacter& weapons = figure.weapons;
        if (c.hasMore) {
            weapons.AddWeaponLeft();
            weapons.AddWeaponRight2();
        }
        weapons.Show(c.shown);
        theatre.Play(0.3);
        const auto sign = [](const WeakRef<Object>& weapon, char letter) {
            return std::string(1, weapon && weapon->IsActive() ? letter : '-');
        };
        CHECK(sign(weapons.weaponMainRight, 'M') + " " + sign(weapons.weaponMainLeft, 'm') + " " +
                  sign(weapons.weaponBackRight, 'B') + " " + sign(weapons.weaponBackLeft, 'b') +
                  " " + sign(weapons.weaponThunder, 'T') + " " + sign(weapons.weaponNothung, 'N') ==
              c.seen);
        object.Destroy();
    }
}
