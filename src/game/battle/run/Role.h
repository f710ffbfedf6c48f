#pragma once

// How a peer takes part in a battle.
enum class ModeType {
    LOCALSERVER,  // a battle server on this machine, and its client
    LOCALCLIENT,
    REMOTESERVER,  // a battle server of its own, and the phones that play on it
    REMOTECLIENT,
    HOSTSTORY,  // plays a story alone
    HOST,       // plays alone, for tests
};

struct Role {
    ModeType mode{};

    bool IsLocalOrRemoteServer() const {
        return mode == ModeType::LOCALSERVER || mode == ModeType::REMOTESERVER;
    }
    bool IsClient() const {
        return mode == ModeType::LOCALCLIENT || mode == ModeType::REMOTECLIENT;
    }
    // Unlike NetSession::IsHost, not in stories
    bool IsHost() const { return mode == ModeType::HOST; }
    bool IsHostStory() const { return mode == ModeType::HOSTSTORY; }
    bool IsHostOrHostStory() const { return IsHost() || IsHostStory(); }
    bool IsServerOrHost() const { return !IsClient(); }  // who decides
};
