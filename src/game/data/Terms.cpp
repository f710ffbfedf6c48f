#include "game/data/Terms.h"

#include <algorithm>

#include "game/data/TreasureRows.h"

namespace {

struct GameTerm {
    std::string_view name, color, explanation;
    std::string_view displayName = name;
};

constexpr GameTerm terms[] = {
    {"灼烧", "#FFA867",
     "被施加灼烧效果的目标每 2 秒会基于灼烧层数受到伤害。每造成 1 次伤害，灼烧层数会消散 1 层。"},
    {"减速", "#EED466", "被施加减速效果的目标，攻速和移速分别降低 15%。"},
    {"梦舞", "#6CC5EE",
     "当你攻击或承伤时会获得梦舞值，梦舞值满后会进入梦舞，提升 30% 的攻击力和移速，持续 10 秒。"},
    {"脆弱", "#6BA3C3", "被施加脆弱效果的目标，防御力降低 25%。"},
    {"石化", "#70D6B0", "被施加石化效果的目标，无法攻击和移动。"},
    {"护盾", "#6CC5EE", "即将承受伤害时，消耗护盾来免疫这次伤害。"},
    {"格挡", "#6CC5EE", "拥有格挡时，下一次承受的攻击最多造成 1 点伤害。"},
    {"中毒", "#8F6FBD",
     "被施加 100% 中毒效果的目标，将受到攻击者 500%（首领形态 100%）攻击力的真实伤害。若 3 "
     "秒内未被施加新的中毒，中毒效果每秒消散 15%。"},
    {"真伤", "#CA8383", "无视防御属性的伤害。", "真实伤害"},
    {"冰雪聪明的鱼人", "#6CC5EE",
     "冰雪聪明的鱼人故事人尽皆知。它只用一眨眼的功夫，就解决了费马猜想、四色猜想和哥德巴赫猜想。它"
     "还曾计划公开时光机的原理，可惜被十年后的自己制止了。"},
    {"首领形态", "#FF9494", ""},  // followed by what a treasure or a suit does for a boss
};

}  // namespace

std::string ExpandTerms(std::string text) {
    for (const GameTerm& term : terms) {
        const std::string tag = "<" + std::string(term.name) + ">";
        std::string line = "\n＊<color=";
        line.append(term.color).append(">").append(term.displayName);
        line.append("</color>：").append(term.explanation);
        for (std::size_t position = 0; (position = text.find(tag, position)) != text.npos;
             position += line.size())
            text.replace(position, tag.size(), line);
    }
    return text;
}

bool IsGameTerm(std::string_view name) {
    return std::ranges::find(terms, name, &GameTerm::name) != std::end(terms);
}

std::string GetDescription(const TreasureMeta& treasure) {
    return "＊" + ExpandTerms(treasure.description);
}
