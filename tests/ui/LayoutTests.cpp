#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/core/WallClock.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/Tables.h"
#include "game/ranks/view/AlertPvpRecords.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/ranks/view/AlertSeasonalRankMatched.h"
#include "game/store/view/AlertLegendWishSelector.h"
#include "game/store/view/AlertSeasonCard.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/Badge.h"
#include "game/ui/view/InfoSimpleList.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/MessageInputField.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/TabLayout.h"
#include "game/ui/view/TagValue.h"
#include "tests/ui/Dialogs.h"
#include "tests/ui/Places.h"

namespace {

struct DialogLayout {
    void (*openDialog)(Rect& root);
    std::vector<ExpectedRect> expectedRects;
};

template <Screen::TitleType type>
void ShowScreen(Rect& root) {
    auto& screen = Open<Screen>(root.app, "VC");
    screen.titleType = type;
    screen.titleContent = "公会";
    screen.tabTitles = {"分组榜", "总榜", "好友"};
    screen.showMore = true;
    screen.Show();
}

template <int arg>
void ShowAlert(Rect& root) {
    auto& alert = Open<Alert>(root.app, "Alert");
    alert.stringContent = "雾从海上来，先盖住灯塔，再盖住回家的路。小狐狸把最后一盏灯挂在桅杆上。";
    alert.showCloseButton = true;
    alert.arg = arg;
}

void ShowTitledAlert(Rect& root) {
    ShowAlert<0>(root);
    auto& alert = *root.object.Children().back()->Find<Alert>();
    alert.stringTitle = "标题";
    alert.stringImage = "star";
}

void ShowActionSheet(Rect& root) {
    Open<ActionSheet>(root.app, "ActionSheet").actions = {{"拍照", {}}, {"相册", {}}, {"删除", {}}};
}

void ShowToast(Rect& root) {
    ToastPlayer(root.app, "雾从海上来，先盖住灯塔，再盖住回家的路。小狐狸把最后一盏灯挂在桅杆上。");
}

void ShowLoadingOverlay(Rect& root) { ShowLoading(root.app); }

void ShowUserList(Rect& root) {
    auto& panel = Open<PanelDialog<InfoSimpleList>>(root.app, "Users", 40.0f);
    panel.list.UserDataList.Set({{.name = "晚安小狐狸"}, {.name = ""}});
}

void ShowWidgets(Rect& root) {
    Rect& page = root.AddChild("page").Place(43, 60, 1, 1);
    page.AddChild("tabs").Place(41, 5, 2, 2).Add<TabLayout>(std::vector<std::string>(4));
    page.AddChild("badge").Add<Badge>().Set(5);
    page.AddChild("tag").Add<TagValue>().Show("928%", 14, 7);
    page.AddChild("season").Add<AlertSeasonCard>();
    AddInputField(page.AddChild("field").Place(30, 5, 2, 20), {});
}

template <bool isInBattle>
void ShowChatBar(Rect& root) {
    root.AddChild("bar").setTransform(root.size.x, 100, 0, 0).Add<MessageInputField>(isInBattle);
}

template <void (*show)(App&)>
void Show(Rect& root) {
    show(root.app);
}

const std::vector<DialogLayout>& GetDialogLayouts() {
    static const std::vector<DialogLayout> layouts = {
        {ShowScreen<Screen::TitleType::TEXT>,
         {{"", W + lines, H, 0 - lines, 0},
          {"lineVertical", lines, H, 0, 0},
          {"holder", W, H - top - bottom - bar, lines + x, top},
          {"navigationBar", W, bar + bottom, lines, H - bottom - bar},
          {"navigationBar/line", W, lines, 0, 0},
          {"navigationBar/back", bar, bar, 0, 0},
          {"navigationBar/title", W - bar - bar, bar, bar, 0},
          {"navigationBar/more", bar, bar, W - bar, 0}}},
        {ShowScreen<Screen::TitleType::BUTTON>, {{"navigationBar/button", 20, 5, (W - 20) / 2, 1}}},
        {ShowScreen<Screen::TitleType::TABBAR>,
         {{"navigationBar/tabBar", 49, 5, bar + x, (bar - 5) / 2},
          {"navigationBar/tabBar/tabItem", 16, 4, 0.5f, 0.5f}}},

        {ShowAlert<0>,
         {{"", W, H, 0, 0},
          {"holder", 43, text + 16, (W - 43) / 2, (H - text - 16) / 2},
          {"holder/content", 38, text + 1, 2.5f, 4},
          {"holder/button", 15, 5, 14, text + 7},
          {"close", 4, 4, (W - 43) / 2 + 40, (H - text - 16) / 2 - 1}}},
        {ShowAlert<1>, {{"holder/content", 27, text + 1, 8, 4}}},
        {ShowAlert<2>, {{"holder/content", 31, text + 1, 6, 4}}},
        {ShowTitledAlert,
         {{"holder", 43, text + 29, (W - 43) / 2, (H - text - 29) / 2},
          {"holder/image", 7, 7, 18, 4},
          {"holder/imageQuality", 7, 7, 18, 4},
          {"holder/title", 43, 3, 0, 13},
          {"holder/content", 38, text + 1, 2.5f, 17},
          {"holder/button", 15, 5, 14, text + 20}}},
        {Show<ShowConfirmDialog>,
         {{"holder/button", 15, 5, 22, text + 20}, {"holder/buttonVice", 15, 5, 6, text + 20}}},
        {ShowActionSheet,
         {{"", W, H, 0, 0},
          {"actions", 43, 21, 2 + x, H - bottom - sheetGap - 29},
          {"actions/action1", 43, 7, 0, 0},
          {"actions/action2", 43, 7, 0, 7},
          {"actions/action3", 43, 7, 0, 14},
          {"actions/action3/line", 43, line, 0, 0},
          {"cancel", 43, 7, 2 + x, H - bottom - sheetGap - 7}}},
        {ShowToast, {{"", 42, text + 2, (W - 42) / 2, 1 + top}, {"text", 38, text, 2, 1}}},
        {ShowLoadingOverlay,
         {{"", W, H, 0, 0},
          {"holder", 14, 14, (W - 14) / 2, (H - 14) / 2},
          {"holder/image", 5, 5, 4.5f, 3.5f},
          {"holder/text", 14, 4, 0, 9}}},

        {ShowUserList,
         {{"holder", 43, 40, 2 + x, (H - 40) / 2},
          {"holder/list", 43, 40, 0, 0},
          {"close", 4, 4, 42 + x, (H - 40) / 2 - 1},
          {"holder/list/content/cell", 43, 6.5f, 0, 0},
          {"holder/list/content/cell/head", 5, 5, 2.5f, 0},
          {"holder/list/content/cell/nickname", 16, 5, 9, 0},
          {"holder/list/content/cell/button", 10, 4, 30.5f, 0.5f}}},
        {ShowWidgets,
         {{"tabs/tabItem", 10, 4, 0.5f, 0.5f},
          {"badge", 3, 2, 4.25f, 1.25f},
          {"tag", 5, 5, 14, 7},
          {"season", 6, 16.5f, 7, 16.75f},
          {"field/inputField", 28, 5, 1, 0}}},
        {Show<ShowNameInput>,
         {{"", W, H, 0, 0},
          {"holder", 43, 26, 2 + x, 2 + top},
          {"close", 4, 4, 42 + x, 1 + top},
          {"holder/title", 43, 3, 0, 4},
          {"holder/field", 39, 5, 2, 10},
          {"holder/button", 15, 5, 14, 17}}},
        {Show<ShowStoryInput>,
         {{"holder", 43, 38, 2 + x, 2 + top}, {"holder/button", 15, 5, 14, 29}}},
        {ShowChatBar<false>,
         {{"inputHolder", 31, 5, 7 + x, 1},
          {"inputHolder/field", 27, 5, 0, 0},
          {"inputHolder/inputEmoji", 5, 5, 26, 0},
          {"buttonSend", 7, 5, 39 + x, 1}}},
        {ShowChatBar<true>,
         {{"inputHolder", 31, 5, (W - 36) / 2, 1}, {"buttonSend", 7, 5, 39 + x, 1}}},

        {Show<ShowGemDialog>,
         {{"holder", 43, story + 44.9f, 2 + x, (H - story - 44.9f) / 2},
          {"holder/progressHolder", 20, 2, 11.5f, 18},
          {"holder/progressHolder/progressCurrent", 20, 2, 0, 0},
          {"holder/progressHolder/progressText", 20, 2, 0, 0},
          {"holder/content", 12, 6.4f, 16.5f, 22},
          {"holder/contentValue", 12, 6.4f, 16, 22},
          {"holder/contentStory", 35, story + 4, 4, 29.9f},
          {"holder/contentStory/text", 31, story, 2, 2},
          {"holder/button", 15, 5, 14, story + 35.9f}}},
        {Show<ShowCommonItemDialog>,
         {{"holder", 43, 35.7f, 2 + x, (H - 35.7f) / 2},
          {"holder/content", 16, 3.2f, 12.5f, 22},
          {"holder/contentValue", 12, 3.2f, 20, 22},
          {"holder/button", 15, 5, 14, 26.7f}}},
        {Show<ShowItemWithGemsDialog>,
         {{"holder/content", 16, 3.2f, 10.5f, 22}, {"holder/contentValue", 16, 3.2f, 18, 22}}},
        {Show<ShowGemReplacementDialog>,
         {{"holder", 43, 34.5f, 2 + x, (H - 34.5f) / 2},
          {"holder/content", 12, 6, 12.5f, 17.5f},
          {"holder/contentValue", 12, 6, 18.5f, 17.5f},
          {"holder/buttonUnInlay", 15, 5, 6, 25.5f},
          {"holder/buttonReInlay", 15, 5, 22, 25.5f}}},
        {Show<ShowGemList>,
         {{"holder", 43, 28, 2 + x, (H - 28) / 2},
          {"holder/title", 43, 3, 0, 4},
          {"holder/content", 39, 16, 2, 9},
          {"holder/content/content/GemCell", 7, 7, 0, 0}}},
        {[](Rect& root) { Open<AlertLegendWishSelector>(root.app, "AlertLegendWishSelector"); },
         {{"holder", 43, 68, 2 + x, (H - 68) / 2},
          {"holder/legendSuitTVC/content/title", 43, 3, 0, 3},
          {"holder/legendSuitTVC/content/description", 43, 6, 0, 7},
          {"holder/button", 15, 5, 14, 59}}},

        {[](Rect& root) { Open<AlertPvpRecords>(root.app, "AlertPvpRecords"); },
         {{"holder", 43, 32, 2 + x, (H - 32) / 2},
          {"holder/emptyImageTip", 15, 11, 14, 7.5f},
          {"holder/emptyTextTip", 43, 4, 0, 20.5f}}},
        {[](Rect& root) {
             Open<AlertPvpRecords>(root.app, "AlertPvpRecords").pvpRecords.resize(2);
         },
         {{"holder", 43, 68, 2 + x, (H - 68) / 2}, {"holder/recordsHolder", 43, 68, 0, 0}}},
        {[](Rect& root) {
             Open<AlertPvpTreasuresEditor>(root.app, "AlertPvpTreasuresEditor")
                 .SetInitialTreasures(AlertPvpTreasuresEditor::EditMode::GuildWar, {{.id = 1}});
         },
         {{"holder", 43, 70, 2 + x, (H - 70) / 2},
          {"holder/treasuresListView", 43, 48.75f, 0, 0},
          {"holder/dividerLine", 43, line, 0, 48.75f},
          {"holder/treasuresSelectedTitle", 25, 4, 3, 49.5f},
          {"holder/treasuresSelectedGridLayout", 43, 5, 3, 54},
          {"holder/treasuresSelectedGridLayout/Cell", 5, 5, 0, 0},
          {"holder/treasuresSelectedGridLayout/Cell/remove", 2, 2, 3.5f, -0.5f},
          {"holder/button", 15, 5, 14, 61}}},
        {[](Rect& root) {
             Open<AlertSeasonalRankMatched>(root.app, "AlertSeasonalRankMatched")
                 .offeredOpponents.resize(3);
         },
         {{"holder", 43, 60, 2 + x + lines, (H - 60) / 2},
          {"holder/textSeasonalRankInfo", 15, 2.5f, 2, 2.5f},
          {"holder/EnemyCandidateCell", 39, 16, 2, 7}}},
    };
    return layouts;
}

float GetPreferredHeight(const Object& dialog, std::initializer_list<const char*> paths) {
    for (const char* path : paths)
        if (const Rect* rect = Find(dialog, path))
            if (auto* label = rect->object.Find<Label>()) return label->GetTextSize(rect->size.x).y;
    return 0;
}

}  // namespace

TEST_CASE("all dialogs have the right layout on small, tall and wide screens") {
    const Tables tables(ResourceFolder());
    for (const glm::ivec2 size : {glm::ivec2(540, 960), {1080, 2400}, {1536, 2048}})
        for (const DialogLayout& layout : GetDialogLayouts()) {
            GamePhone phone(size);
            phone.app.Provide<Data>();
            phone.app.Provide<GSubjects>();
            phone.app.Provide<WallClock>();
            phone.app.Provide<Tables>(tables);
            layout.openDialog(phone.root);
            phone.Play(20);

            const Object* toasts = phone.app.root.Child("toasts");
            const Object& dialog = *(toasts ? *toasts : phone.root.object).Children()[0];
            CAPTURE(size.x);
            CAPTURE(dialog.name);
            CheckRects(dialog, layout.expectedRects,
                       GetPreferredHeight(dialog, {"holder/content", "text"}),
                       GetPreferredHeight(dialog, {"holder/contentStory/text"}));
        }
}
