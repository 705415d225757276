/*
 * Turns an item of a loaded script into live GTK widgets, puts widgets into their parents and
 * loads the pictures they show. kvn_script_exec finds the item by id and hands it to build, which
 * walks down the tree: each item's element supplies a build function, and the widget it returns
 * becomes the parent for the item's children. kvn_script_add packs one finished widget, where the
 * script's own "add" attribute outranks the caller's choice. Problems gather in script.errors, and
 * kvn_script_exec shows the user the first of the new ones. Parameter texts left in check_par and
 * check_prg during the build are parsed only after it.
 */
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "foundation/log.h"
#include "parameters/drx_par_check.h"
#include "script/elements.h"
#include "script/kvn_script.h"
#include "script/script_module.h"

#include <algorithm>
#include <cstring>
#include <unistd.h>
#include <utility>

namespace
{

void tell_place(kvn_script &script, const kvn_script_item &item)
{
    kvn_script_printf_error(script, "see line %s: item %s \"%s\"", item.position.c_str(),
                            item.element.c_str(), item.id.c_str());
}

// Builds the item and all below it. What was built before a failure stays where it is.
GtkWidget *build(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (script.verbose)
        LogPrint(LOG_TIME, "exec: line %s element >%s< id >%s< parent %s\n", item.position.c_str(),
                 item.element.c_str(), item.id.c_str(), parent ? G_OBJECT_TYPE_NAME(parent) : "none");
    const kvn_script_element *element = kvn_script_search_element(item.element);
    if (!element) {
        kvn_script_printf_error(script, "exec: ERROR element >%s< not found", item.element.c_str());
        tell_place(script, item);
        return nullptr;
    }
    // The parent may be null here, as it is when the caller of kvn_script_exec gives none.
    GtkWidget *widget = element->build(script, item, parent);
    if (!widget)
        tell_place(script, item);
    // One failed child ends the loop, so its later siblings are not built. Each level above adds
    // its own line on the way up, which puts the innermost reason first in script.errors.
    for (const auto &child : item.children)
        if (!build(script, *child, widget)) {
            kvn_script_printf_error(script, "exec: ERROR exec >%s<", child->element.c_str());
            return nullptr;
        }
    return widget;
}

// What the elements said about scanner parameters becomes the set that they follow.
void make_parameters(kvn_script &script)
{
    // The exchange empties the text while taking it, so running another item of the same script
    // does not parse the same parameters again and replace a set that is already in use.
    if (const std::string text = std::exchange(script.check_par, {}); !text.empty())
        script.par = drx_par_parse_mem(text.c_str(), false, DRX_PAR_SCAN);
    // Needs a set, either the one just parsed or one that the script already had.
    if (const std::string text = std::exchange(script.check_prg, {}); !text.empty() && script.par) {
        // The checks run only when their program was parsed without error, but the widgets are
        // tied to the set in both cases.
        if (drx_par_check_parse_mem(*script.par, text.c_str()) == DRX_PAR_CHECK_OK)
            drx_par_check(*script.par, DRX_PAR_CHECK_ALL);
        kvn_script_update_list_prepare_drx_par(script);
    }
}

// Lets the script overrule the packing that the caller asked for. With add = "tool_insert" the
// result is PACK_TOOLBAR; a missing or unknown word, or one in other case, gives back otherwise.
kvn_script_pack pack_of(const kvn_script_item &item, kvn_script_pack otherwise)
{
    static constexpr struct {
        const char *name;
        kvn_script_pack pack;
    } names[] = {{"container", PACK_CONTAINER},     {"box", PACK_BOX},
                 {"toolbar", PACK_TOOLBAR},         {"tool_insert", PACK_TOOLBAR},
                 {"toolbar_insert", PACK_TOOLBAR},  {"tool_element", PACK_TOOL_ELEMENT},
                 {"tool_widget", PACK_TOOL_WIDGET}, {"with_viewport", PACK_VIEWPORT}};
    const char *wanted = kvn_script_get_str(item, "add", "");
    for (const auto &row : names)
        if (strcmp(wanted, row.name) == 0)
            return row.pack;
    return otherwise;
}

} // namespace

GtkWidget *kvn_script_exec(kvn_script &script, const char *id, GtkWidget *parent)
{
    // Taking the lock from weak_from_this gives null for a script that no shared_ptr owns, where
    // shared_from_this would throw. The script is still used after the message, in
    // make_parameters.
    const kvn_script_ptr alive = script.weak_from_this().lock(); // while the user reads what went wrong
    // The present setting is the default, so a script without this attribute keeps what it was
    // loaded with.
    script.verbose = kvn_script_get_int(script.root, "exec_verbose", script.verbose);
    kvn_script_item *item = kvn_script_search_item(script.root, id);
    if (!item) {
        kvn_script_printf_error(script, "script_exec: ERROR no item >%s< found", id);
        user_message(("ERROR: exec script no item found id >" + std::string(id) + "<").c_str());
        return nullptr;
    }
    // The list may hold errors from earlier runs. With 3 of them known, the loop below reads
    // entries 3 and 4 at most, and the old ones are not shown again.
    const size_t known_errors = script.errors.size();
    GtkWidget *widget = build(script, *item, parent);
    if (!widget) {
        std::string why; // the first reason, and its place in the script
        for (size_t i = known_errors; i < std::min(known_errors + 2, script.errors.size()); ++i)
            why += "\n" + script.errors[i];
        // Told after the loop has read the reasons, so that it is the last entry and back() below
        // makes it the headline.
        kvn_script_printf_error(script, "script_exec: %d: ERROR: exec script id >%s<", item->line, id);
        user_message((script.errors.back() + why).c_str());
    }
    make_parameters(script);
    return widget;
}

namespace
{

// Null: it is there; else why it does not fit.
const char *pack_widget(GtkWidget *parent, const kvn_script_item &item, GtkWidget *widget,
                        kvn_script_pack pack)
{
    // Each test stands before the GTK call that would place the widget. A returned reason
    // therefore means that nothing has been packed, and kvn_script_add relies on this when it
    // destroys the widget.
    switch (pack) {
    case PACK_CONTAINER:
        if (!GTK_IS_CONTAINER(parent))
            return "parent must be a CONTAINER";
        gtk_container_add(GTK_CONTAINER(parent), widget);
        return nullptr;
    case PACK_BOX:
        if (!GTK_IS_BOX(parent))
            return "parent must be a BOX";
        gtk_box_pack_start(GTK_BOX(parent), widget, kvn_script_get_int(item, "expand", 0) != 0,
                           kvn_script_get_int(item, "fill", 0) != 0, kvn_script_get_space(item, "padding"));
        return nullptr;
    case PACK_TOOLBAR:
        if (!GTK_IS_TOOLBAR(parent) || !GTK_IS_TOOL_ITEM(widget))
            return "parent must be a TOOLBAR";
        // A position of -1 appends. With 3 items in the bar, 0 puts the widget first and 10 is cut
        // down to 3, which is the end.
        gtk_toolbar_insert(
            GTK_TOOLBAR(parent), GTK_TOOL_ITEM(widget),
            std::min(kvn_script_get_int(item, "position", -1),
                     gtk_toolbar_get_n_items(GTK_TOOLBAR(parent)))); // GTK aborts beyond the end
        return nullptr;
    case PACK_TOOL_ELEMENT:
    case PACK_TOOL_WIDGET: {
        if (!GTK_IS_TOOLBAR(parent))
            return "parent must be a TOOLBAR";
        // A toolbar takes only tool items, so any other widget gets one around it. The frame must
        // be shown too, or the widget inside would stay unseen.
        GtkToolItem *frame = gtk_tool_item_new();
        gtk_container_add(GTK_CONTAINER(frame), widget);
        gtk_widget_show(GTK_WIDGET(frame));
        gtk_toolbar_insert(GTK_TOOLBAR(parent), frame, -1);
        return nullptr;
    }
    case PACK_VIEWPORT:
        if (!GTK_IS_SCROLLED_WINDOW(parent))
            return "parent must be a SCROLLED_WINDOW";
        gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(parent), widget);
        return nullptr;
    }
    return "unknown parent";
}

const char *add_widget(GtkWidget *parent, const kvn_script_item &item, GtkWidget *widget,
                       kvn_script_pack pack)
{
    if (!parent)
        return "missing parent";
    // From here on the tests and the packing apply to the inner area, not to the dialog itself.
    if (CLV_IS_DIALOG(parent))
        parent = clv_dialog_get_user_area(parent);
    // A GtkBin has room for one child, and GTK would merely warn and leave the second one out.
    // Asking first turns that into an error that the caller sees.
    if ((pack == PACK_CONTAINER || pack == PACK_VIEWPORT) && GTK_IS_BIN(parent) &&
        gtk_bin_get_child(GTK_BIN(parent)))
        return "parent holds a widget already";
    // A text view or tree view has this signal and goes straight into the scrolled window; a box
    // has none and needs a viewport between.
    if (pack == PACK_CONTAINER && GTK_IS_SCROLLED_WINDOW(parent) &&
        !GTK_WIDGET_GET_CLASS(widget)->set_scroll_adjustments_signal) // it cannot scroll by itself
        pack = PACK_VIEWPORT;
    return pack_widget(parent, item, widget, pack);
}

} // namespace

bool kvn_script_add(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget,
                    const char *element, kvn_script_pack pack)
{
    // A nonzero "top" is stored and the widget is left without a parent. This comes before the
    // test for a missing parent, so such an item needs none.
    if (const int top = kvn_script_get_int(item, "top", 0)) {
        script.top = top;
        return true;
    }
    const char *const why_not = add_widget(parent, item, widget, pack_of(item, pack));
    if (!why_not)
        return true;
    kvn_script_printf_error(script, "kvn_script_add: %d: ERROR: >%s<>%s< %s", item.line, item.id.c_str(),
                            element, why_not);
    // Sinking turns the floating reference into one held here, which the last line gives up after
    // the destroy. On false the caller must not touch the widget again.
    g_object_ref_sink(widget); // nobody else has it
    gtk_widget_destroy(widget);
    g_object_unref(widget);
    return false;
}

// ---- pictures ----

namespace
{

std::string find_picture(const std::string &folder, const char *name,
                         std::initializer_list<const char *> endings)
{
    // Without this test an empty folder would turn the name into a path below the root directory.
    // The endings are tried in order, so an svg wins over a png of the same name.
    if (!folder.empty())
        for (const char *ending : endings)
            if (const std::string path = folder + "/" + name + ending; access(path.c_str(), R_OK) == 0)
                return path;
    return {};
}

} // namespace

GtkWidget *kvn_script_image_new_from_file(const kvn_script *script, const char *name, int width, int height)
{
    if (!name || !*name)
        return nullptr;
    std::string path;
    // Only the script's own folder is tried with the bare name. "logo.png" is found there as it
    // stands, while the icon folder would be asked for "logo.png.svg" and so on.
    if (script)
        path = find_picture(script->image_directory, name, {"", ".svg", ".png", ".gif"});
    if (path.empty())
        path = find_picture(KVN_ENV.icon.active, name, {".svg", ".png", ".gif"});
    if (path.empty())
        return nullptr;
    // A width of 0 replaces the height as well, whatever the caller gave; -1 stays and leaves the
    // width open.
    if (width == 0 || width < -1) {
        width = global_prop.icon_width;
        height = global_prop.icon_height;
    }
    // Moving pictures keep their own size. A gif with a single frame, or one that fails here, goes
    // on to the scaled load below.
    if (path.ends_with(".gif")) {
        GdkPixbufAnimation *moving = gdk_pixbuf_animation_new_from_file(path.c_str(), nullptr);
        GtkWidget *image = moving && !gdk_pixbuf_animation_is_static_image(moving)
                               ? gtk_image_new_from_animation(moving)
                               : nullptr;
        g_clear_object(&moving);
        if (image)
            return image;
    }
    GError *error = nullptr;
    // The proportions are kept: a picture of 100 x 50 asked for with width 32 and height 0 gets
    // height -1, no limit, and comes out as 32 x 16.
    GdkPixbuf *picture =
        gdk_pixbuf_new_from_file_at_scale(path.c_str(), width, height > 0 ? height : -1, TRUE, &error);
    if (!picture) {
        LogPrint(LOG_TIME, "Picture >%s<: %s\n", path.c_str(), error->message);
        g_error_free(error);
        return nullptr;
    }
    GtkWidget *image = gtk_image_new_from_pixbuf(picture);
    // The image widget holds its own reference to the picture.
    g_object_unref(picture);
    return image;
}
