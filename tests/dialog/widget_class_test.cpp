#include "dialog/widget_class.h"

#include <gtest/gtest.h>

#include <string>

namespace
{

int alive = 0;

struct base_members {
    explicit base_members(GtkWidget *self) : label(gtk_label_new("base"))
    {
        ++alive;
        gtk_container_add(GTK_CONTAINER(self), label);
    }
    ~base_members() { --alive; }
    GtkWidget *label;
};
GType base_type()
{
    static const GType type =
        widget_class<base_members>("TestBase", GTK_TYPE_FRAME, [](GtkWidgetClass *klass) {
            g_signal_new("wave", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

struct child_members {
    explicit child_members(GtkWidget *self) : self_label(members<base_members>(self).label) {}
    GtkWidget *self_label;
    std::string text = "a text too long for a string without memory of its own";
};
GType child_type()
{
    static const GType type = widget_class<child_members>("TestChild", base_type());
    return type;
}

} // namespace

TEST(widget_class, members_of_a_class_and_of_its_parent_live_with_the_widget)
{
    GtkWidget *widget = GTK_WIDGET(g_object_ref_sink(g_object_new(child_type(), nullptr)));
    EXPECT_EQ(members<child_members>(widget).self_label, members<base_members>(widget).label);
    EXPECT_TRUE(G_TYPE_CHECK_INSTANCE_TYPE(widget, base_type()));
    gtk_widget_destroy(widget);
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(members<child_members>(widget).text.size(), 54u);
    g_object_unref(widget);
    EXPECT_EQ(alive, 0);
}

TEST(widget_class, a_handler_may_end_its_own_widget)
{
    GtkWidget *widget = GTK_WIDGET(g_object_ref_sink(g_object_new(base_type(), nullptr)));
    std::string heard;
    on_signal(widget, "wave", [&heard, widget, text = std::string("waved")] {
        gtk_widget_destroy(widget);
        g_object_unref(widget);
        heard = text;
    });
    g_signal_emit_by_name(widget, "wave");
    EXPECT_EQ(heard, "waved");
    EXPECT_EQ(alive, 0);
}
