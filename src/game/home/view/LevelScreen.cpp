#include <numbers>

#include "engine/core/Easing.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/account/Api.h"
#include "game/battle/treasures/view/TreasureMe.h"
#include "game/data/Data.h"
#include "game/data/LevelRows.h"
#include "game/data/PlayerLevel.h"
#include "game/data/Progress.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/data/TreasureRows.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/home/LevelUnlocks.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/match/Launch.h"
#include "game/match/MatchmakingService.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/TextOutline.h"

namespace {

constexpr float rowHeight = 11;  // in layout units

class LevelRow : public TableViewCell<MedalData> {
public:
    LevelRow(Object& object, const int& lastUnlockedRowId);
    void UpdateContent(const MedalData& data) override;
    void AnimateLevelUnlock();

private:
    void AddUnlockFlash();
    void HighlightLevelRow(bool on);
    void ExplainLevelUnlock();
    void AskToStartStoryBattle();

    const UiKit& ui;
    const int& lastUnlockedRowId;
    Rect& bubble;   // circle with the level's number
    Rect& body;     // card with what the level unlocks
    Rect& quality;  // frame in the colour of the item's quality
    Rect &picture, &button, &lockIcon;
    Label &level, &title, &category;
    Image& levelCardImage;
    MedalData row;
    LevelUnlock unlock;
    Loop::TweenId fadeTween = 0;
};

static Label& AddCategoryLabel(Rect& body) {
    const UiKit& ui = body.app.Get<UiKit>();
    Rect& note = body.AddChild("note").Place(5, 2.5f, 9.5f, 5.5f);
    note.Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(0.6f);
    return note.Add<Label>("", ui.Font(13, UiKit::faded, Align::Centre));
}

LevelRow::LevelRow(Object& object, const int& lastUnlockedRowId)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      lastUnlockedRowId(lastUnlockedRowId),
      bubble(rect.AddChild("level").Place(3, 3, 0, 3.5f)),
      body(rect.AddChild("body").Place(38, 10, 5, 0)),
      quality(body.AddChild("imageQuality").Place(6, 6, 2, 2)),
      picture(body.AddChild("image").Place(6, 6, 2, 2)),
      button(body.AddChild("textButton").Place(10, 4, 26, 3)),
      lockIcon(body.AddChild("more").Place(2, 2, 33, 4)),
      level(bubble.AddChild("text")
                .Place(3, 3, 0, 0)
                .Add<Label>("", ui.Font(13, UiKit::white, Align::Centre, true))),
      title(body.AddChild("title")
                .Place(16.5f, 3, 9.5f, 2)
                .Add<Label>("", ui.Font(15, UiKit::title, Align::Left, true))),
      category(AddCategoryLabel(body)),
      levelCardImage(ui.Card(body)) {
    bubble.Add<Image>("", UiKit::blue).cornerRadius = ui.Dp(1.5f);
    quality.Add<Image>();
    picture.Add<Image>();
    lockIcon.Add<Image>("attribute/k18");
    ui.Button(button, "查看", ButtonType::BlueLight, 13);
    button.onClick = [this] { ExplainLevelUnlock(); };
}

void LevelRow::UpdateContent(const MedalData& data) {
    const Tables& tables = app.Get<Tables>();
    row = data;
    unlock = GetLevelUnlock(tables, row);
    const MedalData* before = tables.GetMedal(row.id - 1);
    bubble.SetVisible(!before || before->level != row.level);
    level.text = (row.level < 10 ? "0" : "") + std::to_string(row.level);
    title.text = unlock.title;
    category.text = unlock.category;
    quality.SetVisible(unlock.quality > 0);
    UiKit::QualityImage(*quality.object.Find<Image>(), unlock.quality);
    picture.object.Find<Image>()->picture = unlock.picture;
    picture.SetVisible(!unlock.picture.empty());

    const bool hasUnlock = row.id <= lastUnlockedRowId;
    button.SetVisible(hasUnlock);
    lockIcon.SetVisible(!hasUnlock);
    // Locked rows are paler, but their cards are not transparent.
    picture.alpha = hasUnlock ? 1 : 0.5f;
    title.style.color = hasUnlock ? UiKit::title : UiKit::faded;
    const Color accentColor = hasUnlock ? UiKit::blue : UiKit::faded;
    bubble.object.Find<Image>()->color = accentColor;
    AddOutline(level, accentColor);
    HighlightLevelRow(hasUnlock && GetMyLevel(app) == row.level);
}

void LevelRow::AnimateLevelUnlock() {
    UpdateContent(row);
    bubble.scale = glm::vec2(1);
    AnimateValue<float>(
        app.loop, *this, 0.82f, 1, 0.4,
        [this](float now) { body.scale = bubble.scale = glm::vec2(now); }, {}, EaseBack);
    AnimateValue<float>(app.loop, *this, 1.8f, 1, 0.5,
                        [this](float now) { picture.scale = glm::vec2(now); });
    AddUnlockFlash();
}

void LevelRow::AddUnlockFlash() {
    static constexpr int stars = 10;
    static constexpr float bright = 0.6f;
    Rect& flash = body.AddChild("light").Place(38, 10, 0, 0);
    flash.acceptsTouches = false;
    flash.alpha = bright;
    Image& shine = flash.Add<Image>("", UiKit::yellowDeep);
    shine.cornerRadius = ui.Dp(1);
    AnimateValue<float>(
        app.loop, flash, bright, 0, 0.7, [&flash](float now) { flash.alpha = now; },
        [&flash] { flash.object.Destroy(); });
    for (int i = 0; i < stars; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * (float(i) + 0.3f) / stars;
        const glm::vec2 offset =
            ui.Dp(5 + 2.5f * float(i % 3)) * glm::vec2(1.5f * std::cos(angle), std::sin(angle));
        Rect& star = body.AddChild("star").Place(2, 2, 4, 4);
        star.acceptsTouches = false;
        star.Add<Image>("star");
        const glm::vec2 from = star.position;
        app.loop.StartTween(star, 0.7, [=, &star](double progress) {
            star.position = from + offset * float(EaseOut(progress));
            star.rotation = 160 * float(progress);
            star.scale = glm::vec2(1.2f * float(1 - progress * progress));
            if (progress == 1) star.object.Destroy();
        });
    }
}

void LevelRow::HighlightLevelRow(bool on) {
    app.loop.Stop(fadeTween);
    levelCardImage.color = on ? UiKit::blueLight : UiKit::white;
    if (!on) return;
    fadeTween = app.loop.Delay(*this, 1, [this] {
        fadeTween = AnimateValue<Color>(app.loop, *this, UiKit::blueLight, UiKit::white, 0.3,
                                        [this](Color color) { levelCardImage.color = color; });
    });
}

void LevelRow::ExplainLevelUnlock() {
    PlaySFX(app, "tap");
    if (row.type == MedalType::STORY) return AskToStartStoryBattle();
    if (row.type == MedalType::TREASURE) {
        const auto& tables = app.Get<Tables>();
        const int family = tables.GetTreasure(std::atoi(row.content.c_str())).tag1;
        std::vector<std::int32_t> treasures;
        for (int tier = 1; const auto* treasure = tables.GetTreasureByTag(family, tier); ++tier)
            treasures.push_back(treasure->id);
        Open<TreasureMe>(app, "TreasureMe", "强化列表", std::move(treasures));
        return;
    }
    const UnlockExplanation& explanation = unlock.explanation;
    if (explanation.title.empty()) return;
    auto& alert = ShowAlert(app, explanation.content, explanation.title);
    alert.stringImage = explanation.picture;
    alert.quality = explanation.quality;
    alert.arg = explanation.hasNarrowText ? 2 : 0;
}

void LevelRow::AskToStartStoryBattle() {
    const std::string reason = WhyBusy(app, "进入剧情");
    if (!reason.empty()) return ToastPlayer(app, reason);
    const auto enter = [&app = app, story = std::atoi(row.content.c_str())] {
        app.Get<MatchData>().infoStory = {.storyId = story};
        RunInScene(app, LaunchWithoutSearch(app, ModeType::HOSTSTORY));
    };
    ShowQuestion(app, "是否进入剧情？", enter).stringButton = "是";
}

// The list of everything that levels unlock.
class LevelList : public TableView<MedalData> {
public:
    LevelList(Object& object, int seenLevel)
        : TableView(object),
          lastUnlockedRowId(GetLastRowId(std::min(seenLevel, GetMyLevel(app)))) {}
    void Start() override;

private:
    Cell& MakeCell(Object& object) override { return object.Add<LevelRow>(lastUnlockedRowId); }
    int GetLastRowId(int level) const;
    Task<> AnimateNewUnlocks(int last);
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
    void AddLineBetweenLevels();
    void Locate();

    int lastUnlockedRowId;
};

int LevelList::GetLastRowId(int level) const {
    int last = 0;
    for (const MedalData& row : app.Get<Tables>().GetAllMedals())
        if (row.level <= level) last = std::max(last, int(row.id));
    return last;
}

Task<> LevelList::AnimateNewUnlocks(int last) {
    static constexpr double slideInSeconds = 0.45, rowDelay = 0.22;
    static constexpr const char* sounds[] = {"piece1", "piece2", "piece3", "piece4"};
    co_await Seconds(app.loop, slideInSeconds);
    for (std::size_t opened = 0; lastUnlockedRowId < last;) {
        ++lastUnlockedRowId;
        const auto cell = std::ranges::find_if(cells, [this](const TableViewCellBase* one) {
            return one->object.IsSelfActive() && tableData[one->dataIndex].id == lastUnlockedRowId;
        });
        if (cell == cells.end()) continue;
        static_cast<LevelRow*>(*cell)->AnimateLevelUnlock();
        PlaySFX(app, sounds[std::min(opened++, std::size(sounds) - 1)]);
        co_await Seconds(app.loop, rowDelay);
    }
}

void LevelList::Start() {
    const UiKit& ui = app.Get<UiKit>();
    for (const MedalData& row : app.Get<Tables>().GetAllMedals())
        if (row.type != MedalType::NONE) tableData.push_back(row);
    padding = glm::vec2(ui.Dp(1));
    SetScrollView();
    AddLineBetweenLevels();
    UpdateContents();
    Locate();
    if (const int last = GetLastRowId(GetMyLevel(app)); lastUnlockedRowId < last)
        app.loop.Run(*this, AnimateNewUnlocks(last));
}

void LevelList::AddLineBetweenLevels() {
    const UiKit& ui = app.Get<UiKit>();
    rectScroll.content.AddChild("line")
        .setTransform(2 * ui.lineHeight, ui.Dp(rowHeight) * float(tableData.size() - 1),
                      ui.Dp(1.5f) - ui.lineHeight, ui.Dp(6))
        .Add<Image>("", UiKit::blue);
}

// Scrolls the list so that the player's own level is the fifth row from the top, if there are
// enough rows above and below it.
void LevelList::Locate() {
    const int myLevel = GetMyLevel(app);
    const auto first = std::ranges::find_if(
        tableData, [myLevel](const MedalData& row) { return row.level >= myLevel; });
    const auto rowsAbove = float(first - tableData.begin()) - 4;
    if (rowsAbove > 0)
        rectScroll.SetOffset(
            std::min(rowsAbove * app.Get<UiKit>().Dp(rowHeight), rectScroll.GetMaxScrollOffset()));
}

class LevelScreen : public Screen {
public:
    explicit LevelScreen(Object& object) : Screen(object) { titleContent = "等级"; }
    void Start() override {
        Screen::Start();
        const StructUser& me = *app.Get<Data>().me;
        const int seenLevel = GetLevel(app.Get<Tables>(), me.medalLast).level;
        if (me.medal.Get() != me.medalLast)
            (void)app.Get<Account>().ExecuteInBackground(SetMedalRequest{});
        // the list is wider than its cards, so that it does not cut off their shadows
        holder.AddChild("MedalTVC")
            .setTransform(ui.Dp(44.5f), holder.size.y, ui.Dp(2), 0)
            .Add<LevelList>(seenLevel);
    }
};

}  // namespace

void OpenPlayerLevelScreen(App& app) { Open<LevelScreen>(app, "VCMedal").Show(); }
