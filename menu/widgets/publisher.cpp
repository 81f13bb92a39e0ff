#include "menu/widgets/publisher.h"

#include <algorithm>

CYMSubscriber::~CYMSubscriber()
{
    while (!m_subscriptions.empty())
        m_subscriptions.back().publisher->unsubscribe(this, m_subscriptions.back().key);
}

CYMPublisher::~CYMPublisher()
{
    for (const auto& [key, subscribers] : m_subscribers)
        for (CYMSubscriber* subscriber : subscribers)
            std::erase_if(subscriber->m_subscriptions, [this](const auto& each) { return each.publisher == this; });
}

void CYMPublisher::subscribe(CYMSubscriber* subscriber, unsigned key)
{
    m_subscribers[key].push_back(subscriber);
    subscriber->m_subscriptions.push_back({this, key});
}

bool CYMPublisher::unsubscribe(CYMSubscriber* subscriber, unsigned key)
{
    const auto entry = m_subscribers.find(key);
    if (entry == m_subscribers.end())
        return false;
    std::vector<CYMSubscriber*>& subscribers = entry->second;
    const auto found = std::find(subscribers.begin(), subscribers.end(), subscriber);
    if (found == subscribers.end())
        return false;
    const auto place = static_cast<std::size_t>(found - subscribers.begin());
    subscribers.erase(found);
    for (Running* running = m_running; running; running = running->outer)
        if (running->key == key && running->next > place)
            --running->next;
    std::vector<CYMSubscriber::Subscription>& own = subscriber->m_subscriptions;
    own.erase(std::find_if(own.begin(), own.end(),
                           [&](const auto& each) { return each.publisher == this && each.key == key; }));
    return true;
}

void CYMPublisher::notify(unsigned key)
{
    const auto entry = m_subscribers.find(key);
    if (entry == m_subscribers.end())
        return;
    // Entries stay for good, so this one can be relied on while subscribers come and go.
    const std::vector<CYMSubscriber*>& subscribers = entry->second;
    Running running{key, 0, m_running};
    m_running = &running;
    while (running.next < subscribers.size())
        subscribers[running.next++]->receiveAd(m_type, key);
    m_running = running.outer;
}
