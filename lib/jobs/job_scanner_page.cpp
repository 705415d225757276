/*
 * Shows the scanner that is chosen for the programs and lets the user choose another. The choice
 * is kept outside the draft, so nothing here calls host_.changed(). After a new choice choose()
 * stores the id and runs read() again, so the rows show what was stored.
 */
#include "jobs/job_scanner_page.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "scanner/kvn_scanner_cfg.h"
#include "settings/clv_device_finder.h"

job_scanner_page::job_scanner_page(const job_page_host &host) : host_(host)
{
    id_ = job_page_add_text(host_.dialog, page, lang_get_string("job", "Scanner ID"));
    clv_box_add_button(gtk_widget_get_parent(id_), lang_get_string("job", "S_elect/Add"),
                       lang_get_string("job", "Select/Add scanner"), [this] { choose(); });
    name_ = job_page_add_text(host_.dialog, page, lang_get_string("job", "Scanner name"));
    address_ = job_page_add_text(host_.dialog, page, lang_get_string("job", "Scanner address"));
    proxy_ = job_page_add_text(host_.dialog, page, lang_get_string("job", "Proxy address"));
}

void job_scanner_page::read()
{
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, kvn_scanner_cfg_get_chosen().c_str());
    job_page_show_text(id_, scanner.id);
    job_page_show_text(name_, scanner.name);
    job_page_show_text(address_, scanner.host);
    job_page_show_text(proxy_, scanner.proxy);
}

void job_scanner_page::choose()
{
    GtkWidget *const finder = clv_device_finder_new();
    const bool is_chosen = clv_dialog_run_with_toplevel(finder, host_.dialog, false) == 0 &&
                           clv_device_finder_if_changed(finder);
    // Fetched before the finder is destroyed, since the widget cannot be asked afterwards.
    const std::string id = clv_device_finder_get_id(finder);
    gtk_widget_destroy(finder);
    if (!is_chosen)
        return;
    // An empty id at this point is a choice too: the user changed to no scanner, which is stored
    // as NO_SCANNER.
    kvn_scanner_cfg_choose(id.empty() ? NO_SCANNER : id);
    read();
}
