#pragma once
#include "game/account/Api.h"
#include "game/home/view/HomeIsle.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/UiKit.h"

// Where a player without a sign-in arrives: two travellers on an isle, and the ways in. None of
// them opens before the player has agreed to our terms.
class LoginScene : public Component {
public:
    explicit LoginScene(Object& scene);
    void Start() override;

private:
    struct Credentials {
        std::string token, userId;
    };
    using SignInMethod = Task<std::optional<Credentials>> (*)(App& app);
    static Task<std::optional<Credentials>> SignInByWechat(App& app);
    static Task<std::optional<Credentials>> SignInByQQ(App& app);
    static Task<std::optional<Credentials>> SignInByApple(App& app);
    static Task<std::optional<Credentials>> AskServer(App& app, LoginType type, std::string openId,
                                                      std::string token);

    void AlertNoNetwork();
    void ShowTravellers();
    void Layout();
    Rect& AddSignInButton(Rect& holder, const char* name, const char* icon, const char* text,
                          float top, ButtonType type, SignInMethod road);
    void AddConsentRow(Rect& holder);

    void Accept(bool playSound);
    void ShowAcceptPanel(std::function<void()> then);
    void StartSignIn(SignInMethod road);
    Task<> SignIn(SignInMethod road);

    UiKit& ui;
    HomeIsle& isle;
    Rect& canvas;
    Image* imageCheck = nullptr;
    bool hasAccepted = false;  // never stored
    WeakRef<Alert> consentAlert;
};
