#pragma once
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>

#include "engine/core/ResourceFolder.h"

inline std::string GetProgramPath(const char* name) {
    return "'" + (ResourceFolder().parent_path() / "bin" / name).string() + "'";
}

// A game server in another process, with the accounts that `--seed-accounts` creates.
struct GameServerProcess {
    explicit GameServerProcess(const std::filesystem::path& folder)
        : programOutput(
              popen(("echo $$; exec " + GetProgramPath("game-server") +
                     " --port 0 --seed-accounts --data '" + (folder / "server").string() + "'")
                        .c_str(),
                    "r"),
              pclose),
          serverProcessId(std::stoi(ReadLine())),
          gameServerAddress(ReadLine()) {}
    ~GameServerProcess() { kill(serverProcessId, SIGTERM); }

    std::string ReadLine() const {
        char line[200] = "";
        if (!std::fgets(line, sizeof line, programOutput.get()))
            throw std::runtime_error("the game server did not start");
        const std::string words = line;
        return words.substr(0, words.find('\n'));
    }

    const std::unique_ptr<FILE, int (*)(FILE*)> programOutput;
    const int serverProcessId;
    const std::string gameServerAddress;
};
