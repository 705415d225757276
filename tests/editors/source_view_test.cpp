/*
 * Checks text editing through real GTK widgets and buffers: undo and redo by key presses, XML
 * colouring read back from the buffer's tags, and an editor's change signal and cursor label. The
 * colouring is compared once with a map written by hand, and then, after random edits, with what a
 * fresh buffer with the same text gets.
 */
#include "editors/source_view.h"

#include "dialog/user.h"
#include "editors/clv_index_text.h"
#include "editors/xml_highlight.h"

#include <gtest/gtest.h>

#include <random>

namespace
{

// A view in a window, as a user has it.
struct source_view : testing::Test {
    source_view()
    {
        gtk_container_add(GTK_CONTAINER(window), view);
        gtk_widget_show_all(window);
    }
    // The window owns the view that was added to it, so destroying the window is enough for both.
    ~source_view() override { gtk_widget_destroy(window); }

    void type(const char *text)
    {
        // For these plain characters the GDK key value equals the character code, so a cast will
        // do; only the line break needs a key of its own.
        for (; *text; ++text)
            press(window, *text == '\n' ? GDK_KEY_Return : static_cast<guint>(*text));
    }
    std::string text() { return clv_source_view_get_text(view); }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *view = clv_source_view_new();
    // Members are initialised in the order of their declaration, so this has to stay below view,
    // which it reads.
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
};

// The colour of each character as a letter: names, attributes, strings, entities, comments, others.
std::string colors(GtkTextBuffer *buffer)
{
    std::string all;
    GtkTextIter at;
    gtk_text_buffer_get_start_iter(buffer, &at);
    for (; !gtk_text_iter_is_end(&at); gtk_text_iter_forward_char(&at)) {
        GSList *tags = gtk_text_iter_get_tags(&at);
        if (gtk_text_iter_get_char(&at) == '\n')
            all += '\n';
        else
            all += tags ? "NASECO"[gtk_text_tag_get_priority(GTK_TEXT_TAG(tags->data))] : '.';
        g_slist_free(tags);
    }
    return all;
}

} // namespace

TEST_F(source_view, takes_back_what_was_typed_word_by_word)
{
    clv_source_view_set_text(view, "");
    // This makes three steps to undo: "box ", "17" and the line break.
    type("box 17\n");
    press(window, GDK_KEY_z, GDK_CONTROL_MASK);
    EXPECT_EQ(text(), "box 17");
    press(window, GDK_KEY_z, GDK_CONTROL_MASK);
    EXPECT_EQ(text(), "box ");
    press(window, GDK_KEY_Z, GDK_CONTROL_MASK | GDK_SHIFT_MASK);
    EXPECT_EQ(text(), "box 17");

    GtkTextIter start, end;
    gtk_text_buffer_get_bounds(buffer, &start, &end);
    gtk_text_buffer_select_range(buffer, &start, &end);
    type("new"); // in place of the selection
    // One undo brings back the whole of "box 17", so the removal of the selection and the three
    // letters typed over it count as a single step.
    press(window, GDK_KEY_z, GDK_CONTROL_MASK);
    EXPECT_EQ(text(), "box 17");

    clv_source_view_set_text(view, "another job");
    press(window, GDK_KEY_z, GDK_CONTROL_MASK);
    press(window, GDK_KEY_y, GDK_CONTROL_MASK);
    EXPECT_EQ(text(), "another job") << "what was typed belongs to the text before";
}

TEST(xml_highlight, colors_what_xml_is_made_of)
{
    GtkTextBuffer *buffer = gtk_text_buffer_new(nullptr);
    xml_highlight highlight(buffer);
    gtk_text_buffer_set_text(buffer,
                             "<?xml version='1'?>\n"
                             "<!-- a <b>\n"
                             "c --><a b=\"<\n"
                             ">\" c='1'/>x & y &#228; < 3\n"
                             "<![CDATA[<a>]]></a-b>",
                             -1);
    // The text has five lines, numbered from 0, and the last one given is coloured too.
    highlight.show(0, 4);
    // The comment and the quoted value keep their colour across the line breaks, and the "<b>" and
    // "<" inside them start no tag. A lone "&" or "<" in the text stays plain, while "&#228;" is
    // an entity of six characters.
    EXPECT_EQ(colors(buffer), "OOOOOOOOOOOOOOOOOOO\n"
                              "CCCCCCCCCC\n"
                              "CCCCCNN.A.SS\n"
                              "SS.A.SSSNN......EEEEEE....\n"
                              "OOOOOOOOOOOOOOONNNNNN");
    g_object_unref(buffer);
}

// However a text came about, it has the colours that it would have if it were new.
TEST(xml_highlight, follows_every_change)
{
    // The fixed seed gives the same edits on each run, so a failure can be repeated.
    std::mt19937 random(1);
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    GtkTextBuffer *edited = gtk_text_buffer_new(nullptr);
    xml_highlight highlight(edited);
    for (int round = 0; round < 2000; ++round) {
        GtkTextIter at, end;
        // The 1 added lets the very end be chosen, and keeps below() from dividing by 0 while the
        // buffer is empty.
        gtk_text_buffer_get_iter_at_offset(edited, &at, below(gtk_text_buffer_get_char_count(edited) + 1));
        // Most pieces open or close something that can reach over several lines, so one insertion
        // may recolour all that follows. GTK takes "\r" as a line end too, and "\r\n" as a single
        // one.
        constexpr const char *PIECES[] = {"<!--", "-->", "\n", "\r", "<a b=", "\"", ">", "x\ny\n", "<?\n?>"};
        if (gtk_text_buffer_get_char_count(edited) < 200) {
            gtk_text_buffer_insert(edited, &at, PIECES[below(std::size(PIECES))], -1);
        } else {
            gtk_text_buffer_get_iter_at_offset(edited, &end, below(200));
            // The two places may come in either order; GTK sorts them itself.
            gtk_text_buffer_delete(edited, &at, &end);
        }
        // Often only the upper lines are brought up to date here, so a later call has to catch up
        // on changes that this one left below its last line.
        highlight.show(0, below(gtk_text_buffer_get_line_count(edited)));
        // Only a 0 goes on to the comparison, about one round in four; the others let changes pile
        // up.
        if (below(4))
            continue;
        highlight.show(0, gtk_text_buffer_get_line_count(edited) - 1);
        GtkTextBuffer *fresh = gtk_text_buffer_new(nullptr);
        xml_highlight first(fresh);
        g_autofree char *text = nullptr;
        g_object_get(edited, "text", &text, nullptr);
        gtk_text_buffer_set_text(fresh, text, -1);
        first.show(0, gtk_text_buffer_get_line_count(fresh) - 1);
        ASSERT_EQ(colors(edited), colors(fresh)) << text;
        g_object_unref(fresh);
    }
    g_object_unref(edited);
}

TEST(clv_index_text, tells_of_changes_and_where_the_cursor_is)
{
    GtkWidget *editor = clv_index_text_new();
    // A new widget has a floating reference. Taking it over keeps the editor alive after
    // gtk_widget_destroy() until the unref at the end.
    g_object_ref_sink(editor);
    int changes = 0;
    on_signal(editor, "changed", [&] { ++changes; });
    clv_index_text_set_text(editor, "one\ntwo\n");
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(find_label(editor, "Line: 3 Char: 1\n"));
    clv_index_text_insert_at_cursor(editor, "%s(job_name)");
    // The twelve characters move the cursor from 1 to 13, and the "%s" must arrive as it is, not
    // be used as a format.
    EXPECT_TRUE(find_label(editor, "Line: 3 Char: 13\n"));
    EXPECT_EQ(clv_index_text_get_text(editor), "one\ntwo\n%s(job_name)");

    GtkWidget *view = find_widget(editor, [](GtkWidget *one) { return GTK_IS_TEXT_VIEW(one); });
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    GtkTextIter clicked;
    // The buffer counts lines and characters from 0, the label from 1: 1 and 2 become 2 and 3.
    gtk_text_buffer_get_iter_at_line_offset(buffer, &clicked, 1, 2);
    gtk_text_buffer_place_cursor(buffer, &clicked);
    EXPECT_TRUE(find_label(editor, "Line: 2 Char: 3\n"));

    clv_index_text_set_text(editor, "new"); // the old text goes, the new one comes
    // One change came from the first text, one from the insertion, and two come from this
    // replacement. Clearing the text below adds only the removal, which makes 5.
    EXPECT_EQ(changes, 4);
    clv_index_text_set_text(editor, nullptr);
    EXPECT_EQ(changes, 5);
    EXPECT_EQ(clv_index_text_get_text(editor), "");
    gtk_widget_destroy(editor);
    g_object_unref(editor);
}
