#include "game/battle/hud/view/ConnectionLost.h"

#include "game/battle/run/BattleNetClient.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/LoadingScreen.h"

void ConnectionLost::Update() {
    auto& client = app.Get<BattleNetClient>();
    if (std::exchange(isReconnecting, client.IsReconnecting()) != client.IsReconnecting())
        isReconnecting ? ShowLoading(LoadingScreen::GetTopCanvas(app), "重连中") : HideLoading(app);
    const std::optional<BattleAlert> clientAlert = client.GetAlert();
    if (clientAlert && alert && alert->stringContent == clientAlert->text)
        return alert->UpdateButtonText(clientAlert->buttonText);
    if (alert) alert->object.Destroy();
    if (!clientAlert) return;
    alert = LoadingScreen::GetTopCanvas(app).AddChild("Alert").Add<Alert>();
    alert->stringContent = clientAlert->text;
    alert->stringButton = clientAlert->buttonText;
    alert->OnClick = [this, &client] {
        alert = {};  // the alert closes itself
        client.PressAlertButton();
    };
}
