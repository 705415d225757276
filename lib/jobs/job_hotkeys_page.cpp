#include "jobs/job_hotkeys_page.h"

#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_page.h"

job_hotkeys_page::job_hotkeys_page(const job_page_host &host) : page(clv_hotkey_page_new()), host_(host)
{
    on_signal(page, "hotkey_changed", [this] {
        is_changed_ = true;
        host_.changed();
    });
}

void job_hotkeys_page::read()
{
    is_changed_ = false;
    if (!clv_hotkey_page_read_files(page, host_.draft.files.path()))
        host_.tell(lang_get_string("job", "ERROR: open hotkey file"));
}

bool job_hotkeys_page::write()
{
    if (!is_changed_ || clv_hotkey_page_write_files(page, host_.draft.files.path()) == 0)
        return true;
    host_.tell(lang_get_string("job", "ERROR: write hotkey file"));
    return false;
}
