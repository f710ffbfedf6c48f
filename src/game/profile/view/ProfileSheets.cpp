#include "game/profile/view/ProfileSheets.h"

#include "engine/encoding/Encoding.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/SensitiveWords.h"
#include "game/data/StructUser.h"
#include "game/data/Texts.h"
#include "game/profile/Likes.h"
#include "game/profile/ParsedPlayerId.h"
#include "game/profile/ProfileChanges.h"
#include "game/profile/view/CityPicker.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/InputSheet.h"
#include "game/ui/view/PlaySFX.h"

namespace {

constexpr auto notUpdated = "更新资料遇到了一些问题……";

// The profile shows the new text only after the game server has checked it.
void SaveProfileText(App& app, const char* key, std::string text) {
    (void)app.Get<Api>().WithErrorToast(
        app.Get<Account>().Execute<InfoMeUpdateRequest>(key, std::move(text)), notUpdated);
}

class NickNameSheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override;

private:
    void OnReturn();
    TextField* field = nullptr;
};

void NickNameSheet::Start() {
    SetUI("昵称", [this] { OnReturn(); });
    field = &AddField({.characterLimit = nicknameRule.maxLength,
                       .text = app.Get<Data>().me->profile.name,
                       .autoFocus = true,
                       .onReturn = [this] { OnReturn(); }});
}

void NickNameSheet::OnReturn() {
    if (field->Text().empty()) return Dismiss();
    const std::string name = RemoveEmojis(field->Text());
    const std::string error = FindNameError("昵称", name, app.Get<SensitiveWords>());
    if (!error.empty()) return ToastPlayer(app, error);
    PlaySFX(app, "confirm");
    if (name != app.Get<Data>().me->profile.name) SaveProfileText(app, "name", name);
    Close();
}

constexpr float textHeight = 23;  // layout units

class ProfileTextSheet : public InputSheet {
public:
    ProfileTextSheet(Object& object, ProfileText editedText)
        : InputSheet(object), editedText(editedText) {}
    void Start() override;

private:
    void OnReturn();

    const ProfileText editedText;
    TextField* field = nullptr;
};

void ProfileTextSheet::Start() {
    const StructProfileAfter& me = app.Get<Data>().me->profile;
    const bool isMe = editedText == ProfileText::Me, isDaily = editedText == ProfileText::Daily;
    SetUI(isMe ? "关于我" : isDaily ? "我的日常" : "我的梦想", textHeight, [this] { OnReturn(); });
    field = &AddField({.isMultiline = true,
                       .characterLimit = longTextRule.maxLength,
                       .text = isMe      ? me.me
                               : isDaily ? me.daily
                                         : me.dream,
                       .autoFocus = true});
}

void ProfileTextSheet::OnReturn() {
    const std::string text = RemoveEmojis(field->Text());
    if (ContainsSensitiveWord(app.Get<SensitiveWords>(), text))
        return ToastPlayer(app, "内容提交失败，请重试。");
    PlaySFX(app, "confirm");
    SaveProfileText(app,
                    editedText == ProfileText::Me      ? "me"
                    : editedText == ProfileText::Daily ? "daily"
                                                       : "dream",
                    text);
    Close();
}

class CityInputSheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override {
        SetUI("城市", CityPicker::height, [this] { OnReturn(); });
        picker = &holder.AddChild("mask")
                      .Place(39, CityPicker::height, 2, 9)
                      .Add<CityPicker>(app.Get<Data>().me->profile.city);
    }

private:
    void OnReturn() {
        PlaySFX(app, "confirm");
        const int city = picker->GetCity();
        if (city != app.Get<Data>().me->profile.city) SetProfileChoice(app, "city", city);
        Close();
    }
    CityPicker* picker = nullptr;
};

class InviteCodeSheet : public InputSheet {
public:
    InviteCodeSheet(Object& object, std::function<void()> onSuccess)
        : InputSheet(object), onSuccess(std::move(onSuccess)) {}
    void Start() override;

private:
    void OnReturn();            // checks the entered code and submits it
    Task<> Submit(int userId);  // `userId`: the player whose invitation code was entered

    const std::function<void()> onSuccess;
    TextField* field = nullptr;
};

void InviteCodeSheet::Start() {
    SetUI("邀请码", [this] { OnReturn(); });
    field =
        &AddField({.characterLimit = 32, .autoFocus = true, .onReturn = [this] { OnReturn(); }});
}

void InviteCodeSheet::OnReturn() {
    const ParsedPlayerId parsedCode = ParseInviteCode(field->Text(), app.Get<Data>().MyUserId());
    if (!parsedCode.error.empty()) return ToastPlayer(app, parsedCode.error);
    PlaySFX(app, "confirm");
    app.loop.Run(*this, Submit(parsedCode.userId));
}

static const char* GetErrorText(const std::string& refusal) {
    static constexpr std::pair<std::string_view, const char*> texts[] = {
        {"NoValidFromUserId", "邀请码不对……"},
        {"NoUserExisted", "邀请你的玩家不存在……"},
        {"CannotDiffuseSelf", "不能自己邀请自己……"},
        {"AlreadyMax", "邀请码次数达上限了……"},
        {"DiffuseTwice", "不能重复邀请……"},
        {"NoValidEachOther", "不能输入你邀请玩家的邀请码……"},
    };
    for (const auto& [key, text] : texts)
        if (refusal == key) return text;
    return "网络遇到了一些问题……";
}

Task<> InviteCodeSheet::Submit(int userId) {
    const auto response =
        co_await WithLoadingOverlay(app, app.Get<Account>().Execute<DiffuseInputRequest>(userId));
    if (!response) co_return ToastPlayer(app, GetErrorText(response.message));
    ShowAlert(app, "获得了 <sprite name=\"moon\">" + std::to_string(moonForInvitation) + " 月尘！");
    if (onSuccess) onSuccess();
    Close();
}

class AddFriendSheet : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override;

private:
    void OnReturn();
    Task<> Submit(int userId);
    TextField* field = nullptr;
};

void AddFriendSheet::Start() {
    SetUI("添加好友", 12, [this] { OnReturn(); });
    button->object.Find<Label>()->text = "点赞";
    field = &AddInputField(
        holder.AddChild("field").Place(39, 5, 2, 10),
        {.characterLimit = 32, .autoFocus = true, .onReturn = [this] { OnReturn(); }});
    const int myId = app.Get<Data>().MyUserId() + displayedIdOffset;
    holder.AddChild("description")
        .Place(35, 5, 4, 16.5f)
        .Add<Label>(
            "输入对方的玩家 ID 并点赞，如果对方回赞了你\n你们会自动成为好友（你的玩家 ID 是 " +
                std::to_string(myId) + "）",
            ui.Font(13, UiKit::faded));
}

void AddFriendSheet::OnReturn() {
    const ParsedPlayerId parsedId = ParsePlayerId(field->Text(), app.Get<Data>().MyUserId());
    if (!parsedId.error.empty()) return ToastPlayer(app, parsedId.error);
    PlaySFX(app, "confirm");
    app.loop.Run(*this, Submit(parsedId.userId));
}

Task<> AddFriendSheet::Submit(int userId) {
    const auto response = co_await WithLoadingOverlay(app, Like(app, userId));
    if (!response) co_return;
    ToastPlayer(app, "点赞好了！");
    Close();
}

}  // namespace

void EditProfile(App& app, ProfileText editedText) {
    if (editedText == ProfileText::Name)
        Open<NickNameSheet>(app, "InputNickName");
    else
        Open<ProfileTextSheet>(app, "InputText", editedText);
}

void SetProfileChoice(App& app, const char* key, int choice) {
    const InfoMeUpdateRequest request{key, std::to_string(choice)};
    (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(request), notUpdated);
}

void EditCity(App& app) { Open<CityInputSheet>(app, "InputCity"); }

void EnterInviteCode(App& app, std::function<void()> onSuccess) {
    Open<InviteCodeSheet>(app, "InputDiffuse", std::move(onSuccess));
}

void AddFriend(App& app) { Open<AddFriendSheet>(app, "InputAddFriend"); }
