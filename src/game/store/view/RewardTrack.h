#pragma once
#include <array>

#include "game/account/Api.h"
#include "game/data/Rows.h"
#include "game/store/Products.h"
#include "game/ui/view/Screen.h"

class TagValue;

// A ladder of rewards. Each row opens at a number, such as a level, and holds two rewards: one for
// all, and one for who has bought that column. Ladders derive from this and say how far the player
// is and what a claim does.
class RewardTrack : public Screen {
public:
    struct Row {
        int number = 0, paidMoon = 0, freeMoon = 0;
        bool isLegend = false;  // the paid reward is a legendary piece of the player's choice
    };
    struct Texts {
        const char* picture;
        const char *title, *priceBefore, *value;
        std::array<const char*, 2> rights;
        const char *numbers, *paid;          // above the columns
        const char *notBought, *notReached;  // to a tap that comes too early
    };

    RewardTrack(Object& object, const IapProduct& product, Texts words, std::vector<Row> rows);
    void Start() override;

    virtual int GetProgress() const = 0;
    virtual bool IsBought() const = 0;
    virtual bool IsClaimed(const Row& row, bool isPaid) const = 0;
    void TryClaim(const Row& row, bool isPaid);

protected:
    Label* title = nullptr;  // once it has started
    void Refresh();          // derived ladders call it when anything of these has changed

    virtual std::string GetStatusText() const { return IsBought() ? "已解锁" : "未解锁"; }
    virtual bool IsOnSale() const { return !IsBought(); }
    virtual int GetFirstVisibleRow() const = 0;  // that it opens with out of sight
    virtual Task<Response<BasicClass>> ClaimMoon(int number, bool isPaid) = 0;
    virtual void ChooseLegend(int number) = 0;

private:
    class List;
    class Cell;

    void AddHeader();
    void AddNames();
    Task<> Claim(int number, bool isPaid);

    const IapProduct& product;
    const Texts words;
    const std::vector<Row> rows;
    Label* statusLabel = nullptr;
    Rect* buy = nullptr;
    TagValue* tag = nullptr;
    List* list = nullptr;
};

// Both tables of rewards have the same columns, but for the number.
template <class Meta>
std::vector<RewardTrack::Row> RowsOf(const std::vector<Meta>& table, std::int32_t Meta::*number) {
    std::vector<RewardTrack::Row> rows;
    for (const Meta& row : table)
        rows.push_back({row.*number, row.specialAmount, row.generalAmount,
                        row.specialType == LevelRewardType::Equipment});
    return rows;
}
