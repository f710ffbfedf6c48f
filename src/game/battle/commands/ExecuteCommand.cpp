#include <algorithm>
#include <stdexcept>

#include "game/battle/commands/Command.h"
#include "game/battle/commands/Commands.h"
#include "game/battle/fighters/Fighters.h"

static CommandAnswer Help(CommandArguments& order);
static constexpr Command help[] = {{"help", "", "lists all commands", Help, false}};

static std::vector<std::span<const Command>> ListsOf(const BattlePeers& peers) {
    std::vector<std::span<const Command>> lists{BattleCommands(), help, DevelopersCommands()};
    const auto* more = peers.clients[0] ? peers.clients[0]->Find<ClientCommands>() : nullptr;
    if (more) lists.insert(lists.end(), more->lists.begin(), more->lists.end());
    return lists;
}

static CommandAnswer Help(CommandArguments& order) {
    order.ExpectEnd();
    std::string text;
    for (const auto& list : ListsOf(order.peers))
        for (const Command& command : list) {
            std::string usage = std::string(command.name) + " " + std::string(command.arguments);
            usage.resize(std::max<std::size_t>(usage.size(), 20), ' ');
            text += (text.empty() ? "" : "\n") + usage + " " + std::string(command.help);
        }
    return {text, {}};
}

static const Command& Named(const BattlePeers& peers, std::string_view name) {
    for (const auto& list : ListsOf(peers)) {
        const auto command = std::ranges::find(list, name, &Command::name);
        if (command != list.end()) return *command;
    }
    throw std::runtime_error("there is no command \"" + std::string(name) +
                             "\"; `help` lists them");
}

static std::size_t EndOfName(const std::string& line) {
    return std::min(line.find(' '), line.size());
}

CommandAnswer ExecuteCommand(const BattlePeers& peers, const std::string& line) {
    const std::size_t blank = EndOfName(line);
    CommandArguments order(peers, line.substr(blank));
    return Named(peers, line.substr(0, blank)).run(order);
}

static Task<> AwaitBattle(App& client) {
    static constexpr double timeout = 20;
    const Clock& clock = client.loop.clock;
    const auto isThere = [&client] {
        const auto* fighters = client.Find<Fighters>();
        return fighters && fighters->Me() && fighters->readyToBattle;
    };
    const double latest = clock.realTime + timeout;
    while (!isThere()) {
        if (clock.realTime > latest) throw std::runtime_error("no battle has started in time");
        co_await NextFrame(client.loop);
    }
}

Task<std::string> ExecuteCommand(App& client, std::string line) {
    const BattlePeers anywhere{nullptr, {&client}};
    if (Named(anywhere, line.substr(0, EndOfName(line))).needsBattle) co_await AwaitBattle(client);
    const auto* fighters = client.Find<Fighters>();
    const bool isServer = fighters && fighters->role.IsServerOrHost();
    const BattlePeers peers{isServer ? &client : nullptr, {&client}};
    const CommandAnswer answer = ExecuteCommand(peers, line);
    while (answer.isDone && !answer.isDone()) co_await NextFrame(client.loop);
    co_return answer.text;
}
