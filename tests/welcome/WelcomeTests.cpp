#include <doctest/doctest.h>

#include "game/data/SensitiveWords.h"
#include "game/photos/CropFrame.h"
#include "game/welcome/WelcomeRules.h"

TEST_CASE("invalid real names, identity card numbers and nicknames of new players are rejected") {
    struct {
        const char *name, *id, *expectedError;
    } people[] = {
        {"王小明", "110105199003070025", ""},
        {"王小明", "11010519491231002X", ""},
        {"", "110105199003070025", "真实姓名不能是空的……"},
        {"王小明", "", "身份证不能是空的……"},
        {"王小明", "1101051990030700", "身份证长度不对……"},
        {"王小明", "110105199003070026", "身份证格式不正确……"},
        {"王小明", "1101051990O3070025", "身份证格式不正确……"},  // a letter among the digits
    };
    for (const auto& person : people) {
        CAPTURE(person.id);
        CHECK(FindRealNameError(person.name, person.id) == person.expectedError);
    }

    const SensitiveWords words({"坏词"});
    struct {
        const char *name, *expectedError;
    } names[] = {
        {"小岛", ""},
        {"", "昵称不能是空的……"},
        {"< >", "昵称里有空格……"},
        {"小@岛", "昵称不能包含特殊字符……"},
        {"小坏词", "内容提交失败，请重试。"},
        {"小坏\u200d词", "内容提交失败，请重试。"},
    };
    for (const auto& nickname : names) {
        CAPTURE(nickname.name);
        CHECK(FindNameError("昵称", nickname.name, words) == nickname.expectedError);
    }
}

TEST_CASE("a cropped photo contains exactly the part that was visible on the screen") {
    constexpr float side = 500;
    struct {
        glm::ivec2 pictureSize;
        float zoomFactor;
        glm::vec2 movement;
        glm::ivec2 expectedTopLeft, size;
    } photos[] = {
        {{4000, 3000}, 1, {0, 0}, {500, 0}, {3000, 3000}},
        {{900, 1600}, 1, {0, 0}, {0, 350}, {900, 900}},
        {{4000, 3000}, 1.5f, {0, 0}, {1000, 500}, {2000, 2000}},
        // The photo was dragged as far to the right as possible.
        {{4000, 3000}, 1, {9999, 0}, {0, 0}, {3000, 3000}},
        // The photo was dragged up as far as possible.
        {{900, 1600}, 1, {0, 9999}, {0, 700}, {900, 900}},
        // The photo would not fill the frame, so it is enlarged.
        {{4000, 3000}, 0.1f, {0, 9999}, {500, 0}, {3000, 3000}},
        {{4000, 3000}, 9, {0, 0}, {1000, 500}, {2000, 2000}},
        {{1, 1}, 1, {0, 0}, {0, 0}, {1, 1}},
    };
    for (const auto& photo : photos) {
        CAPTURE(photo.zoomFactor);
        CropFrame frame(photo.pictureSize, side);
        frame.Zoom(photo.zoomFactor, {0, 0});
        frame.Move(photo.movement);
        frame.ClampCropFrame();
        const CropFrame::CropRegion region = frame.GetCropRegion();
        CHECK(region.topLeft == photo.expectedTopLeft);
        CHECK(region.size == photo.size);
    }

    CropFrame frame({1000, 1000}, side);
    frame.Zoom(1.5f, {100, 50});
    CHECK(frame.middle == glm::vec2(-50, -25));  // the point under the finger has not moved
}
