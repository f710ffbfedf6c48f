#include "game/start/view/ConsentAlert.h"

#include "game/account/Api.h"
#include "game/kit/view/OpenLink.h"

Documents::Documents(const App& app)
    : agreement(app.Get<Api>().host + "/userAgreement"),
      privacy(app.Get<Api>().host + "/privacyPolicy") {}

std::string Documents::Text(std::string_view before, std::string_view first,
                            std::string_view between, std::string_view second) const {
    const auto link = [](const std::string& address, std::string_view name) {
        return "<color=#6cc5ee><link=" + address + ">" + std::string(name) + "</link></color>";
    };
    return std::string(before) + link(agreement, first) + std::string(between) +
           link(privacy, second);
}

bool OpenLinkAt(Label& text, glm::vec2 at) {
    const std::string address = text.LinkAt(at);
    if (address.empty()) return false;
    OpenLink(text.app, address);
    return true;
}

ConsentAlert::ConsentAlert(Object& object) : Alert(object) {
    stringTitle = "用户协议及隐私保护";
    stringContent = Documents(app).Text("为保障你的合法权益，请阅读并同意\n", "《用户协议》", "和",
                                        "《隐私政策》");
    stringButton = "同意";
    showCloseButton = true;
    arg = 2;
}

void ConsentAlert::Start() {
    Alert::Start();
    button->setXLeft(ui.Dp(23.5f));
    Rect& refuse = holder.AddChild("buttonSecond");
    refuse.setTransform(ui.Dp(15), ui.Dp(5), ui.Dp(4.5f), holder.size.y - ui.Dp(9));
    ui.Button(refuse, "不同意", ButtonType::Gray).style.color = UiKit::black;
    refuse.onClick = [this] { Dismiss(); };
    content->rect.onClick = [this](const TouchEvent& touch) { OpenLinkAt(*content, touch.at); };
}
