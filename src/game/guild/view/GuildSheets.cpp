#include "engine/core/Numbers.h"
#include "engine/core/Trimmed.h"
#include "engine/encoding/Encoding.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/SensitiveWords.h"
#include "game/data/StructMe.h"
#include "game/data/Texts.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/ui/view/InputSheet.h"
#include "game/ui/view/PlaySFX.h"

namespace {

class GuildSearchInput : public InputSheet {
public:
    using InputSheet::InputSheet;
    void Start() override;

private:
    void OnReturn();
    TextField* field = nullptr;
};

void GuildSearchInput::Start() {
    SetUI("查找公会", 12, [this] { OnReturn(); });
    button->object.Find<Label>()->text = "申请加入";
    field = &AddInputField(
        holder.AddChild("field").Place(39, 5, 2, 10),
        {.characterLimit = 16, .autoFocus = true, .onReturn = [this] { OnReturn(); }});
    holder.AddChild("extraText")
        .Place(35, 5, 4, 16.5f)
        .Add<Label>("输入公会 ID 并申请加入，\n公会会长通过申请即可加入公会",
                    ui.Font(13, UiKit::faded));
}

void GuildSearchInput::OnReturn() {
    const std::string text = field->Text();
    const auto niceId = ReadNumber<std::int32_t>(Trimmed(text));
    if (!niceId) return ToastPlayer(app, "公会 ID 只能包含数字……");
    if (*niceId < 1) return ToastPlayer(app, "公会 ID 不对……");
    PlaySFX(app, "confirm");
    auto& service = app.Get<GuildService>();
    app.loop.Run(service, service.GuildApplyDirectlyByNiceId(*niceId));
    Close();
}

class GuildTextInput : public InputSheet {
public:
    GuildTextInput(Object& object, GuildService::Field editedField)
        : InputSheet(object), editedField(editedField), service(app.Get<GuildService>()) {}
    void Start() override;

private:
    void OnReturn();

    const GuildService::Field editedField;
    GuildService& service;
    TextField* field = nullptr;
};

void GuildTextInput::Start() {
    const Guild guild = app.Get<Data>().account.Get().myGuild.value_or(GuildDetail{}).guild;
    const auto submit = [this] { OnReturn(); };
    if (editedField == GuildService::Field::Name) {
        SetUI("公会名称", submit);
        field = &AddField({.characterLimit = guildNameRule.maxLength,
                           .text = guild.name,
                           .autoFocus = true,
                           .onReturn = submit});
    } else {
        SetUI("公告", 23, submit);
        field = &AddField({.isMultiline = true,
                           .characterLimit = longTextRule.maxLength,
                           .text = guild.announce,
                           .autoFocus = true,
                           .onReturn = submit});
    }
}

void GuildTextInput::OnReturn() {
    const auto& sensitiveWords = app.Get<SensitiveWords>();
    const std::string text = RemoveEmojis(field->Text());
    const std::string error = ContainsSensitiveWord(sensitiveWords, text) ? "内容提交失败，请重试。"
                              : editedField == GuildService::Field::Name
                                  ? FindNameError("公会名称", text, sensitiveWords)
                                  : "";
    if (!error.empty()) return ToastPlayer(app, error);
    PlaySFX(app, "confirm");
    app.loop.Run(service, service.GuildUpdateAsync(editedField, text));
    Close();
}

}  // namespace

void SearchGuild(App& app) { Open<GuildSearchInput>(app, "InputGuildSearch"); }

void EditGuildName(App& app) {
    Open<GuildTextInput>(app, "InputGuidName", GuildService::Field::Name);
}

void EditGuildAnnounce(App& app) {
    Open<GuildTextInput>(app, "InputGuidAnnounce", GuildService::Field::Announce);
}
