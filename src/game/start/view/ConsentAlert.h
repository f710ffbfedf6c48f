#pragma once
#include "game/ui/view/AlertConfirm.h"

// Asks the player to accept the user agreement and the privacy policy. A tap on a document's name
// opens it.
class ConsentAlert : public AlertConfirm {
public:
    explicit ConsentAlert(Object& object);
    void Start() override;
};

struct LegalDocuments {
    std::string agreementUrl, privacyUrl;
    explicit LegalDocuments(const App& app);
    // Joins the four parts. `first` becomes a link to the agreement, `second` one to the policy.
    std::string JoinTextWithLinks(std::string_view before, std::string_view first,
                                  std::string_view between, std::string_view second) const;
};
// Opens the document whose link is at this point of the screen. Returns false if there is none.
bool OpenLinkAt(Label& text, glm::vec2 position);
