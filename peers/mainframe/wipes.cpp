// The wipe generators. What they are set to can be kept under a number and a name, for all of them.

#include "com/core/text.h"
#include "com/model/wipe.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/whole_objects.h"

namespace peer {

struct UserWipes {
    struct {
        std::array<u8, 21> name{};
        Bytes settings;
    } all[31];
};

static constexpr TCmdDestObj first{CD_PP, 0x10}, last{CD_HALF_ME, 0x1B};

static std::size_t numberOf(const CVideoObjectMsg& msg)
{
    const std::size_t number = msg.data.empty() ? 0 : msg.data[0];
    return number < std::size(UserWipes().all) ? number : 0;
}

static void tellName(const Mainframe& mainframe, std::size_t number)
{
    std::array<u8, 32> bytes;
    Writer data(bytes);
    data.put(static_cast<u8>(number));
    data.putText(textIn(mainframe.own<UserWipes>().all[number].name));
    mainframe.tell(first, CWipe::UserWipeName, data.written());
}

// Also where there is none: a panel may know one of another application.
static void tellNames(const Mainframe& mainframe)
{
    for (std::size_t number = 1; number < std::size(UserWipes().all); ++number)
        tellName(mainframe, number);
}
static const Greeting names(tellNames);

static void passWipes(Mainframe& mainframe, Archive& archive)
{
    UserWipes wipes = mainframe.own<UserWipes>();
    for (auto& [name, settings] : wipes.all) {
        archive.pass(name);
        archive.pass(settings);
    }
    if (!archive.replaces)
        return;
    mainframe.own<UserWipes>() = wipes;
    tellNames(mainframe);
}
static const Remembered userWipes(4, passWipes);

static bool store(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.own<UserWipes>().all[numberOf(msg)].settings = contentsOf(mainframe, msg.destination);
    return true;
}

static bool name(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    data.take<u8>();
    storeText(mainframe.own<UserWipes>().all[numberOf(msg)].name, data.takeText());
    tellName(mainframe, numberOf(msg));
    return true;
}

static bool recall(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (const Bytes& settings = mainframe.own<UserWipes>().all[numberOf(msg)].settings; !settings.empty())
        replaceAll(mainframe, {{msg.destination, settings}});
    return false;  // it also keeps the number
}

static bool erase(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.own<UserWipes>().all[numberOf(msg)] = {};
    tellName(mainframe, numberOf(msg));
    return true;
}

// A pattern moves only while its position is on.
static bool centre(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    return mainframe.unit(msg.destination).value(CWipe::PositionOn) != 0 &&
           toCentre<CWipe::PositionH, CWipe::PositionV>(mainframe, msg);
}

static constexpr Behaviour rows[] = {
    {first, last, CWipe::StoreUserWipe, store},   {first, last, CWipe::UserWipeName, name},
    {first, last, CWipe::PatternNoUser, recall},  {first, last, CWipe::DeleteUserWipe, erase},
    {first, last, CWipe::PositionCenter, centre}, {first, last, CWipe::PatternMemoryOn, decline},
};
static const Behaviours wipes(rows);

}  // namespace peer
