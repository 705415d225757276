/*
 * A container that cuts the labels of its buttons when it gets too little width. Both handlers run
 * after GTK's own: ask_for_less lowers the width asked for to the least the labels can do with,
 * and share_out divides what was really given. Both measure the labels anew through words_of.
 */
#include "mainwin/fit_words.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int LEAST = 40; // of a word that is cut

void add_labels(GtkWidget *widget, gpointer labels)
{
    if (GTK_IS_LABEL(widget) && gtk_widget_get_ancestor(widget, GTK_TYPE_BUTTON))
        static_cast<std::vector<GtkWidget *> *>(labels)->push_back(widget);
    else if (GTK_IS_CONTAINER(widget) && !GTK_IS_COMBO_BOX(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), add_labels, labels);
}

struct word {
    GtkWidget *label;
    int whole, now; // its width
};

std::vector<word> words_of(GtkWidget *place)
{
    std::vector<GtkWidget *> labels;
    add_labels(place, &labels);
    std::vector<word> words;
    for (GtkWidget *const label : labels) {
        int whole, padding;
        // Measured on a copy without a width limit, since the label's own layout may already be
        // cut.
        PangoLayout *const text = pango_layout_copy(gtk_label_get_layout(GTK_LABEL(label)));
        pango_layout_set_width(text, -1);
        pango_layout_get_pixel_size(text, &whole, nullptr);
        g_object_unref(text);
        gtk_misc_get_padding(GTK_MISC(label), &padding, nullptr);
        GtkRequisition now;
        gtk_widget_get_child_requisition(label, &now);
        words.push_back({label, whole + 2 * padding, now.width});
    }
    return words;
}

void ask_for_less(GtkWidget *place, GtkRequisition *size)
{
    // A label of 150 that now asks for 150 takes 110 off the request; one of 30 counts in full.
    for (const word &each : words_of(place))
        size->width += std::min(each.whole, LEAST) - each.now;
}

void share_out(GtkWidget *place, const GtkAllocation *given)
{
    const std::vector<word> words = words_of(place);
    GtkRequisition least;
    gtk_widget_get_child_requisition(place, &least);
    // What the labels may use together. Given 300, a least request of 200 and labels of 60 and
    // 150, it is 100 + 40 + 40 = 180.
    int room = given->width - least.width, most = LEAST;
    for (const word &each : words)
        room += std::min(each.whole, LEAST);
    const auto needs = [&words](int limit) {
        int width = 0;
        for (const word &each : words)
            width += std::min(each.whole, limit);
        return width;
    };
    const int longest = words.empty() ? 0 : std::ranges::max(words, {}, &word::whole).whole;
    // One limit for all, so the longest are cut first. In that example it rises to 120, as 60 +
    // 120 = 180 just fits.
    while (most < longest && needs(most + 1) <= room)
        ++most;
    for (const word &each : words) {
        const int width = std::min(each.whole, most);
        // Setting a size asks GTK for another layout, which leads back here; skipping labels that
        // fit already lets this come to rest.
        if (each.now == width)
            continue;
        gtk_label_set_ellipsize(GTK_LABEL(each.label), PANGO_ELLIPSIZE_END);
        gtk_widget_set_size_request(each.label, width, -1);
    }
}

} // namespace

GtkWidget *fit_words_new()
{
    GtkWidget *const place = gtk_alignment_new(0, 0, 1, 1);
    g_signal_connect_after(place, "size-request", G_CALLBACK(ask_for_less), nullptr);
    g_signal_connect_after(place, "size-allocate", G_CALLBACK(share_out), nullptr);
    return place;
}
