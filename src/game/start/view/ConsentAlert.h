#pragma once
#include "game/ui/view/AlertConfirm.h"

// Asks for consent to the user agreement and the privacy policy, which open by their names.
class ConsentAlert : public AlertConfirm {
public:
    explicit ConsentAlert(Object& object);
    void Start() override;
};

// The two documents in a text. A tap on one opens it; true when there was one.
struct LegalDocuments {
    std::string agreement, privacy;  // addresses
    explicit LegalDocuments(const App& app);
    std::string Text(std::string_view before, std::string_view first, std::string_view between,
                     std::string_view second) const;
};
bool OpenLinkAt(Label& text, glm::vec2 at);
