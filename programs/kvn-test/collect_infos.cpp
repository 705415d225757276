/*
 * Turns the command words into one settings text, working strictly from left to right.
 * main_collect_infos reads an option and its value and hands both to a collection, which acts on
 * them at once, so an option affects only what stands behind it: the tag has to come before the
 * inputs it is searched in. The text grows in memory and goes out as a whole, either when the next
 * -out begins a new one or in finish(). A step that fails ends the command with 1, and the text
 * gathered since the last -out is then dropped.
 */
#include "collect_infos.h"

#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/min_lex.h"
#include "foundation/name_table.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <filesystem>

namespace
{

// INPUT is also what check_argv_str_to_num is told to give for a word that is no option, so input
// files can stand without "-in" in front.
enum { INPUT = 1, HELP, VERBOSE, TAG, OUT, EXT, INCLUDE, CFG_GROUP, CFG_INCLUDE, CFG_PREFIX };

constexpr name_id OPTIONS[] = {
    {"-?", HELP},
    {"-h", HELP},
    {"-help", HELP},
    {"-v", VERBOSE},
    {"-verbose", VERBOSE},
    {"-tag", TAG},
    {"-in", INPUT},
    {"-in-file", INPUT},
    {"-out", OUT},
    {"-out-file", OUT},
    {"-ext", EXT},
    {"-include", INCLUDE},
    {"-cfg-group", CFG_GROUP},
    {"-cfg-include", CFG_INCLUDE},
    {"-cfg-prefix", CFG_PREFIX},
};

int usage()
{
    puts("collect-infos options infiles,...\n"
         "options:\n"
         "-v               -  verbose\n"
         "-tag      string -  Beginning tag (Required)\n"
         "-out      file   -  Outfile (Required)\n"
         "-cfg-group name  -  Name for kvn-cfg group\n"
         "-include  file   -  Print include statement to oufile. (#include <file>\n"
         "                    Must be defined before -out file\n"
         "collect-infos [-v] -tag tag -out out-file [-include file],... in-file,...");
    return 1;
}

// The '}' that closes the '{' at `open`.
size_t closing_brace(std::string_view text, size_t open)
{
    // The character at `open` already raises the depth to 1, so 0 is first reached at the partner.
    // In "{a{b}c}" from 0 the depth runs 1 1 2 2 1 1 0, which gives 6. Braces inside strings and
    // comments of the source count like any others.
    int depth = 0;
    for (size_t at = open; at < text.size(); ++at) {
        depth += text[at] == '{' ? 1 : text[at] == '}' ? -1 : 0;
        if (depth == 0)
            return at;
    }
    return std::string_view::npos;
}

// Holds what the options have set so far; `text_` is everything gathered for the current out file.
class collection
{
public:
    // 0, or 1 with the reason printed.
    int apply(int option, const std::string &value);
    // Closes the last group and writes the text; without a tag it only prints the usage and gives
    // 1.
    int finish();

private:
    int collect(const std::string &path);
    int collect_file(const std::string &path);
    void close_group();
    int write() const;

    // An empty `group_` means that no group has been opened.
    std::string tag_, group_, out_file_; // no file: standard output
    // Empty lets files with any extension through.
    std::vector<std::string> extensions_;
    std::string text_;
};

int collection::apply(int option, const std::string &value)
{
    switch (option) {
    case INPUT: return collect(value);
    case TAG: tag_ = value; return 0;
    case EXT: extensions_ = min_lex_split_str_by_sep(value.c_str(), ';'); return 0;
    case INCLUDE: text_ += "#include <" + value + ">\n"; return 0;
    case CFG_INCLUDE: text_ += "    str inc \"" + value + "\"\n"; return 0;
    case CFG_PREFIX: text_ += "    str prefix \"" + value + "\"\n"; return 0;
    case CFG_GROUP:
        // Must run before `group_` changes, because the closing line names the group that ends.
        close_group();
        group_ = value;
        text_ += "  group \"" + value + "\" {\n";
        return 0;
    case OUT:
        // What was gathered so far belongs to the former out file and is written before the name
        // changes. At a first -out with nothing gathered this writes zero bytes to standard output
        // and succeeds.
        if (write() != 0)
            return 1;
        out_file_ = value;
        text_ = "version=0\n\n";
        return 0;
    default: return 1;
    }
}

int collection::finish()
{
    if (tag_.empty())
        return usage();
    close_group();
    return write();
}

int collection::collect(const std::string &path)
{
    if (!(clv_access(path.c_str()) & CLV_READ)) {
        printf("collect-infos: ERROR open >%s<\n", path.c_str());
        return 1;
    }
    if (!clv_is_dir(path.c_str()))
        return collect_file(path);
    // Goes one level deep: collect_file passes over names that are not regular files, and so over
    // subfolders. The first file that fails ends the walk.
    for (const std::string &name : dir_list(path.c_str()))
        if (collect_file(gen_path({path, name})) != 0)
            return 1;
    return 0;
}

int collection::collect_file(const std::string &path)
{
    // An empty tag would match at every position of the source.
    if (tag_.empty())
        return usage();
    // With an error code is_regular_file does not throw; a path that cannot be examined is skipped
    // like a folder.
    std::error_code gone;
    if (!std::filesystem::is_regular_file(path, gone) ||
        !(extensions_.empty() || clv_if_ext(extensions_, path)))
        return 0;
    std::optional<std::string> source = clv_read_file(path.c_str());
    if (!source)
        return 1;

    // One more than the newlines before `at`: in "a\nTAG {" the place behind the tag is 5, one
    // newline precedes it, so the line is 2.
    auto line_at = [&](size_t at) {
        return 1 + std::count(source->begin(), source->begin() + static_cast<ptrdiff_t>(at), '\n');
    };
    // Flag 1 stands before a block, flag 2 once behind the last block of a file, with the line at
    // which the file ends.
    auto mark = [&](size_t at, int flag) {
        text_ += clv_strdup_printf("\n# %td \"%s\" %d\n", line_at(at), path.c_str(), flag);
    };
    bool found = false;
    for (size_t at = 0; (at = source->find(tag_, at)) != std::string::npos;) {
        at += tag_.size();
        mark(at, 1);
        found = true;
        // Whatever lies between the tag and the next brace is skipped. Without a brace the marker
        // stays, with no block behind it.
        size_t open = source->find('{', at);
        if (open == std::string::npos)
            break;
        size_t close = closing_brace(*source, open);
        if (close == std::string::npos) {
            printf("ERROR missing '}'. In %s Start at line %td\n", path.c_str(), line_at(open));
            return 1;
        }
        // Copies the inside without its braces: with `open` 4 and `close` 9 these are the four
        // characters 5 to 8.
        text_.append(*source, open + 1, close - open - 1);
        // The search goes on behind the block, so a tag inside a block does not start another one.
        at = close + 1;
    }
    if (found)
        mark(source->size(), 2);
    return 0;
}

void collection::close_group()
{
    if (!group_.empty())
        text_ += "  }  /* group \"" + group_ + "\" */\n";
}

int collection::write() const
{
    // The flush brings errors of buffered output to light while they can still be returned.
    if (out_file_.empty())
        return fwrite(text_.data(), 1, text_.size(), stdout) == text_.size() && fflush(stdout) == 0 ? 0 : 1;
    if (replace_file(out_file_.c_str(), text_) == REPLACE_OK)
        return 0;
    printf("ERROR: open file >%s<\n", out_file_.c_str());
    return 1;
}

} // namespace

int main_collect_infos(int argc, char *const *argv)
{
    arg_cursor cursor(argc, argv);
    collection all;
    bool verbose = false;
    while (cursor.left()) {
        std::string value;
        int option = check_argv_str_to_num(cursor, OPTIONS, INPUT);
        if (option == VERBOSE) {
            verbose = true;
            continue;
        }
        // HELP stops here without needing a value; the other options that get this far need one.
        if (option == HELP || argv_get_str(cursor, value) != ARGV_OK)
            return usage();
        if (verbose)
            printf("%s >%s<\n", trans_id_str(OPTIONS, option, ""), value.c_str());
        if (all.apply(option, value) != 0)
            return 1;
    }
    return all.finish();
}
