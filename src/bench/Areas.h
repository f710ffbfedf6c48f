#pragma once

class Bars;

// What bench measures, a function an area.
void BenchCore(Bars& bars);
void BenchRecords(Bars& bars);
void BenchNav(Bars& bars);
void BenchNet(Bars& bars);
void BenchStage(Bars& bars);
void BenchFight(Bars& bars);
void BenchRooms(Bars& bars);
void BenchCanvas(Bars& bars);
void BenchScenes(Bars& bars);
void BenchClient(Bars& bars);
void BenchSound(Bars& bars);
void BenchBattles(Bars& bars);
void BenchMatches(Bars& bars);
void BenchCrowd(Bars& bars);
void BenchBuild(Bars& bars);
