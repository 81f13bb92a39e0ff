// Publishers tell subscribers that something has happened. Values are not subscribed to: they are looked at.
#pragma once

#include <cstddef>
#include <map>
#include <vector>

enum EPublisherType { PUBLISHER_CHANGES, PUBLISHER_SLAVE_EVENTS };

class CYMPublisher;

// Its subscriptions end with it.
class CYMSubscriber {
public:
    CYMSubscriber() = default;
    CYMSubscriber(const CYMSubscriber&) = delete;
    CYMSubscriber& operator=(const CYMSubscriber&) = delete;
    virtual ~CYMSubscriber();
    virtual void receiveAd(EPublisherType publisher, unsigned key) = 0;

private:
    friend class CYMPublisher;
    struct Subscription {
        CYMPublisher* publisher;
        unsigned key;
    };
    std::vector<Subscription> m_subscriptions;
};

class CYMPublisher {
public:
    explicit CYMPublisher(EPublisherType type) : m_type(type) {}
    CYMPublisher(const CYMPublisher&) = delete;
    CYMPublisher& operator=(const CYMPublisher&) = delete;
    virtual ~CYMPublisher();

    // Twice means two calls for each notification.
    void subscribe(CYMSubscriber* subscriber, unsigned key);
    // False when it was not subscribed.
    bool unsubscribe(CYMSubscriber* subscriber, unsigned key);
    // Calls all subscribers of the key, the first one first. They may subscribe, unsubscribe and notify meanwhile.
    void notify(unsigned key);

private:
    struct Running {
        unsigned key;
        std::size_t next;
        Running* outer;
    };
    EPublisherType m_type;
    std::map<unsigned, std::vector<CYMSubscriber*>> m_subscribers;
    Running* m_running = nullptr;
};
