#pragma once
#include "game/data/Data.h"
#include "game/ui/view/UiKit.h"

// The button in the top right corner of the messages page. It shows whether friends can see when
// the player is online. A tap on it lets the player change that.
class OnlineVisible : public Component {
public:
    explicit OnlineVisible(Object& object);

    void Alert();                      // asks the player whether friends may see them online
    void TrySetVisible(bool visible);  // lets friends see when the player is online, or not

private:
    void SetUI();
    Task<> SendOnlineVisibility(bool visible);

    const std::shared_ptr<StructUser> me;
    Image& image;
};
