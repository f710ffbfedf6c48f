#include <GLES3/gl3.h>
#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/achievements/view/ShowAchievement.h"
#include "game/data/AchievementItem.h"
#include "game/data/GSubjects.h"
#include "game/data/GameDay.h"
#include "game/data/Tables.h"
#include "game/ranks/view/PvpTreasuresList.h"
#include "game/ui/view/InfoSimpleList.h"
#include "game/ui/view/ItemLink.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/MessageInputField.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/PanelDialog.h"
#include "tests/ui/Dialogs.h"

TEST_CASE_FIXTURE(GamePhone, "an item's dialog shows the progress to the next level") {
    const auto progress = [&](void (*open)(App&)) {
        open(app);
        Play(1);
        const Object& bar =
            *root.object.Children().back()->Child("holder")->Child("progressHolder");
        return std::pair(bar.Child("progressText")->Find<Label>()->text,
                         bar.Child("progressCurrent")->Find<Image>()->fillAmount);
    };
    CHECK(progress(ShowGemDialog) == std::pair(std::string("50 / 100"), 0.5f));
    // The progress bar is full, because the item has the highest level.
    CHECK(progress(ShowCommonItemDialog).second == 1);

    // After the content of an open alert has changed, RefreshContent lays it out again, centred.
    auto& alert = *root.object.Children()[0]->Find<AlertProgress>();
    const Rect& holder = *alert.object.Child("holder")->Find<Rect>();
    const float heightBefore = holder.size.y;
    Play(20);
    alert.stringContent += "\n生命";
    alert.textContentValue += "\n8";
    CHECK(alert.RefreshContent() == 3);
    CHECK(std::abs(holder.size.y - heightBefore - 3.2f * 23.004f) <= 1);
    CHECK(std::abs(holder.GetScreenBox().Middle().y - 960) <= 1);
}

TEST_CASE_FIXTURE(GamePhone,
                  "the second button of a dialog calls its handler once and closes the dialog") {
    std::string clicks;
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.OnClick = [&] { clicks += "a"; };
    alert.OnClickVice = [&] { clicks += "b"; };
    Play(30);
    Tap(*Find(alert.object, "holder/buttonVice"));
    CHECK(clicks == "b");
    CHECK(CountChildren() == 0);
    CHECK(GetTopTouchIndex() == 0);
}

TEST_CASE_FIXTURE(GamePhone, "a name can be typed with an input method and confirmed once") {
    auto& sheet = Open<NameSheet>(app, "NameSheet");
    Play(30);
    REQUIRE(sheet.field->hasFocus.Get());
    window.textCompositionChanged.Emit({"xiao'hu'li", 10});
    CHECK(sheet.field->Text() == "");
    window.textTyped.Emit("小狐狸");
    window.textTyped.Emit("🌷🌷");  // the second emoji exceeds the allowed length
    CHECK(sheet.field->Text() == "小狐狸🌷");

    ShowLoading(app);
    window.keyPressed.Emit(
        {.key = KeyEvent::Enter, .isDown = true, .isCommandHeld = false, .isShiftHeld = false});
    CHECK(sheet.confirmCount == 0);  // ignored while the loading overlay is shown
    HideLoading(app);
    Play(1);
    Tap(*Find(sheet.object, "holder/button"));
    CHECK(sheet.confirmCount == 1);
    CHECK(CountChildren() == 1);  // still open: closing it is up to the button's handler
    ShowAlert("在上面");
    Play(1);
    // Closes the alert, and also the sheet, which handles the back key even below an alert.
    PressBack();
    CHECK(CountChildren() == 0);
}

TEST_CASE_FIXTURE(GamePhone,
                  "a player can choose several gems one after another until the dialog is closed") {
    ShowGemList(app);
    auto& dialog = *root.object.Children()[0]->Find<AlertGemsSelector>();
    int chosen = 0, ended = 0;
    dialog.OnItemClick = [&](const GemFacade&) { ++chosen; };
    dialog.OnAlertDismiss = [&] { ++ended; };
    Play(30);
    Tap(*Find(dialog.object, "holder/content/content/GemCell"));
    Tap(*Find(dialog.object, "holder/content/content/GemCell"));
    CHECK(chosen == 2);
    CHECK(CountChildren() == 1);
    dialog.Dismiss();
    Play(1);
    CHECK(ended == 1);
    CHECK(GetTopTouchIndex() == 0);
}

TEST_CASE_FIXTURE(GamePhone,
                  "the chat bar moves up for emoji and keyboard, and sends only visible text") {
    auto& keyboard = app.Provide<GSubjects>().keyboardHeight;
    Rect& barRect = root.AddChild("bar").setTransform(1080, 162, 0, 1758);
    auto& bar = barRect.Add<MessageInputField>();
    std::vector<std::string> sentTexts;
    bar.OnSubmit = [&](const std::string& text) { sentTexts.push_back(text); };
    Play(5);
    const float initialY = barRect.position.y;
    const Rect& emoji = *Find(bar.object, "inputHolder/inputEmoji");
    const Rect& send = *Find(bar.object, "buttonSend");

    Tap(emoji);
    Play(5);
    CHECK(barRect.position.y == doctest::Approx(initialY + 29 * 23.004f));
    keyboard.OnNativeKeyboardChanged(false, 0, 0);  // a late event of the phone's own keyboard
    Play(5);
    CHECK(barRect.position.y > initialY);
    Tap(*Find(bar.object, "emojiHolder/emoji8"));
    CHECK(bar.inputField.Text() == "😇");
    Tap(send);
    bar.inputField.SetText(" \u3000\u200b");  // only invisible characters
    Tap(send);
    CHECK(sentTexts == std::vector<std::string>{"😇"});

    bar.inputField.Focus();
    keyboard.OnNativeKeyboardChanged(true, 700, 0);
    Play(5);
    CHECK(barRect.position.y == initialY + 700);
    CHECK(bar.Type() == MessageInputField::KeyboardType::TEXT);
    keyboard.OnNativeKeyboardChanged(false, 0, 0);
    Play(5);
    CHECK(barRect.position.y == initialY);
    CHECK(!bar.inputField.hasFocus.Get());

    Tap(emoji);
    barRect.object.Destroy();
    Play(1);
    CHECK(keyboard.Value() == 0);
}

TEST_CASE("the phone's keyboard does not cover the focused field") {
    GamePhone phone({1080, 1920}, 700);
    phone.app.Provide<GSubjects>();
    Rect& barRect = phone.root.AddChild("bar").setTransform(1080, 162, 0, 1758);
    TextField& chat = barRect.Add<MessageInputField>().inputField;
    Rect& fieldRect = phone.root.AddChild("low").setTransform(500, 100, 0, 1500);
    TextField& field = AddInputField(fieldRect, {});
    phone.Play(5);

    chat.Focus();
    phone.Play(60);
    CHECK(barRect.GetScreenBox().min.y == 700);
    CHECK(fieldRect.GetScreenBox().min.y == 320);  // the other elements do not move
    field.Focus();
    phone.Play(60);
    CHECK(fieldRect.GetScreenBox().min.y == doctest::Approx(700 + 23.004f / 2));
    field.Blur();
    phone.Play(60);
    CHECK(fieldRect.GetScreenBox().min.y == 320);
}

TEST_CASE_FIXTURE(GamePhone,
                  "a list loads page by page, retries after errors, and shortens long names") {
    auto& panel = Open<PanelDialog<InfoSimpleList>>(app, "Users", 39.0f);
    ScrollView& scroll = panel.list.rectScroll;
    std::string requestedPages;
    Pager::PageResult result = Pager::PageResult::More;
    const auto load = [](App& app, std::string& requestedPages, int page, Pager::PageResult& result,
                         InfoSimpleList& list) -> Task<Pager::PageResult> {
        requestedPages += std::to_string(page);
        co_await Seconds(app.loop, 0.2);
        if (result != Pager::PageResult::Failed)
            list.UserDataList.ChangeValue([](auto& users) {
                users.resize(users.size() + 12,
                             {.name = "<size=900%>一个名字特别特别特别长的旅行者"});
            });
        co_return result;
    };
    auto& pager = panel.list.object.Add<Pager>(
        100.0f, [&](int page) { return load(app, requestedPages, page, result, panel.list); });
    Play(30);
    CHECK(requestedPages == "");
    pager.Restart();
    Play(30);
    CHECK(requestedPages == "0");
    const auto scrollToEnd = [&] {
        scroll.SetOffset(scroll.GetMaxScrollOffset() - 1);
        Play(1);
        scroll.SetOffset(scroll.GetMaxScrollOffset());
        Play(30);
    };
    result = Pager::PageResult::Failed;
    scrollToEnd();
    CHECK(requestedPages == "01");
    scrollToEnd();  // too early: less than a second after the failed request
    CHECK(requestedPages == "01");
    Play(60);
    result = Pager::PageResult::Last;
    scrollToEnd();
    scrollToEnd();
    CHECK(requestedPages == "011");
    const std::size_t rowCount = panel.list.UserDataList.Get().size();
    pager.Restart();
    pager.Restart();  // cancels the page that the first Restart has requested
    Play(30);
    CHECK(requestedPages == "01100");
    CHECK(panel.list.UserDataList.Get().size() == rowCount + 12);

    result = Pager::PageResult::Failed;
    scroll.SetOffset(scroll.GetMaxScrollOffset());
    pager.Restart();
    Play(30);
    CHECK(!scroll.rect.object.Child("OfferAgain"));  // the retry button would cover the rows
    panel.list.Reset();
    pager.Restart();
    Play(1);
    CHECK(scroll.rect.object.Child("Trying"));
    Play(30);
    CHECK(!scroll.rect.object.Child("Trying"));
    result = Pager::PageResult::Last;
    Tap(*scroll.rect.object.Child("OfferAgain")->Child("button")->Find<Rect>());
    Play(30);
    CHECK(requestedPages == "01100000");
    CHECK(!scroll.rect.object.Child("OfferAgain"));

    auto& name = *Find(panel.list.cells.front()->object, "nickname")->object.Find<Label>();
    CHECK(name.GetShownText().starts_with("<size=900%>"));
    CHECK(name.GetShownText().ends_with("…"));
    CHECK(name.GetTextSize().x <= name.rect.size.x);
}

TEST_CASE_FIXTURE(GamePhone, "a missing image shows a placeholder and is logged") {
    std::string logText;
    app.log.writeLine = [&](std::string_view line) { logText += line; };
    root.AddChild("image").setTransform(200, 200, 0, 0).Add<Image>("nowhere");
    Play(1);
    window.MakeCurrent();
    canvas->Draw();
    std::array<std::uint8_t, 4> pixel{};
    glReadPixels(10, 1910, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
    CHECK(pixel == std::array<std::uint8_t, 4>{232, 241, 248, 255});
    CHECK(logText.find("nowhere") != logText.npos);
}

TEST_CASE_FIXTURE(GamePhone,
                  "links in an item's description lead to its gems or explain its suit") {
    app.Provide<Tables>(ResourceFolder());
    app.log.enable = false;
    std::string commands;
    const auto tap = [&](const std::string& link) {
        OpenItemLink(app, link, [&](const std::string& command) { commands += command + " "; });
    };
    for (const char* link : {"unlock", "GemId:3,GemIdx:1", "", "look_suit_999_1"}) tap(link);
    CHECK(commands == "unlock GemId:3,GemIdx:1 ");
    CHECK(CountChildren() == 0);
    tap("look_suit_201_7");
    Play(1);
    const auto& title = *Find(*root.object.Children()[0], "holder/title")->object.Find<Label>();
    CHECK(title.text.ends_with("（7 级）"));
}

TEST_CASE_FIXTURE(GamePhone, "the dialogs of achievements and treasures show their descriptions") {
    const auto content = [this] {
        Play(1);
        const Object& alert = *root.object.Child("Alert");
        return alert.Child("holder")->Child("content")->Find<Label>()->text;
    };
    const std::int64_t noon = 1767240000;
    for (const int id : {exclusiveAchievementId, 100}) {
        const std::string thanks = id == exclusiveAchievementId ? "以铭记其对澄屿的卓越贡献\n" : "";
        auto& alert =
            ShowAchievement(app, {.id = id, .description = "造了月亮", .createTime = noon});
        CHECK(content() == "造了月亮\n" + thanks + "获得时间：" + TimestampToDate(noon));
        alert.object.Destroy();
        Play(1);
    }
    PvpTreasures treasures;
    ShowTreasureDetail(app, treasures, {.description = "更快了。"});
    CHECK(content().starts_with("＊更快了。"));
}
