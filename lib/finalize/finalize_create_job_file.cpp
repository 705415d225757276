#include "finalize/finalize_create_job_file.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_infos.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_marker.h"
#include "finalize/finalize_pages.h"
#include "finalize/finalize_path.h"
#include "finalize/finalize_trace_log.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_names.h"
#include "imgmng/img_zones.h"
#include "job/page_index.h"
#include "naming/function_file.h"
#include "naming/name_image_info.h"
#include "naming/name_job.h"
#include "naming/name_path.h"
#include "platform/disk_names.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"
#include "scan/file_list.h"
#include "scan/img_msg.h"

#include <algorithm>
#include <glib.h>
#include <unordered_set>

namespace
{

constexpr int AFTER_ALL_PAGES = 1'000'000'000;
constexpr char MULTI_PAGE[] = "multi-page"; // the "file id" of what belongs to all pages

// The end of a generation.
struct failure {
    int code;
};

class job_file_writer
{
public:
    job_file_writer(const char *job_id, const finalize_control &control)
        : job_id_(job_id ? job_id : ""),
          request_file_(finalize_marker_file(job_id_, MARKER_JOB)),
          control_(control)
    {
    }

    int run()
    {
        int code = 0;
        try {
            create();
        } catch (const failure &reason) {
            code = reason.code;
            // A page that has gone fails of something else first.
            if (code != FINALIZE_STOPPED && !control_.stop.stop_requested() && pages_.list &&
                finalize_pages_changed(*pages_.list, request_.capture_path, request_.without_drawing,
                                       control_))
                code = FINALIZE_ERR_PAGES_CHANGED;
        }
        // The script may hold the file: it goes first.
        script_ = nullptr;
        out_ = nullptr;
        if (code && !temporary_.empty())
            clv_unlink(temporary_.c_str());
        if (log_)
            clv_log_print(*log_, "Exit code %d\n", code);
        LogPrint(LOG_TIME, "finalize_create_job_file: %s: exit code %d\n", job_id_.c_str(), code);
        return code;
    }

private:
    [[noreturn, gnu::format(printf, 3, 4)]] void fail(int code, const char *format, ...)
    {
        va_list arguments;
        va_start(arguments, format);
        const std::string text = clv_strdup_vprintf(format, arguments);
        va_end(arguments);
        if (log_)
            clv_log_print(*log_, "ERROR(%d): %s\n", code, text.c_str());
        LogPrint(LOG_TIME, "finalize_create_job_file: ERROR(%d): %s\n", code, text.c_str());
        if (control_.explain)
            control_.explain(finalize_at_page(page_, text));
        throw failure{code};
    }

    [[noreturn]] void fail_to_write(int code, const std::string &file)
    {
        const std::string full = disk_full(clv_split_path_file(file).directory);
        fail(code, "Unable to write ->%s<- %s", file.c_str(), full.c_str());
    }

    std::string capture(const char *name) const { return gen_path({request_.capture_path, name}); }

    void create()
    {
        if (!finalize_job_id_valid(job_id_))
            fail(FINALIZE_ERR_NO_JOB_ID, "No job id");
        if (finalize_exec_has_ended(job_id_.c_str()))
            return;
        if (int error = finalize_request_read(request_file_, job_id_, request_))
            fail(error, "Read request >%s<", request_file_.c_str());
        if (!name_path_valid(request_.capture_path) ||
            finalize_check_finalize_path(request_.capture_path.c_str()))
            fail(FINALIZE_ERR_INVALID_CAPTURE_PATH, "Invalid capture path >%s<",
                 request_.capture_path.c_str());
        // A disk that is not there; its job can still be deleted.
        if (request_.mode != DELETE_ONLY && !clv_is_dir(request_.capture_path.c_str()))
            fail(FINALIZE_ERR_INVALID_CAPTURE_PATH, "No capture path >%s<", request_.capture_path.c_str());
        request_.earlier = finalize_own_requests(request_.capture_path);
        work_dir_ = gen_path({KVN_ENV.path_drx_tmp, job_id_});
        cre_dir(nullptr, work_dir_.c_str());
        cre_dir(nullptr, capture("log").c_str());
        log_ = clv_log_open(capture("log/create.log").c_str(), KVN_VERSION, CLV_LOG_TIME | CLV_LOG_HEADER);
        if (!log_)
            fail(FINALIZE_ERR_OPEN_LOG, "Open >%s<", capture("log/create.log").c_str());

        command_file_ = capture(FINALIZE_JOB_FILE);
        if (finalize_cmd_file_complete(command_file_.c_str())) {
            clv_log_puts(*log_, "finalize job file check OK\n");
            return;
        }
        clv_log_puts(*log_, "finalize job file check FAILED\n");
        finalize_give_up(job_id_, request_.capture_path);
        temporary_ = capture("finalize-job.job-tmp");
        if (clv_exists(temporary_.c_str()) &&
            !process_end_owned(request_.capture_path)) // the last run was killed
            fail(FINALIZE_ERR_PROCESS_STATE, "A program of the last run does not end");
        out_.reset(make_stream(temporary_));
        if (!out_)
            fail(FINALIZE_ERR_OPEN_CMD, "Unable to open ->%s<-", temporary_.c_str());

        if (request_.mode == DELETE_ONLY)
            write_delete_only();
        else
            write_job();
        publish();
    }

    // ---- the file ----

    void put(std::string_view text) { fwrite(text.data(), 1, text.size(), out_.get()); }
    void put(finalize_word command, std::initializer_list<finalize_argument> arguments = {})
    {
        put(finalize_write_cmd(command, arguments));
    }

    // It gets its name when it, and all that its commands need, is on the disk.
    void publish()
    {
        put("eof");
        if (ferror(out_.get()) || fflush(out_.get()) != 0)
            fail_to_write(FINALIZE_ERR_OPEN_CMD, temporary_);
        const std::string infos = finalize_infos_file(command_file_.c_str());
        if (script_ && script_->info_files && !finalize_keep_infos(infos, *script_->info_files))
            fail_to_write(FINALIZE_ERR_OPEN_CMD, infos);
        std::vector<std::string> written = {temporary_, infos};
        for (const std::string &file : dir_list_rec(work_dir_.c_str()))
            written.push_back(gen_path({work_dir_, file}));
        if (!sync_files(written))
            fail_to_write(FINALIZE_ERR_OPEN_CMD, temporary_);
        const std::string removal = finalize_removal_file(request_.capture_path);
        if (request_.mode != DELETE_ONLY && replace_file(removal.c_str(), removal_) != REPLACE_OK)
            fail_to_write(FINALIZE_ERR_OPEN_CMD, removal);
        if (rename(temporary_.c_str(), command_file_.c_str()) != 0)
            fail(FINALIZE_ERR_RENAME, "rename >%s<>%s<", temporary_.c_str(), command_file_.c_str());
        sync_files({command_file_});
    }

    void write_delete_only()
    {
        put("/* !!!!!! WARNING !!!!!! do not edit */\n");
        finalize_head head;
        head.delete_only = true;
        head.capture_path = head.image_path = request_.capture_path;
        head.kvn_tmp_dir = KVN_ENV.path_drx_tmp;
        put(finalize_write_head(head));
        write_deletion();
    }

    void write_deletion()
    {
        const bool is_finalized = request_.mode == FINALIZE_AND_DELETE;
        if (is_finalized)
            put(CMD_ABORT_LOCK);
        put(earlier_);
        for (const char *folder :
             {"previews", "thumbnails", "info", "cmd", "tmp", "script", "images", "special"})
            put(CMD_DELETE_DIR, {capture(folder)});
        if (is_finalized)
            put(CMD_FINISH, {capture(FINALIZE_LIST)});
        put(CMD_MOVE_LOG_FILES_TMP);
        put(CMD_DELETE_DIR, {capture("log")});
        put(CMD_DELETE_DIR, {request_.capture_path});
        const std::string job = clv_del_file_ext(request_.job_file);
        put(CMD_DELETE_FILE, {job + ".kvn-job"});
        put(CMD_DELETE_FILE, {job + ".drx-kvn-job"});
        put(is_finalized ? CMD_FINALIZED_DELETED : CMD_DELETED);
    }

    // ---- the naming script ----

    bool has(const char *function) const
    {
        const name_sym *sym = name_symtab_get(script_->symtab, function);
        return sym && sym->value.type == NAME_FUNCTION;
    }

    // A function that the job does not have is no failure; one that fails must not be passed over: the paths
    // that it refused would be missing.
    void exec(const char *function, int code, name_page page = {})
    {
        if (!has(function))
            return;
        page.images = pages_.entries;
        said_.clear();
        name_exec_script(*script_, function, page);
        if (script_->error)
            fail(code, "%s",
                 said_.empty() ? clv_strdup_printf("Execute %s: error %d", function, script_->error).c_str()
                               : said_.c_str());
    }

    void set(const char *name, const name_new_value &value)
    {
        name_symtab_add_put_val(script_->symtab, name, value);
    }
    std::string text(const char *name) const
    {
        const name_sym *sym = name_symtab_get(script_->symtab, name);
        return sym ? sym->text : "";
    }
    bool is_on(const char *name) const
    {
        const name_sym *sym = name_symtab_get(script_->symtab, name);
        return sym && sym->value.number != 0;
    }

    // While the job waited, others may have covered something that its files would show.
    void check_drawing()
    {
        const finalize_drawn drawn = finalize_drawn_pages(request_.capture_path, request_.images);
        if (static_cast<int>(drawn.slots.size()) <= request_.without_drawing)
            return;
        page_ = request_.without_drawing ? 0 : drawn.positions.front(); // who knows which is the new one
        fail(FINALIZE_ERR_PAGES_CHANGED, "something was drawn on it meanwhile");
    }

    void write_job()
    {
        job_files_ = kvn_cfg_gen_job_files_path(request_.capture_path.c_str());
        if (job_files_.empty())
            fail(FINALIZE_ERR_JOB_FILES_PATH, "Create job files path");
        pages_ = finalize_select_pages(request_.capture_path, request_.images);
        if (!pages_.list)
            fail(FINALIZE_ERR_OPEN_LIST, "Unable to open ->%s<-", capture("file-list").c_str());
        check_drawing();
        start_script();
        write_head();
        for (const char *function : {"__format_init__", "__custom_format_init__"})
            exec(function, FINALIZE_ERR_EXECUTE);
        write_start();
        write_pages();
        write_end();
        check_outputs();
        if (request_.mode == FINALIZE_AND_DELETE)
            return write_deletion();
        put(CMD_FINISH, {capture(FINALIZE_LIST)});
        put(earlier_);
    }

    void start_script()
    {
        const std::string path = gen_path({job_files_, "num-script"});
        const std::string active = kvn_cfg_get_active_template(request_.capture_path.c_str());
        auto [error, script] = name_init_script(path.c_str(),
                                                {.capture_path = request_.capture_path.c_str(),
                                                 .caller_text = active.empty() ? "default" : active.c_str(),
                                                 .writes = true,
                                                 .asks_disk = true},
                                                [this](const char *text) {
                                                    clv_log_puts(*log_, text);
                                                    said_ = clv_str_trim(clv_str_one_line(text));
                                                });
        if (error)
            fail(FINALIZE_ERR_SCRIPT_OPEN, "Unable to init numbering script >%s<", path.c_str());
        script_ = script;
        if (const auto texts = unfitting(); !texts.empty()) // of the job; those of its pages are told there
            fail(FINALIZE_ERR_LIMIT, "%s: %s", texts.begin()->first.c_str(), texts.begin()->second.c_str());
        script_->log = log_;
        script_->images = pages_.list;
        script_->stop = control_.stop;
        script_->process_owner = request_.capture_path;
        script_->info_files.emplace();

        img_mng_set_scan_counter_vars(img_list_record<img_list_head>(file_list_get_head_data(*pages_.list)),
                                      *script_);
        set("__var_finalize_cmd_fp__", name_new_value::ptr(script_->files.lend(out_.get())));
        set("__finalize__", 1);
        set("job_files_path", job_files_);
        set("images", pages_.entries);
        set("images_processed", 1);
        set("finalize_user", request_.finalize_user);
        set("kvn_finalize_user", request_.kvn_finalize_user);
        set("__var_capture_tmp_dir__", capture("tmp"));
        set("multi_page_status_file", capture("tmp/multi-page.stat"));
        set("capture_path", request_.capture_path);
        set("capture_path_tmp", work_dir_);
        set("image_path", ""); // never the sample that it begins with
        name_set_dates(*script_);
        for (const char *function : {"init_script", "init_finalize"}) // the first again: it may use these
            exec(function, FINALIZE_ERR_EXECUTE);
    }

    void write_head()
    {
        finalize_head head;
        head.job_name = request_.job_name.empty() ? text("job_name") : request_.job_name;
        head.capture_path = request_.capture_path;
        head.images = pages_.entries;
        if (const name_sym *active = name_symtab_get(script_->symtab, "__var_active_finalize_programs__"))
            head.active_finalize_programs = static_cast<int>(active->value.number);

        exec("__func_image_path__", FINALIZE_ERR_NO_IMAGE_PATH);
        head.image_path = image_path_ = text("image_path");
        if (image_path_.empty())
            fail(FINALIZE_ERR_NO_IMAGE_PATH, "No finalize path");
        if (!name_path_valid(image_path_) || finalize_check_finalize_path(image_path_.c_str()) ||
            (request_.mode == FINALIZE_AND_DELETE && finalize_path_holds(request_.capture_path, image_path_)))
            fail(FINALIZE_ERR_IMAGE_PATH, "Invalid finalize path >%s<", image_path_.c_str());
        finalize_request_set_image_path(request_file_, image_path_);

        if (is_on("__var_trace_log_on__") && has("__func_trace_log_file__"))
            head.trace_log_file = open_trace_log();
        exec("__func_text_path__", FINALIZE_ERR_TEXT_NAME);
        text_path_ = text("__var_text_path__");
        if (text_path_.empty())
            text_path_ = image_path_;
        else
            head.text_path = text_path_;
        with_texts_ = is_on("__var_text_file_on__") && has("__func_text_file__");

        head.tmp_dir = capture("tmp");
        head.multi_page_status_file = capture("tmp/multi-page.stat");
        head.kvn_tmp_dir = KVN_ENV.path_drx_tmp;
        std::shared_ptr<kvn_cfg> settings;
        const std::string path = gen_path({job_files_, "kvn-finalize"});
        if (kvn_cfg_read_whole(path, settings) > 1)
            fail(FINALIZE_ERR_KVN_FINALIZE, "Unable to open ->%s<-", path.c_str());
        if (settings)
            head.batch_file = kvn_cfg_id_get_str(settings->root, "Finalize.FinalizeBatch", "");
        with_batch_ = !head.batch_file.empty();
        put(finalize_write_head(head));
        if (request_.delete_previous)
            earlier_ = clv_read_file(finalize_removal_file(request_.capture_path).c_str()).value_or("");
    }

    std::string open_trace_log()
    {
        exec("__func_trace_log_path__", FINALIZE_ERR_TRACE_CREATE);
        exec("__func_trace_log_file__", FINALIZE_ERR_TRACE_CREATE);
        const std::string directory = text("__var_trace_log_path__"), name = text("__var_trace_log_file__");
        trace_path_ = directory.empty() ? image_path_ : directory;
        const std::string file = gen_path({trace_path_, name.empty() ? "trace-log.idx" : name});
        if (finalize_path_too_long(file))
            fail(FINALIZE_ERR_TRACE_LENGTH, "Trace log filename to long >%s<", file.c_str());
        if (!name_path_valid(file))
            fail(FINALIZE_ERR_TRACE_NAME, "Invalid trace log filename >%s<", file.c_str());
        auto number = [&](const char *variable) {
            const name_sym *sym = name_symtab_get(script_->symtab, variable);
            return sym ? static_cast<int>(sym->value.number) : 0;
        };
        trace_.emplace(file, gen_path({work_dir_, "trace-log"}), number("__var_trace_log_schema__"),
                       number("__var_trace_log_entry_schema__"), pages_.present);
        return file;
    }

    void write_start()
    {
        put(CMD_START, {FINALIZE_LIST});
        if (request_.del_dst_dir) {
            exec("__func_generate_path_check_list__", FINALIZE_ERR_IMAGE_PATH);
            for (const std::string &path : script_->path_check_list) {
                if (int error = finalize_check_empty_path(path, request_.capture_path))
                    fail(error, "Not a directory to empty >%s<", path.c_str());
                earlier_ += finalize_write_cmd(CMD_CLEAN_DST_DIR, {path});
            }
            script_->file_check_list.clear(); // the files of all pages come now
        }
    }

    void work_out(page_index &values, file_list &pages)
    {
        file_list_set_nth_func(
            pages,
            [&](file_list &list, int previous, int slot, int position) {
                return values.img_mng_file_list_nth_func(*script_, job_id_, list, previous, slot, position);
            },
            [&values] { values.store(); });
        file_list_calc_nth(pages);
        file_list_set_nth_func(pages, nullptr);
    }

    void write_pages()
    {
        if (page_index::is_used(*script_)) {
            // What a page has taken over may come from one that is not among these.
            page_index of_all(*script_), of_these(*script_, true);
            const auto all = file_list_open(kvn_gen_file_list_path(request_.capture_path.c_str()).c_str());
            if (!all)
                fail(FINALIZE_ERR_READ_LIST, "Unable to read file list");
            work_out(of_all, *all);
            if (file_list_used(*all) != pages_.entries)
                work_out(of_these, *pages_.list);
        }
        set("images_processed", 0);
        set("file_id", MULTI_PAGE);
        set("__var_multi_page_name", MULTI_PAGE);
        name_set_first_page(*script_, *pages_.list);
        exec("__format_init__", FINALIZE_ERR_EXECUTE); // again
        exec("__func_generate_multi_page_names__", FINALIZE_ERR_EXECUTE);
        put(CMD_MULTI);

        place_ = {request_.capture_path, job_id_, work_dir_, is_on("__finalize_ignore_special__")};
        int position = 0;
        // Exceptions do not cross the list's walk.
        std::optional<failure> stopped;
        const int walked = file_list_foreach(*pages_.list, 0, [&](int slot, const std::string &data) {
            try {
                write_page(slot, position++, img_list_record<img_list_entry>(data));
                return 0;
            } catch (const failure &reason) {
                stopped = reason;
                return 1;
            }
        });
        if (stopped)
            throw *stopped;
        if (walked != 0 || position != pages_.entries)
            fail(FINALIZE_ERR_READ_LIST, "Unable to read file list data pos %d", position);
    }

    void write_page(int slot, int position, img_list_entry entry)
    {
        page_ = position + 1;
        const std::string image = img_list_text(entry.image);
        const std::string source =
            gen_path({request_.capture_path, finalize_image_folder(place_, entry), image});
        if (!(entry.flags & IMAGE_PRESENT) || !clv_exists(source.c_str())) {
            if (!(entry.flags & PLACEHOLDER_PRESENT))
                fail(FINALIZE_ERR_NO_IMAGE, "missing src image >%s<. Position in job near %d", source.c_str(),
                     position + 1);
            return check_stop(position);
        }
        // It came while the job waited for its turn.
        if (entry.flags & ZONES_UNREAD && img_zones_read(capture(("info/" + image + ".vr").c_str())).since)
            fail(FINALIZE_ERR_UNREAD, "its bar codes and texts are not read yet");
        put(CMD_SRCID, {image});
        if (int error = finalize_set_page(*script_, place_, entry))
            fail(error, "Unable to read info file >%s<", image.c_str());
        set("images_processed", ++present_);
        if (with_batch_)
            set("image_name", ""); // that of the page before
        put(CMD_POSITION, {position});
        const size_t files_before = script_->file_check_list.size();
        files_of_.emplace_back(files_before, page_);
        const name_page page = {.image_pos = position,
                                .has_split = true,
                                .split_page = entry.split_page,
                                .split_count = entry.split_count,
                                .split_group = entry.split_group};
        exec("__func_generate_finalize_cmds__", FINALIZE_ERR_EXECUTE, page);
        if (present_ == 1)
            write_metadata_of_all(image);
        if (!script_->unfitting.empty())
            tell_unfitting(image);
        beyond_limits_ |= script_->image_msg_count > 0;
        if (script_->has_image_msg && !(entry.flags & MESSAGE_PRESENT)) {
            entry.flags |= MESSAGE_PRESENT;
            file_list_set_data(*pages_.list, slot, img_list_data(entry));
        }
        put(CMD_READ_CUSTOM_INFO);
        if (trace_)
            put(trace_->page(image));
        const std::string text_file = with_texts_ ? name_text_file(position) : "";
        if (with_batch_)
            put(CMD_FINALIZE_BATCH,
                {finalize_image_folder(place_, entry), name_batch_output(page, files_before), slot});
        if (with_texts_)
            put(CMD_CREATE_TEXT_FILE, {text_file});
        check_stop(position);
    }

    // The files would have 0 in place of what was typed.
    std::map<std::string, std::string> unfitting() const
    {
        std::map<std::string, int> used;
        function_file_read_used(used, gen_path({job_files_, "used-var"}));
        std::map<std::string, std::string> texts;
        for (const auto &[field, typed] : script_->unfitting)
            if (used.contains(field))
                texts[field] = lang_get_string("scr_cfg", "Does not fit:") + (' ' + typed);
        return texts;
    }

    void tell_unfitting(const std::string &image)
    {
        for (const auto &[field, text] : unfitting()) {
            img_msg_create(request_.capture_path, image, field, 4, field, text);
            script_->has_image_msg = true;
            ++script_->image_msg_count;
            if (unfitting_.empty())
                unfitting_ = finalize_at_page(page_, field + ": " + text);
        }
    }

    // Where the job's batch file puts the page: under the page's own name, also when the job itself makes no
    // file of that name.
    std::string name_batch_output(const name_page &page, size_t files_before)
    {
        if (text("image_name").empty()) {
            exec("__func_generate_image_name__", FINALIZE_ERR_IMAGE_NAME, page);
            if (text("image_name").empty())
                fail(FINALIZE_ERR_IMAGE_NAME, "No image name for the batch file");
            std::vector<std::string> &files = script_->file_check_list;
            const std::string file = text("image_full_path");
            if (std::find(files.begin() + static_cast<long>(files_before), files.end(), file) == files.end())
                files.push_back(file); // else the batch file changes what another format has made
        }
        return text("image_name");
    }

    // Documents of all pages have the values of the first one.
    void write_metadata_of_all(const std::string &image)
    {
        set("file_id", MULTI_PAGE);
        for (const char *function : {"__func_mpage_meta_data_set__", "__func_mpage_tag_data_set__",
                                     "__func_mpage_tesseract_data_set__"})
            exec(function, FINALIZE_ERR_EXECUTE);
        set("file_id", image);
    }

    std::string name_text_file(int position)
    {
        exec("__func_text_file__", FINALIZE_ERR_TEXT_NAME, {.image_pos = position});
        const std::string name = text("__var_text_file__"), file = gen_path({text_path_, name});
        if (finalize_path_too_long(file))
            fail(FINALIZE_ERR_TEXT_NAME_LENGTH, "Finalize + Image name to long >%s<>%s<", text_path_.c_str(),
                 name.c_str());
        if (name.empty() || !name_path_valid(file))
            fail(FINALIZE_ERR_TEXT_NAME, "Invalid text filename >%s<", file.c_str());
        script_->file_check_list.push_back(file);
        return file;
    }

    void check_stop(int position)
    {
        int code = control_.stop_test ? control_.stop_test({pages_.entries, position + 1, 0}) : 0;
        if (!code && control_.stop.stop_requested())
            code = FINALIZE_STOPPED;
        if (code) {
            clv_log_puts(*log_, "INFO: Stop pressed\n");
            throw failure{code};
        }
    }

    void write_end()
    {
        page_ = 0;
        files_of_.emplace_back(script_->file_check_list.size(), page_);
        if (present_ == 0)
            fail(FINALIZE_ERR_NO_PAGES, "There is no page to finalize");
        put(CMD_SRCID, {"null"});
        if (trace_)
            put(trace_->end());
        set("page_number", AFTER_ALL_PAGES);
        name_multi_page_list_sort(script_->multi_page_lists);
        const name_page last = {.image_pos = pages_.entries};
        for (const char *function :
             {"__func_generate_multi_page_prefixe__", "__func_generate_multi_page_postfixe__"})
            exec(function, FINALIZE_ERR_EXECUTE, last);
        put(CMD_SINGLE);
        name_multi_page_list_print_all(out_.get(), script_->multi_page_lists, false);
        int failed =
            script_->pdftk_mpage.pages.empty() ? 0 : pdftk_mpage_list_print(script_->pdftk_mpage, out_.get());
        failed |= name_pdftk_mpage_list_print_all(out_.get(), script_->pdftk_mpage_lists);
        failed |= name_mpage_list_list_print_all(out_.get(), script_->mpage_lists);
        if (failed)
            fail(FINALIZE_ERR_IMAGE_NAME, "Files of several pages");
        exec("__func_generate_finalize_postfix_cmds__", FINALIZE_ERR_EXECUTE, last);
        if (beyond_limits_)
            fail(FINALIZE_ERR_LIMIT, "%s", unfitting_.empty() ? "Limit check failed" : unfitting_.c_str());
        if (trace_)
            write_trace_log();
    }

    void write_trace_log()
    {
        check_maker(trace_->file());
        cre_dir(nullptr, clv_split_path_file(trace_->list_file()).directory.c_str());
        if (replace_file(trace_->list_file().c_str(), trace_->list()) != REPLACE_OK)
            fail_to_write(FINALIZE_ERR_OPEN_FILE, trace_->list_file());
        put(CMD_JOINFILES, {trace_->file(), trace_->list_file()});

        // What a job may bring along, such as a program that shows its trace log
        std::shared_ptr<kvn_cfg> add_ons;
        if (kvn_cfg_read_whole(gen_path({job_files_, "add-ons-list"}), add_ons) != 0)
            return;
        const std::string directory = kvn_cfg_id_get_str(add_ons->root, "TestAddOnsList.AddOnDir", "");
        if (!directory.empty() && name_path_valid(directory))
            put(CMD_COPY_DIR, {gen_path({KVN_ENV.path_drx_add_ons, directory}), trace_path_});
    }

    // Another job may have written it, perhaps while this one waited, and have deleted its pages since.
    void check_maker(const std::string &file)
    {
        const finalize_maker maker = finalize_maker_of(file, request_);
        if (maker == MAKER_ANOTHER)
            fail(FINALIZE_ERR_DOUBLE_NAME, "The job >%s< has made the file >%s<",
                 finalize_maker_name(file).c_str(), file.c_str());
        if (finalize_request_is_older(request_, file))
            fail(FINALIZE_ERR_DOUBLE_NAME, "File >%s< exist since the job was asked for", file.c_str());
        // The user was told that all others stay.
        if (request_.del_dst_dir && maker == MAKER_UNKNOWN && clv_exists(file.c_str()))
            fail(FINALIZE_ERR_DOUBLE_NAME,
                 "Only \"Overwrite\" replaces the file >%s<: somebody else has made or changed it",
                 file.c_str());
    }

    bool is_marked_only() const
    {
        return request_.images == MARKED_IMAGES || request_.images == MARKED_IMAGES_NORMAL;
    }

    // The job has fewer pages than it had when it was finalized last: where its files are replaced, those of
    // the others go. One that makes all its files under new names adds to what is there.
    void remove_outdated(const std::unordered_set<std::string_view> &names)
    {
        const auto kind_of = [](const std::string &file) { return directory_of(file) + clv_split_ext(file); };
        const std::vector<std::string> last = finalize_own_files(request_.capture_path);
        std::unordered_set<std::string> replaced;
        for (const std::string &file : last)
            if (names.contains(file))
                replaced.insert(kind_of(file));
        for (const std::string &file : last)
            if (!names.contains(file) && replaced.contains(kind_of(file)) &&
                finalize_maker_of(file, request_) == MAKER_NAMED)
                earlier_ += finalize_write_cmd(CMD_DELETE_FILE, {file});
    }

    // No file of a job may take the place of another.
    void check_outputs()
    {
        constexpr size_t LONGEST = 255; // bytes of a name, on any disk
        std::unordered_set<std::string_view> names;
        std::unordered_set<std::string> in_small_letters;
        std::optional<bool> minds_case; // the disk
        const auto is_taken = [&](const std::string &file) {
            g_autofree char *small = g_utf8_strdown(clv_str_valid(file).c_str(), -1);
            if (in_small_letters.insert(small).second)
                return false;
            if (!minds_case)
                minds_case = disk_minds_case(image_path_);
            return !*minds_case;
        };
        removal_ = finalize_removal_head(request_);
        size_t number = 0;
        auto next = files_of_.begin();
        for (const std::string &file : script_->file_check_list) {
            for (; next != files_of_.end() && next->first <= number; ++next)
                page_ = next->second;
            ++number;
            if (!name_path_valid(file))
                fail(FINALIZE_ERR_IMAGE_NAME, "Invalid image name >%s<", file.c_str());
            if (clv_split_path_file(file).file.starts_with('.')) // ".jpg", which nobody would find
                fail(FINALIZE_ERR_IMAGE_NAME, "A file without a name: what names it is empty >%s<",
                     file.c_str());
            if (!names.insert(file).second)
                fail(FINALIZE_ERR_DOUBLE_NAME, "Dublicate filename: >%s<", file.c_str());
            if (is_taken(file))
                fail(FINALIZE_ERR_DOUBLE_NAME,
                     "Dublicate filename, capital and small letters are the same on this disk: >%s<",
                     file.c_str());
            if (clv_split_path_file(file).file.size() > LONGEST)
                fail(FINALIZE_ERR_IMAGE_NAME_LENGTH, "File name to long >%s<", file.c_str());
            if (request_.merge && clv_exists(file.c_str()))
                fail(FINALIZE_ERR_DOUBLE_NAME, "File >%s< exist", file.c_str());
            check_maker(file);
            removal_ += finalize_write_cmd(CMD_DELETE_FILE, {file});
        }
        if (!request_.merge && !request_.del_dst_dir && !is_marked_only())
            remove_outdated(names);
        if (trace_)
            removal_ += finalize_write_cmd(CMD_DELETE_FILE, {trace_->file()});
        removal_ += "\n" + finalize_write_cmd(CMD_DELETE_EMPTY_DIR, {image_path_}) +
                    finalize_write_cmd(CMD_DELETE_EMPTY_DIR, {text_path_}) + "\n";
    }

    const std::string job_id_, request_file_;
    const finalize_control &control_;
    finalize_job_request request_;
    std::string work_dir_, job_files_, command_file_, temporary_;
    std::shared_ptr<clv_log> log_;
    std::unique_ptr<FILE, int (*)(FILE *)> out_{nullptr, fclose};
    std::shared_ptr<name_script> script_;
    finalize_pages pages_;
    finalize_page_place place_;
    std::string image_path_, text_path_, trace_path_, removal_;
    std::string earlier_; // removes what earlier runs have made, when all that takes its place is there
    std::optional<finalize_trace_log> trace_;
    bool with_texts_ = false, with_batch_ = false;
    bool beyond_limits_ = false; // a page got a message: the user has to look at it first
    std::string unfitting_;      // the first text that a field does not take
    int present_ = 0;            // pages so far
    int page_ = 0;               // the current one, from 1; 0: none
    std::string said_;           // by the script, last
    // From which place on in the script's list the files are those of which page.
    std::vector<std::pair<size_t, int>> files_of_;
};

} // namespace

int finalize_create_job_file(const char *job_id, const finalize_control &control)
{
    return job_file_writer(job_id, control).run();
}
