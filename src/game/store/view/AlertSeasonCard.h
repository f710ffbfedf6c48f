#pragma once
#include <array>

#include "game/store/Products.h"
#include "game/ui/view/UiKit.h"

inline const std::array<std::string, 5> seasonCardBenefits = {
    "开通立即获得 " + std::to_string(seasonCardMoon) + " 月尘", "接下来 90 天每天领月尘宝箱",
    "匹配对局奖励 × 2，升级更快", "闪耀昵称、专属社交动作", "蟹蟹你对澄屿的支持！"};

// A picture with an icon for each text in `seasonCardBenefits`. It sets its own position in the
// alert that contains these texts.
class AlertSeasonCard : public Component {
public:
    explicit AlertSeasonCard(Object& object);
};
