#include "game/kit/view/OpenLink.h"

#include "engine/screen/Window.h"
#include "game/account/Api.h"
#include "game/kit/WebLinks.h"

void OpenLink(App& app, const std::string& address) {
    if (IsWebLink(address, app.Get<Api>().host)) app.Get<Window>().OpenURL(address);
}
