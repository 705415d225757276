#pragma once

#include <chrono>
#include <stop_token>
#include <string>

// A scanner serves one session at a time, and the listener to its button has one nearly always. It gives way:
// whoever else of this process opens a session takes a turn at the scanner first, for which the listener
// closes its own, and it keeps away until the last of those turns has ended. Also a session that nobody uses
// any more is waited for: a stop leaves it behind before the scanner has closed it.
class drx_turn
{
public:
    enum kind { LISTENER, OTHER };
    static constexpr const char *EVERYWHERE = "*"; // in place of an address

    // Of a session, from before it is opened until it is closed.
    drx_turn(std::string address, kind whose);
    ~drx_turn();
    drx_turn(const drx_turn &) = delete;
    drx_turn &operator=(const drx_turn &) = delete;

    // Waits until all sessions there have ended that soon do, but not for one that hangs, and not on the GUI
    // thread.
    // False: stopped, or, for a listener, which never waits: it is somebody else's turn.
    bool comes(const std::stop_token &stop);
    // The scanner is there and will now be asked for the session. False: a listener's turn has just ended.
    bool begins();
    void ends(); // nobody uses the session any more
    // The listener's pause. True, and at once, when it has to give way.
    bool ends_within(std::chrono::milliseconds time, const std::stop_token &stop) const;

    // Whether there is a session, at any scanner, that this thread can wait for.
    static bool can_wait();

private:
    bool meets(const drx_turn &other) const;
    bool is_others() const;
    bool ends_soon() const;

    const std::string address_;
    const kind kind_;
    bool has_begun_ = false, is_ending_ = false;
};
