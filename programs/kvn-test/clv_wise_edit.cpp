/*
 * Edits a bit mask in two forms at once: as a decimal number in an entry and as one check button
 * for each named bit. Both work on mask: typing parses the number and calls show_bits(), toggling
 * flips a bit and calls show_number(). Since setting a widget from code raises the same signals as
 * the user does, showing marks those moments and the handlers return at once.
 */
#include "clv_wise_edit.h"

#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "naming/clv_index_list.h"

#include <charconv>
#include <cstring>

namespace
{

struct wise_bit {
    unsigned bit;
    const char *name;
};

// Pairs a constant with its own spelling, so the label on the button cannot differ from the name
// in the code.
#define BIT(name)                                                                                            \
    {                                                                                                        \
        name, #name                                                                                          \
    }
constexpr wise_bit BITS[] = {
    BIT(INDEX_FOR_IMAGE_PATH),
    BIT(INDEX_FOR_IMAGE_NAME),
    BIT(INDEX_FOR_TRACE_PATH),
    BIT(INDEX_FOR_TRACE_FILE),
    BIT(INDEX_FOR_TRACE_ENTRY),
    BIT(INDEX_FOR_TRACE_PREFIX),
    BIT(INDEX_FOR_TRACE_POSTFIX),
    BIT(INDEX_FOR_INDEX_PATH),
    BIT(INDEX_FOR_CAPTURE_PATH),
    BIT(INDEX_FOR_FINALIZE_BATCH),
    BIT(INDEX_FOR_TEXT_PATH),
    BIT(INDEX_FOR_TEXT_FILE),
    BIT(INDEX_FOR_TEXT_ENTRY),
    BIT(INDEX_FOR_PDFASSEMBLE),
    BIT(INDEX_FOR_MPAGE_NAME),
    BIT(INDEX_FOR_TRACE_ENTRY_PREFIX),
    BIT(INDEX_FOR_TRACE_ENTRY_POSTFIX),
    BIT(INDEX_COMBO_PDF_META_DATA_SET),
    BIT(INDEX_FOR_JOB_INDEX),
    BIT(INDEX_FOR_PAGE_INDEX),
    BIT(INDEX_COMBO_NUMBERING_ORDER),
    BIT(INDEX_FOR_META_DATA_SET),
    BIT(INDEX_FOR_NUMBERING_ORDER),
    BIT(INDEX_FOR_JOB_NAME),
    BIT(INDEX_COMBO_TIF_META_DATA_SET),
    BIT(INDEX_FOR_DATE_TIME),
    BIT(INDEX_COMBO_TESS_META_DATA_SET),
    BIT(INDEX_COMBO_TESS_MPAGE_META_DATA_SET),
};
#undef BIT

struct clv_wise_edit {
    explicit clv_wise_edit(GtkWidget *self);
    void show_number();
    void show_bits();

    GtkWidget *entry = gtk_entry_new(), *checks[std::size(BITS)];
    unsigned mask = 0; // also holds bits without a name
    bool showing = false;
};

clv_wise_edit::clv_wise_edit(GtkWidget *self)
{
    gtk_box_set_spacing(GTK_BOX(self), 4);
    gtk_container_set_border_width(GTK_CONTAINER(self), 6);
    gtk_box_pack_start(GTK_BOX(self), entry, FALSE, FALSE, 0);
    on_signal(entry, "changed", [this] {
        if (showing)
            return;
        const char *text = gtk_entry_get_text(GTK_ENTRY(entry));
        // from_chars leaves its target alone when it fails, so the zero has to be set first.
        // "12abc" gives 12; an empty text, "abc", "-1" or a number too large for unsigned gives 0.
        mask = 0;
        std::from_chars(text, text + strlen(text), mask);
        show_bits();
    });

    // Side by side: one column would be higher than many screens.
    GtkWidget *halves = gtk_hbox_new(FALSE, 30),
              *columns[] = {gtk_vbox_new(FALSE, 2), gtk_vbox_new(FALSE, 2)};
    for (GtkWidget *column : columns)
        gtk_box_pack_start(GTK_BOX(halves), column, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), halves, FALSE, FALSE, 0);
    for (size_t i = 0; i < std::size(BITS); ++i) {
        checks[i] = gtk_check_button_new_with_label(BITS[i].name);
        // The index splits the list in halves: of 28 entries, 13 * 2 / 28 is 0 and 14 * 2 / 28 is
        // 1, so 14 go to each side. With an odd count the left column gets one more.
        gtk_box_pack_start(GTK_BOX(columns[i * 2 / std::size(BITS)]), checks[i], FALSE, FALSE, 0);
        on_signal(checks[i], "toggled", [this, bit = BITS[i].bit] {
            if (showing)
                return;
            // Flips just this bit, so bits without a name survive. It relies on button and mask
            // having agreed before the click.
            mask ^= bit;
            show_number();
        });
    }

    GtkWidget *refresh = gtk_button_new_with_label(lang_get_string("common", "Refresh"));
    gtk_box_pack_start(GTK_BOX(self), refresh, FALSE, FALSE, 0);
    on_signal(refresh, "clicked", [this] {
        // Builds the mask from the buttons alone, so bits without a name are dropped here, and a
        // text such as "12abc" is replaced by the plain number.
        mask = 0;
        for (size_t i = 0; i < std::size(BITS); ++i)
            if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(checks[i])))
                mask |= BITS[i].bit;
        show_number();
    });
}

void clv_wise_edit::show_number()
{
    showing = true;
    // Zero is shown as an empty entry, which the parser reads as 0 again.
    gtk_entry_set_text(GTK_ENTRY(entry), mask ? std::to_string(mask).c_str() : "");
    showing = false;
}

void clv_wise_edit::show_bits()
{
    // Without the flag, each button that changes here would run its handler and flip the bit in
    // mask back. The entry is not touched, so the user's typing is not disturbed.
    showing = true;
    for (size_t i = 0; i < std::size(BITS); ++i)
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(checks[i]), (mask & BITS[i].bit) != 0);
    showing = false;
}

} // namespace

GtkWidget *clv_wise_edit_new()
{
    static const GType type = widget_class<clv_wise_edit>("ClvWiseEdit", GTK_TYPE_VBOX);
    return widget_new(type);
}
