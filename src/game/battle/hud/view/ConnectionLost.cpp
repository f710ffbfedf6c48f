#include "game/battle/hud/view/ConnectionLost.h"

#include "game/battle/run/BattleNetClient.h"
#include "game/ui/view/ActionSheet.h"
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
    if (clientAlert->asksBeforeLeaving) {
        // This button replaces the one for reconnecting, which impatient players tap repeatedly.
        // The menu belongs to the alert, so both disappear when the connection is back.
        connectionAlert->dismissWhenClickAlert = false;
        connectionAlert->OnClick = [&alert = connectionAlert->object, &client] {
            alert.AddChild("ActionSheet").Add<ActionSheet>().actions = {
                {"退出游戏", [&client] { client.PressAlertButton(); }}};
        };
        return;
    }
    connectionAlert->OnClick = [this, &client] {
        connectionAlert = {};  // the alert closes itself
        client.PressAlertButton();
    };
}
