#pragma once

class App;

// Begins a ranked duel against that player; with the record of a lost fight, to make good for it.
// Players are asked first when it costs star dust.
void Challenge(App& app, int userId, int revengeRecordId = 0);
