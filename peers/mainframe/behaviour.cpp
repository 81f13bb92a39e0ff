#include "peers/mainframe/behaviour.h"

#include "peers/mainframe/mainframe.h"
#include "platform/io/io.h"

namespace peer {

static std::vector<std::span<const Behaviour>>& tables()
{
    static std::vector<std::span<const Behaviour>> all;
    return all;
}

Behaviours::Behaviours(std::span<const Behaviour> rows) { tables().push_back(rows); }

bool Behaviours::carryOut(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const TCmdDestObj object = msg.destination;
    for (const auto& rows : tables())
        for (const Behaviour& row : rows)
            if ((row.kw == msg.kw || row.kw == ANY_KEYWORD) && object.cd >= row.first.cd && object.cd <= row.last.cd &&
                object.co >= row.first.co && object.co <= row.last.co && row.carryOut(mainframe, msg))
                return true;
    return false;
}

void obey(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (!Behaviours::carryOut(mainframe, msg))
        mainframe.carryOut(msg);
}

static const Follower* followers = nullptr;

Follower::Follower(Follow newFollow) : follow(newFollow), next(followers) { followers = this; }

// What they tell themselves calls them no second time. Some follow each other in a circle.
void Follower::followAll(Mainframe& mainframe)
{
    constexpr int MOST_ROUNDS = 8;
    static bool isFollowing = false;
    if (isFollowing)
        return;
    isFollowing = true;
    bool hasChanged = true;
    for (int round = 0; hasChanged && round < MOST_ROUNDS; ++round) {
        hasChanged = false;
        for (const Follower* each = followers; each != nullptr; each = each->next)
            hasChanged |= each->follow(mainframe);
    }
    isFollowing = false;
}

static std::vector<const Remembered*>& remembered()
{
    static std::vector<const Remembered*> all;
    return all;
}

Remembered::Remembered(u8 newNumber, Pass newPass) : number(newNumber), pass(newPass) { remembered().push_back(this); }

const std::vector<const Remembered*>& Remembered::all() { return remembered(); }

bool confirm(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.tell(msg.destination, msg.kw, msg.data);
    return true;
}

bool keepOld(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.tell(msg.destination, msg.kw);
    return true;
}

bool decline(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    io::printf("mainframe: can't do this: %s\n", mainframe.unit(msg.destination).describe(msg).c_str());
    return keepOld(mainframe, msg);
}

bool reset(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.unit(msg.destination).reset();
    mainframe.tellNews(msg.destination);
    return true;
}

void setToDefaults(Mainframe& mainframe, TCmdDestObj object, std::span<const u8> keywords)
{
    for (const u8 kw : keywords)
        mainframe.unit(object).setToDefault(kw);
    mainframe.tellNews(object);
}

}  // namespace peer
