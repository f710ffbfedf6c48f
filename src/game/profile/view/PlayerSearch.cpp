#include "game/profile/view/PlayerSearch.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InfoSimpleList.h"
#include "game/ui/view/InputField.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/Pager.h"

namespace {

class AlertSearchUser : public Dialog {
public:
    explicit AlertSearchUser(Object& object);
    void Start() override;

private:
    void OnReturn();  // starts the search for the entered text
    Task<Pager::PageResult> LoadPage(int page);
    void ShowSearchHint(const char* text);  // shown while the list is empty

    InfoSimpleList& list;
    Pager& pager;
    Label& hint;
    TextField* field = nullptr;
    std::string keyword;  // the search whose results are shown
};

constexpr float cardHeight = 68, headerHeight = 9;  // layout units

InfoSimpleList& AddList(Rect& holder) {
    Rect& view = holder.AddChild("userListView");
    return view.Place(39, cardHeight - headerHeight - 1, 2, headerHeight).Add<InfoSimpleList>();
}

AlertSearchUser::AlertSearchUser(Object& object)
    : Dialog(object),
      list(AddList(holder)),
      pager(list.object.Add<Pager>(ui.Dp(20), [this](int page) { return LoadPage(page); })),
      hint(holder.AddChild("hint").Place(39, 4, 2, 24).Add<Label>()) {
    hint.style = ui.Font(15, UiKit::no, Align::Centre);
    list.OnUserTap = [this](const InfoSimple& user) { OpenProfile(app, user.id); };
}

void AlertSearchUser::Start() {
    Rect& bar = holder.AddChild("searchHolder").Place(39, 5, 2, 2);
    bar.Add<Image>("corner", UiKit::gray).ninePatchCornerSize = ui.Dp(2.5f);
    bar.AddChild("searchIcon").Place(5, 5, 0, 0).Add<Image>("search");
    field = &AddInputField(bar.AddChild("searchBar").Place(34, 5, 4, 0),
                           {.background = InputColorType::TRANSPARENT,
                            .characterLimit = 32,
                            .placeholder = "输入完整昵称或玩家 ID",
                            .autoFocus = true,
                            .onReturn = [this] { OnReturn(); }});
    Open(cardHeight);
    ShowSearchHint("用昵称或玩家 ID 找到彼此");
}

void AlertSearchUser::ShowSearchHint(const char* text) {
    hint.text = text;
    hint.rect.SetVisible(list.UserDataList.Get().empty());
}

void AlertSearchUser::OnReturn() {
    if (field->Text().empty() || field->Text() == keyword) return;
    keyword = field->Text();
    field->Blur();
    list.Reset();
    ShowSearchHint("");
    pager.Restart();
}

Task<Pager::PageResult> AlertSearchUser::LoadPage(int page) {
    const Response<Users> response = co_await app.Get<Api>().Call<SearchUserRequest>(keyword, page);
    if (response.message == "PageExceedTheLimit") co_return Pager::PageResult::Last;
    if (!response) co_return Pager::PageResult::Failed;
    const std::vector<InfoSimple>& users = response.data.users;
    list.UserDataList.ChangeValue(
        [&](auto& rows) { rows.insert(rows.end(), users.begin(), users.end()); });
    ShowSearchHint("没有找到这位玩家");
    co_return users.size() < listPageSize ? Pager::PageResult::Last : Pager::PageResult::More;
}

}  // namespace

void SearchPlayers(App& app) { Open<AlertSearchUser>(app, "AlertSearchUser"); }
