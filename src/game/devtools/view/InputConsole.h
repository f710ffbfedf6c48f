#pragma once
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InputField.h"

// The console in which developers enter commands, one per line. The game continues behind it. The
// output of the commands replaces the entered text; without any output, the console closes, so that
// the effect of the commands is visible. It opens with the key ` and, during a battle, with a tap
// on the network delay in the settings.
class InputConsole final : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    void Submit();
    Task<> Run(std::string lines);

    TextField* inputField = nullptr;
    bool isConsoleRunning = false;
};

void AddInputConsole(App& client);
