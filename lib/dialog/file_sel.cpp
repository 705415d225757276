#include "dialog/file_sel.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/lasting_folder.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"

#include <algorithm>
#include <filesystem>
#include <fnmatch.h>

namespace
{

void add_filter(GtkFileChooser *chooser, const file_filter &filter)
{
    GtkFileFilter *wanted = gtk_file_filter_new();
    gtk_file_filter_set_name(wanted, filter.name.c_str());
    // By the names as the disk has them: those that are no UTF-8 are shown with other endings.
    const auto fits = [](const GtkFileFilterInfo *file, gpointer patterns) -> gboolean {
        return std::ranges::any_of(
            *static_cast<const std::vector<std::string> *>(patterns),
            [name = clv_split_path_file(file->filename).file](const std::string &pattern) {
                // "*.PDF" from another system is the same kind of file as "*.pdf".
                return fnmatch(pattern.c_str(), name.c_str(), FNM_CASEFOLD) == 0;
            });
    };
    gtk_file_filter_add_custom(
        wanted, GTK_FILE_FILTER_FILENAME, fits,
        new std::vector<std::string>(min_lex_split_str_by_sep(filter.patterns.c_str(), ';')),
        [](gpointer patterns) { delete static_cast<std::vector<std::string> *>(patterns); });
    gtk_file_chooser_add_filter(chooser, wanted);
}

// "log" for "*.log". Empty: files of several kinds, or of any, can be chosen.
std::string extension_of(const std::vector<file_filter> &filters)
{
    const std::string pattern = filters.size() == 1 ? filters.front().patterns : "";
    return pattern.starts_with("*.") && pattern.find_first_of("*?[;", 1) == std::string::npos
               ? pattern.substr(2)
               : "";
}

// The user may have typed it, in its other spelling, too; or only the last part of "img.zip", which the
// chooser leaves there when a new name is typed.
std::string with_extension(const std::string &path, const std::string &extension)
{
    const auto ends_with = [&path](const std::string &end) {
        return path.size() > end.size() && clv_str_same(path.substr(path.size() - end.size()), end);
    };
    const std::string end = "." + extension;
    if (extension.empty() || ends_with(end) || (extension == "jpg" && ends_with(".jpeg")) ||
        (extension == "tif" && ends_with(".tiff")))
        return path;
    const std::string last = end.substr(end.rfind('.'));
    return (ends_with(last) ? path.substr(0, path.size() - last.size()) : path) + end;
}

struct wish {
    GtkFileChooserAction action;
    const char *title, *folder, *file;
    const std::vector<file_filter> &filters;
    bool multiple = false;
    std::string extension = {}; // of what is saved
};

struct choice {
    modal_loop &loop;
    const wish &wanted;
    std::vector<std::string> files = {};
};

// Read at once: after the loop the chooser may have gone with its parent.
void take_response(GtkWidget *dialog, int response, choice *taken)
{
    GSList *names =
        response == GTK_RESPONSE_ACCEPT ? gtk_file_chooser_get_filenames(GTK_FILE_CHOOSER(dialog)) : nullptr;
    std::vector<std::string> files;
    for (GSList *name = names; name; name = name->next)
        files.emplace_back(static_cast<char *>(name->data));
    g_slist_free_full(names, g_free);
    if (taken->wanted.action == GTK_FILE_CHOOSER_ACTION_SAVE && !files.empty()) {
        std::string &path = files.front();
        path = with_extension(path, taken->wanted.extension);
        const std::string question = path + "\n" + lang_get_string("common", "File exists, overwrite it?");
        if (clv_exists(path.c_str()) &&
            !clv_yes_no(dialog, question.c_str(), {.icon = icon_get("dlg_warning")}))
            return; // to the chooser, for another name
    }
    taken->files = std::move(files);
    taken->loop.quit();
}

using chooser_parts = std::vector<std::shared_ptr<void>>; // the window first

void add_part(gpointer object, chooser_parts &parts)
{
    parts.emplace_back(g_object_ref(object), g_object_unref);
}

void add_parts(GtkWidget *widget, gpointer to)
{
    chooser_parts &parts = *static_cast<chooser_parts *>(to);
    add_part(widget, parts);
    if (GTK_IS_TREE_VIEW(widget)) {
        g_autoptr(GList) columns = gtk_tree_view_get_columns(GTK_TREE_VIEW(widget));
        for (GList *column = columns; column; column = column->next)
            add_part(column->data, parts);
    }
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), add_parts, to);
}

// GTK may still read the folder, on a busy machine for seconds, and then falls over a chooser that has gone,
// also when that went with its parent.
void destroy_later(chooser_parts parts)
{
    constexpr guint SURELY_READ = 60; // seconds
    gtk_widget_hide(GTK_WIDGET(parts.front().get()));
    g_timeout_add_seconds_full(
        G_PRIORITY_DEFAULT, SURELY_READ,
        [](gpointer hidden) -> gboolean {
            gtk_widget_destroy(GTK_WIDGET(static_cast<chooser_parts *>(hidden)->front().get()));
            return G_SOURCE_REMOVE;
        },
        new chooser_parts(std::move(parts)),
        [](gpointer hidden) { delete static_cast<chooser_parts *>(hidden); });
}

// Without one GTK begins with the files used lately, where nothing can be saved.
std::string start_folder(const char *wanted)
{
    const std::string folder = wanted ? clv_path_to_unix(wanted) : "";
    if (clv_is_dir(folder.c_str()))
        return std::filesystem::absolute(folder);
    for (const char *usual : {g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS), g_get_home_dir()})
        if (clv_is_dir(usual))
            return usual;
    return g_get_tmp_dir(); // services may have no home
}

std::vector<std::string> choose(GtkWidget *parent, const wish &wish)
{
    // The usual folder in its place may be the empty mount point, and hides what is saved there.
    if (const std::string folder = clv_path_to_unix(wish.folder ? wish.folder : "");
        is_away_with_lasting_folder(folder)) {
        clv_status_msg(parent, icon_get("dlg_error"), disk_trouble(folder).c_str());
        return {};
    }
    const bool save = wish.action == GTK_FILE_CHOOSER_ACTION_SAVE;
    GtkWidget *dialog =
        gtk_file_chooser_dialog_new(wish.title ? wish.title : lang_get_string("common", "file selection box"),
                                    nullptr, wish.action, save ? GTK_STOCK_SAVE : GTK_STOCK_OPEN,
                                    GTK_RESPONSE_ACCEPT, GTK_STOCK_CANCEL, GTK_RESPONSE_CANCEL, nullptr);
    GtkFileChooser *chooser = GTK_FILE_CHOOSER(dialog);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_ACCEPT);
    gtk_file_chooser_set_select_multiple(chooser, wish.multiple);
    gtk_file_chooser_set_local_only(chooser, TRUE);
    for (const file_filter &filter : wish.filters)
        add_filter(chooser, filter);

    const std::string folder = start_folder(wish.folder);
    gtk_file_chooser_set_current_folder(chooser, folder.c_str());
    if (wish.file && *wish.file) {
        if (save)
            gtk_file_chooser_set_current_name(chooser, wish.file);
        else
            gtk_file_chooser_select_filename(chooser, gen_path({folder, wish.file}).c_str());
    }

    gtk_window_set_default_size(GTK_WINDOW(dialog), 860, 560);
    gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_position(GTK_WINDOW(dialog), parent ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_CENTER);

    g_mkdir_with_parents(g_get_user_data_dir(), 0700); // where GTK notes the file, and complains without

    chooser_parts parts;
    add_parts(dialog, &parts);
    std::vector<std::string> files;
    {
        modal_loop loop(dialog, parent);
        choice taken{loop, wish};
        const gulong handler = g_signal_connect(dialog, "response", G_CALLBACK(take_response), &taken);
        gtk_widget_show(dialog);
        if (loop.run())
            files = std::move(taken.files);
        if (g_signal_handler_is_connected(dialog, handler))
            g_signal_handler_disconnect(dialog, handler);
    }
    destroy_later(std::move(parts));
    for (const std::string &file : files)
        LogPrint(LOG_TIME, "file_sel: >%s<\n", file.c_str());
    return files;
}

std::string first(const std::vector<std::string> &chosen) { return chosen.empty() ? "" : chosen.front(); }

} // namespace

std::string dir_sel(GtkWidget *parent, const char *title, const char *folder)
{
    return first(choose(parent, {GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, title, folder, nullptr, {}}));
}

file_filter file_filter_of(const std::string &text)
{
    const size_t open = text.rfind('('), close = text.rfind(')');
    const bool named = open != std::string::npos && close != std::string::npos && open < close;
    return {text, named ? text.substr(open + 1, close - open - 1) : text};
}

std::string file_sel_read(GtkWidget *parent, const char *title, const char *folder, const char *file,
                          const std::vector<file_filter> &filters)
{
    return first(choose(parent, {GTK_FILE_CHOOSER_ACTION_OPEN, title, folder, file, filters}));
}

std::string file_sel_write(GtkWidget *parent, const char *title, const char *folder, const char *file,
                           const std::vector<file_filter> &filters, const char *extension)
{
    return first(choose(parent, {GTK_FILE_CHOOSER_ACTION_SAVE, title, folder, file, filters, false,
                                 extension ? extension : extension_of(filters)}));
}

std::vector<std::string> file_sel_multiple(GtkWidget *parent, const char *title, const char *folder,
                                           const std::vector<file_filter> &filters)
{
    return choose(parent, {GTK_FILE_CHOOSER_ACTION_OPEN, title, folder, nullptr, filters, true});
}
