/*
 * Has a worker write what a scanner tells into a file, then shows that file, or a message with its
 * path. The result of the first function given to the worker decides in the second what the user
 * sees.
 */
#include "settings/scanner_info.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_show_file.h"
#include "dialog/icon.h"
#include "foundation/lang.h"
#include "parameters/drx_info_show.h"

void scanner_info_show(worker &background, GtkWidget *parent, const std::string &path,
                       const std::string &host, const std::string &proxy, const std::function<void()> &done)
{
    // Both functions hold copies of the strings, as the caller's may be gone by the time they run.
    background.run(
        [=](const std::stop_token &stop) {
            return drx_info_show(path.c_str(), host.c_str(), proxy.c_str(), stop);
        },
        [=](int result) {
            if (done)
                done();
            if (result == 0)
                clv_show_file(path.c_str(), host.c_str());
            else
                clv_status_msg(parent, icon_get("dlg_error"),
                               (lang_get_string("common", "ERROR: write file") + ("\n" + path)).c_str());
        });
}
