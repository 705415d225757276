/*
 * Builds the commands for the pieces of a trace log and, alongside, the argument list for joining
 * them. The list grows in the order of the calls, so page() has to run once per page in sequence
 * and end() last; list() is complete only after that.
 */
#include "finalize/finalize_trace_log.h"

#include "finalize/finalize_cmd_file.h"
#include "foundation/clv_args.h"
#include "foundation/clv_str.h"

#include <algorithm>

namespace
{

// In the order of their numbers in the pieces' names, from 1.
enum piece_kind { PREFIX = 1, ENTRY_PREFIX, ENTRY, ENTRY_POSTFIX, POSTFIX };
constexpr finalize_word WORDS[] = {CMD_NONE,  CMD_PREFIX,        CMD_ENTRY_PREFIX,
                                   CMD_ENTRY, CMD_ENTRY_POSTFIX, CMD_POSTFIX};

} // namespace

// `list_` is built from the member `file_`, as the parameter has been moved from; this relies on
// `file_` being declared before it. A schema below 1 becomes 1, since page() divides by it.
finalize_trace_log::finalize_trace_log(std::string file, std::string directory, int schema, int entry_schema,
                                       int pages)
    : file_(std::move(file)),
      directory_(std::move(directory)),
      schema_(std::max(1, schema)),
      entry_schema_(entry_schema),
      pages_(pages),
      list_("-dst-file " + gen_argv_escape(file_) + '\n')
{
}

std::string finalize_trace_log::piece(int kind, const std::string &name)
{
    const std::string path = clv_strdup_printf("%s/%s-%02d", directory_.c_str(), name.c_str(), kind);
    list_ += gen_argv_escape(path) + '\n';
    return finalize_write_cmd(CMD_CREATE_TRACE_LOG, {"", WORDS[kind], path});
}

std::string finalize_trace_log::page(const std::string &image)
{
    std::string commands;
    const int page = page_++;
    if (page == 0)
        commands += piece(PREFIX, image);
    if (page_ % schema_ != 0)
        return commands;
    // With 10 pages, schema 2 and groups of 3 there are entries 0 to 4: groups open at 0 and 3 and
    // close at 2 and, being the last entry, 4.
    const int entry = page / schema_, entries = pages_ / schema_;
    if (entry_schema_ > 0 && entry % entry_schema_ == 0)
        commands += piece(ENTRY_PREFIX, image);
    commands += piece(ENTRY, image);
    if (entry_schema_ > 0 && (entry == entries - 1 || (entry + 1) % entry_schema_ == 0))
        commands += piece(ENTRY_POSTFIX, image);
    return commands;
}

std::string finalize_trace_log::end() { return piece(POSTFIX, "99999999"); }
