#include <algorithm>
#include <stdexcept>

#include "game/battle/commands/Commands.h"
#include "game/battle/commands/ConsoleCommand.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/run/BattleNetManager.h"

static CommandResult ListCommands(CommandArguments& arguments);
static constexpr ConsoleCommand helpCommands[] = {
    {"help", "", "lists all commands", ListCommands, false}};

static std::vector<std::span<const ConsoleCommand>> GetCommandLists(const BattlePeers& peers) {
    std::vector<std::span<const ConsoleCommand>> lists{GetBattleCommands(), helpCommands,
                                                       GetDeveloperCommands()};
    const auto* clientCommands =
        peers.clients[0] ? peers.clients[0]->Find<ClientCommands>() : nullptr;
    if (clientCommands)
        lists.insert(lists.end(), clientCommands->commandLists.begin(),
                     clientCommands->commandLists.end());
    return lists;
}

static CommandResult ListCommands(CommandArguments& arguments) {
    arguments.ExpectNoMoreArguments();
    std::string text;
    for (const auto& list : GetCommandLists(arguments.peers))
        for (const ConsoleCommand& command : list) {
            std::string usage = std::string(command.name) + " " + std::string(command.arguments);
            usage.resize(std::max<std::size_t>(usage.size(), 20), ' ');
            text += (text.empty() ? "" : "\n") + usage + " " + std::string(command.help);
        }
    return {text, {}};
}

static const ConsoleCommand& FindCommand(const BattlePeers& peers, std::string_view name) {
    for (const auto& list : GetCommandLists(peers)) {
        const auto command = std::ranges::find(list, name, &ConsoleCommand::name);
        if (command != list.end()) return *command;
    }
    throw std::runtime_error("there is no command \"" + std::string(name) +
                             "\"; `help` lists them");
}

static std::size_t FindEndOfName(const std::string& line) {
    return std::min(line.find(' '), line.size());
}

CommandResult ExecuteCommand(const BattlePeers& peers, const std::string& line) {
    const std::size_t nameEnd = FindEndOfName(line);
    CommandArguments arguments(peers, line.substr(nameEnd));
    return FindCommand(peers, line.substr(0, nameEnd)).run(arguments);
}

static Task<> WaitForBattleStart(App& peer) {
    static constexpr double timeout = 20;
    const Clock& clock = peer.loop.clock;
    const auto hasBattleStarted = [&peer] {
        const auto* fighters = peer.Find<Fighters>();
        if (!fighters || !fighters->readyToBattle) return false;
        if (!fighters->role.IsLocalOrRemoteServer()) return fighters->Me() != nullptr;
        return !peer.Get<BattleNetManager>().IsAwaitingNewPlayer();
    };
    const double deadline = clock.realTime + timeout;
    while (!hasBattleStarted()) {
        if (clock.realTime > deadline) throw std::runtime_error("no battle has started in time");
        co_await NextFrame(peer.loop);
    }
}

static BattlePeers GetPeersInProcess(App& peer, std::int32_t callerId) {
    const auto* fighters = peer.Find<Fighters>();
    if (!fighters) return {nullptr, {&peer}};
    return {fighters->role.IsServerOrHost() ? &peer : nullptr,
            {fighters->role.IsLocalOrRemoteServer() ? nullptr : &peer},
            callerId};
}

static Task<std::string> RunOnServer(App& client, std::string line) {
    const auto enemiesBefore = client.Get<Fighters>().listEnemy;
    std::string output = co_await client.Get<ClientCommands>().runOnServer(line);
    if (line != "clear") co_return output;
    // The server now starts again with the name e1. Let this client do the same.
    const auto isRemoved = [](const WeakRef<Character>& enemy) { return !enemy; };
    co_await Until(client.loop, [&] { return std::ranges::all_of(enemiesBefore, isRemoved); });
    if (auto* fighters = client.Find<Fighters>()) std::erase_if(fighters->listEnemy, isRemoved);
    co_return output;
}

Task<std::string> ExecuteCommand(App& peer, std::string line, std::int32_t callerId) {
    if (FindCommand({nullptr, {&peer}}, line.substr(0, FindEndOfName(line))).needsBattle)
        co_await WaitForBattleStart(peer);
    std::optional<CommandResult> result;
    try {
        result = ExecuteCommand(GetPeersInProcess(peer, callerId), line);
    } catch (const CommandNeedsServer&) {
        const auto* fighters = peer.Find<Fighters>();
        if (!fighters || !fighters->role.IsClient() || !peer.Find<ClientCommands>()) throw;
    }
    if (!result) co_return co_await RunOnServer(peer, line);
    const double deadline = peer.loop.clock.realTime + 300;
    while (result->isDone && !result->isDone()) {
        if (peer.loop.clock.realTime > deadline)
            throw std::runtime_error("the command has not ended within five minutes");
        co_await NextFrame(peer.loop);
    }
    co_return result->text;
}
