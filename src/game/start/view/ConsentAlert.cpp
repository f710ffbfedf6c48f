#include "game/start/view/ConsentAlert.h"

#include "game/account/Api.h"
#include "game/home/view/OpenHomeScreens.h"

LegalDocuments::LegalDocuments(const App& app)
    : agreementUrl(app.Get<Api>().host + "/userAgreement"),
      privacyUrl(app.Get<Api>().host + "/privacyPolicy") {}

std::string LegalDocuments::JoinTextWithLinks(std::string_view before, std::string_view first,
                                              std::string_view between,
                                              std::string_view second) const {
    const auto link = [](const std::string& address, std::string_view name) {
        return "<color=#6cc5ee><link=" + address + ">" + std::string(name) + "</link></color>";
    };
    return std::string(before) + link(agreementUrl, first) + std::string(between) +
           link(privacyUrl, second);
}

bool OpenLinkAt(Label& text, glm::vec2 position) {
    const std::string address = text.FindLinkAt(position);
    if (address.empty()) return false;
    OpenWeb(text.app, address);
    return true;
}

ConsentAlert::ConsentAlert(Object& object) : AlertConfirm(object) {
    stringTitle = "用户协议及隐私保护";
    stringContent = LegalDocuments(app).JoinTextWithLinks("为保障你的合法权益，请阅读并同意\n",
                                                          "《用户协议》", "和", "《隐私政策》");
    stringButton = "同意";
    stringButtonVice = "不同意";
    showCloseButton = true;
    arg = 2;
}

void ConsentAlert::Start() {
    AlertConfirm::Start();
    content->rect.onClick = [this](const TouchEvent& touch) {
        OpenLinkAt(*content, touch.position);
    };
}
