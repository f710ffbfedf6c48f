#include "game/achievements/view/AchievementsScreen.h"

#include "engine/screen/canvas/Markup.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/achievements/Achievements.h"
#include "game/achievements/view/ShowAchievement.h"
#include "game/data/AchievementItem.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/Screen.h"

namespace {

class AchievementsList : public TableView<AchievementItem> {
public:
    AchievementsList(Object& object, std::shared_ptr<StructUser> user, bool isOwnProfile)
        : TableView(object), user(std::move(user)), isOwnProfile(isOwnProfile) {
        padding = glm::vec2(app.Get<UiKit>().Dp(1));
    }

    const std::shared_ptr<StructUser> user;
    const bool isOwnProfile;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(11); }
};

class AchievementRow : public TableViewCell<AchievementItem> {
public:
    AchievementRow(Object& object, const AchievementsList& list);
    void UpdateContent(const AchievementItem& newItem) override;

private:
    void UpdateWearButton();
    void OnButton();
    Task<> ToggleWornAchievement();

    const UiKit& ui;
    const AchievementsList& list;
    Rect& holder;
    Rect& buttonCheck;
    Rect& iconLocked;
    Image& icon;
    Label &title, &description;
    Label& buttonCheckText;  // "wear" or "worn"; in other players' profiles "view"
    AchievementItem item;
};

AchievementRow::AchievementRow(Object& object, const AchievementsList& list)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      list(list),
      holder(rect.AddChild("holder").Place(43, 10, 2, 0)),
      buttonCheck(holder.AddChild("buttonCheck").Place(10, 4, 31, 3)),
      iconLocked(holder.AddChild("iconLocked").Place(3, 3, 36, 3.5f)),
      icon(holder.AddChild("icon").Place(6, 6, 2, 2).Add<Image>()),
      title(holder.AddChild("title").Place(21, 3, 9.5f, 2).Add<Label>()),
      description(holder.AddChild("description").Place(21, 3, 9.5f, 5).Add<Label>()),
      buttonCheckText(ui.Button(buttonCheck, "", ButtonType::Blue, 13)) {
    ui.Card(holder);
    iconLocked.Add<Image>("attribute/k18");
    title.style = ui.Font(15, UiKit::title, Align::Left, true);
    description.style = ui.Font(13, UiKit::black);
    title.shrinksToFit = description.shrinksToFit = true;
    OneClickRx(holder, [this] {
        if (item.createTime < 1) return;
        PlaySFX(app, "tap");
        ShowAchievement(app, item);
    });
    OnTap(buttonCheck, [this] { OnButton(); });
    list.user->wearingAchievementId.Watch(*this, [this](int) { UpdateWearButton(); });
}

void AchievementRow::UpdateContent(const AchievementItem& newItem) {
    item = newItem;
    icon.picture = item.image;
    title.text = EscapeMarkup(item.name);
    description.text = EscapeMarkup(item.description);
    const bool isHeld = item.createTime >= 1;
    buttonCheck.SetVisible(isHeld);
    iconLocked.SetVisible(!isHeld);
    icon.color = isHeld ? Color(1) : Color(1, 1, 1, 0.35f);
    title.rect.alpha = description.rect.alpha = isHeld ? 1 : 0.6f;
    UpdateWearButton();
}

void AchievementRow::UpdateWearButton() {
    const bool isWorn = list.isOwnProfile && item.id == list.user->wearingAchievementId.Get();
    buttonCheckText.text = !list.isOwnProfile ? "查看" : isWorn ? "已佩戴" : "佩戴";
    buttonCheckText.style.color = isWorn ? UiKit::black : UiKit::white;
    buttonCheck.object.Find<UiButton>()->SetTypeButton(isWorn ? ButtonType::Gray
                                                              : ButtonType::Blue);
}

void AchievementRow::OnButton() {
    if (!list.isOwnProfile) return void(ShowAchievement(app, item));
    app.loop.Run(*this, ToggleWornAchievement());
}

Task<> AchievementRow::ToggleWornAchievement() {
    const bool wasWorn = list.user->wearingAchievementId.Get() == item.id;
    const Response<> response =
        co_await app.Get<Account>().ExecuteOptimistic(WearAchievementRequest{item.id});
    if (!response) ToastPlayer(app, wasWorn ? "成就取下失败……" : "成就佩戴失败……");
}

AchievementsList::Cell& AchievementsList::MakeCell(Object& object) {
    return object.Add<AchievementRow>(*this);
}

// Shows the lists from GetRecentAchievements and ListAllAchievements in two tabs.
class AchievementsScreen : public Screen {
public:
    AchievementsScreen(Object& object, std::shared_ptr<StructUser> user, bool isOwnProfile);
    void Start() override;

private:
    AchievementsList& AddAchievementsList(const char* name);

    const std::shared_ptr<StructUser> user;
    const bool isOwnProfile;
};

AchievementsScreen::AchievementsScreen(Object& object, std::shared_ptr<StructUser> owner,
                                       bool isOwnProfile)
    : Screen(object), user(std::move(owner)), isOwnProfile(isOwnProfile) {
    titleType = TitleType::TABBAR;
    tabTitles = {"最近获得",
                 "全部 " + FormatAchievementCount(app.Get<Tables>(), user->achievementItems.Get())};
}

AchievementsList& AchievementsScreen::AddAchievementsList(const char* name) {
    return holder.AddChild(name)
        .setTransform(ui.screenWidthPad(), holder.size.y, 0, 0)
        .Add<AchievementsList>(user, isOwnProfile);
}

void AchievementsScreen::Start() {
    Screen::Start();
    auto& recent = AddAchievementsList("recentAchievementsListView");
    auto& all = AddAchievementsList("allAchievementsListView");
    Rect& empty = holder.AddChild("emptyHolder").Place(47, 17, 0, 25);
    empty.AddChild("emptyImage").Place(11, 11, 18, 0).Add<Image>("achievement97");
    empty.AddChild("emptyText")
        .Place(47, 4, 0, 13)
        .Add<Label>("还没有获得成就", ui.Font(15, UiKit::black, Align::Centre));
    user->achievementItems.Watch(*this, [this, &recent, &all](const auto& held) {
        recent.tableData = GetRecentAchievements(held);
        all.tableData = ListAllAchievements(app.Get<Tables>(), held);
        recent.UpdateContents();
        all.UpdateContents();
    });
    TabBarSelectIndexRx.Watch(*this, [this, &recent, &all, &empty](int tab) {
        const bool hasNone = user->achievementItems.Get().empty();
        recent.rect.SetVisible(tab == 0 && !hasNone);
        all.rect.SetVisible(tab == 1);
        empty.SetVisible(tab == 0 && hasNone);
    });
}

}  // namespace

std::string FormatAchievementCount(const Tables& tables, const std::vector<AchievementItem>& held) {
    const auto count = [](const auto& items) {
        return std::to_string(std::ranges::count_if(
            items, [](const auto& item) { return item.id >= 100 && item.id <= 999; }));
    };
    return count(held) + "/" + count(tables.GetAllAchievements());
}

void OpenAchievements(App& app, std::shared_ptr<StructUser> user, bool isOwnProfile) {
    Open<AchievementsScreen>(app, "VCAchievements", std::move(user), isOwnProfile).Show();
}
