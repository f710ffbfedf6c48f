#include "game/ui/view/ItemLink.h"

#include "game/data/Gems.h"
#include "game/data/Suits.h"
#include "game/data/Tables.h"
#include "game/ui/GetNumbers.h"
#include "game/ui/view/Alert.h"

static std::optional<SuitText> GetLinkText(const App& app, const std::string& link) {
    if (!link.starts_with(CommandSuitPrefix)) return SuitText{"特性", link};
    const std::vector<int> numbers = GetNumbers(link);
    if (numbers.size() < 2) return {};
    const auto suit = GetSuitSkillText(app.Get<Tables>(), numbers[0], numbers[1]);
    if (!suit) app.log.LogError("未找到套装特技数据：" + link);
    return suit;
}

void OpenItemLink(App& app, const std::string& link,
                  const std::function<void(const std::string&)>& onGemCommand) {
    if (link.empty()) return;
    const bool isAboutGems =
        link == CommandUnlock || link == CommandAddGem || link.find(CommandGemID) != link.npos;
    if (isAboutGems) {
        if (onGemCommand) onGemCommand(link);
        return;
    }
    const auto text = GetLinkText(app, link);
    if (!text) return;
    auto& alert = ShowAlert(app, text->content, text->title);
    alert.arg = 2;
}
