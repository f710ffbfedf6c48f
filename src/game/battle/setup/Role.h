#pragma once

enum class ModeType {  // how a peer takes part in a battle
    LOCALSERVER,       // a battle server on the same machine as its client
    LOCALCLIENT,
    REMOTESERVER,  // a battle server on another machine than its clients
    REMOTECLIENT,
    HOSTSTORY,  // plays a story alone
    HOST,       // plays alone, for tests
};

struct Role {  // whether a peer is a battle server, a client, or plays alone
    ModeType mode{};

    bool IsLocalOrRemoteServer() const {  // whether it is a battle server
        return mode == ModeType::LOCALSERVER || mode == ModeType::REMOTESERVER;
    }
    bool IsClient() const {
        return mode == ModeType::LOCALCLIENT || mode == ModeType::REMOTECLIENT;
    }
    bool IsHost() const { return mode == ModeType::HOST; }  // plays alone, but not a story
    bool IsHostStory() const { return mode == ModeType::HOSTSTORY; }      // plays a story alone
    bool IsHostOrHostStory() const { return IsHost() || IsHostStory(); }  // plays alone
    bool IsServerOrHost() const { return !IsClient(); }  // whether this peer decides what happens
};
