/*
 * Puts an image manager into a window over a temporary job, so that tests can drive it by keys,
 * signals and direct calls and then look at its widgets and files. The base fixture fills the job
 * first and opens it afterwards; one fixture built on it adds scanned pictures whose dots can be
 * computed, another an index form. The manager goes on working after a call returns, so a test
 * waits until it is idle. A page has a position in the list and a slot that names its files, and
 * the two must not be mixed up.
 */
#pragma once

#include "../dialog/settings.h"
#include "../dialog/user.h"
#include "../imgmng/job_folder.h"
#include "config/kvn_cfg_job_dir.h"
#include "img-window/clv_img_mng.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "imgmng/scan_to_job.h"
#include "pages/clv_img_cmd.h"
#include "pages/clv_img_status.h"
#include "script/clv_var_box.h"
#include "script/script_signal.h"
#include "view/clv_view.h"

#include <gmock/gmock.h>

#include <fstream>
#include <future>

// The image manager in a window, with a job of seven pages.
class image_manager : public testing::Test
{
protected:
    // The pages and num-script are written before the manager gets the path, so it finds them when
    // it opens the job. The wait ends with the last page selected, position 7, and tests start
    // from there.
    image_manager()
    {
        const auto store = img_store_open(folder / "job").store;
        for (int i = 1; i <= 7; ++i)
            import(store, i);
        std::ofstream(store->job_files + "/num-script") << "function __func_image_name__ { }";
        kvn_script_signal_add(nullptr, this, nullptr, "signal-intern-img-mng-changed",
                              [this](const script_signal_call &call) {
                                  names_told += std::string(call.message).starts_with("cmd=3");
                                  return 0;
                              });
        gtk_window_set_default_size(GTK_WINDOW(window), 1000, 700);
        GtkWidget *const box = gtk_vbox_new(FALSE, 0);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
        gtk_box_pack_start(GTK_BOX(box), clv_status_new(), FALSE, TRUE, 0);
        gtk_widget_show_all(window);
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    }
    ~image_manager() override
    {
        // The manager is a child of the window and goes with it. The handler is removed after
        // that, while names_told still exists.
        gtk_widget_destroy(window);
        kvn_script_signal_rem_obj(this);
    }

    // Each picture is as wide as its number.
    void import(const std::shared_ptr<img_store> &store, int number) const
    {
        // Number 3 gives the file P5 3 1 255 xxx: three dots wide, one high, one byte per dot.
        const std::string size = std::to_string(number);
        const std::string file =
            folder.file("page.pnm", "P5 " + size + " 1 255 " + std::string(size_t(number), 'x'));
        EXPECT_EQ(img_import(store, {.files = {file}}).pages, 1);
    }
    // As a scanner delivers: on a thread, which needs the windows until its end.
    class delivery
    {
    public:
        delivery(const image_manager &to, int number)
            : imported_(std::async(std::launch::async, [&to, number] { to.import(to.store(), number); }))
        {
        }
        // The future of std::async blocks in its own destructor until the thread ends. After the
        // wait here it is ready by then.
        ~delivery()
        {
            wait_until(
                [this] { return imported_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        }

    private:
        const std::future<void> imported_;
    };
    int at() const { return clv_img_mng_get_image_pos(manager); }
    std::shared_ptr<img_store> store() const { return clv_img_mng_get_store(manager); }
    std::vector<GtkWidget *> views() const { return find_all(manager, clv_img_view_get_type()); }
    std::vector<int> shown() const // by their slots
    {
        std::vector<int> slots;
        for (GtkWidget *const page : views())
            slots.push_back(clv_img_view_get_shown(page).slot);
        std::ranges::sort(slots);
        return slots;
    }
    // Null when no view shows the slot, so a caller first moves to the page.
    GtkWidget *page_of(int slot) const
    {
        for (GtkWidget *const page : views())
            if (clv_img_view_get_shown(page).slot == slot)
                return page;
        return nullptr;
    }
    GtkWidget *name_entry(int slot) const
    {
        return find_all(find_all(page_of(slot), clv_img_status_get_type()).at(0), GTK_TYPE_ENTRY).at(0);
    }

    void type(GtkWidget *entry, const char *text) const
    {
        // A GTK entry selects its text by default when it gets the focus. Position -1, the end,
        // drops that selection, so the keys add to the text and do not replace it.
        gtk_widget_grab_focus(entry);
        gtk_editable_set_position(GTK_EDITABLE(entry), -1);
        for (; *text; ++text)
            press(window, static_cast<guint>(*text));
    }
    GtkWidget *focus() const { return gtk_window_get_focus(GTK_WINDOW(window)); }

    int names_told = 0;
    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const manager = clv_img_mng_new(2, 2);
};

// Pages as a scanner sends them, each with a small preview. All their pixels differ.
class scanned_pages : public image_manager
{
protected:
    // With step 4 a page of 240 x 160 gives 60 x 40 dots, each the value of the full picture at
    // four times its coordinates.
    static std::string picture(view_size size, int step = 1)
    {
        std::string text =
            "P5 " + std::to_string(size.width / step) + ' ' + std::to_string(size.height / step) + " 255\n";
        for (int y = 0; y < size.height / step; ++y)
            for (int x = 0; x < size.width / step; ++x)
                text += pixel(x * step, y * step);
        return text;
    }
    // One column further adds 7 and one row further 13, modulo 251, so a cut that is off by one
    // dot shows. The values end at 250, which keeps a white bar of 255 apart from the scan.
    static char pixel(int x, int y) { return static_cast<char>((x * 7 + y * 13) % 251); }

    size_t put(const std::vector<view_size> &sizes, const img_place &place = {}) const
    {
        std::vector<scanned_page> pages;
        for (const view_size &size : sizes) {
            const std::string name = std::to_string(pages.size());
            pages.push_back({{.typ = PUT_PREVIEW,
                              .file = folder.file(name + "-preview", picture(size, 4)),
                              .format = IMG_TYPE_PNM_P5},
                             {.typ = PUT_IMAGE,
                              .file = folder.file(name + "-image", picture(size)),
                              .format = IMG_TYPE_PNM_P5}});
        }
        return scan_to_job_put(store(), place, pages);
    }
    std::string picture_file(int slot) const
    {
        return store()->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot));
    }
    // The views can still be loading when the manager itself is done, so both must be idle at the
    // same time.
    void settle() const
    {
        EXPECT_TRUE(
            wait_until([this] { return !clv_img_mng_busy(manager) && !clv_img_mng_views_busy(manager); }));
    }
};

// The group and var of the entry are the end of the key default.persistent.barcode_3, under which
// value_of() looks; change them together.
inline constexpr char FORM[] = R"(
variable "kvn-cfg-t" "kvn-cfg-img-event";
item vbox "img_event_vbox" { top = 1;
    item cfg_box "form" {
        kvn_cfg = "kvn-cfg-img-event";
        signal_set_cfg = "signal-img-event-set-cfg"; signal_get_cfg = "signal-img-event-get-cfg";
        signal_changed = "signal-img-event-changed"; signal_length_ok = "signal-img-event-length-ok";
        signal_focus = "signal-img-event-focus"; signal_set_group0 = "signal-img-event-set-group0";
        signal_refresh = "signal-img-event-refresh";
        item cfg_entry "code" { var = "barcode_3"; label = "Code"; group = "persistent"; typ = "string"; }
    }
})";

// A job that asks for an index value of each page.
class indexed_pages : public image_manager
{
protected:
    indexed_pages()
    {
        // The base fixture has already opened the job. It is closed here and opened again once the
        // template and its scripts are in place.
        clv_img_mng_set_capture_path(manager, nullptr);
        const std::string job = folder / "job";
        kvn_cfg_set_active_template(job.c_str(), "default");
        folder.file("job/job/default/num-script", "function __func_user_page_indexe__ { }");
        folder.file("job/job/default/page-index-script", FORM);
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, job.c_str()));
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() == 7; }));
    }
    std::vector<GtkEntry *> entries() const // of all forms on show
    {
        std::vector<GtkEntry *> all;
        for (GtkWidget *const form : find_all(manager, clv_img_cmd_get_type()))
            for (GtkWidget *const entry : find_all(form, GTK_TYPE_ENTRY))
                if (gtk_widget_get_visible(gtk_widget_get_ancestor(form, clv_var_box_get_type())))
                    all.push_back(GTK_ENTRY(entry));
        return all;
    }
    // Reads the file of the page, not the entry on the screen: none when there is no readable
    // file, an empty string when the file lacks the value.
    std::string value_of(int slot) const
    {
        const auto values =
            kvn_cfg_read(store()->paths.file(IMG_FILE_KINDS[9], img_mng_gen_file_id(slot)).c_str());
        return values ? kvn_cfg_id_get_str(values->root, "default.persistent.barcode_3", "") : "none";
    }
    std::vector<std::string> values_of(std::initializer_list<int> slots) const
    {
        std::vector<std::string> all;
        for (const int slot : slots)
            all.push_back(value_of(slot));
        return all;
    }
};
