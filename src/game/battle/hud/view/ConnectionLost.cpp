#include "game/battle/hud/view/ConnectionLost.h"

#include "game/battle/run/BattleNetClient.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/LoadingScreen.h"

void ConnectionLost::Update() {
    auto& client = app.Get<BattleNetClient>();
    if (std::exchange(isReconnecting, client.IsReconnecting()) != client.IsReconnecting())
        isReconnecting ? ShowLoading(LoadingScreen::GetTopCanvas(app), "重连中") : HideLoading(app);
    const std::optional<BattleAlert> clientAlert = client.GetConnectionAlert();
    if (clientAlert && connectionAlert && connectionAlert->stringContent == clientAlert->text)
        return connectionAlert->UpdateButtonText(clientAlert->buttonText);
    if (connectionAlert) connectionAlert->object.Destroy();
    if (!clientAlert) return;
    connectionAlert = LoadingScreen::GetTopCanvas(app).AddChild("Alert").Add<Alert>();
    connectionAlert->stringContent = clientAlert->text;
    connectionAlert->stringButton = clientAlert->buttonText;
    connectionAlert->OnClick = [this, &client] {
        connectionAlert = {};  // the alert closes itself
        client.PressAlertButton();
    };
}
