/*
 * Chooses the editor for a text setting by the attributes of its entry, and falls back to a single
 * line when none of them matches. For an index string, three tables turn attributes into bits:
 * where the string is used, which variables are not offered, and how it is checked. A single line
 * whose parameter has `req` set also gets a filter on the text that is inserted.
 */
#include "settings/set_text_editor.h"

#include "masks/mask_file.h"
#include "naming/clv_index_list.h"
#include "parameters/drx_par_entry.h"
#include "settings/set_editors.h"

#include <span>

namespace
{

// In pixels. The width is given as -1, which leaves it to the widget.
constexpr int TEXT_VIEW_HEIGHT = 120;

// An attribute that an entry may have, and what it adds to a mask in bits_of.
struct attribute_bit {
    const char *attribute;
    unsigned bit;
};

// Fields of the job's own, which its trace entries and text entries offer too.
constexpr unsigned CUSTOM_NUMBERS = 0x10000000, CUSTOM_TEXTS = 0x20000000;

// The order does not matter here: bits_of asks for each attribute and joins what it finds.
constexpr attribute_bit WISE[] = {
    {"image_path", INDEX_FOR_IMAGE_PATH},
    {"image_name", INDEX_FOR_IMAGE_NAME},
    {"trace_path", INDEX_FOR_TRACE_PATH},
    {"trace_file", INDEX_FOR_TRACE_FILE},
    {"trace_entry", INDEX_FOR_TRACE_ENTRY},
    {"trace_prefix", INDEX_FOR_TRACE_PREFIX},
    {"trace_postfix", INDEX_FOR_TRACE_POSTFIX},
    {"index_path", INDEX_FOR_INDEX_PATH},
    {"capture_path", INDEX_FOR_CAPTURE_PATH},
    {"finalize_batch", INDEX_FOR_FINALIZE_BATCH},
    {"text_path", INDEX_FOR_TEXT_PATH},
    {"text_file", INDEX_FOR_TEXT_FILE},
    {"text_entry", INDEX_FOR_TEXT_ENTRY},
    {"pdfassemble", INDEX_FOR_PDFASSEMBLE},
    {"mpage_name", INDEX_FOR_MPAGE_NAME},
    {"trace_entry_prefix", INDEX_FOR_TRACE_ENTRY_PREFIX},
    {"trace_entry_postfix", INDEX_FOR_TRACE_ENTRY_POSTFIX},
    {"image_text", INDEX_FOR_IMAGE_TEXT},
    {"custom_nr", CUSTOM_NUMBERS},
    {"custom", CUSTOM_TEXTS},
    {"all", INDEX_FOR_ALL},
};
// The same bits as in WISE, but for the other mask: an entry with "all" and "no_custom" names
// everything as its use, and the custom texts as not offered.
constexpr attribute_bit NOT_OFFERED[] = {{"no_custom_nr", CUSTOM_NUMBERS}, {"no_custom", CUSTOM_TEXTS}};
// SET_INDEX_KEEP_BLANKS has no attribute, because new_index_editor sets it for each index string.
constexpr attribute_bit POLICY[] = {
    {"check_path", SET_INDEX_CHECK_PATH},
    {"convert_path", SET_INDEX_CONVERT_PATH},
    {"check_syntax", SET_INDEX_CHECK_SYNTAX},
};

// An entry with "image_path" and "custom" gets both bits from WISE; one with none of the
// attributes gets 0.
unsigned bits_of(const drx_par_entry &entry, std::span<const attribute_bit> table)
{
    unsigned bits = 0;
    for (const auto &[attribute, bit] : table)
        if (drx_par_if_attr(entry, attribute))
            bits |= bit;
    return bits;
}

GtkWidget *new_index_editor(const drx_par_entry &entry, const char *title)
{
    GtkWidget *editor = clv_set_index_new();
    clv_set_index_set_title(editor, title);
    clv_set_index_set_wise(editor, bits_of(entry, WISE));
    clv_set_index_set_wise_rem(editor, bits_of(entry, NOT_OFFERED));
    clv_set_index_set_policy(editor, static_cast<int>(SET_INDEX_KEEP_BLANKS | bits_of(entry, POLICY)));
    return editor;
}

// A scanner tells its settings back, and has no form for these: each scan would find another text than it was
// given, and fail.
void leave_out_untold(GtkEditable *field, const char *typed, int size, int *position)
{
    // GTK gives a negative size for a text that ends with a null byte; otherwise the size counts,
    // and there may be no such end.
    std::string text = size < 0 ? std::string(typed) : std::string(typed, static_cast<size_t>(size));
    // Only ASCII control characters go, so the bytes of UTF-8 characters stay together. If nothing
    // is erased, GTK inserts the text as usual.
    if (std::erase_if(text, [](char c) { return c == '"' || g_ascii_iscntrl(c); }) == 0)
        return;
    // Without this the unfiltered text would get in as well. The insertion below emits the signal
    // again, but this handler then finds nothing to erase and returns: a pasted a"b goes in as ab.
    g_signal_stop_emission_by_name(field, "insert-text");
    gtk_widget_error_bell(GTK_WIDGET(field));
    // `position` is handed on, so that the cursor ends behind what has really been inserted.
    if (!text.empty())
        gtk_editable_insert_text(field, text.data(), static_cast<int>(text.size()), position);
}

} // namespace

GtkWidget *set_text_editor_new(const drx_par_entry &entry, const char *title)
{
    const auto is = [&entry](const char *attribute) { return drx_par_if_attr(entry, attribute); };
    // The order of these questions decides when an entry has several of the attributes:
    // "text_view" comes before "index", and so on.
    if (is("text_view")) {
        GtkWidget *editor = clv_set_text_view_new();
        gtk_widget_set_size_request(editor, -1, TEXT_VIEW_HEIGHT);
        return editor;
    }
    if (is("index"))
        return new_index_editor(entry, title);
    if (is("tess_lang"))
        return clv_set_tess_lang_new();
    if (is("color"))
        return clv_set_color_new();
    if (is("browser")) {
        GtkWidget *editor = clv_set_browser_new();
        // "directory" wins over "file"; with neither, no policy bit is set.
        clv_set_browser_set_policy(editor, is("directory") ? SET_BROWSER_DIRECTORY
                                           : is("file")    ? SET_BROWSER_FILE
                                                           : 0);
        return editor;
    }
    if (is("mask_combo")) {
        GtkWidget *editor = clv_set_mask_combo_new();
        clv_set_mask_combo_set_typ(editor, is("tool") ? MASK_TOOL : MASK_MAIN);
        clv_set_mask_combo_refresh(editor);
        return editor;
    }
    GtkWidget *editor = clv_set_str_new();
    // The handler also sees a text set by the program, as gtk_entry_set_text inserts through the
    // same signal.
    if (entry.par && entry.par->req)
        g_signal_connect(editor, "insert-text", G_CALLBACK(leave_out_untold), nullptr);
    return editor;
}
