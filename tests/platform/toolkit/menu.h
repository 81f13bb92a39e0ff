// A menu on a board of its own, in simulated time. A scene runs as the menu's task and makes the passes of its event
// loop by hand; inside a dialog, which makes its own, the operator acts step by step.
#pragma once

#include "platform/toolkit/application.h"
#include "platform/toolkit/controls.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

using Log = std::vector<std::string>;

// Runs the scene; what it finds wrong counts for the test.
void play(const std::function<void(ZafApplication&)>& scene);

// What a finger does. Each call returns when the menu has nothing left to do.
void press(int x, int y);
void move(int x, int y);
void lift(int x, int y);
void tap(int x, int y);
void settle();
// The menu's loop for so many ticks.
void pass(int ticks);
// The event that the input would make of it; not yet served.
void post(int x, int y, int buttons, int changed);
void post(ZafEventType type, ZafWindowObject* target = nullptr);

// Does one step at each poll, so also while a dialog runs.
class Operator : public ZafDevice {
public:
    explicit Operator(std::vector<std::function<void()>> steps);
    void Poll() override;
    bool Done() const { return m_next == m_steps.size(); }

private:
    std::vector<std::function<void()>> m_steps;
    std::size_t m_next = 0;
};

// Writes down which events reach it, by name, and does what the scene wants then.
template <class Base>
class Probe : public Base {
public:
    template <class... Arguments>
    Probe(Log& log, const char* name, Arguments&&... arguments)
        : Base(std::forward<Arguments>(arguments)...), m_log(&log), m_name(name)
    {
    }
    ~Probe() override { m_log->push_back(m_name + " gone"); }

    // Answers the event itself, with what the function answers.
    void on(ZafEventType code, std::function<ZafEventType()> act) { m_acts[code] = std::move(act); }

    ZafEventType Event(const ZafEventStruct& event) override
    {
        const ZafEventType code = this->LogicalEvent(event);
        m_log->push_back(m_name + " " + std::to_string(code));
        const auto act = m_acts.find(code);
        if (act == m_acts.end())
            return Base::Event(event);
        const std::function<ZafEventType()> copy = act->second;
        return copy();
    }

private:
    Log* m_log;
    std::string m_name;
    std::map<ZafEventType, std::function<ZafEventType()>> m_acts;
};

using Page = Probe<ZafWindow>;
using Dialog = Probe<ZafDialogWindow>;

// A button that does something, or posts a value.
ZafButton* button(int left, int top, std::function<void()> selected);
ZafButton* button(int left, int top, long value);

// The lines that hold one of these codes, in order.
Log only(const Log& log, std::initializer_list<ZafEventType> codes);
