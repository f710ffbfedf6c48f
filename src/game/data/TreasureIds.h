#pragma once
#include <cstdint>

// The ids of treasures, with one family per line. content/tables/Treasure.txt describes them. The
// last line contains the skills of legendary suits, which work like treasures.
struct TreasureId {
    // clang-format off
    enum Id : std::int32_t {
        PocketHole = 58, HoleSeries, SecondCollapse, EventHorizon,
        FallingSword, GlowingSword, TripleSword, ThroneSword,
        HandWarmer, Bonfire, HotIron, Wildfire,
        ThunderBlade, DoorThunder, Numbness, ClearSkyBolt,
        DevilDance, BadMorning, ThirdHorn, DevilKing,
        BubbleCloud, NextBubble, CloudWalk, LastBubble,
        SmallDragon, TurningFire, BigFire, Graduation,
        YoungDeath, Countdown, Overtime, YearsEnd,
        BananaFriend, RipeBanana, BananaPeel, GoldenBanana,
        FishmanFriend, FishmanBath, FishmanRun, FishmanDoctor,
        HerosHeel, Merits, WeakMoment, LastPush,
        MoonWolf, SharedHowl, LateMoon, FullMoon,
        HenRide, WalkingEggs, FastLegs, DoubleYolk,
        Nothung, FirstWord, BackAttack, SwordDance,
        Shawl, SoftPaws, FishmanMask, MoonSpoon, GreatLuck, PieceOfSky, Cocoa, HotMilk,
        SmallSickle, GoodMeal, RightCut, Harvest,
        AngryMasks, FourMasks, Glare, BigMasks,
        RainbowPony, RoseScent, LightStomach, WideRainbow,
        AngryTurkey, Stubbornness, ThickSkin, FailedPhoenix,
        End,  // one more than the last id above
        SuitOfMoon = 200, SuitOfWings, SuitOfKnight, SuitOfSong, SuitOfHalo, SuitOfSun,
    };
    // clang-format on
};
