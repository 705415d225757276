/*
 * Turns one example tree into a sidebar script, a menu script and an HTML page, and checks that
 * quotes, backslashes and markup come through intact. For the scripts, the shown fixture writes
 * the file, loads it back, puts it into a window and listens for one signal. After that, press
 * calls a button by its remote id and returns the messages that the listener has collected in
 * heard. The HTML page is only searched for one link.
 */
#include "hotkeys/hotkey_generate.h"

#include "commands/activity.h"
#include "hotkeys/hotkey_dispatch.h"
#include "script/clv_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/script_state.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

// The listener added by shown appends here and press empties it, so a press returns just what it
// caused itself.
std::vector<std::string> heard;

// Two buttons, whose names and ids hold what each format has to escape.
hotkey_src example()
{
    hotkey_src src;
    src.pages.resize(2);
    for (int i = 0; i < 2; ++i) {
        hotkey_page &page = src.pages[static_cast<size_t>(i)];
        page.language_text = "Page " + std::to_string(i) + " \"a\\b\"";
        page.remote_id = "page-" + std::to_string(i);
    }
    src.pages[1].buttons.resize(2);
    hotkey_button &one = src.pages[1].buttons[0], &several = src.pages[1].buttons[1];
    one.language_text = "One & <only>";
    one.remote_id = "one \"1\"&*/";
    one.commands = {{CMD_SIGNAL, "signal-img-mng-toggle-insert-mode", "a=\"1\""}};
    several.language_text = "Several";
    several.remote_id = "several";
    // The signal stands between repeat and until 2, so one press has to send its message twice.
    several.commands = {{CMD_REPEAT, "repeat", ""},
                        {CMD_SIGNAL, "signal-img-mng-toggle-insert-mode", "b=\\"},
                        {CMD_UNTIL, "until", "2"}};
    return src;
}

struct shown {
    temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const content = clv_script_new();
    kvn_script_ptr script;

    // Checks with EXPECT, because the fatal ASSERT macros return from the function, which does not
    // compile in a constructor. The file is read into memory at once, so the script is made from
    // text and not from the path.
    shown(int (*generate)(const hotkey_src &, const char *, const char *), const char *name)
    {
        const std::string file = folder / "script";
        EXPECT_EQ(generate(example(), file.c_str(), name), 0);
        script = kvn_script_load_from_mem(read_text(file), "test");
        EXPECT_TRUE(script) << read_text(file);
        // From here the window owns the content, and destroying the window in the destructor takes
        // it along.
        gtk_container_add(GTK_CONTAINER(window), content);
        clv_script_set_script(content, script, name);
        gtk_widget_show_all(window);
        hotkey_start();
        kvn_script_signal_add(nullptr, &heard, nullptr, "signal-img-mng-toggle-insert-mode",
                              [](const script_signal_call &call) {
                                  heard.emplace_back(call.message);
                                  return 0;
                              });
        kvn_script_change_state_by_id(nullptr, STATE_SCAN_READY);
    }
    ~shown() { gtk_widget_destroy(window); }
};

std::vector<std::string> press(const char *id)
{
    EXPECT_TRUE(kvn_script_remote_id_call(id)) << id;
    // Goes on while the hotkey is active or events are pending. Leaving earlier could cut off the
    // second message of a repeat.
    while (activities() & ACTIVE_HOTKEY || g_main_context_pending(nullptr))
        g_main_context_iteration(nullptr, FALSE);
    return std::exchange(heard, {});
}

} // namespace

TEST(hotkey_generate, side_bars_and_menus_do_what_their_buttons_say)
{
    struct {
        int (*generate)(const hotkey_src &, const char *, const char *);
        const char *name;
    } const cases[] = {{clv_hotkey_sidebar_generate, "script-sidebar"},
                       {clv_hotkey_menu_generate, "kvn-menu"}};
    for (const auto &one : cases) {
        // Made anew in each round, so the window of the sidebar is gone before the menu is built.
        const shown bar(one.generate, one.name);
        EXPECT_THAT(press("one \"1\"&*/"), testing::ElementsAre("a=\"1\"")) << one.name;
        EXPECT_THAT(press("several"), testing::ElementsAre("b=\\", "b=\\")) << one.name;
    }
    const shown bar(clv_hotkey_sidebar_generate, "script-sidebar");
    press("page-1"); // a page is turned to
}

TEST(hotkey_generate, escapes_links_and_names_for_a_browser)
{
    const temp_folder folder;
    ASSERT_EQ(clv_hotkey_html_generate(example(), (folder / "page").c_str()), 0);
    const std::string page = read_text(folder / "page");
    // The id is percent-encoded for the address, with %22 for a quote and %2A for the star, while
    // the text beside it gets entities such as &amp;.
    EXPECT_NE(page.find("/kvn-remote?one%20%221%22%26%2A%2F\">One &amp; &lt;only&gt;<br>"), std::string::npos)
        << page;
}
