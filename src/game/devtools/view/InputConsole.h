#pragma once
#include "game/ui/view/Dialog.h"
#include "game/ui/view/InputField.h"

// Where developers type commands, one a line, while the game goes on behind it. What they answer
// takes the place of what was typed; without an answer the console closes, to show what became of
// it. It opens by the key ` and, in a battle, by a tap on the line's speed in its settings.
class InputConsole final : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    void Submit();
    Task<> Run(std::string lines);

    TextField* inputField = nullptr;
    bool isRunning = false;
};

void ProvideConsole(App& client);
