/*
 * Lets the user edit the argument of one hotkey command in a dialog that suits it. question_of
 * picks the function from the type of the command, and for a signal from the number in its
 * description; a null function means that there is nothing to edit. The ask functions return the
 * new text together with the text to display, or nothing when the user cancels. Those that build
 * their own dialog here fill it first and then leave it to run(), which also destroys it.
 */
#include "hotkeys/hotkey_message.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"
#include "hotkeys/hotkey_misc.h"
#include "parameters/drx_par_update.h"
#include "scanner/drx_encode.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/clv_script.h"
#include "script/script_module.h"
#include "settings/clv_device_finder.h"
#include "settings/clv_parbox_top.h"

#include <algorithm>

namespace
{

using answer = std::optional<hotkey_message>;

// For arguments that are shown just as they are stored. No text, as after a cancel, stays no
// answer.
answer same(std::optional<std::string> text) { return text ? answer({*text, *text}) : std::nullopt; }

answer ask_text(const hotkey_question &question)
{
    return same(clv_hotkey_misc_get_string(
        question.parent, lang_get_string("hotkey", "Edit Raw Message String"), question.command.argument));
}

answer ask_count(const hotkey_question &question)
{
    const std::string &present = question.command.argument;
    const int count = present.empty() ? 2 : atoi(present.c_str());
    // The upper limit grows with the present value, so that opening the dialog does not cut it
    // down: 5 allows 0 to 1000, while 5000 allows 0 to 5000. A missing count starts at 2.
    const auto chosen =
        clv_hotkey_misc_get_integer(question.parent, lang_get_string("hotkey", "Edit Repeat Count"), 0,
                                    std::max(count, 1000), count); // an endless loop may stay one
    return chosen ? same(std::to_string(*chosen)) : std::nullopt;
}

// Runs the dialog, which `read` then reads.
answer run(GtkWidget *dialog, const hotkey_question &question, const std::function<answer()> &read)
{
    clv_dialog_add_ok_cancel(dialog);
    // Comes after the caller has filled the fields, so that filling them does not count as a
    // change by the user.
    clv_dialog_set_changed(dialog, false);
    answer result;
    // 0 is the answer for OK. The fields must be read before the dialog is destroyed, because they
    // go with it.
    if (clv_dialog_run_with_toplevel(dialog, question.parent, false) == 0)
        result = read();
    gtk_widget_destroy(dialog);
    return result;
}

answer ask_on_off(const hotkey_question &question)
{
    GtkWidget *dialog = clv_dialog_new();
    clv_dialog_set_title(dialog, lang_get_string("hotkey", "Edit Interuptable On/Off"));
    GtkWidget *combo =
        clv_dialog_add_combo_box(dialog, nullptr, lang_get_string("hotkey", "A hotkey may interrupt it"));
    clv_dialog_combo_add_entry(combo, {.display = lang_get_string("common", "On"), .string = "on"});
    clv_dialog_combo_add_entry(combo, {.display = lang_get_string("common", "Off"), .string = "off"});
    // A command without an argument is shown as off.
    clv_dialog_combo_set_entry_by_string(
        combo, question.command.argument.empty() ? "off" : question.command.argument.c_str());
    return run(dialog, question, [combo]() -> answer {
        const clv_combo_row *row = clv_dialog_combo_get(combo);
        return row ? answer({row->string, row->display}) : std::nullopt;
    });
}

answer ask_form(const hotkey_question &question)
{
    // The signal is not null here: question_of gets to this function only through the number in a
    // signal's description.
    const std::string &text = question.signal->messages;
    // A signal without a form, or with one that cannot be loaded, is edited as plain text.
    const kvn_script_ptr script = text.empty() ? nullptr : kvn_script_load_from_mem(text, "messages");
    if (!script)
        return ask_text(question);
    // Set before the form gets the script, so that the values are there when its widgets are made.
    kvn_script_setenv(*script, "cfg_box_label_x", "220");
    kvn_script_setenv(*script, "cfg_box_entry_x", "240");
    GtkWidget *dialog = clv_dialog_new(), *form = clv_script_new();
    clv_dialog_set_title(dialog, lang_get_string("hotkey", "Edit Message"));
    clv_script_set_script(form, script, "message-box");
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), form, TRUE, TRUE, 0);
    GtkWidget *box = kvn_script_search_widget_by_id(*script, "message-box");
    const std::string &present = question.command.argument;
    // The defaults go in first and the present argument over them, so what the argument does not
    // mention keeps its default.
    if (box)
        scr_cfg_box_default(box);
    if (box && !present.empty())
        scr_cfg_box_set_var_val_str(box, present.c_str());
    // The form must give back exactly the text it was given. If it does not, pressing OK would
    // change or lose a part of the argument even though the user touched nothing, so the plain
    // text is edited instead. An empty argument has nothing to lose and skips the comparison.
    if (!box || (!present.empty() && scr_cfg_box_get_var_val_str(box) != present)) { // it has no room for it
        gtk_widget_destroy(dialog);
        return ask_text(question);
    }
    return run(dialog, question, [box] { return same(scr_cfg_box_get_var_val_str(box)); });
}

// A text that can also be chosen in a window, which `select` opens.
answer ask_or_select(const hotkey_question &question, const char *title, const std::string &text,
                     const std::function<std::string(GtkWidget *entry)> &select)
{
    GtkWidget *dialog = clv_dialog_new();
    clv_dialog_set_title(dialog, title);
    GtkWidget *entry = clv_dialog_add_entry(dialog, nullptr, title);
    gtk_entry_set_text(GTK_ENTRY(entry), text.c_str());
    // The callback copies the entry pointer and the select function, as it is called later from
    // the dialog's loop. An empty result, as after a cancelled choice, leaves the typed text
    // alone.
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Select"), nullptr, [=] {
        const std::string chosen = select(entry);
        if (!chosen.empty())
            gtk_entry_set_text(GTK_ENTRY(entry), chosen.c_str());
    });
    return run(dialog, question, [entry] { return same(gtk_entry_get_text(GTK_ENTRY(entry))); });
}

// The locks of the connected scanner's settings say which of them belong to the message.
std::string select_settings(GtkWidget *entry)
{
    const std::shared_ptr<drx_par> connected = script_module_get_drx_par(SLOT_MAIN);
    if (!connected) {
        clv_status_msg(entry, icon_get("dlg_info"),
                       lang_get_string("common", "Please connect to the scanner"));
        return {};
    }
    // A copy, so that choosing locks and values here does not touch the settings of the connected
    // scanner.
    const std::shared_ptr<drx_par> chosen = drx_par_dup(*connected);
    // What the entry already holds is merged in first, so the window opens with the present
    // choice. The same DRX_PAR_FIX_2 is used to write the text below, and the two must agree.
    drx_par_merge_par_str(*chosen, gtk_entry_get_text(GTK_ENTRY(entry)), DRX_PAR_FIX_2);
    GtkWidget *window = clv_parbox_top_new(PARBOX_LOCK | PARBOX_HIDE_ALL | PARBOX_ALL | PARBOX_SHOW_SELECT |
                                           PARBOX_HIDE_CLOSE);
    gtk_widget_set_name(window, "ClvHotkeyListParBoxTop");
    clv_top_set_size(window, 400, 640);
    clv_parbox_set_label_fixed(clv_parbox_top_get_parbox(window), lang_get_string("common", "Select"));
    clv_parbox_top_set(window, chosen);
    gtk_widget_show(window);
    // The window works on the shared settings, so after the loop they hold what the user chose.
    // Without a confirmed choice the empty text tells the caller to keep the entry.
    return modal_loop(window, entry).run() ? drx_par_gen_str_fixed(*chosen, DRX_PAR_FIX_2) : "";
}

answer ask_settings(const hotkey_question &question)
{
    return ask_or_select(question, lang_get_string("hotkey", "Settings"), question.command.argument,
                         select_settings);
}

std::string select_scanner(GtkWidget *entry)
{
    GtkWidget *finder = clv_device_finder_new();
    std::string id;
    // The id has to be fetched while the finder still exists.
    if (clv_dialog_run_with_toplevel(finder, entry, false) == 0)
        id = clv_device_finder_get_id(finder);
    gtk_widget_destroy(finder);
    return id;
}

answer ask_scanner(const hotkey_question &question)
{
    // Only the id is shown for editing. For "ScannerId=lab2&connect=yes" the entry holds "lab2";
    // without a ScannerId it starts empty.
    std::string present;
    min_lex_split_msg_get_ext(question.command.argument.c_str(), '&', '=',
                              {msg_request::str("ScannerId", present)});
    const answer id =
        ask_or_select(question, lang_get_string("hotkey", "ScannerID"), present, select_scanner);
    // An emptied entry counts as a cancel, so no message without a scanner is made.
    if (!id || id->text.empty())
        return {};
    // The message is built anew from the id, and the bare id is what is displayed.
    return answer(
        {drx_encode_querry_fmt_strdup('&', {{"ScannerId", id->text}, {"connect", "yes"}}), id->text});
}

// By the number that a signal's description has.
constexpr answer (*QUESTIONS[])(const hotkey_question &question) = {
    nullptr,
    ask_form,
    ask_settings,
    ask_scanner,
    hotkey_message_ask_template,
    hotkey_message_ask_parameters,
    hotkey_message_ask_script,
};

auto question_of(const hotkey_question &question) -> answer (*)(const hotkey_question &)
{
    // A pause, a repeat count and the on/off switch have fixed questions; only a signal needs its
    // description. Other command types have nothing to edit.
    switch (question.command.typ) {
    case CMD_PAUSE: return ask_text;
    case CMD_UNTIL: return ask_count;
    case CMD_INTERUPTABLE: return ask_on_off;
    case CMD_SIGNAL: break;
    default: return nullptr;
    }
    // A signal without a description gets 0, which is the null entry, and so cannot be edited. A
    // number outside the table, such as 7 with its seven entries, still gets the plain text
    // question.
    const int number = question.signal ? question.signal->message_editable : 0;
    return number < 0 || number >= static_cast<int>(std::size(QUESTIONS)) ? ask_text : QUESTIONS[number];
}

} // namespace

// Opens no window, and uses the same choice as hotkey_message_edit, so the two agree on what can
// be edited.
bool hotkey_message_editable(const hotkey_question &question) { return question_of(question) != nullptr; }

std::optional<hotkey_message> hotkey_message_edit(const hotkey_question &question)
{
    const auto ask = question_of(question);
    return ask ? ask(question) : std::nullopt;
}
