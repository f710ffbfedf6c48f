#include "forge/tables/CheckDialogues.h"

#include <algorithm>
#include <set>

namespace {

// What can be done, and how many words follow.
struct Command {
    std::string_view who, what;
    std::size_t arguments = 0;
};
constexpr Command commands[] = {{"Dialogue", "Name"},    {"Story", "SetParagraph", 1},
                                {"Story", "ReviveCat"},  {"Story", "CatMove"},
                                {"Story", "JumpNPC"},    {"Story", "Enemy"},
                                {"Story", "Alert", 4},   {"501", "Shop"},
                                {"502", "ChestOpen"},    {"504", "PlayCorgi"},
                                {"505", "PlayCatCloud"}, {"512", "ShowText"}};

bool IsKnown(const std::vector<std::string>& words) {
    if (words.size() < 2) return false;
    if (words[0] == "SFXShort") return words.size() == 2;
    if (words[1] == "GetTreasure")  // everyone met in a dream may give one of theirs
        return words.size() == 3 && words[2] >= "114" && words[2] <= "120";
    return std::ranges::any_of(commands, [&](const Command& command) {
        return command.who == words[0] && command.what == words[1] &&
               command.arguments == words.size() - 2;
    });
}

// Tags in a text, and what a reader sees of them.
const std::map<std::string, std::string> tags = {{"主神", "「主神」埃菈坦娅"},
                                                 {"星界旅者", "「星界旅者」伊卡"},
                                                 {"黑骑士", "「黑骑士」阿塔兰特"},
                                                 {"残月女神", "「残月女神」艾希儿"},
                                                 {"女武神", "「女武神」希维"},
                                                 {"梦魇", "「梦魇」乌狄弥"},
                                                 {"先知", "「先知」奈伊"},
                                                 {"星眼", "「埃菈坦娅的星眼」"},
                                                 {"旧王", "「旧王」弥亚"},
                                                 {"龙骑士", "「龙骑士」纳亚"},
                                                 {"圣剑", "「奥洛斯圣剑」"},
                                                 {"星冕", "「星冕」"},
                                                 {"恶魔", "「恶魔」瓦拉科"},
                                                 {"歌者", "「歌者」琳妮娅"},
                                                 {"守望者", "「守望者」维伦迪"},
                                                 {"small", ""},
                                                 {"big", ""},
                                                 {"blue", ""},
                                                 {"orange", ""},
                                                 {"purple", ""},
                                                 {"/color", ""},
                                                 {"/size", ""}};

// The nodes that the game starts. Those of whom one meets again and again count their visits, and
// have words for that many.
struct Start {
    const char *node, *counter = "";
    int visits = 0;
};
constexpr Start starts[] = {{"D501", "$Merchant", 41},
                            {"D502"},
                            {"D503", "$Telescope", 13},
                            {"D504"},
                            {"D505"},
                            {"D508", "$WaterfallSecret", 1},
                            {"D509", "$Isil", 26},
                            {"D510", "$Prophet", 32},
                            {"D511", "$DarkKnight", 36},
                            {"D513", "$UniverseKnight", 31},
                            {"D514", "$Vahaya", 26},
                            {"D500_1_43_0"},
                            {"D500_1_44_0"},
                            {"D512_1_44_0", "$AltarLine", 1}};

// The first gift of each map: a companion who comes late is told of just these.
constexpr const char* gifts[] = {"503 GetTreasure 119", "511 GetTreasure 120",
                                 "510 GetTreasure 118", "505 GetTreasure 115",
                                 "509 GetTreasure 117"};

constexpr std::size_t lettersOfLines = 48, lettersOfPicks = 10;

std::size_t Letters(const std::string& text) {
    return std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });
}

void Replace(std::string& text, const std::string& part, const std::string& by) {
    for (std::size_t at; (at = text.find(part)) != text.npos;) text.replace(at, part.size(), by);
}

std::string Joined(const std::vector<std::string>& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return text;
}

class Check {
public:
    explicit Check(const Dialogues& dialogues) : dialogues(dialogues) {
        for (const auto& [name, steps] : dialogues.Nodes())
            for (const DialogueStep& step : steps) CheckStep(step);
        for (const Start& start : starts) CheckStart(start);
        for (const char* gift : gifts)
            if (!done.contains(gift)) faults.push_back(std::string("nobody does ") + gift);
    }

    std::vector<std::string> faults;

private:
    void CheckStep(const DialogueStep& step) {
        const auto want = [&](bool holds, const std::string& fault) {
            if (!holds) faults.push_back(step.place + ": " + fault);
        };
        if (step.kind == DialogueStep::Do) {
            const std::string command = Joined(step.command);
            want(IsKnown(step.command), "nobody can do \"" + command + "\"");
            done.insert(command);
            return;
        }
        want(step.next.empty() || dialogues.Find(step.next), "there is no node " + step.next);

        std::string seen = step.text;
        Replace(seen, "（点击气泡对话）", "");
        Replace(seen, "{$name}", "七个字的名字");
        for (std::size_t start; (start = seen.find('<')) != seen.npos;) {
            const std::size_t end = std::min(seen.find('>', start), seen.size() - 1);
            auto tag = tags.find(seen.substr(start + 1, end - start - 1));
            want(tag != tags.end(), "there is no tag " + seen.substr(start, end - start + 1));
            seen.replace(start, end - start + 1, tag == tags.end() ? "" : tag->second);
        }
        const std::size_t room = step.kind == DialogueStep::Pick ? lettersOfPicks : lettersOfLines;
        want(Letters(seen) <= room, "more than " + std::to_string(room) + " letters");
    }

    void CheckStart(const Start& start) {
        const std::vector<DialogueStep>* steps = dialogues.Find(start.node);
        if (!steps) {
            faults.push_back(std::string("the game starts the node ") + start.node +
                             ", which is missing");
            return;
        }
        for (int visit = 0; visit < start.visits; ++visit) {
            const auto holds = [&](const DialogueCondition& condition) {
                return condition.variable == start.counter && condition.Holds(visit);
            };
            if (std::ranges::none_of(*steps, [&](const DialogueStep& step) {
                    return step.kind == DialogueStep::Say &&
                           std::ranges::all_of(step.conditions, holds);
                }))
                faults.push_back(std::string(start.node) + " has no words for " + start.counter +
                                 " " + std::to_string(visit));
        }
    }

    const Dialogues& dialogues;
    std::set<std::string> done;
};

}  // namespace

std::vector<std::string> CheckDialogues(const Dialogues& dialogues) {
    return Check(dialogues).faults;
}
