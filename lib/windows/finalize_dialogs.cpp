#include "windows/finalize_dialogs.h"

#include "commands/errand.h"
#include "commands/user_talk.h"
#include "dialog/check_tesseract.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_popup.h"
#include "dialog/icon.h"
#include "dialog/progress_dialog.h"
#include "finalize/clv_finalize_job.h"
#include "foundation/lang.h"
#include "pages/page_drawing.h"
#include "pages/page_zones.h"
#include "script/clv_dialog_cfg.h"
#include "script/script_module.h"
#include "windows/clv_list_path.h"

namespace
{

constexpr char SIGNING[] = R"(
variable "kvn-cfg-t" "cfg-jsign-pdf";
item vbox "script-jsign-pdf" {
  item cfg_box "jsign_pdf_box" {
    kvn_cfg = "cfg-jsign-pdf";
    signal_set_cfg = "signal-jsign-pdf-set-cfg";
    signal_get_cfg = "signal-jsign-pdf-get-cfg";
    signal_changed = "signal-jsign-pdf-changed";
    label_x = 160; entry_x = 400;
    item cfg_check { label = lang_get_string("finalize", "JSignPDF on"); var = "JSignPDF.jsign_pdf_active"; typ = "int"; }
    item cfg_entry_browser { label = lang_get_string("finalize", "Javaw Path"); var = "JSignPDF.jsign_pdf_javaw_path"; filter = "java*"; }
    item cfg_entry_browser { label = lang_get_string("finalize", "JSignPDF"); var = "JSignPDF.jsign_pdf"; filter = "*.jar"; }
    item cfg_entry_browser { label = lang_get_string("finalize", "Signer file"); var = "JSignPDF.jsign_pdf_file"; filter = "*.p12;*.pfx"; }
    item cfg_entry { label = lang_get_string("finalize", "Signer passwort"); var = "JSignPDF.jsign_pdf_passwd"; typ = "crypt"; visibility = 0; focus = 1; }
  }
})";

int run(GtkWidget *dialog, const char *title)
{
    clv_dialog_set_title(dialog, title);
    gtk_window_set_modal(GTK_WINDOW(dialog), TRUE); // also while another program is in front
    return clv_dialog_run_with_toplevel(dialog, clv_active_window(), true);
}

finalize_answer ask_paths(const char *name, const char *text, int buttons,
                          const std::vector<std::string> &paths)
{
    if (is_unattended()) {
        std::string all = text;
        for (const std::string &path : paths)
            all += (all.ends_with('\n') ? "" : "\n") + path;
        return user_message(all.c_str()), ANSWER_CANCEL;
    }
    GtkWidget *dialog = clv_list_path_file_new();
    gtk_widget_set_name(dialog, name);
    clv_list_path_file_set_msg(dialog, text);
    clv_list_path_file_set_list(dialog, paths);
    clv_list_path_file_set_policy(dialog, buttons);
    switch (run(dialog, lang_get_string("finalize", "Finalize"))) {
    case CLV_STATUS_DEL: return ANSWER_DELETE;
    case CLV_STATUS_OVERWRITE: return ANSWER_OVERWRITE;
    case CLV_STATUS_MERGE: return ANSWER_MERGE;
    case CLV_STATUS_EDIT: return ANSWER_EDIT;
    default: return ANSWER_CANCEL;
    }
}

bool ask_signing(const std::string &settings_file)
{
    if (is_unattended()) {
        user_message(
            lang_get_string("finalize", "The documents are to be signed, and nobody can type the password"));
        return false;
    }
    GtkWidget *dialog = clv_dialog_new_from_cfg_script_data(SIGNING, "jsign-pdf");
    clv_dialog_set_cfg_file(dialog, settings_file.c_str());
    return run(dialog, lang_get_string("finalize", "JSignPDF")) == 0;
}

std::string read_zones(const std::string &capture_path)
{
    std::string error;
    progress_dialog_run(clv_active_window(),
                        lang_get_string("finalize", "Bar codes and texts are being read"),
                        [&](const std::stop_token &stop, const auto &progress) {
                            error = page_zones_finish(capture_path, stop, progress);
                        });
    return error;
}

finalize_answer ask_drawing(const std::string &question)
{
    const int answer = clv_status_ask(clv_active_window(), icon_get("dlg_question"), question.c_str(),
                                      {{lang_get_string("view", "Apply changes"), ANSWER_APPLY},
                                       {lang_get_string("finalize", "Without it"), ANSWER_LEAVE_OUT},
                                       {lang_get_string("common", "Cancel"), ANSWER_CANCEL}});
    return answer == ANSWER_APPLY || answer == ANSWER_LEAVE_OUT ? finalize_answer(answer) : ANSWER_CANCEL;
}

std::string apply_drawing(const std::string &capture_path, const std::vector<int> &slots)
{
    const std::shared_ptr<drx_par> now = script_module_get_drx_par(SLOT_MAIN),
                                   settings = now ? drx_par_dup(*now) : nullptr; // for another thread
    std::string error;
    progress_dialog_run(clv_active_window(), lang_get_string("finalize", "What is drawn is being applied"),
                        [&](const std::stop_token &stop, const auto &progress) {
                            error = page_drawing_apply(capture_path, slots, settings, stop, progress);
                        });
    return error;
}

} // namespace

void finalize_dialogs_init(std::function<void(const finalize_job_request &)> requested)
{
    finalize_talk_set({
        .directories_exist =
            [](const std::vector<std::string> &paths, const std::vector<std::string> &earlier,
               bool can_merge) {
                std::vector<std::string> listed = paths;
                if (earlier != paths)
                    listed.insert(listed.end(), earlier.begin(), earlier.end());
                return ask_paths("FinalizeStartBrowsePath",
                                 lang_get_string("finalize", "Directorys exist:\n"),
                                 (earlier.empty() ? 0 : LIST_PATH_DELETE) | LIST_PATH_OVERWRITE |
                                     (can_merge ? LIST_PATH_MERGE : 0) | LIST_PATH_EDIT | LIST_PATH_CANCEL,
                                 listed);
            },
        .files_exist =
            [](const std::vector<std::string> &paths, bool stay) {
                return ask_paths("FinalizeStartBrowseFile",
                                 stay ? lang_get_string("finalize",
                                                        "These files have the names of new ones, and stay as "
                                                        "they are. The job needs other names or another "
                                                        "folder.")
                                      : lang_get_string("finalize", "Files exist:\n"),
                                 (stay ? 0 : LIST_PATH_OVERWRITE) | LIST_PATH_EDIT | LIST_PATH_CANCEL, paths);
            },
        .signing = ask_signing,
        .ocr_missing = [](bool pages) { return check_tesseract(clv_active_window(), pages) != 0; },
        .read_zones = read_zones,
        .pages_drawn = ask_drawing,
        .apply_drawing = apply_drawing,
        .requested = std::move(requested),
    });
}
