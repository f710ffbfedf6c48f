#include "game/ui/view/RetryButton.h"

#include "game/account/IsFinalResponse.h"
#include "game/ui/view/PlaySFX.h"

Rect& AddRetry(Rect& place, std::function<void()> onRetry) {
    const UiKit& ui = place.app.Get<UiKit>();
    const glm::vec2 size{ui.Dp(25), ui.Dp(10)};
    const glm::vec2 corner = (place.size - size) / 2.0f;
    Rect& offer = place.AddChild("OfferAgain").setTransform(size.x, size.y, corner.x, corner.y);
    offer.AddChild("text")
        .Place(25, 3, 0, 0)
        .Add<Label>(noNetwork, ui.Font(15, UiKit::faded, Align::Centre));
    Rect& button = offer.AddChild("button").Place(15, 5, 5, 5);
    ui.Button(button, "再试一次");
    button.onClick = [&offer, again = std::move(onRetry)] {
        PlaySFX(offer.app, "tap");
        offer.object.Destroy();
        again();
    };
    return offer;
}
