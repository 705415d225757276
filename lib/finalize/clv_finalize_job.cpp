/*
 * Turns the wish to finalize or delete a job into a request file for a queue. A request_writer
 * opens and checks the job, runs its naming script to learn where the files will go, asks the user
 * about what is already there, and writes the file; a mere deletion skips the script and its
 * questions. The steps fill `request_` for one another, so their order matters. A step that gives
 * up throws `refused`, which run() turns into the result of the public functions. Questions about
 * drawings, directories, files and signing go through the callbacks in `talk`.
 */
#include "finalize/clv_finalize_job.h"

#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_marker.h"
#include "finalize/finalize_pages.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_page.h"
#include "imgmng/img_position.h"
#include "imgmng/img_zones.h"
#include "job/job_list.h"
#include "naming/name_image_info.h"
#include "naming/name_job.h"
#include "naming/name_sym_cfg.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "users/modes.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <glib.h>
#include <iterator>

namespace
{

// Its callbacks may be missing. Without `directories_exist` or `files_exist` the answer counts as
// ANSWER_CANCEL, and without `pages_drawn` a job with open drawings is refused, while a missing
// `signing` or `ocr_missing` just skips that check. `apply_drawing` is called untested, so it has
// to be set wherever `pages_drawn` is.
finalize_talk talk;

// Ends a request on its way.
struct refused {
    // What run() returns. It is thrown without refuse() where an answer or a wait that was broken
    // off ends the request, with no message from here.
    int result;
};

[[noreturn]] void refuse(const char *text, int result = FINALIZE_JOB_FAILED)
{
    user_message(text);
    throw refused{result};
}

[[noreturn]] void refuse_since(const std::string &text, const std::string &error)
{
    refuse((text + (error.empty() ? "" : "\n\n" + error)).c_str());
}

// Compares the paths as clv_path_to_unix gives them and keeps the first of each in its place: {A,
// B} and {B, C} become {A, B, C}. The order counts, as run_script() takes the time from the disk
// of the first path.
std::vector<std::string> distinct(const std::vector<std::string> &first,
                                  const std::vector<std::string> &more = {})
{
    std::vector<std::string> paths;
    for (const auto *list : {&first, &more})
        for (const std::string &each : *list)
            if (std::string path = clv_path_to_unix(each); std::ranges::find(paths, path) == paths.end())
                paths.push_back(std::move(path));
    return paths;
}

// `emptied_for`: the capture directory of the job that the directories are emptied for; null: they stay.
void check_paths(const std::vector<std::string> &paths, const std::string *emptied_for = nullptr)
{
    // All bad paths are gathered before the refusal, so that one message names them all.
    std::string failing;
    for (const std::string &path : paths)
        if (int error = emptied_for ? finalize_check_empty_path(path, *emptied_for)
                                    : finalize_check_finalize_path(path.c_str()))
            failing += std::string(finalize_err_str(error)) + ": " + path + "\n";
    if (!failing.empty())
        refuse(failing.c_str(), FINALIZE_JOB_EDIT);
}

// The windows live on while a disk is waited for, which may have to wake up.
void check_disks(const std::vector<std::string> &folders)
{
    constexpr std::chrono::milliseconds AT_ONCE{200}, LONGEST{20'000};
    for (const std::string &folder : folders) {
        // Two tries: 200 ms directly, and only if the disk stays silent up to 20 seconds within
        // user_wait. An empty text means that it has answered, and only then is disk_missing()
        // asked.
        std::string trouble = disk_silent(folder, AT_ONCE);
        if (!trouble.empty())
            user_wait([&](const std::stop_token &stop) { trouble = disk_silent(folder, LONGEST, stop); });
        if (trouble.empty())
            trouble = disk_missing(folder);
        if (!trouble.empty())
            refuse(trouble.c_str());
    }
}

[[noreturn]] void refuse_path(const std::string &path)
{
    std::string text = lang_get_string("finalize", "Error create path %IMAGE_PATH%");
    constexpr std::string_view NAME = "%IMAGE_PATH%";
    // A translation without the placeholder is shown as it stands, without the path.
    if (size_t at = text.find(NAME); at != text.npos)
        text.replace(at, NAME.size(), path);
    refuse(text.c_str());
}

void check_rights(const std::vector<std::string> &folders)
{
    for (const std::string &folder : folders)
        if (!(clv_access(existing_dir(folder).c_str()) & CLV_WRITE)) // such as a colleague's private one
            refuse_path(folder);
}

std::string value_of(const std::string &job_files_path, const std::string &variable)
{
    std::shared_ptr<kvn_cfg> index;
    if (kvn_cfg_read_whole(gen_path({job_files_path, "job-index"}), index) == 0)
        for (const std::string &id : {"NameVariables." + variable, variable})
            if (const kvn_cfg_item *value = kvn_cfg_search_item(index->root, id))
                return name_cfg_text(*value);
    return {};
}

// That have come since it had changed so often.
bool has_new_pages(file_list &list, int changes)
{
    return file_list_foreach(list, 0, [changes](int, const std::string &data) {
               // The sign does not count: with `changes` 5, a page with 7 or -7 is new, one with 5
               // or -5 is not.
               return std::abs(img_list_record<img_list_entry>(data).brought_by) > changes;
           }) != 0;
}

// One request from its checks to its file.
class request_writer
{
public:
    request_writer(const char *job_file, int mode, int images, int flags, const job_row *asked)
        : asked_(asked)
    {
        request_.job_file = job_file ? job_file : "";
        request_.mode = mode;
        request_.images = images;
        request_.flags = flags;
    }

    // `no_checks` drops the questions about OCR, directories, files and signing and lets the
    // directories be emptied; `merge` drops them too, but adds to what is there. Drawings that are
    // not applied yet are asked about in either case.
    int run(bool no_checks, bool merge)
    {
        try {
            open_job();
            if (request_.mode != DELETE_ONLY)
                run_script(no_checks, merge);
            return write();
        } catch (const refused &reason) {
            return reason.result;
        }
    }

private:
    void open_job()
    {
        auto job = kvn_sym_open(request_.job_file.c_str(), LOCK_MODE_WRITE);
        if (!job || job->error || !clv_exists(request_.job_file.c_str()))
            refuse(lang_get_string("finalize", "Error open job file"));
        request_.capture_path = job_place_of(request_.job_file).capture;
        if (request_.capture_path.empty())
            refuse(lang_get_string("finalize", "Error get JOB_PATH"));
        request_.job_id = clv_del_file_ext(clv_split_path_file(request_.job_file).file);
        if (!finalize_job_id_valid(request_.job_id))
            refuse(lang_get_string("finalize", "Error open job file"));
        file_lock theirs; // until what they have begun is put back
        check_queue(theirs);
        // Only after check_queue(), which refuses while the earlier request is still being worked
        // on; its files must not be put back under it.
        if (request_.mode != DELETE_ONLY)
            finalize_put_back(request_.job_id, request_.capture_path);
        const bool marked = request_.images == MARKED_IMAGES || request_.images == MARKED_IMAGES_NORMAL;
        // A job without pages can still be deleted, so DELETE_ONLY skips this test.
        if (request_.mode != DELETE_ONLY && !finalize_has_pages(request_.capture_path, request_.images))
            refuse(marked ? lang_get_string("finalize", "No page is marked, so there is nothing to finalize.")
                          : lang_get_string("finalize", "The job has no pages to finalize."));
        if (request_.mode != FINALIZE_JOB)
            check_paths({request_.capture_path}); // it will be deleted
        request_.earlier = finalize_own_requests(request_.capture_path);
        job_files_ = kvn_cfg_gen_job_files_path(request_.capture_path.c_str());
        // A deletion does without the job's name and files. To finalize needs them, as the naming
        // script lies among them.
        if (!job_files_.empty())
            request_.job_name = value_of(job_files_, "job_name");
        else if (request_.mode != DELETE_ONLY) {
            LogPrint(LOG_TIME, "clv_finalize_job: ERROR no job files in >%s<\n",
                     request_.capture_path.c_str());
            refuse(lang_get_string("finalize", "Error open job file"));
        }
    }

    // `theirs`: the turn of a colleague whose request ours takes the place of.
    void check_queue(file_lock &theirs) const
    {
        // finalize_is_left() is asked only about a running request, so `theirs` stays free in
        // other cases. write() relies on that when it decides whether to remove the old marker.
        if (finalize_get_status(request_.job_id) == FINALIZE_STATUS_RUNNING &&
            !finalize_is_left(request_.job_id, theirs))
            refuse(lang_get_string("finalize", "INFO: finalize job exist"), FINALIZE_JOB_QUEUED);
    }

    // Left behind when the program ended in the middle of its work. The finished files would lack them.
    void finish_pages() const
    {
        if (img_zones_waiting(request_.capture_path).empty())
            return;
        const std::string error = talk.read_zones ? talk.read_zones(request_.capture_path) : "";
        // The list is read again, since it alone decides. The error text is an addition: with no
        // page left it is dropped, and with 3 left the job is refused even if there is no error.
        if (const size_t left = img_zones_waiting(request_.capture_path).size())
            refuse_since(
                clv_strdup_printf(lang_get_string_fmt("finalize",
                                                      "The job is not finalized: bar codes and texts of "
                                                      "its pages are still to be read (%d). Open the job, "
                                                      "and they are read."),
                                  static_cast<int>(left)),
                error);
    }

    // What the screen shows is what leaves, or somebody has said that it shall not.
    void apply_drawing()
    {
        // Used twice, before the question and after the changes are applied. If user_wait returns
        // false, the list may be incomplete, so the request ends instead of going on with it.
        const auto find = [this] {
            finalize_drawn drawn;
            if (!user_wait([&](const std::stop_token &stop) { // many pages on a slow disk
                    drawn = finalize_drawn_pages(request_.capture_path, request_.images, stop);
                }))
                throw refused{FINALIZE_JOB_FAILED};
            return drawn;
        };
        const auto name = [](const char *text, const finalize_drawn &pages) {
            std::string told = clv_strdup_printf(text, img_positions_text(pages.positions).c_str());
            if (!pages.unknown.empty())
                told +=
                    "\n\n" +
                    clv_strdup_printf(
                        lang_get_string_fmt(
                            "finalize",
                            "What is drawn on these pages is locked or damaged, and cannot be applied: %s"),
                        img_positions_text(pages.unknown).c_str());
            return told;
        };
        const char *const refusal = lang_get_string_fmt(
            "finalize",
            "The job is not finalized: what is drawn on these pages is not in their pictures yet: "
            "%s. Choose \"Apply changes\" there, or remove it.");
        const finalize_drawn drawn = find();
        if (drawn.slots.empty())
            return;
        const std::string why = name(refusal, drawn);
        // The order matters: keep() is reached only where a question could otherwise be asked.
        if (global_prop.no_ask || !talk.pages_drawn ||
            user_messages_kept::keep(why.c_str())) // nobody answers
            refuse(why.c_str());
        const char *const question = lang_get_string_fmt(
            "finalize",
            "What is drawn on these pages is not in their pictures yet: %s\n\nShall it be applied "
            "first? Otherwise the files show the pages without it, and what it covers can be "
            "read.");
        const finalize_answer answer = talk.pages_drawn(name(question, drawn));
        if (answer == ANSWER_LEAVE_OUT) {
            request_.without_drawing = static_cast<int>(drawn.slots.size());
            return;
        }
        if (answer != ANSWER_APPLY)
            throw refused{FINALIZE_JOB_FAILED};
        // Success is judged by a second search and not by `error`, which only goes into the
        // message if something is left.
        const std::string error = talk.apply_drawing(request_.capture_path, drawn.slots);
        if (const finalize_drawn left = find(); !left.slots.empty())
            refuse_since(name(refusal, left), error);
    }

    void run_script(bool no_checks, bool merge)
    {
        finish_pages();
        check_disks({value_of(job_files_, "finalize_path")});
        apply_drawing();
        const std::string global_vars = KVN_ENV.file_global_vars;
        // Without such a file the job goes on as it is, but a copy that fails ends the request. It
        // is done before the naming script is opened for the same capture directory.
        if (clv_exists(global_vars.c_str()) &&
            clv_copy_file(global_vars.c_str(),
                          gen_path({request_.capture_path, "job", "global-vars"}).c_str()))
            refuse(lang_get_string("finalize", "Error copy global varibles."));

        const std::string path = gen_path({job_files_, "num-script"});
        auto [error, script] = name_init_script(
            path.c_str(), {.capture_path = request_.capture_path.c_str(), .asks_disk = true});
        if (error)
            refuse(lang_get_string("finalize", "Error init name script"));
        script_ = script;
        const bool ask = !no_checks && !merge && !global_prop.no_ask;
        if (ask)
            check_ocr();
        // Before the functions below run, so that they find the first page set. A list that cannot
        // be opened is passed over.
        if (const auto pages = file_list_open(kvn_gen_file_list_path(request_.capture_path.c_str()).c_str()))
            name_set_first_page(*script_, *pages);
        // A job need not define them all, as exec() passes over a missing one. The lists of paths
        // and files that are read further down come from these runs.
        for (const char *function : {"__func_image_path__", "__format_init__", "__custom_format_init__",
                                     "__func_generate_path_check_list__", "__func_generate_file_check_list__",
                                     "__func_generate_multi_page_names__"})
            exec(function);

        // Without questions, no_checks gives `del_dst_dir` true and `only_own` false, while merge
        // or no_ask alone gives false and true. With questions both start as false, and
        // check_directories() may still set `del_dst_dir` or `merge`.
        request_.del_dst_dir = no_checks;
        request_.merge = merge;
        request_.only_own = !no_checks && !ask;
        request_.dst_paths = distinct(script_->path_check_list, script_->path_create_list);
        // Before the rights and the time are asked for, since both touch the folders and would
        // block on a disk that has to wake up.
        check_disks(request_.dst_paths);
        check_rights(request_.dst_paths);
        // Taken from the disk of the first destination, while `create_time` comes from the clock
        // of this computer. It has to be in `request_` before the checks, which pass that on to
        // finalize_find() and finalize_maker_of().
        const std::timespec now =
            finalize_disk_time(request_.dst_paths.empty() ? "/" : request_.dst_paths.front());
        request_.asked = static_cast<int>(now.tv_sec);
        request_.asked_nanoseconds = static_cast<int>(now.tv_nsec);
        if (ask) {
            check_directories();
            check_files();
            check_signing();
        }
        // Reached with no_checks and after the answer "Delete". Only here is it settled that
        // directories will be emptied, so they are tested by the rule for that, which
        // check_directories() did not apply.
        if (request_.del_dst_dir)
            check_paths(distinct(script_->path_check_list), &request_.capture_path);
    }

    bool has(const char *function) const { return name_symtab_get(script_->symtab, function) != nullptr; }

    void exec(const char *function)
    {
        if (!has(function))
            return;
        name_exec_script(*script_, function);
        if (script_->error)
            refuse(lang_get_string("finalize", "Error init name script"));
    }

    void check_ocr()
    {
        if (!has("__func_check_options__"))
            return;
        name_exec_script(*script_, "__func_check_options__");
        // Unlike in exec(), an error here does not end the request; the check is left out.
        if (script_->error || !talk.ocr_missing)
            return;
        for (bool pages : {false, true}) {
            const name_sym *wanted = name_symtab_get(script_->symtab, pages ? "__var_tesseract_mpage_check__"
                                                                            : "__var_tesseract_check__");
            if (wanted && wanted->value.number && talk.ocr_missing(pages))
                throw refused{FINALIZE_JOB_FAILED};
        }
    }

    void check_directories()
    {
        const std::vector<std::string> all = distinct(script_->path_check_list);
        check_paths(all);
        // Those in which something may be lost. "Delete" means what earlier jobs have left there; where the
        // search for it would keep the user waiting, he reads the directories.
        std::vector<std::string> existing, earlier;
        bool is_complete = true;
        // One limit for all directories together, not for each: if the first takes up the 300 ms,
        // the search of the later ones may be cut short.
        const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        for (const std::string &path : all)
            if (clv_exists(path.c_str())) {
                const finalize_found found = finalize_find(path, request_, until);
                earlier.insert(earlier.end(), found.earlier.begin(), found.earlier.end());
                is_complete &= found.is_complete;
                // A directory goes unmentioned only if its search was complete and found neither
                // earlier files nor unknown ones.
                if (!found.is_complete || found.has_unknown || !found.earlier.empty())
                    existing.push_back(path);
            } else if (cre_dir(nullptr, path.c_str()) != CRE_DIR_OK) {
                refuse_path(path);
            }
        if (existing.empty())
            return;
        std::ranges::sort(earlier);
        // After a search that was cut short, the earlier files are not all known, so the list
        // names the directories instead. If only B of A and B was cut short, A is still named as a
        // whole, provided something was found in it.
        earlier = is_complete ? distinct(earlier) : existing;
        switch (talk.directories_exist ? talk.directories_exist(existing, earlier, can_merge())
                                       : ANSWER_CANCEL) {
        // With nothing from earlier jobs in the list, "Delete" empties nothing and check_files()
        // still asks about files in the way. "Overwrite" empties nothing either, but lets files
        // with MAKER_NAMED pass may_go() without a second question.
        case ANSWER_DELETE: is_answered_ = request_.del_dst_dir = !earlier.empty(); break;
        case ANSWER_OVERWRITE: is_answered_ = true; break;
        case ANSWER_MERGE: request_.merge = true; break;
        case ANSWER_EDIT: throw refused{FINALIZE_JOB_EDIT};
        default: throw refused{FINALIZE_JOB_FAILED};
        }
    }

    // What has the name of a new file would end a job that only adds. Where there is one of the first page,
    // the others are there, too.
    bool can_merge()
    {
        // Kept aside because the functions below run again for a single page and may change the
        // list. check_files() needs the list of the documents, which std::exchange puts back.
        const std::vector<std::string> documents = script_->file_check_list;
        std::string first;
        if (const auto pages = file_list_open(kvn_gen_file_list_path(request_.capture_path.c_str()).c_str()))
            file_list_foreach(*pages, 0, [&first](int, const std::string &data) {
                const auto page = img_list_record<img_list_entry>(data);
                if (page.flags & IMAGE_PRESENT)
                    first = img_list_text(page.image);
                // 1 as soon as a name is found, so that the first page with IMAGE_PRESENT counts.
                return first.empty() ? 0 : 1;
            });
        if (!first.empty())
            name_get_image_info(*script_, first.c_str(), request_.job_id.c_str());
        for (const char *function : {"__func_generate_display_names__", "__func_generate_file_check_list__"})
            exec(function);
        return std::ranges::none_of(std::exchange(script_->file_check_list, documents),
                                    [](const std::string &file) { return clv_exists(file.c_str()); });
    }

    // One that the question about the directories has listed.
    bool may_go(const std::string &file) const
    {
        return is_answered_ && finalize_maker_of(file, request_) == MAKER_NAMED;
    }

    void check_files()
    {
        std::vector<std::string> existing;
        for (const std::string &path : distinct(script_->file_check_list))
            if (clv_exists(path.c_str()))
                existing.push_back(path);
        // Before those that may go are taken out of the list, so that they have to pass the test
        // as well.
        check_paths(existing);
        std::erase_if(existing, [this](const std::string &path) { return may_go(path); });
        if (existing.empty())
            return;
        std::vector<std::string> others;
        std::ranges::copy_if(existing, std::back_inserter(others), [this](const std::string &path) {
            return finalize_maker_of(path, request_) == MAKER_ANOTHER;
        });
        // If this is true, "Overwrite" is not accepted below. Say three files exist and one of
        // them is MAKER_ANOTHER: the question names that one alone, and the request ends whatever
        // the answer is. With no such file and no merge it names all three, and "Overwrite" goes
        // on.
        const bool stay = request_.merge || !others.empty();
        const finalize_answer answer =
            talk.files_exist ? talk.files_exist(others.empty() ? existing : others, stay) : ANSWER_CANCEL;
        if (answer == ANSWER_EDIT)
            throw refused{FINALIZE_JOB_EDIT};
        if (answer != ANSWER_OVERWRITE || stay)
            throw refused{FINALIZE_JOB_FAILED};
    }

    void check_signing()
    {
        const std::string path = gen_path({job_files_, "jsign-pdf"});
        std::shared_ptr<kvn_cfg> settings;
        // The user is asked only if the settings can be read and signing is switched on in them.
        // In other cases the request goes on without a question.
        if (talk.signing && kvn_cfg_read_whole(path, settings) == 0 &&
            kvn_cfg_id_get_int(settings->root, "JSignPDF.jsign_pdf_active", 0) && !talk.signing(path))
            throw refused{FINALIZE_JOB_FAILED};
    }

    int write()
    {
        // While the user read the questions, others may have asked for the same, or deleted it.
        file_lock theirs;
        check_queue(theirs);
        if (!clv_exists(request_.job_file.c_str()))
            refuse(lang_get_string("finalize", "The job has been deleted meanwhile."));
        const std::string file = finalize_marker_file(request_.job_id, MARKER_NEW);
        request_.create_time = static_cast<int>(time(nullptr));
        if (request_.mode == DELETE_ONLY) // the user has seen those pages, and no later ones
            if (const auto list =
                    file_list_open(kvn_gen_file_list_path(request_.capture_path.c_str()).c_str())) {
                // The request carries the state of the pages at this moment, `asked_` the one that
                // the user decided on. If pages have come in between, the deletion is refused, or
                // they would go unseen. Without `asked_` there is nothing to compare.
                request_.changes = img_page_changes(
                    request_.capture_path, img_list_record<img_list_head>(file_list_get_head_data(*list)));
                if (asked_ && has_new_pages(*list, asked_->changes))
                    refuse(finalize_err_str(FINALIZE_ERR_CHANGED));
            }
        request_.finalize_user = g_get_user_name();
        request_.kvn_finalize_user = modes_get_user();
        // Written in full under another name and then renamed, so that a queue does not find half
        // a request under the real one.
        const std::string temporary = file + "-tmp";
        if (finalize_request_write(temporary, request_) != 0)
            refuse(lang_get_string("finalize", "ERROR: open finalize tmp file"));

        // What an earlier request left to be executed is not what is asked for now. It goes before a queue
        // can see the new one.
        finalize_give_up(request_.job_id, request_.capture_path);
        if (theirs.held())
            finalize_marker_remove(request_.job_id);
        if (clv_rename(temporary.c_str(), file.c_str()) != 0) {
            clv_unlink(temporary.c_str());
            refuse(lang_get_string("finalize", "ERROR: open finalize file"), FINALIZE_JOB_REFUSED);
        }
        if (talk.requested)
            talk.requested(request_);
        // check_queue() refuses with the same value: either way there is a request for this job.
        return FINALIZE_JOB_QUEUED;
    }

    const job_row *const asked_; // as the user was asked whether it goes; null: he was not
    finalize_job_request request_;
    std::string job_files_;
    std::shared_ptr<name_script> script_;
    bool is_answered_ = false; // the old files of the job's directories may go
};

bool allowed(bool is)
{
    if (!is)
        user_message(lang_get_string("finalize", "Finalize and Delete job is disabled"));
    return is;
}

int request(const char *job_file, int mode, int images, int flags, bool no_checks, bool merge = false,
            const job_row *asked = nullptr)
{
    const modes_guard guard;
    if (!allowed(modes_check_login("EnableFinalize")))
        return FINALIZE_JOB_REFUSED;
    return request_writer(job_file, mode, images, flags, asked).run(no_checks, merge);
}

// `one` and `many` take the job's name and the number of its pages.
std::string with_pages(const job_row &job, const char *one, const char *many)
{
    return clv_strdup_printf(job.images == 1 ? one : many, clv_str_valid(job.name).c_str(), job.images);
}

// One with which the job's pages go. An empty question is not asked.
int request_deletion(const char *job_file, int mode, int flags, const std::string &question,
                     const std::function<bool()> &leave, const job_row *asked = nullptr)
{
    // A "No" is reported as FINALIZE_JOB_REFUSED for a mere deletion, else as FINALIZE_JOB_FAILED.
    // `leave` is called only after the "Yes" and before the job is opened here; if it returns
    // false, no request is written.
    if (!question.empty() && !user_ask(question.c_str(), false))
        return mode == DELETE_ONLY ? FINALIZE_JOB_REFUSED : FINALIZE_JOB_FAILED;
    if (leave && !leave())
        return FINALIZE_JOB_REFUSED;
    // Both are false, so a job that is finalized first still brings the questions about existing
    // files, unless no_ask is set.
    return request_writer(job_file, mode, ALL_IMAGES, flags, asked).run(false, false);
}

} // namespace

void finalize_talk_set(finalize_talk its) { talk = std::move(its); }

int clv_finalize_job(const char *job_file, int flags, bool no_checks)
{
    return request(job_file, FINALIZE_JOB, ALL_IMAGES, flags, no_checks);
}

int clv_finalize_marked_images(const char *job_file, int flags, bool no_checks)
{
    return request(job_file, FINALIZE_JOB, MARKED_IMAGES, flags, no_checks);
}

int clv_finalize_marked_images_normal(const char *job_file, int flags, bool no_checks)
{
    return request(job_file, FINALIZE_JOB, MARKED_IMAGES_NORMAL, flags, no_checks);
}

int clv_finalize_without_placeholder(const char *job_file, int flags, bool no_checks)
{
    return request(job_file, FINALIZE_JOB, WITHOUT_PLACEHOLDER, flags, no_checks);
}

// Asks nothing about directories or files, since `merge` switches those questions off in
// run_script() and sets `only_own` instead.
int clv_finalize_job_merge(const char *job_file, int flags)
{
    return request(job_file, FINALIZE_JOB, ALL_IMAGES, flags, false, true);
}

int clv_finalize_delete_job(const char *job_file, int flags, const std::function<bool()> &leave)
{
    const modes_guard guard;
    if (!allowed(modes_check_login("EnableFinalize")))
        return FINALIZE_JOB_REFUSED;
    std::string question;
    // With no_ask the text stays empty, and request_deletion() goes on without a question.
    // clv_delete_job() does not look at no_ask there.
    if (!global_prop.no_ask)
        question = with_pages(
            job_row_read(job_file, 0),
            lang_get_string_fmt("finalize", "Finalize the job %s, then delete it with its %d page? Y/N"),
            lang_get_string_fmt("finalize", "Finalize the job %s, then delete it with its %d pages? Y/N"));
    return request_deletion(job_file, FINALIZE_AND_DELETE, flags, question, leave);
}

std::string clv_delete_job_question(const std::vector<job_row> &jobs)
{
    if (jobs.size() == 1)
        return with_pages(jobs.front(),
                          lang_get_string_fmt("finalize", "Delete the job %s with its %d page? Y/N"),
                          lang_get_string_fmt("finalize", "Delete the job %s with its %d pages? Y/N"));
    // Several jobs are listed below the sentence, one to a line with the number of pages, such as
    // "Letters (12)".
    std::string question =
        clv_strdup_printf(lang_get_string_fmt("finalize", "Delete these %d jobs with all their pages? Y/N"),
                          static_cast<int>(jobs.size())) +
        '\n';
    for (const job_row &job : jobs)
        question += '\n' + clv_str_valid(job.name) + " (" + std::to_string(job.images) + ')';
    return question;
}

int clv_delete_job(const char *job_file, const std::function<bool()> &leave)
{
    const modes_guard guard;
    if (!allowed(modes_check("EnableFinalize") && modes_check("DeleteJob")))
        return FINALIZE_JOB_REFUSED;
    // Read before the question, so that its `changes` is the state the user decides on; write()
    // compares the pages with it. The request keeps only a pointer to this row, which has to live
    // until the call returns.
    const job_row asked = job_row_read(job_file, 0);
    return request_deletion(job_file, DELETE_ONLY, 0, clv_delete_job_question({asked}), leave, &asked);
}

int clv_delete_job2(const char *job_file, const job_row *asked)
{
    // No question is asked here: `asked` is the row the caller has asked about. With null, pages
    // that have come since are not noticed.
    return request(job_file, DELETE_ONLY, ALL_IMAGES, 0, false, false, asked);
}
