#pragma once
#include "game/account/Api.h"
#include "game/home/view/HomeIsle.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/UiKit.h"

// Where a player without a sign-in arrives: two travellers on an isle, and the ways in. None of
// them opens before the player has agreed to our terms.
class LoginScene : public Component {
public:
    explicit LoginScene(Object& scene);
    void Start() override;

private:
    struct SignedIn {
        std::string token, userId;
    };
    using Road = Task<std::optional<SignedIn>> (*)(App& app);
    static Task<std::optional<SignedIn>> ByWechat(App& app);
    static Task<std::optional<SignedIn>> ByQQ(App& app);
    static Task<std::optional<SignedIn>> ByApple(App& app);
    static Task<std::optional<SignedIn>> AskServer(App& app, LoginType type, std::string openId,
                                                   std::string token);

    void AlertNoNetwork();
    void ShowTravellers();
    void Layout();
    Rect& AddRoad(Rect& holder, const char* name, const char* icon, const char* text, float top,
                  ButtonType type, Road road);
    void AddConsentRow(Rect& holder);

    void Accept(bool playSound);
    void ShowAcceptPanel(std::function<void()> then);
    void Take(Road road);
    Task<> SignIn(Road road);

    UiKit& ui;
    HomeIsle& isle;
    Rect& canvas;
    Image* imageCheck = nullptr;
    bool hasAccepted = false;  // never stored
    Ref<Alert> asking;
};
