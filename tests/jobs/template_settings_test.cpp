/*
 * Checks that settings are stored with a job template and read back by its id. The first test
 * drives a settings bar by signals while a helper answers the dialog; the second calls the write
 * and read functions directly as another user. Both set the template path to a temporary folder
 * first.
 */
#include "jobs/template_settings.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "other_user.h"
#include "script-widgets/layout.h"
#include "script/signal_call.h"
#include "settings/clv_settings.h"

#include <gtest/gtest.h>

TEST(template_settings, the_main_window_keeps_its_settings_with_a_job_template)
{
    const settings program;
    KVN_ENV.path_drx_job_templates = program.folder.path();
    const auto add = [&](const char *id, const char *name, int is_default) {
        std::filesystem::create_directory(program.folder / id);
        program.folder.file(std::string(id) + "/job", "version=1\ngroup Job { string JobTemplateName \"" +
                                                          std::string(name) + "\" int DefaultTemplate " +
                                                          std::to_string(is_default) + " }");
    };
    add("0000000001", "Newspapers", 0);
    add("0000000002", "Books", 0);
    add("0000000003", "As shipped", 1);

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *bar = clv_settings_new(0);
    gtk_container_add(GTK_CONTAINER(window), bar);
    gtk_widget_show(window);
    template_settings_listen(bar);
    clv_settings_set_templ_id(bar, "0000000001");
    clv_settings_set(bar, drx_par_parse_mem("dpi: 300 [enum] 300 600", false, DRX_PAR_SCAN));
    // The save pass begins with dpi:300 on the bar and stores it, then 600 is set. The load pass
    // must bring 300 back. The 600 set after that must not reach the template.
    for (const char *signal : {"signal-kvn-save-template-settings", "signal-kvn-load-template-settings"}) {
        // Nothing is picked in the dialog, so the template whose id the bar was given has to be
        // the one selected.
        const user agrees([](GtkWidget *dialog) { click(find_button(dialog, "Select")); });
        kvn_script_signal_send(signal);
        EXPECT_EQ(clv_settings_get_par_str(bar), "dpi:300");
        kvn_script_signal_send("signal-script-settings-set", "dpi:600");
    }
    EXPECT_EQ(template_settings_read("0000000001"), "dpi:300");
    EXPECT_EQ(template_settings_read("0000000002"), "");
    EXPECT_EQ(template_settings_write("0000000009", "dpi:300"), 1); // there is no such template
    gtk_widget_destroy(window);
}

// Whoever gets a template from root cannot write into its folder.
TEST(template_settings, a_template_that_root_has_copied_is_changed_again_and_again)
{
    // Both chown and the change of user need root.
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    const settings program;
    KVN_ENV.path_drx_tmp = KVN_ENV.path_drx_job_templates = program.folder.path();
    std::filesystem::create_directory(program.folder / "letters");
    program.folder.file("letters/job", "version=1\ngroup Job { string JobTemplateName \"Letters\" }");
    program.folder.file("letters/settings", "version=1\n");
    // Just the outer folder changes hands; letters and its two files remain root's.
    ASSERT_EQ(chown(program.folder.path().c_str(), 65534, 65534), 0);
    EXPECT_EQ(as_other_user([] {
                  // Several rounds, because a first write that succeeds says nothing about the
                  // next one, which meets what the first has left.
                  for (const char *values : {"dpi:300", "dpi:400", "dpi:600"})
                      if (template_settings_write("letters", values) != 0 ||
                          template_settings_read("letters") != values)
                          return 1;
                  return 0;
              }),
              0);
}
