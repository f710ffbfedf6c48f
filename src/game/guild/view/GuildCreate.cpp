#include "engine/encoding/Encoding.h"
#include "game/account/Account.h"
#include "game/account/requests/GuildRequests.h"
#include "game/data/Data.h"
#include "game/data/GuildRules.h"
#include "game/data/SensitiveWords.h"
#include "game/data/StructUser.h"
#include "game/data/Texts.h"
#include "game/guild/GuildChanges.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildAvatar.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/store/view/Buying.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/InputField.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/WeakCallback.h"

static std::string Price() { return "<sprite name=\"moon\">" + std::to_string(guildPriceMoon); }

namespace {

// A step in creating a guild: a card with a question, an input, and buttons to continue or to quit.
class GuildCreateStep : public Screen {
public:
    GuildCreateStep(Object& object, const char* title)
        : Screen(object), service(app.Get<GuildService>()) {
        titleContent = title;
    }

protected:
    void AddCard(const char* question, float height);
    void AddButtons(const std::string& text, float height, std::function<void()> onContinue);
    void ConfirmQuitGuildCreation();
    void CloseCreationSteps();

    GuildService& service;
    Rect* card = nullptr;
};

void GuildCreateStep::AddCard(const char* question, float height) {
    card = &holder.AddChild("card").Place(43, height, 2, 1);
    ui.Card(*card).ninePatchCornerSize = ui.Dp(1.5f);
    card->AddChild("titleHint")
        .Place(43, 4, 0, 3)
        .Add<Label>(question, ui.Font(18, UiKit::title, Align::Centre, true));
}

void GuildCreateStep::AddButtons(const std::string& text, float height,
                                 std::function<void()> onContinue) {
    const float bottom = card->size.y / ui.unit;
    Rect& button = card->AddChild("nextButton").Place(20, height, 11.5f, bottom - 7 - height);
    ui.Button(button, text).shrinksToFit = false;
    OneClickRx(button, std::move(onContinue));
    Rect& exit = card->AddChild("exitTextButton").Place(20, 3, 11.5f, bottom - 5);
    exit.Add<Label>("退出创建", ui.Font(13, UiKit::faded, Align::Centre));
    OneClickRx(exit, [this] { ConfirmQuitGuildCreation(); });
}

void GuildCreateStep::ConfirmQuitGuildCreation() {
    const auto quit = WeakCallback(*this, [this] {
        PlaySFX(app, "confirm");
        CloseCreationSteps();
    });
    ShowQuestion(app, "确定要退出创建公会吗？", quit).showCloseButton = true;
}

void GuildCreateStep::CloseCreationSteps() {
    service.ClearGuildDraft();
    const std::vector<WeakRef<Screen>> openScreens = app.Get<Screens>().ActiveVcRefs;
    for (auto screen = openScreens.rbegin(); screen != openScreens.rend(); ++screen)
        if (*screen && dynamic_cast<GuildCreateStep*>(screen->Get())) (*screen)->HideAnim();
}

// The last step: the guild's picture.
class VCGuildCreateAvatar : public GuildCreateStep {
public:
    explicit VCGuildCreateAvatar(Object& object) : GuildCreateStep(object, "选择公会头像") {}
    void Start() override;

private:
    void ChooseAvatar();
    void OnAvatarChanged(const std::string& name);
    void ConfirmGuildCreation();
    Task<> CreateGuildAsync();

    Image *avatar = nullptr, *avatarCornerIcon = nullptr;
};

void VCGuildCreateAvatar::Start() {
    GuildCreateStep::Start();
    AddCard("最后一步！添加公会头像", 38);
    Rect& frame = card->AddChild("avatarHolder").Place(12.25f, 12.25f, 15.375f, 9);
    avatar = &frame.AddChild("avatar").Place(12.25f, 12.25f, 0, 0).Add<Image>();
    avatar->cornerRadius = ui.Dp(1.5f);
    Rect& cornerButton = frame.AddChild("avatarOpsBtn").Place(3, 3, 8.75f, 8.75f);
    avatarCornerIcon = &cornerButton.Add<Image>();
    OneClickRx(frame, [this] {
        const std::string& name = service.guildDraft.avatar.Get();
        name.empty() ? ChooseAvatar() : ViewGuildAvatar(avatar->rect, name);
    });
    OneClickRx(cornerButton, [this] {
        service.guildDraft.avatar.Get().empty() ? ChooseAvatar()
                                                : service.guildDraft.avatar.Set("");
    });
    service.guildDraft.avatar.Watch(*this, [this](const auto& name) { OnAvatarChanged(name); });
    AddButtons("创建公会  <size=90%>" + Price(), 5, [this] { ConfirmGuildCreation(); });
}

void VCGuildCreateAvatar::OnAvatarChanged(const std::string& name) {
    avatarCornerIcon->picture = name.empty() ? "addImage" : "deleteImage";
    LoadUrlAndInto(*avatar, name, ImageType::s256Square);
    if (name.empty()) avatar->picture = "emptyGuildAvatar";
}

void VCGuildCreateAvatar::ChooseAvatar() {
    PlaySFX(app, "tap");
    ChooseGuildAvatar(app, *this,
                      [this](const std::string& name) { service.guildDraft.avatar.Set(name); });
}

void VCGuildCreateAvatar::ConfirmGuildCreation() {
    if (service.guildDraft.avatar.Get().empty()) return ToastPlayer(app, "还没有添加公会头像……");
    auto& alert = ShowAlert(app, "确定要创建公会吗？");
    alert.stringButton = Price();
    alert.OnClick = WeakCallback(*this, [this] { app.loop.Run(*this, CreateGuildAsync()); });
}

static std::string GetErrorText(const std::string& refusal) {
    if (refusal == "GuildNameAlreadyExists") return "公会名称已经被使用了……";
    if (refusal == "AlreadyInGuild") return "已经有所属公会了……";
    if (refusal == "NotEnoughMoonToCreateGuild") return "<sprite name=\"moon\"> 月尘不够……";
    return "内容提交失败，请重试。";
}

Task<> VCGuildCreateAvatar::CreateGuildAsync() {
    const auto& [name, announce, picture] = service.guildDraft;
    const auto response = co_await WithLoadingOverlay(
        app, app.Get<Account>().Execute<GuildCreateRequest>(
                 name, announce.empty() ? std::nullopt : std::optional(announce), picture.Get()));
    if (!response) ToastPlayer(app, GetErrorText(response.message));
}

// The first two steps: the guild's name, then its announcement.
class GuildCreateTextStep : public GuildCreateStep {
public:
    GuildCreateTextStep(Object& object, bool isName)
        : GuildCreateStep(object, isName ? "公会名称" : "添加公会公告"), isNameStep(isName) {}
    void Start() override;

private:
    void OnGuildChanged(const std::optional<Guild>& myGuild);
    void OnReturn();

    const bool isNameStep;
    TextField* field = nullptr;
};

void GuildCreateTextStep::Start() {
    GuildCreateStep::Start();
    // Closes all steps once the player has a guild. The name step does this for the later steps,
    // because it stays open below them.
    if (isNameStep)
        app.Get<Data>().me->guild.Watch(*this, [this](const auto& mine) { OnGuildChanged(mine); });
    const float height = isNameStep ? 5 : 15;
    AddCard(isNameStep ? "公会名称是" : "添加公会公告", height + 25);
    const InputStyle style{
        .isMultiline = !isNameStep,
        .characterLimit = (isNameStep ? guildNameRule : longTextRule).maxLength,
        .placeholder = isNameStep ? "公会名称" : "",
        .text = isNameStep ? service.guildDraft.name : service.guildDraft.announce,
        .autoFocus = true,
        .onReturn = [this] { OnReturn(); }};
    field = &AddInputField(card->AddChild("inputField").Place(36, height, 3.5f, 9), style);
    AddButtons("继续", 5, [this] { OnReturn(); });
}

// Closes the steps if the player is in a guild: the new one, or another one that has accepted them.
void GuildCreateTextStep::OnGuildChanged(const std::optional<Guild>& myGuild) {
    if (!myGuild || myGuild->id < 1) return;
    if (myGuild->user != app.Get<Data>().MyUserId()) ToastPlayer(app, "已经有所属公会了……");
    CloseCreationSteps();
}

void GuildCreateTextStep::OnReturn() {
    const auto& sensitiveWords = app.Get<SensitiveWords>();
    const std::string text = RemoveEmojis(field->Text());
    const std::string error = isNameStep ? FindNameError("公会名称", text, sensitiveWords)
                              : ContainsSensitiveWord(sensitiveWords, text)
                                  ? "内容提交失败，请重试。"
                                  : "";
    if (!error.empty()) return ToastPlayer(app, error);
    PlaySFX(app, "confirm");
    (isNameStep ? service.guildDraft.name : service.guildDraft.announce) = text;
    field->Blur();
    if (isNameStep)
        Open<GuildCreateTextStep>(app, "VCGuildCreateAnnounce", false).Show();
    else
        Open<VCGuildCreateAvatar>(app, "VCGuildCreateAvatar").Show();
}

}  // namespace

void StartGuildCreation(App& app) {
    if (!CheckCanPay(app, {MoneyType::Moon, guildPriceMoon})) return;
    Open<GuildCreateTextStep>(app, "VCGuildCreateName", true).Show();
}
