#include <doctest/doctest.h>

#include "engine/web/Web.h"
#include "game/photos/Cos.h"
#include "game/photos/RemoteImageLoader.h"
#include "game/photos/view/Gallery.h"
#include "tests/TestFolder.h"
#include "tests/ui/GamePhone.h"

TEST_CASE("in the photo gallery, a double tap zooms and a single tap closes it") {
    const TestFolder folder;
    GamePhone phone;
    phone.app.Provide<Web>(phone.app);
    phone.app.Provide<Cos>(phone.app, "no address");
    phone.app.Provide<RemoteImageLoader>(phone.app, folder.path,
                                         [](std::string_view) { return nullptr; });
    Open<Gallery>(phone.app, "Gallery", std::vector<Gallery::Photo>{{"1_1", Box{{0, 0}, {90, 90}}}},
                  0);
    constexpr glm::vec2 middle(540, 960);
    phone.Play(30);
    phone.Tap(middle);
    phone.Tap(middle);
    phone.Play(60);
    CHECK(phone.CountChildren() == 1);
    phone.Tap(middle);
    phone.Play(60);
    CHECK(phone.CountChildren() == 0);
}
