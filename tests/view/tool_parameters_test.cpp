/*
 * Drives the parameter panel in a GTK window against a bare set of tools, without a view or a
 * scanner. The tests change the widgets or the tools and then check the other side, so the link is
 * tried in both directions. Editors are found through the text of their label, mostly anew for
 * each check, since rows come and go with the selection and the settings. A test keeps its own
 * pointer to the settings to change them later or to read what the panel wrote.
 */
#include "view/tool_parameters.h"

#include "dialog/user.h"
#include "foundation/clv_str.h"
#include "parameters/drx_par_update.h"
#include "tools_on_page.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::ElementsAre;

namespace
{

// Beside an A4 page at 300 dpi, which is shown as a preview.
class panel
{
public:
    panel()
    {
        gtk_container_add(GTK_CONTAINER(window), tool_parameters_new(page->root));
        gtk_widget_show_all(window);
    }
    ~panel() { gtk_widget_destroy(window); }

    // A label and its editor share a parent, so the search cannot stray into another row. A
    // missing label gives null, which the GTK casts pass on, so a test can also check that a row
    // is absent.
    template <class Is>
    GtkWidget *row(const char *label, Is is) // its editor
    {
        GtkWidget *title = find_label(window, label);
        return title ? find_widget(gtk_widget_get_parent(title), is) : nullptr;
    }
    GtkRange *slider(const char *label)
    {
        return GTK_RANGE(row(label, [](GtkWidget *one) { return bool(GTK_IS_RANGE(one)); }));
    }
    GtkWidget *entry(const char *label)
    {
        return row(label, [](GtkWidget *one) { return bool(GTK_IS_ENTRY(one)); });
    }
    GtkComboBox *combo(const char *label)
    {
        return GTK_COMBO_BOX(row(label, [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); }));
    }

    tool &rect(const full_rect &at, const char *name = "")
    {
        return *tool_rect_new(page->root, TOOL_RECT, {at, name});
    }

    // Held by pointer so that a test can end the tools while the window still stands.
    std::unique_ptr<tools_on_page> page =
        std::make_unique<tools_on_page>(view_size{2480, 3508}, view_size{620, 877});
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
};

std::shared_ptr<drx_par> settings(const char *unit)
{
    const auto par = std::make_shared<drx_par>();
    drx_par_add_entry_from_str(*par, "dpi: 300 [range] 100 600", DRX_PAR_SCAN);
    drx_par_add_entry_from_str(*par, std::string("kvn_unit: ") + unit + " [enum] pixel inch mil cm mm", 4);
    drx_par_add_entry_from_str(*par, "kvn_msplit_density: 128 [range] 20 200", 4);
    return par;
}

} // namespace

TEST(tool_parameters, a_number_is_shown_and_set_in_the_users_unit)
{
    panel panel;
    const auto par = settings("mm");
    tool_root_set_drx_par(panel.page->root, par);
    const tool &crop = panel.rect({300, 600, 900, 1200});
    EXPECT_DOUBLE_EQ(gtk_range_get_value(panel.slider("X position")), 25.4);
    // Only the text is rounded; the slider keeps 300 * 25.4 / 300 = 25.4.
    EXPECT_TRUE(find_label(panel.window, "25 mm"));
    gtk_range_set_value(panel.slider("X position"), 26);
    // 26 * 300 / 25.4 = 307.087, so the tool keeps a fraction of a pixel.
    EXPECT_THAT(crop.numbers()[0].value, DoubleNear(307.09, 0.01));

    // The page is 209.97 mm wide; the slider ends at a whole number.
    gtk_range_set_value(panel.slider("X position"), 0);
    // 210 * 300 / 25.4 = 2480.3, which is cut to the 2480 pixels of the page.
    gtk_range_set_value(panel.slider("Width"), 210);
    EXPECT_EQ(crop.numbers()[2].value, 2480);

    drx_par_change(*par, "kvn_unit:inch", "test");
    const auto shows_inches = [&](double number) { // as the user writes them
        return find_label(panel.window, clv_strdup_printf("%.2f in", number).c_str()) != nullptr;
    };
    EXPECT_TRUE(shows_inches(2));            // Y
    // Y is 600 pixels: 2 in at 300 dpi, 4 in at 150. Once the space has a dpi of its own, that
    // wins over the settings and Y is 2 in again.
    drx_par_change(*par, "dpi:150", "test"); // for the next page
    EXPECT_TRUE(shows_inches(4)) << "this page does not say how it was scanned";
    view_space space = panel.page->root.space;
    space.dpi = 300;
    tool_root_set_space(panel.page->root, space, false);
    EXPECT_TRUE(shows_inches(2));
    gtk_range_set_value(panel.slider("Height"), 0);
    EXPECT_EQ(crop.numbers()[3].value, 1); // none at all would stand for the whole page
}

TEST(tool_parameters, the_selected_tool_is_followed_while_it_changes)
{
    panel panel;
    // The label may be absent or just hidden; testing it first keeps null away from
    // gtk_widget_get_mapped.
    EXPECT_FALSE(find_label(panel.window, "Units") &&
                 gtk_widget_get_mapped(find_label(panel.window, "Units"))); // no settings are there
    tool &first = panel.rect({300, 600, 900, 1200}, "Plate"), &second = panel.rect({0, 0, 100, 100}, "Title");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(panel.entry("Masking name"))), "Title");
    tool_root_set_selected(panel.page->root, &first);
    gtk_entry_set_text(GTK_ENTRY(panel.entry("Masking name")), "Plate 3");
    EXPECT_EQ(first.name, "Plate 3");
    EXPECT_EQ(second.name, "Title");

    first.set_number(0, 400);
    // Tells the panel of the new number. Without settings it counts in mm at 300 dpi, so 400
    // pixels are 33.87 mm.
    tool_changed(first);
    EXPECT_EQ(gtk_range_get_value(panel.slider("X position")), 400 * 25.4 / 300);
    // The selected tool ends here, so its rows must go and the reference is dead.
    tool_destroy(first);
    EXPECT_FALSE(find_label(panel.window, "X position"));
    tool_root_set_selected(panel.page->root, &second);
    panel.page.reset(); // the view ends before its panel
    EXPECT_FALSE(find_label(panel.window, "X position"));
}

TEST(tool_parameters, a_name_that_only_the_mask_knows_stays_in_the_combo)
{
    panel panel;
    tool_set_save_str(panel.page->root, "tool ocr variable=signature x=1 y=2 w=30 h=40;", true);
    const tool &zone = *panel.page->root.selected;
    GtkComboBox *combo = panel.combo("Variable");
    g_autofree char *shown = gtk_combo_box_get_active_text(combo);
    EXPECT_STREQ(shown, "signature");
    gtk_combo_box_set_active(combo, 1);
    EXPECT_EQ(zone.name, "ocr_2");
    // Picking another name has not dropped the one from the mask: the same combo still offers it.
    gtk_combo_box_set_active(combo, 8);
    EXPECT_EQ(zone.name, "signature");
}

TEST(tool_parameters, an_automatic_split_has_settings_of_the_scanner)
{
    panel panel;
    tool_msplit_new(panel.page->root);
    EXPECT_FALSE(panel.slider("Msplit density")); // they come with the scanner
    const auto par = settings("mm");
    tool_root_set_drx_par(panel.page->root, par);
    // The slider writes into the shared settings, where the value is kept as text.
    gtk_range_set_value(panel.slider("Msplit density"), 90);
    EXPECT_EQ(drx_par_get_entry(*par, "kvn_msplit_density", DRX_PAR_ALL)->value, "90");
}
