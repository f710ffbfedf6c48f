#include "game/ui/view/RetryButton.h"

#include "game/account/IsFinalResponse.h"
#include "game/ui/view/PlaySFX.h"

Rect& AddRetryButton(Rect& parent, std::function<void()> onRetry) {
    const UiKit& ui = parent.app.Get<UiKit>();
    const glm::vec2 size{ui.Dp(25), ui.Dp(10)};
    const glm::vec2 corner = (parent.size - size) / 2.0f;
    Rect& holder = parent.AddChild("OfferAgain").setTransform(size.x, size.y, corner.x, corner.y);
    holder.AddChild("text")
        .Place(25, 3, 0, 0)
        .Add<Label>(noNetworkText, ui.Font(15, UiKit::faded, Align::Centre));
    Rect& button = holder.AddChild("button").Place(15, 5, 5, 5);
    ui.Button(button, "再试一次");
    button.onClick = [&holder, retry = std::move(onRetry)] {
        PlaySFX(holder.app, "tap");
        holder.object.Destroy();
        retry();
    };
    return holder;
}
