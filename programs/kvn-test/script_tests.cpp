/*
 * Parses, prints, shows or edits a layout script that is named on the command line. Parsing,
 * printing and showing go through load, which reports errors on stderr and returns null when there
 * is no script; the editor leaves loading to its view. The two commands with windows register a
 * test signal before a script is loaded, run the GTK main loop and take the signal out again
 * afterwards.
 */
#include "clv_script_view.h"
#include "script/script_state.h"
#include "test_row.h"

#include "config/kvn_cfg.h"
#include "config/kvn_version.h"
#include "dialog/clv_top.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_path.h"
#include "parameters/drx_par.h"
#include "platform/replace_file.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/clv_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_widgets.h"

#include <cstring>

// Layout scripts without the program around them.

namespace
{

// The script of the command line, checked when a file with prototypes comes after it.
kvn_script_ptr load(const char *path, const char *prototypes)
{
    // Prototypes are loaded first and become the script that the real one is loaded into, with
    // checking switched on. If they give an error, the script itself is not read and the result is
    // null. Errors from either step end up in the same list and are printed together.
    std::vector<std::string> errors;
    kvn_script_load_options options;
    if (prototypes) {
        options.into = kvn_script_load_from_file(prototypes, {}, &errors);
        options.check = true;
    }
    kvn_script_ptr script;
    if (errors.empty())
        script = kvn_script_load_from_file(path, options, &errors);
    for (const std::string &error : errors)
        fprintf(stderr, "%s\n", error.c_str());
    return script;
}

int main_script_parse(int argc, char **argv)
{
    // The negated pointer becomes the exit status: 0 when there is a script, 1 when there is none.
    return argc < 2 ? usage() : !load(argv[1], argc > 2 ? argv[2] : nullptr);
}

int main_script_print(int argc, char **argv)
{
    if (argc < 2)
        return usage();
    const kvn_script_ptr script = load(argv[1], nullptr);
    if (!script)
        return 1;
    if (argc == 2) {
        kvn_script_print_script(*script, stdout);
        return 0;
    }
    // The comma expression makes the function return 0 to replace_file, whatever the printing
    // itself returns.
    const auto print = [&script](FILE *file) { return kvn_script_print_script(*script, file), 0; };
    // The target is replaced as a whole, so a target with the same name as the source is refused
    // before anything is written.
    if (strcmp(argv[1], argv[2]) == 0)
        puts("ERROR: dist file overwrites script file ");
    else if (replace_file(argv[2], print) == REPLACE_OK)
        return 0;
    else
        printf("ERROR: unable to open file >%s<\n", argv[2]);
    return 1;
}

// The file that its settings forms show and store.
std::shared_ptr<kvn_cfg> set_settings(kvn_script &script, const char *path)
{
    std::shared_ptr<kvn_cfg> cfg = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (!cfg || cfg->read_error) { // storing would replace what could not be read
        fprintf(stderr, "unable to open >%s<\n", path);
        return nullptr;
    }
    // The loop walks a copy of the list, because kvn_script_var_set works on the same script and
    // must not disturb the iteration.
    for (const kvn_script_var &variable : std::vector(script.variables))
        if (variable.type == "kvn-cfg-t")
            kvn_script_var_set(script, "kvn-cfg-t", variable.id.c_str(), cfg);
    return cfg;
}

// As the dialog around a form does.
void load_forms(const kvn_script_item &item, const std::shared_ptr<kvn_cfg> &cfg)
{
    // An item without a widget, or with another kind of widget, is passed over, but its children
    // are still visited, so forms are found at any depth.
    if (item.widget() && SCR_IS_CFG_BOX(item.widget()))
        scr_cfg_box_read(item.widget(), cfg);
    for (const auto &child : item.children)
        load_forms(*child, cfg);
}

// Serves as the name of the signal and also as the object it belongs to, which is what
// kvn_script_signal_rem_obj gets at the end.
char handler[] = "test-toggle-button";

// A signal for layouts that are tried.
void add_test_signal()
{
    kvn_script_signal_add(nullptr, handler, nullptr, handler, [](const script_signal_call &call) {
        // The message can be null, which printf must not get for %s.
        printf("TEST: script-signal test-toggle-button state %s\n", call.message ? call.message : "null");
        kvn_script_signal_update(nullptr, handler, UPDATE_OFF, call.message);
        return 1;
    });
}

int main_script_edit(int argc, char **argv)
{
    GtkWidget *window = clv_top_new(1240, 860), *view = clv_script_view_new();
    gtk_window_set_title(GTK_WINDOW(window), (std::string("ScriptEdit ") + KVN_VERSION).c_str());
    gtk_widget_set_name(window, "ClvScriptEditTop");
    gtk_container_add(GTK_CONTAINER(window), view);
    // A true result keeps GTK from destroying the window, so it stays open as long as the view may
    // not close.
    on_event(window, "delete-event", [view](GdkEvent *) { return !clv_script_view_may_close(view); });
    g_signal_connect(window, "destroy", G_CALLBACK(misc_destroy), nullptr);
    add_test_signal();
    gtk_widget_show(window);
    if (argc > 2)
        clv_script_view_set_prototype_file(view, argv[1]);
    // With one argument this is the script. With two, the first is the prototype file and the
    // second the script, the reverse of the order in script-parse. Without arguments the view gets
    // null.
    clv_script_view_set_file(view, argc > 1 ? argv[argc > 2 ? 2 : 1] : nullptr);
    kvn_gtk_main();
    kvn_script_signal_rem_obj(handler);
    return 0;
}

int main_script_show(int argc, char **argv)
{
    if (argc < 2)
        return usage();
    // The arguments are the script, the id of the item to show, a settings file and a parameter
    // file; a later one can only be given together with those before it.
    const char *path = argv[1], *id = argc > 2 ? argv[2] : "script_main";
    add_test_signal();

    GtkWidget *window = clv_top_new(600, 480), *content = clv_script_new(), *shown = window;
    gtk_window_set_title(GTK_WINDOW(window), path);
    gtk_container_add(GTK_CONTAINER(window), content);
    if (const kvn_script_ptr script = load(path, nullptr)) {
        script->image_directory = clv_split_path_file(path).directory;
        script->accel_group = gtk_accel_group_new();
        gtk_window_add_accel_group(GTK_WINDOW(window), script->accel_group); // which holds it from now on
        g_object_unref(script->accel_group);
        // The variables must point to the settings before the layout is built from the script,
        // while load_forms has to wait until the widgets exist. If the settings cannot be read,
        // the layout is shown without them.
        const std::shared_ptr<kvn_cfg> cfg = argc > 3 ? set_settings(*script, argv[3]) : nullptr;
        clv_script_set_script(content, script, id);
        if (cfg)
            load_forms(script->root, cfg);
        if (argc > 4) {
            const auto par = drx_par_parse_file(argv[4], false, DRX_PAR_SCAN);
            if (!par)
                fprintf(stderr, "unable to open >%s<\n", argv[4]);
            // The slot is filled before the signal goes out, so that its handlers find the new set
            // there.
            script_module_set_drx_par(par, SLOT_MAIN);
            kvn_script_signal_send("signal-script-settings-init");
        }
        // When the item with this id is itself a window, that window is shown and watched for its
        // end, and the outer one stays hidden.
        GtkWidget *built = kvn_script_search_widget_by_id(*script, id);
        if (built && GTK_IS_WINDOW(built))
            shown = built;
    } else {
        clv_script_set_file(content, nullptr, path, id); // says why not
    }
    g_signal_connect(shown, "destroy", G_CALLBACK(misc_destroy), nullptr);
    gtk_widget_show(content);
    gtk_widget_show(shown);
    kvn_script_change_state(nullptr, "state-scan-ready");
    kvn_gtk_main();
    kvn_script_signal_rem_obj(handler);
    return 0;
}

constexpr test_row ROWS[] = {
    {"script-parse", CONSOLE, main_script_parse}, {"script-print", CONSOLE, main_script_print},
    {"script-show", WINDOW, main_script_show},    {"script-view", WINDOW, main_script_edit},
    {"script-edit", WINDOW, main_script_edit},
};

} // namespace

const std::span<const test_row> SCRIPT_TESTS = ROWS;
