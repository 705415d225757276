#include "finalize/finalize_exec_run.h"

#include "config/global_prop.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_pictures.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/hide_secrets.h"
#include "foundation/tool_path.h"
#include "platform/replace_file.h"
#include "scan/img_msg.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <sstream>

// The commands that run programs: the suite's own tools, outside programs and the job's batch file.

using run = finalize_exec_run;

namespace
{

constexpr int64_t MOST_OF_A_LOG = 1 << 20; // bytes of a program's output that are kept

// For the job's log, which goes to whoever helps.
std::string output_of(const std::string &log_file)
{
    return clv_exists(log_file.c_str())
               ? hide_secrets().text(clv_read_file(log_file.c_str(), 0, MOST_OF_A_LOG).value_or(""))
               : "";
}

// Why a program failed, in its own words: the first line that speaks of an error, since programs go on to say
// that they end, or else the last one. `otherwise` stands for those that say nothing.
std::string reason_of(const std::string &program, const std::string &output, const std::string &otherwise)
{
    constexpr size_t LONGEST = 300;
    constexpr char GOES_ON[] = "Error opening data file"; // tesseract, with the languages that are there
    std::istringstream lines(output);
    std::string reason = otherwise;
    for (std::string line; std::getline(lines, line);) {
        line = clv_str_trim(clv_str_one_line(line));
        if (!line.empty())
            reason = line;
        if (strcasestr(line.c_str(), "error") && !line.starts_with(GOES_ON))
            break;
    }
    reason = clv_str_valid(reason.substr(0, LONGEST));
    const std::string name = clv_split_path_file(program).file;
    return reason.starts_with(name) ? reason : name + ": " + reason;
}

// ImageMagick may not write PDF on every system. Where a picture only becomes such a file, our own program
// does it.
void use_own_pdf_writer(std::vector<std::string> &arguments)
{
    constexpr std::string_view PDF = "pdf:";
    if (arguments.size() == 3 && arguments[2].starts_with(PDF))
        arguments = {"pdfassemble",
                     "-compr",
                     "yes",
                     "-image-magick",
                     arguments[0],
                     "-outfile",
                     arguments[2].substr(PDF.size()),
                     arguments[1]};
}

// Our own programs for documents read and write nothing but what their command line names, unless that is in
// a file.
bool makes_outputs_only(const finalize_call &call)
{
    const std::string name = clv_del_cmp_file_ext(call.arguments[0], "exe");
    return (name == "pdfassemble" || name == "tiffassemble") && call.delete_dst && call.source_copy.empty() &&
           call.parameter_file.empty() &&
           std::ranges::find(call.arguments, "--cmd-line-file") == call.arguments.end();
}

void log_parameters(clv_log &log, const finalize_call &call)
{
    clv_log_print(log, "callext: retry                  %d\n", call.retry);
    clv_log_print(log, "callext: delete_dst             %d\n", call.delete_dst);
    for (const std::string &output : call.outputs)
        clv_log_print(log, "callext: dstfiles              >%s<\n", output.c_str());
    if (!call.source.empty())
        clv_log_print(log, "callext: srcfile %s >%s<\n",
                      clv_exists(call.source.c_str()) ? "exist        " : "doesn't exist",
                      call.source.c_str());
    const std::pair<const char *, const std::string &> texts[] = {{"parfile       ", call.parameter_file},
                                                                  {"parfilecontent", call.content},
                                                                  {"logfile       ", call.log_file},
                                                                  {"testregex     ", call.test_regex},
                                                                  {"debug         ", call.debug}};
    for (const auto &[name, text] : texts)
        if (!text.empty())
            clv_log_print(log, "callext: %s        >%s<\n", name, hide_secrets().text(text).c_str());
}

} // namespace

// A copy of a page needs no program: the journal makes it, with thousands of others. None: the program is to
// do it, or to tell why it cannot.
std::optional<int> run::copy_page(const finalize_command &command)
{
    const finalize_call &call = command.call;
    const std::vector<std::string> &arguments = call.arguments;
    const bool is_plain = call.delete_dst && call.outputs.size() == 1 && call.source_copy.empty() &&
                          call.parameter_file.empty() && call.test_regex.empty();
    static const std::string program = tool_path("", "kvn-copy");
    const std::string name = clv_del_cmp_file_ext(arguments[0], "exe");
    if (!is_plain || (name != "kvn-copy" && name != program))
        return {};
    if (std::ranges::any_of(arguments, [this](const std::string &path) { return journal_.awaits(path); }) &&
        journal_.settle() != 0)
        return {};
    std::string said;
    const auto page = kvn_copy_read(arg_cursor({arguments.begin() + 1, arguments.end()}), said);
    std::error_code error;
    if (!page || page->destination != call.outputs[0] ||
        (call.check_len && std::filesystem::is_empty(page->source, error)))
        return {};
    if (int unwritten = is_info(page->source) ? finish_infos() : 0)
        return unwritten;
    // The program tells what is wrong with a page that the job can do without.
    if ((collects_errors_ ? journal_.copy_now(*page) : journal_.copy(*page)) != 0)
        return {};
    for (const std::string &argument : arguments)
        if (argument != page->destination)
            journal_.used(argument);
    is_repeating_ = false;
    clv_log_print(log_, "copy >%s<->%s<\n", page->source.c_str(), page->destination.c_str());
    return 0;
}

// A program may fail or be killed at any moment. So
//
// - it makes finished files under hidden names, of which the journal makes theirs (finalize_new_files.h)
// - what it may read has its name, and is on the disk, before it begins (finalize_journal.h)
// - what it changes in place is put back if it fails (finalize_hidden.h).
int run::call(finalize_command &command)
{
    finalize_call &call = command.call;
    if (call.outputs.empty() || call.outputs.back().empty() || call.arguments.empty())
        return fail(FINALIZE_ERR_PARAMETER, command, "no program or no output file");
    for (const std::string &output : call.outputs)
        if (!create_directory_of(output))
            return fail(FINALIZE_ERR_IMAGE_DIR, command, output);
    if (const auto copied = copy_page(command))
        return *copied;

    const bool is_plain = makes_outputs_only(call);
    if (int error = is_plain ? 0 : finish_infos())
        return error;
    if (int error = begin_call(call, is_plain))
        return error;
    const std::timespec began = journal_.group_began();
    if (int error = write_inputs(command))
        return error;

    finalize_call told = call;
    finalize_new_files files(journal_.hidden(), command.at);
    const bool in_place = !call.delete_dst || !tell(files, told);
    const finalize_in_place before(journal_.hidden(), command, job_);
    if (!files.open())
        return fail(FINALIZE_ERR_COPY, command, "make a folder for what is not finished");
    if (int error = in_place ? keep(before) : 0)
        return fail(error, command, "keep the file to be changed");

    std::future<int> group; // what was made before gets to the disk meanwhile
    if (is_plain && !page_.is_beside_others())
        group = std::async([this] { return journal_.settle(); });
    const finalize_program::outcome last =
        finalize_program(told, surroundings(), log_).run(in_place ? &before : nullptr);
    if (group.valid())
        group.wait();
    if (!call.source_copy.empty())
        clv_unlink(call.source_copy.c_str());
    if (last.error || last.stopped)
        return last.stopped ? last.stopped : report(command, last, files);
    keep_output_of(call, false);

    if (int error = journal_.begin_beside({})) // the group may have ended meanwhile
        return error;
    for (const std::string &output : told.outputs)
        if (std::ranges::find(call.outputs, output) != call.outputs.end())
            is_plain ? journal_.made(output) : journal_.changed_around(output, began);
    for (const auto &[made, name] : files.made())
        journal_.take(made, name);
    return in_place ? end_in_place(command, before) : 0;
}

bool run::tell(finalize_new_files &files, finalize_call &call)
{
    return files.tell(call, [this](const std::string &file) { return is_for_user(file); },
                      {job_.capture_path, head_.kvn_tmp_dir});
}

int run::begin_call(const finalize_call &call, bool is_plain)
{
    const bool is_known = is_plain || page_.is_beside_others(); // what it reads
    if (int error = begin(finalize_journal::CREATE, call.outputs, is_known))
        return error;
    if (!is_known)
        return 0;
    std::vector<std::string> files = call.arguments;
    files.insert(files.end(), call.outputs.begin(), call.outputs.end());
    // What a page beside others writes over is its own: the work of each is looked through before it begins.
    return journal_.begin_beside(files, page_.is_beside_others() ? std::vector<std::string>() : call.outputs);
}

// What the program reads besides the pages, and its command line.
int run::write_inputs(finalize_command &command)
{
    finalize_call &call = command.call;
    if (!call.parameter_file.empty() && journal_.write(call.parameter_file, call.content) != 0)
        return fail(FINALIZE_ERR_PARFILE, command, call.parameter_file);
    if (call.log && call.log_file.empty())
        call.log_file = page_log();
    if (!call.source_copy.empty() && clv_copy_file(call.source.c_str(), call.source_copy.c_str()) != 0)
        return fail(FINALIZE_ERR_COPY, command, call.source_copy);

    log_parameters(log_, call);
    use_own_pdf_writer(call.arguments);
    call.arguments[0] = tool_path_of(call.arguments[0]);
    std::string line;
    for (const std::string &argument : call.arguments) {
        line += " >" + argument + '<';
        if (std::ranges::find(call.outputs, argument) == call.outputs.end())
            journal_.used(argument);
    }
    clv_log_print(log_, "exec call%s\n", hide_secrets().line(line).c_str());
    return 0;
}

// 0: the error was collected, and the job goes on.
int run::report(const finalize_command &command, const finalize_program::outcome &last,
                const finalize_new_files &files)
{
    const finalize_call &call = command.call;
    const std::string said = files.with_names(keep_output_of(call, true));
    if (collects_errors_)
        return collect_error(last.error, said);
    return refuse(last.error, command,
                  files.with_names(last.full) + reason_of(call.arguments[0], said, last.why) + ", no >" +
                      call.outputs.back() + '<');
}

// In the job's log, when it may be of use there.
std::string run::keep_output_of(const finalize_call &call, bool has_failed)
{
    if (call.log && (has_failed || collects_errors_ || (global_prop.debug_flags & DEBUG_FINALIZE)))
        copy_to_log(call.log_file, "finalize_exec_call script error text");
    const std::string said = has_failed && call.log ? output_of(call.log_file) : "";
    if (page_.is_beside_others() && call.log_file == page_log())
        clv_unlink(call.log_file.c_str());
    return said;
}

// Pages at work beside each other have a file each.
std::string run::page_log() const
{
    const std::string number = page_.is_beside_others() ? "-" + std::to_string(page_.number) : "";
    return gen_path({job_.capture_path, "log", "call-sh" + number + ".log"});
}

// ---- what is changed in place ----

int run::keep(const finalize_in_place &files)
{
    if (int error = page_.is_beside_others() ? 0 : journal_.settle())
        return error;
    return files.keep() ? 0 : FINALIZE_ERR_COPY;
}

// The copies go now: another command may change the same file. Before that, a run that goes on after a kill
// has to know it as its own.
int run::end_in_place(const finalize_command &command, const finalize_in_place &files)
{
    for (const std::string &file : command.files())
        if (journal_.is_own(file))
            finalize_mark(file, job_);
    journal_.done(command.at);
    const int error = page_.is_beside_others() ? 0 : journal_.settle(); // cut off, such a page makes it anew
    if (!error)
        files.forget();
    return error;
}

// ---- running ----

finalize_program::surroundings run::surroundings()
{
    return {.run = [this](const std::vector<std::string> &arguments,
                          const std::string &log_file) { return run_child(arguments, log_file); },
            .stop_test = [this] { return stop_test(); },
            .folders = working_folders()};
}

std::vector<std::string> run::working_folders() const
{
    std::error_code error;
    return {work_directory(), job_.capture_path, std::filesystem::temp_directory_path(error).string()};
}

process_result run::run_child(const std::vector<std::string> &arguments, const std::string &log_file)
{
    process_options options;
    options.log_file = log_file;
    options.stop = control_.stop;
    options.owner = job_.capture_path;
    options.is_one_of_many = page_.is_beside_others();
    const finalize_page_work::others_turn turn(pages_);
    return process_run(finalize_pictures(arguments, job_.capture_path).arguments, options);
}

int run::collect_error(int error, const std::string &text)
{
    ++errors_;
    page_.is_failed = true;
    clv_log_print(log_, "ERROR(%d): collected, the job goes on\n", error);
    if (!page_.srcid.empty())
        img_msg_create(job_.capture_path, page_.srcid, "FinalizeExec", 6, "finalize_exec_call", text);
    // A run that goes on behind this command must not give up the pages.
    return replace_file(finalize_errors_file(commands_.path()).c_str(), "1\n") == REPLACE_OK
               ? 0
               : FINALIZE_ERR_WRITE_POS;
}

void run::copy_to_log(const std::string &file, const char *title)
{
    clv_log_print(log_, "%s start\n", title);
    std::string output = output_of(file);
    if (!output.empty() && output.back() != '\n')
        output += '\n';
    clv_log_puts(log_, output.c_str());
    clv_log_print(log_, "%s end\n", title);
}

int run::call_builtin(finalize_command &command)
{
    clv_log_print(log_, "INFO_BUILTIN line %d >%s<\n", command.line,
                  command.call.arguments.empty() ? "" : command.call.arguments[0].c_str());
    return 0;
}

// The batch file gets: the page, its destination, a folder for temporary files, the batch log, the job's
// capture directory and image path, the page's file id, the job's name, the destination's directory and its
// name without extension, and the name of a file that is free for its use.
int run::finalize_batch(finalize_command &command)
{
    const std::string log_file = gen_path({head_.tmp_dir, "finalize-batch.log"});
    if (command.source.empty())
        return fail(FINALIZE_ERR_SRC_LIST, command, "read source list");
    if (!create_directory_of(command.target))
        return fail(FINALIZE_ERR_IMAGE_DIR, command, "create dir");
    for (const std::string &needed : {command.source, head_.batch_file, head_.tmp_dir})
        if (!clv_exists(needed.c_str()))
            return fail(FINALIZE_ERR_MISSING_FILES, command, "missing " + needed);
    if (int error = finish_infos())
        return error;
    if (int error = begin(finalize_journal::CREATE, {command.target}))
        return error;
    const finalize_in_place before(journal_.hidden(), command, job_);
    if (int error = keep(before))
        return fail(error, command, "keep the file to be changed");
    const path_parts target = clv_split_path_file(command.target);
    const std::string image =
        command.source.substr(gen_path({job_.capture_path, command.texts[0]}).size() + 1);
    unlink(log_file.c_str());
    const process_result child =
        run_child({"/bin/bash", head_.batch_file, command.source, command.target, head_.tmp_dir, log_file,
                   job_.capture_path, head_.image_path, image,
                   head_.job_name.empty() ? "UnknownJobName" : head_.job_name, target.directory,
                   clv_del_file_ext(target.file),
                   gen_path({head_.kvn_tmp_dir, job_.job_id, "finalize-batch-tmp-file"})},
                  log_file);
    const int stopped = stop_test();
    const std::string full =
        child.ok() ? "" : finalize_full_disk({command.source}, {command.target}, working_folders());
    if (stopped || !child.ok())
        before.put_back();
    if (stopped)
        return stopped;
    if (!child.ok() || (global_prop.debug_flags & DEBUG_FINALIZE))
        copy_to_log(log_file, "finalize_exec_batch script error text");
    if (!child.ok())
        return refuse(FINALIZE_ERR_EXECUTE, command,
                      full + reason_of("batch file", output_of(log_file), "it failed"));
    journal_.changed_around(command.target, journal_.group_began());
    const int error = end_in_place(command, before);
    return error ? error : log_done("finalize_batch", command.target);
}
