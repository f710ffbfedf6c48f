#pragma once
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InputField.h"

// The console in which developers enter commands, one per line. It opens with the key ` and, during
// a battle, with a tap on the network delay in the settings.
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
