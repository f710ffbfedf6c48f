#include <doctest/doctest.h>
#include <epoxy/gl.h>

#include "game/data/GSubjects.h"
#include "game/kit/view/AlertConfirm.h"
#include "game/kit/view/AlertGem4Replace.h"
#include "game/kit/view/AlertGemsSelector.h"
#include "game/kit/view/AlertLegendWishSelector.h"
#include "game/kit/view/AlertProgress.h"
#include "game/kit/view/InfoSimpleList.h"
#include "game/kit/view/InputSheet.h"
#include "game/kit/view/ItemLink.h"
#include "game/kit/view/MessageInputField.h"
#include "game/kit/view/PanelDialog.h"
#include "game/ranks/view/AlertPvpRecords.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/ranks/view/AlertSeasonalRankMatched.h"
#include "tests/kit/GamePhone.h"

namespace {

class NameSheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override {
        SetUI("昵称", [this] { ++confirmed; });
        field = &AddField({.characterLimit = 4, .autoFocus = true});
    }
    TextField* field = nullptr;
    int confirmed = 0;
};

void ShowConfirm(App& app) {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringTitle = "标题";
    alert.stringContent = "一";
    alert.stringImage = "star";
}

void ShowGem(App& app) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.lookItem = {.count = 250, .typeGem = GemType::DIAMOND};
    alert.stringTitle = "钻石";
    alert.stringImage = "diamond";
    alert.stringContent = "攻击力\n暴击率";
    alert.textContentValue = "30\n2%";
    alert.textStory = "0";
}

void ShowPlainPiece(App& app) {
    auto& alert = Open<AlertProgress>(app, "AlertProgress");
    alert.lookItem = {.count = 1 << 20, .quality = 1};
    alert.quality = 1;
    alert.stringTitle = "木剑";
    alert.stringImage = "star";
    alert.stringContent = "攻击力";
    alert.textContentValue = "3";
    alert.textStory = "0";
}

void ShowGemInPlace(App& app) {
    auto& alert = Open<AlertGem4Replace>(app, "AlertGem4Replace");
    alert.stringTitle = "钻石";
    alert.stringImage = "diamond";
    alert.stringContent = alert.textContentValue = "一\n二";
}

void ShowGems(App& app) {
    auto& selector = Open<AlertGemsSelector>(app, "AlertGemsSelector");
    selector.gems.resize(7);
    for (GemFacade& gem : selector.gems) gem.imageUri = "diamond";
}

void ShowName(App& app) { Open<NameSheet>(app, "NameSheet"); }
void ShowWishes(App& app) { Open<AlertLegendWishSelector>(app, "AlertLegendWishSelector"); }
void ShowNoRecords(App& app) { Open<AlertPvpRecords>(app, "AlertPvpRecords"); }
void ShowEnemies(App& app) {
    Open<AlertSeasonalRankMatched>(app, "AlertSeasonalRankMatched").enemies.resize(3);
}
void ShowTreasures(App& app) {
    Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor")
        .Setup(AlertPvpTreasuresEditor::EditMode::Pvp);
}

const Rect* Find(const Object& from, std::string_view path) {
    const Object* object = &from;
    while (object && !path.empty()) {
        const std::size_t end = std::min(path.find('/'), path.size());
        object = object->Child(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return object ? object->Find<Rect>() : nullptr;
}

}  // namespace

TEST_CASE("where everything stands in its card") {
    // In units from the card's top left; tops below 0 count from its foot.
    const struct {
        void (*open)(App&);
        const char* path;
        float width, height, left, top;
    } places[] = {
        {ShowConfirm, "image", 7, 7, 18, 4},
        {ShowConfirm, "title", 43, 3, 0, 13},
        {ShowConfirm, "button", 15, 5, 22, -9},
        {ShowConfirm, "buttonVice", 15, 5, 6, -9},
        {ShowGem, "progressHolder", 20, 2, 11.5f, 18},
        {ShowGem, "content", 12, 6.4f, 16.5f, 22},
        {ShowGem, "contentValue", 12, 6.4f, 16, 22},
        {ShowGem, "button", 15, 5, 14, -9},
        {ShowPlainPiece, "content", 16, 3.2f, 12.5f, 22},
        {ShowPlainPiece, "contentValue", 12, 3.2f, 20, 22},
        {ShowPlainPiece, "button", 15, 5, 14, 26.7f},  // no story
        {ShowGemInPlace, "content", 12, 6, 12.5f, 17.5f},
        {ShowGemInPlace, "contentValue", 12, 6, 18.5f, 17.5f},
        {ShowGems, "title", 43, 3, 0, 4},
        {ShowGems, "content", 39, 16, 2, 9},
        {ShowName, "title", 43, 3, 0, 4},
        {ShowName, "field", 39, 5, 2, 10},
        {ShowName, "button", 15, 5, 14, 17},
        {ShowWishes, "legendSuitTVC", 43, 57, 0, 0},
        {ShowWishes, "button", 15, 5, 14, -9},
        {ShowNoRecords, "emptyImageTip", 15, 11, 14, 7.5f},
        {ShowNoRecords, "emptyTextTip", 43, 4, 0, -11.5f},
        {ShowEnemies, "textSeasonalRankInfo", 15, 2.5f, 2, 2.5f},
        {ShowEnemies, "EnemyCandidateCell", 39, 16, 2, 7},
        {ShowTreasures, "treasuresListView", 43, 48.75f, 0, 0},
        {ShowTreasures, "treasuresSelectedTitle", 25, 4, 3, -20.5f},
        {ShowTreasures, "treasuresSelectedGridLayout", 43, 5, 3, -16},
        {ShowTreasures, "button", 15, 5, 14, -9},
    };
    const Tables tables(SHARE);
    for (const glm::ivec2 size : {glm::ivec2(1080, 1920), glm::ivec2(1536, 2048)}) {
        std::optional<GamePhone> phone;
        void (*shown)(App&) = nullptr;
        for (const auto& place : places) {
            if (std::exchange(shown, place.open) != place.open) {
                phone.emplace(size);
                phone->app.Provide<Data>(ModeType::REMOTECLIENT);
                phone->app.Provide<Tables>(tables);
                place.open(phone->app);
                phone->Play(20);
            }
            const Object& dialog = *phone->root.object.Children()[0];
            const Box card = dialog.Child("holder")->Find<Rect>()->OnScreen();
            const Rect* rect = Find(*dialog.Child("holder"), place.path);
            CAPTURE(dialog.name);
            CAPTURE(place.path);
            REQUIRE(rect);
            const float u = phone->app.Get<UiKit>().unit;
            const float top = place.top < 0 ? card.Size().y + place.top * u : place.top * u;
            const Box box = rect->OnScreen();
            CHECK(std::abs(box.Size().x - place.width * u) <= 1);
            CHECK(std::abs(box.Size().y - place.height * u) <= 1);
            CHECK(std::abs(box.min.x - card.min.x - place.left * u) <= 1);
            CHECK(std::abs(card.max.y - box.max.y - top) <= 1);
        }
    }
}

TEST_CASE_FIXTURE(GamePhone, "an item's alert tells how far it is to the next") {
    const auto progress = [&](void (*open)(App&)) {
        open(app);
        Play(1);
        const Object& bar =
            *root.object.Children().back()->Child("holder")->Child("progressHolder");
        return std::pair(bar.Child("progressText")->Find<Label>()->text,
                         bar.Child("progressCurrent")->Find<Image>()->amount);
    };
    CHECK(progress(ShowGem) == std::pair(std::string("50 / 100"), 0.5f));
    CHECK(progress(ShowPlainPiece).second == 1);  // at the highest level

    // What changes while it is open is laid out again, in the middle of the screen.
    auto& alert = *root.object.Children()[0]->Find<AlertProgress>();
    const Rect& holder = *alert.object.Child("holder")->Find<Rect>();
    const float before = holder.size.y;
    Play(20);
    alert.stringContent += "\n生命";
    alert.textContentValue += "\n8";
    CHECK(alert.RefreshContent() == 3);
    CHECK(std::abs(holder.size.y - before - 3.2f * 23.004f) <= 1);
    CHECK(std::abs(holder.OnScreen().Middle().y - 960) <= 1);
}

TEST_CASE_FIXTURE(GamePhone, "a second button answers once and closes") {
    std::string heard;
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.OnClick = [&] { heard += "a"; };
    alert.OnClickVice = [&] { heard += "b"; };
    Play(20);
    Tap(*Find(alert.object, "holder/buttonVice"));
    CHECK(heard == "b");
    CHECK(Count() == 0);
    CHECK(Index() == 0);
}

TEST_CASE_FIXTURE(GamePhone, "a name is written with an input method") {
    auto& sheet = Open<NameSheet>(app, "NameSheet");
    Play(20);
    REQUIRE(sheet.field->hasFocus.Get());
    window.composing.Emit({"xiao'hu'li", 10});
    CHECK(sheet.field->Text() == "");
    window.typed.Emit("小狐狸");
    window.typed.Emit("🌷🌷");  // one too many
    CHECK(sheet.field->Text() == "小狐狸🌷");

    Tap(*Find(sheet.object, "holder/button"));
    CHECK(sheet.confirmed == 1);
    CHECK(Count() == 1);  // it closes when the name is accepted
    ShowAlert("在上面");
    Play(1);
    Back();  // closes both, as a sheet always hears it
    CHECK(Count() == 0);
}

TEST_CASE_FIXTURE(GamePhone, "gems can be chosen again and again until the dialog is dismissed") {
    ShowGems(app);
    auto& selector = *root.object.Children()[0]->Find<AlertGemsSelector>();
    int chosen = 0, ended = 0;
    selector.OnItemClick = [&](const GemFacade&) { ++chosen; };
    selector.OnAlertDismiss = [&] { ++ended; };
    Play(20);
    Tap(*Find(selector.object, "holder/content/GemCell"));
    Tap(*Find(selector.object, "holder/content/GemCell"));
    CHECK(chosen == 2);
    CHECK(Count() == 1);
    selector.Dismiss();
    Play(1);
    CHECK(ended == 1);
    CHECK(Index() == 0);
}

TEST_CASE_FIXTURE(GamePhone, "the chat bar rises with its emoji and sends what may be sent") {
    auto& keyboard = app.Provide<GSubjects>().keyboardHeight;
    Rect& place = root.AddChild("bar").setTransform(1080, 162, 0, 1758);
    auto& bar = place.Add<MessageInputField>();
    std::vector<std::string> sent;
    bar.OnSubmit = [&](const std::string& text) { sent.push_back(text); };
    Play(5);
    const float rest = place.position.y;
    const Rect& emoji = *Find(bar.object, "inputHolder/inputEmoji");
    const Rect& send = *Find(bar.object, "buttonSend");

    Tap(emoji);
    Play(5);
    CHECK(place.position.y == doctest::Approx(rest + 29 * 23.004f));
    keyboard.OnNativeKeyboard(false, 0, 0);  // the phone's own, late
    Play(5);
    CHECK(place.position.y > rest);
    Tap(*Find(bar.object, "emojiHolder/emoji8"));
    CHECK(bar.inputField.Text() == "😇");
    Tap(send);
    bar.inputField.SetText(" \u3000\u200b");  // nothing to see
    Tap(send);
    CHECK(sent == std::vector<std::string>{"😇"});

    bar.inputField.Focus();
    keyboard.OnNativeKeyboard(true, 700, 0);
    Play(5);
    CHECK(place.position.y == rest + 700);
    CHECK(bar.Type() == MessageInputField::KeyboardType::TEXT);
    keyboard.OnNativeKeyboard(false, 0, 0);
    Play(5);
    CHECK(place.position.y == rest);
    CHECK(!bar.inputField.hasFocus.Get());

    Tap(emoji);
    place.object.Destroy();
    Play(1);
    CHECK(keyboard.Value() == 0);
}

TEST_CASE_FIXTURE(GamePhone,
                  "a list of players asks for more near its end, and keeps its rows whole") {
    auto& panel = Open<PanelDialog<InfoSimpleList>>(app, "Users", 39.0f);
    int asked = 0;
    panel.list.OnLoadMore = [&] { ++asked; };
    const auto fill = [&](int count) {
        std::vector<InfoSimple> users(count);
        users[0].name = "<size=900%>一个名字特别特别特别特别长的旅行者";
        panel.list.UserDataList.Set(users);
        Play(70);
    };
    fill(7);
    panel.list.rectScroll.SetOffset(5);
    Play(1);
    CHECK(asked == 0);
    fill(12);
    panel.list.rectScroll.SetOffset(10);
    Play(1);
    CHECK(asked == 0);
    panel.list.rectScroll.SetOffset(panel.list.rectScroll.Range());
    Play(1);
    CHECK(asked == 1);

    panel.list.rectScroll.SetOffset(0);
    Play(1);
    auto& name = *Find(panel.list.cells.front()->object, "nickname")->object.Find<Label>();
    CHECK(name.ShownText().starts_with("<size=900%>"));
    CHECK(name.ShownText().ends_with("…"));
    CHECK(name.Preferred().x <= name.rect.size.x);
}

TEST_CASE_FIXTURE(GamePhone, "a placeholder stands for a missing picture, and the log names it") {
    std::string logged;
    app.log.write = [&](std::string_view line) { logged += line; };
    root.AddChild("image").setTransform(200, 200, 0, 0).Add<Image>("nowhere");
    Play(1);
    window.MakeCurrent();
    canvas->Draw();
    std::array<std::uint8_t, 4> pixel{};
    glReadPixels(10, 1910, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
    CHECK(pixel == std::array<std::uint8_t, 4>{232, 241, 248, 255});
    CHECK(logged.find("nowhere") != logged.npos);
}

TEST_CASE_FIXTURE(GamePhone, "a piece's owner sees to its gems; the rest is explained") {
    app.Provide<Tables>(SHARE);
    app.log.enable = false;
    std::string commands;
    const auto tap = [&](const std::string& link) {
        OpenItemLink(app, link, [&](const std::string& command) { commands += command + " "; });
    };
    for (const char* link : {"unlock", "GemId:3,GemIdx:1", "", "look_suit_999_1"}) tap(link);
    CHECK(commands == "unlock GemId:3,GemIdx:1 ");
    CHECK(Count() == 0);
    tap("look_suit_201_7");
    Play(1);
    const auto& title = *Find(*root.object.Children()[0], "holder/title")->object.Find<Label>();
    CHECK(title.text.ends_with("（7 级）"));
}
