#pragma once

#include <cstdint>

// How a text is shown to the user: clv_status_put (dialog/clv_status.h) takes them together.
enum clv_status_flag : uint32_t {
    CLV_STATUS_DISPLAY = 0x1,
    CLV_STATUS_POPUP_YES_NO = 0x2,
    CLV_STATUS_POPUP_OK = 0x4,
    CLV_STATUS_NONE = 0x8,
    CLV_STATUS_IDLE = 0x10,
    CLV_STATUS_WORK = 0x20,
    CLV_STATUS_INFO = 0x40,
    CLV_STATUS_WARNING = 0x80,
    CLV_STATUS_ERROR = 0x100,
    CLV_STATUS_QUESTION = 0x200,
    CLV_STATUS_FATAL = 0x400,      // to the icon; else the same bit is
    CLV_STATUS_ANIMATE_ON = 0x400, // the activity bar moves from now on
    CLV_STATUS_ANIMATE_OFF = 0x800,
    CLV_STATUS_BESIDE = 0x1000, // of a picture that loads: no message goes for it
    CLV_STATUS_NOTICE = 0x2000, // in a box that nobody waits for

    // Told in a box, too, until the user has read or answered it:
    CLV_STATUS_TELL_INFO = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_INFO,
    CLV_STATUS_TELL_WARNING = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_WARNING,
    CLV_STATUS_TELL_ERROR = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_ERROR,
    CLV_STATUS_ASK = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_YES_NO | CLV_STATUS_QUESTION,
    // Something begins that takes a while, and its end:
    CLV_STATUS_WORKING = CLV_STATUS_DISPLAY | CLV_STATUS_WORK | CLV_STATUS_ANIMATE_ON,
    CLV_STATUS_READY = CLV_STATUS_DISPLAY | CLV_STATUS_IDLE | CLV_STATUS_ANIMATE_OFF,
};
