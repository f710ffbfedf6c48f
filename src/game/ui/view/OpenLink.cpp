#include "game/ui/view/OpenLink.h"

#include "engine/screen/Window.h"
#include "game/account/Api.h"
#include "game/ui/WebLinks.h"

void OpenLink(App& app, const std::string& address) {
    if (IsWebLink(address, app.Get<Api>().host)) app.Get<Window>().OpenURL(address);
}
