#pragma once

enum class ModeType {  // how a peer takes part in a battle
    LOCALSERVER,       // `battle-server --local`, only for clients on the same machine
    LOCALCLIENT,
    REMOTESERVER,  // a server for clients on any machine
    REMOTECLIENT,
    HOSTSTORY,  // plays a story alone
    HOST,       // plays alone, for tests and developers
};

struct Role {
    ModeType mode{};

    bool IsLocalOrRemoteServer() const {
        return mode == ModeType::LOCALSERVER || mode == ModeType::REMOTESERVER;
    }
    bool IsClient() const {
        return mode == ModeType::LOCALCLIENT || mode == ModeType::REMOTECLIENT;
    }
    bool IsHost() const { return mode == ModeType::HOST; }  // plays alone, but not a story
    bool IsHostStory() const { return mode == ModeType::HOSTSTORY; }
    bool IsHostOrHostStory() const { return IsHost() || IsHostStory(); }
    bool IsServerOrHost() const { return !IsClient(); }  // whether this peer decides what happens
};
