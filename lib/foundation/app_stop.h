#pragma once

#include <memory>
#include <stop_token>

// Every long-running loop holds a stop slot while it runs, and looks at it, or waits with its token, between
// its steps. There are 128; when all are taken, a newcomer shares the first. A slot is free again when its
// last holder has let go.
std::shared_ptr<std::stop_source> app_stop_new();

// Asks every holder to stop: the user's stop, and the end of the program. Later slots are not affected.
void app_stop_set();

// Once the program has decided to end, it ends: after half a minute also without what still runs. A disk that
// does not answer would hold it for ever; what it stores survives that at any moment.
void app_end_for_certain();
