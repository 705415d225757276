/*
 * Lets Lua scripts and hotkey programs work on a job with three small pages shown in a real
 * window. Each script prints its results through a helper, and the test compares the whole printed
 * line, so the values have to be read in the order of the calls. Most functions give 0 for success
 * and 1 for a refusal, while others give a position, a count or a text. Where it matters, the
 * job's files are looked at too, since a change has to reach the disk or leave it untouched.
 */
#include "../dialog/user.h"
#include "../imgmng/job_folder.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "embedded/lua_kvn_thread.h"
#include "hotkeys/signal_hotkey_run.h"
#include "img-window/clv_img_mng.h"
#include "img-window/embedded_img_mng.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "script/script_signal.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// What users' scripts do with the pages of a job.

namespace
{

class page_functions : public testing::Test
{
protected:
    page_functions()
    {
        const auto store = img_store_open(folder / "job").store;
        // Page i is i pixels wide and one high, so a width tells which page a script has reached:
        // page 3 has the width 3.
        for (int i = 1; i <= 3; ++i) {
            const std::string file =
                folder.file("page.pnm", "P5 " + std::to_string(i) + " 1 255 " + std::string(size_t(i), 'x'));
            EXPECT_EQ(img_import(store, {.files = {file}}).pages, 1);
        }
        // Only page 1 gets index values, a text "code" and a number "count". They are written by
        // hand before the window opens the job.
        const std::string index = img_put_place(store->paths, PUT_CMD, "0000/0001");
        std::filesystem::create_directories(std::filesystem::path(index).parent_path());
        const auto values = kvn_cfg_new(index.c_str(), LOCK_MODE_NONE);
        kvn_cfg_id_set_str(values->root, "default.persistent.code", "A");
        kvn_cfg_id_set_int(values->root, "default.local.count", 4);
        EXPECT_EQ(kvn_cfg_write(*values), 0);
        kvn_cfg_set_active_template((folder / "job").c_str(), "default");
        folder.file("job/job/default/num-script", "function __func_image_name__ { }");

        kvn_script_signal_add(nullptr, this, nullptr, "signal-intern-dbg-msg", [this](const auto &call) {
            std::string one;
            call.read({msg_request::str("text", one)});
            printed += one;
            return 0;
        });
        gtk_window_set_default_size(GTK_WINDOW(window), 1000, 700);
        GtkWidget *const box = gtk_vbox_new(FALSE, 0);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
        gtk_box_pack_start(GTK_BOX(box), clv_status_new(), FALSE, TRUE, 0);
        gtk_widget_show_all(window);
        // The job is opened last, when its pages, index values and naming script are all on disk.
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    }
    ~page_functions() override
    {
        gtk_widget_destroy(window);
        kvn_script_signal_rem_obj(this);
    }

    // What the script prints, with a blank behind each value; and its error.
    std::string run(const std::string &script)
    {
        printed.clear();
        std::optional<std::string> error;
        // tostring is needed because print leaves out nil and true. select('#', ...) counts nil
        // values as well, and the inner brackets cut the result of select to one value.
        const auto runner = lua_kvn_thread_new(
            "local function say(...)\n"
            "  for i = 1, select('#', ...) do print(tostring((select(i, ...))) .. ' ') end\nend\n" +
                script,
            LUA_TEXT);
        EXPECT_EQ(lua_kvn_thread_exec(*runner, nullptr, [&](const std::string &text) { error = text; }),
                  LUA_STARTED);
        EXPECT_TRUE(wait_until([&] { return error.has_value(); }));
        // After a script that ended well the error is empty and only the printed text remains.
        return printed + error.value_or("not ended");
    }
    std::shared_ptr<img_store> store() const { return clv_img_mng_get_store(manager); }

    std::string printed;
    const temp_folder folder;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const manager = clv_img_mng_new(2, 1);
};

} // namespace

TEST_F(page_functions, walk_through_the_job)
{
    // The loop prints each page with its width, "1 1 2 2 3 3". Then there are 3 pages, position 2
    // is taken, and position 0 moves nothing and gives 2 again. The deletion gives 1 and leaves 2
    // pages.
    EXPECT_EQ(run("local p = _ImgMngFirstImage()\n"
                  "while p > 0 do say(p, _ImgMngGetImageInfoInt('image_width')) p = _ImgMngNextImage() end\n"
                  "say(_ImgMngIfImageAvail(), _ImgMngSetImagePos(2), _ImgMngSetImagePos(0))\n"
                  "say(_ImgMngDeleteImage(0), _ImgMngIfImageAvail(), _ImgMngGetImagePos())"),
              "1 1 2 2 3 3 3 2 2 1 2 2 ");
}

TEST_F(page_functions, set_what_the_operator_could_type)
{
    // A number for the text field "code" gives 0 but leaves "B" in place. An unknown name is read
    // as 0 or as an empty text.
    EXPECT_EQ(run("_ImgMngSetImagePos(1)\n"
                  "say(_ImgMngSetImageInfoStr('user_name', 'Anna'), _ImgMngGetImageInfoStr('user_name'))\n"
                  "say(_ImgMngSetPageIndexStr('code', 'B'), _ImgMngGetPageIndexStr('code'))\n"
                  "say(_ImgMngSetPageIndexInt('count', 7), _ImgMngGetPageIndexInt('count'))\n"
                  "say(_ImgMngSetPageIndexInt('code', 7), _ImgMngGetPageIndexStr('code'))\n"
                  "say(_ImgMngGetPageIndexInt('none'), '<' .. _ImgMngGetPageIndexStr('none') .. '>')"),
              "0 Anna 0 B 0 7 0 B 0 <> ");
    EXPECT_EQ(img_page_get_texts(*store(), 1).user_name, "Anna");
    // The name given to page 1 must not spread; page 2 still has the one from its file, page.pnm.
    EXPECT_EQ(img_page_get_texts(*store(), 2).user_name, "page");
    // Refused are a value that is read only, a name that does not exist, and a number too large
    // for 32 bits.
    for (const char *const change :
         {"_ImgMngSetImageInfoInt('image_width', 9)", "_ImgMngSetPageIndexStr('none', 'x')",
          "_ImgMngSetPageIndexInt('count', 1 << 40)"}) {
        std::string told;
        user reads([&](GtkWidget *message) {
            for (GtkWidget *const label : find_all(message, GTK_TYPE_LABEL))
                told += gtk_label_get_text(GTK_LABEL(label));
            press(message, GDK_KEY_Return);
        });
        EXPECT_EQ(run(std::string("say(") + change + ")"), "1 ");
        EXPECT_THAT(told, HasSubstr("read only or unknown"));
    }
    // None of the refused changes may leave a trace: the width is still 1 and the count still 7.
    EXPECT_EQ(run("say(_ImgMngGetImageInfoInt('image_width'), _ImgMngGetPageIndexInt('count'))"), "1 7 ");
}

TEST_F(page_functions, give_a_page_another_picture)
{
    const std::string file = store()->paths.file(IMAGE_FILE, "0000/0002"), before = read_text(file);
    // Without a begin there is no file to write to and the commit gives 1. The first begin gives
    // 0, a second one 1. A commit with nothing written gives 1 but leaves the work open, so the
    // script can go on to write its picture. It lands on page 2, where the work began, although
    // page 3 is current by then.
    EXPECT_EQ(run("_ImgMngSetImagePos(2) say(_VrGetDstImageFile(), _VrCommit(), _VrBegin(), _VrBegin())\n"
                  "say(_VrCommit())\n"
                  "assert(_VrGetSrcImageFile():match('images/0000/0002$'))\n"
                  "_ImgMngSetImagePos(3)\n" // as the operator may do meanwhile
                  "local f = io.open(_VrGetDstImageFile(), 'w') f:write('P5 5 1 255 yyyyy') f:close()\n"
                  "say(_VrCommit(), _VrGetDstImageFile(), _ImgMngSetImagePos(2))\n"
                  "say(_ImgMngGetImageInfoInt('image_width'), _ImgMngGetImageInfoInt('preview_width'))\n"
                  "say(_ImgMngGetImageInfoStr('user_name'))"),
              "nil 1 0 1 1 0 nil 2 5 5 page ");
    // The script wrote a PNM picture, but the job keeps it as a TIFF, so it was converted on
    // commit.
    EXPECT_EQ(clv_read_img_format(file.c_str()), IMG_TYPE_TIFF64);
    // The former picture stays beside the new one under the ending "-00", from which an undo can
    // bring it back.
    EXPECT_EQ(read_text(file + "-00"), before);
    EXPECT_EQ(store()->entry(3).version, 0);
    // The script ends with its work still open. That must not block the next one, whose begin
    // gives 0 again. Only the first two characters are compared, as the error text follows them.
    EXPECT_EQ(run("say(_VrBegin()) error('left open')").substr(0, 2), "0 ");
    EXPECT_EQ(run("say(_VrBegin(), _VrAbort(), _VrUndo(), _ImgMngGetImageInfoInt('image_width'))"),
              "0 0 0 2 ");
    // The undo has to restore the same bytes, not merely a picture of the same size.
    EXPECT_EQ(read_text(file), before);
}

TEST_F(page_functions, turn_cut_import_and_duplicate)
{
    const std::string picture = folder.file("more.pnm", "P5 6 3 255 " + std::string(18, 'z'));
    // The second import gives 1, as the first has used up the list. 90.7 degrees turn the page by
    // 90, so 6 by 3 becomes 3 by 6, and the rectangle then cuts the height to 4. Undoing all takes
    // back both the cut and the turn, which gives the width 6 again. The saved mask can still be
    // restored, and the copy makes 5 pages.
    EXPECT_EQ(run("_ImgMngImportClr() _ImgMngImportAddImage('" + picture +
                  "')\n"
                  "say(_ImgMngImportImages(1), _ImgMngImportImages(0), _ImgMngGetImagePos())\n"
                  "say(_ImgMngRotateImage(90.7), _ImgMngGetImageInfoInt('image_width'))\n"
                  "say(_MaskClear(), _MaskRectangle('part', 0, 1, 3, 4), _MaskSave('cut'), _VrConfirm())\n"
                  "say(_ImgMngGetImageInfoInt('image_height'), _VrUndoAll())\n"
                  "say(_ImgMngGetImageInfoInt('image_width'), _MaskClear(), _MaskRestore('cut', 1))\n"
                  "say(_ImgMngDuplicateImage(), _ImgMngIfImageAvail())\n"
                  "say(_ImgMngSetWindowCount(3, 2), _ImgMngSetDisplayPreview(), _ImgMngSetDisplayImage())"),
              "0 1 4 0 3 0 0 0 0 4 0 6 0 0 0 5 0 0 0 ");
    EXPECT_FALSE(std::filesystem::exists(picture)) << "it was moved";
    // The window may see that the file is missing, too, even while the user is being told.
    const guint reader = g_timeout_add(
        10,
        [](gpointer) -> gboolean {
            g_autoptr(GList) windows = gtk_window_list_toplevels();
            for (GList *each = windows; each; each = each->next)
                if (gtk_widget_get_mapped(GTK_WIDGET(each->data)) &&
                    clv_status_is_msg(GTK_WIDGET(each->data))) {
                    press(GTK_WIDGET(each->data), GDK_KEY_Escape);
                    // The key may destroy windows that come later in the list, and the list holds
                    // no references to them, so only one message is closed at each tick.
                    break;
                }
            // The timer goes on, as several messages may come; it is removed by hand below.
            return TRUE;
        },
        nullptr);
    // Without its picture the page cannot be cut, and once the preview is gone too it cannot be
    // copied; the count stays at 5. The brackets around gsub drop its second result, the number of
    // replacements.
    EXPECT_EQ(run("say(_MaskClear(), _MaskRectangle('part', 0, 1, 3, 4)) local f = _ImgMngGetImageFile() "
                  "os.remove(f)\n"
                  "say(_VrConfirm()) os.remove((f:gsub('/images/', '/previews/')))\n"
                  "say(_ImgMngDuplicateImage(), _ImgMngIfImageAvail())"),
              "0 0 5 1 5 ")
        << "nothing was made";
    g_source_remove(reader);
}

// Whoever is told 0 deletes the files.
TEST_F(page_functions, scripts_that_import_at_once_have_their_own_files)
{
    constexpr int SCRIPTS = 4, FILES = 5;
    // The runners are kept here so that all four scripts can run side by side until the last has
    // ended.
    std::vector<std::shared_ptr<lua_kvn_thread>> runners;
    std::vector<std::string> errors;
    for (int i = 0; i < SCRIPTS; ++i) {
        std::string script = "_ImgMngImportClr()";
        for (int file = 0; file < FILES; ++file)
            script += " _ImgMngImportAddImage('" +
                      folder.file(std::to_string(i * FILES + file) + ".pnm", "P5 2 1 255 xx") + "')";
        // The result is sent back as an error, since the end callback receives no other text.
        runners.push_back(lua_kvn_thread_new(script + " error('gave ' .. _ImgMngImportImages(1))", LUA_TEXT));
        EXPECT_EQ(lua_kvn_thread_exec(*runners.back(), nullptr,
                                      [&](const std::string &text) { errors.push_back(text); }),
                  LUA_STARTED);
    }
    EXPECT_TRUE(wait_until([&] { return errors.size() == SCRIPTS; }));
    EXPECT_THAT(errors, testing::Each(HasSubstr("gave 0")));
    // The 3 pages of the job and 4 times 5 new ones make 23. With a list shared by all scripts,
    // one script's clearing could drop the files of another.
    EXPECT_EQ(clv_img_mng_images_avail(manager), 3 + SCRIPTS * FILES);

    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    const std::string picture = folder.file("whole.pnm", "P5 2 1 255 xx"),
                      text = folder.file("text.txt", "no picture");
    // The text file makes the first import fail although the other file is a picture. The second
    // call finds the list empty.
    EXPECT_EQ(run("_ImgMngImportAddImage('" + picture + "') _ImgMngImportAddImage('" + text +
                  "') say(_ImgMngImportImages(1), _ImgMngImportImages(1))"),
              "1 1 ")
        << "not all of them; none";
}

// A signal for each step: none of them waits for the page that they are making.
TEST_F(page_functions, pages_can_be_put_by_scripts_and_hotkey_programs)
{
    const std::string file = folder.file("new.pnm", "P5 2 1 255 xx"),
                      put = "file=" + file + "&format=2&action=2";
    // The same five steps are sent once from Lua and once as a hotkey program. All four put-data
    // steps name one file, so action=2 has to leave it where it is.
    const std::pair<const char *, std::string> steps[] = {{"begin", ""},
                                                          {"new-image", "format=2"},
                                                          {"put-data", put + "&typ=2"},
                                                          {"put-data", put + "&typ=3"},
                                                          {"commit", ""}};
    std::string script, program;
    for (const auto &[step, message] : steps) {
        script += std::string("_ScriptSignalSend('', 'signal-img-mng-") + step + "', '" + message + "')\n";
        program += std::string("signal \"signal-img-mng-") + step + "\" \"" + message + "\"; ";
    }
    EXPECT_EQ(run(script), "");
    EXPECT_EQ(clv_img_mng_images_avail(manager), 4);
    EXPECT_EQ(signal_hotkey_execute_str(program.c_str()), 0);
    // The call above only starts the program, so its end has to be awaited before the pages are
    // counted.
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_HOTKEY); }));
    EXPECT_EQ(clv_img_mng_images_avail(manager), 5);

    // Each entry completes the message with a file name and an action: first a file that is not
    // there, then two unknown actions for a file that is.
    for (const char *const wrong : {"missing&action=1", "new.pnm&action=0", "new.pnm&action=100"}) {
        for (const char *const step : {"signal-img-mng-begin", "signal-img-mng-new-image"})
            EXPECT_EQ(kvn_script_signal_send(step), 0);
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-put-data", ("typ=3&file=" + folder / wrong).c_str()),
                  1);
        // The failed commit also has to end the work, or the begin of the next round would not
        // give 0.
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-commit"), 1);
        EXPECT_EQ(clv_img_mng_images_avail(manager), 5) << "no page without a picture";
    }

    // The stop comes between the new page and its commit, so there is nothing left to commit.
    for (const char *const step : {"signal-img-mng-begin", "signal-img-mng-new-image", "signal-stop"})
        EXPECT_EQ(kvn_script_signal_send(step), 0);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-commit"), 1) << "the page is not there";
}

TEST_F(page_functions, a_program_that_ends_before_its_commit_leaves_nobody_waiting)
{
    // Both flags have to be gone: the one for a page being put and the one for a running hotkey
    // program.
    const auto is_free = [] { return !(activities() & (ACTIVE_PUTTING | ACTIVE_HOTKEY)); };
    // _ScriptSignalSend gives two values, here nil and the result of the signal, and as the last
    // argument it hands both to say. The begin gives 0, the put without a file 1, and then the
    // error text follows.
    EXPECT_THAT(run("say(_ScriptSignalSend('', 'signal-img-mng-begin', ''))\n"
                    "say(_ScriptSignalSend('', 'signal-img-mng-put-data', 'file=gone')) error('mine')"),
                testing::StartsWith("nil 0 nil 1 script"));
    EXPECT_TRUE(wait_until(is_free));
    EXPECT_EQ(signal_hotkey_execute_str("signal \"signal-img-mng-begin\";"), 0);
    EXPECT_TRUE(wait_until(is_free));
    // Sent by no script or program, this begin has no end to be tied to, so the work stays open
    // until the abort.
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-begin"), 0);
    EXPECT_FALSE(is_free()) << "a person may take his time";
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-abort"), 0);
    EXPECT_EQ(clv_img_mng_images_avail(manager), 3);
}

TEST_F(page_functions, an_earlier_stop_does_not_reach_them)
{
    // Nothing is running yet, so this stop must not be kept for the script that follows.
    kvn_script_signal_send("signal-stop");
    EXPECT_EQ(
        run("say(_ImgMngSetImagePos(3), _ImgMngRotateImage(90), _ImgMngGetImageInfoInt('image_width'))"),
        "3 0 1 ");
}

// No fixture here, so there is neither a window nor a job. The functions are called directly and
// have to return at once instead of waiting for an answer.
TEST(page_functions_alone, give_1_or_no_text)
{
    // Each of the three calls is to give 1, which makes the sum 3.
    EXPECT_EQ(ImgMngFirstImage() + ImgMngIfImageAvail() + ImgMngDeleteImage(0), 3);
    EXPECT_EQ(ImgMngGetImageFile(), "");
    EXPECT_EQ(ImgMngGetImageInfoStr("user_name"), std::nullopt);
}
