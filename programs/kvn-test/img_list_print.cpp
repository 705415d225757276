/*
 * Writes the head and the entries of a job's page list as labelled text to a stream that the
 * caller opens and closes. Flag words become names through tables of name and bit, and character
 * arrays pass through one template that sets them between > and <. Both print functions take their
 * record as const and keep no state, so calls can come in any order.
 */
#include "img_list_print.h"

#include "foundation/name_table.h"
#include "foundation/sprintf_date.h"

#include <span>

namespace
{

constexpr name_id HEAD_FLAG_NAMES[] = {
    {"prune_running", PRUNE_RUNNING},
    {"finalize_running", FINALIZE_RUNNING},
    {"abort_lock", ABORT_LOCK},
};

// Puts a space before each name it finds, so the text starts with one: PRUNE_RUNNING with
// ABORT_LOCK gives " prune_running abort_lock". A bit without a row in names leaves no trace, and
// flags made of such bits alone give an empty text.
std::string flag_text(std::span<const name_id> names, uint32_t flags)
{
    std::string text;
    for (const auto &[name, flag] : names)
        if (flags & static_cast<uint32_t>(flag))
            text.append(" ").append(name);
    return text;
}

// Takes the array by reference, so its size is still part of the type when img_list_text gets it.
// A plain char pointer does not match.
template <size_t size>
void print_text(const char *label, const char (&text)[size], FILE *out)
{
    fprintf(out, "      %s>%s<\n", label, img_list_text(text).c_str());
}

} // namespace

void img_list_print_head(const img_list_head &head, FILE *out)
{
    fprintf(out, "      img list head -----------------------------------\n");
    fprintf(out, "      version:         %d\n      dirty:           %d\n", head.version, head.dirty);
    // The temporary string lives until fprintf has returned, so its c_str() is still valid there.
    fprintf(out, "      flags           %s \n",
            head.flags ? flag_text(HEAD_FLAG_NAMES, head.flags).c_str() : " none");
    fprintf(out, "      script_mtime     %d\n", head.script_mtime);
    print_text("job             ", head.job, out);
    print_text("script          ", head.script, out);
    print_text("script_dir      ", head.script_dir, out);
    print_text("preview_dir     ", head.preview_dir, out);
    print_text("image_dir       ", head.image_dir, out);

    fputc('\n', out);
    // The counters are pointers to members, read from this head by head.*count. The table needs at
    // least 12 rows, or first<12> does not compile.
    for (const auto &[name, count] : std::span(IMG_LIST_COUNTERS).first<12>()) // those of scanned pages
        fprintf(out, "      %-30s %d\n", name, head.*count);
    fputc('\n', out);
}

void img_list_print_entry(const img_list_entry &entry, unsigned mask, FILE *out)
{
    // Either bit brings the title and the flags line; the fields below need IMG_LIST_PRINT_ALL. A
    // mask of 2 prints nothing.
    if (!(mask & (IMG_LIST_PRINT_FLAGS | IMG_LIST_PRINT_ALL)))
        return;
    fprintf(out, "      img list entry ------------------------------------\n");
    if (entry.flags)
        fprintf(out, "      flags %s\n", flag_text(IMG_LIST_FLAG_NAMES, entry.flags).c_str());
    if (mask & IMG_LIST_PRINT_ALL) {
        fprintf(out, "      scan_time   %u %s\n", entry.scan_time,
                sprintf_date("%Y-%m-%d %H:%M:%S", entry.scan_time).c_str());
        fprintf(out, "      format      %d\n      disp        %d\n      group       %d\n", entry.format,
                entry.disp, entry.group);
        fprintf(out, "      split_count %d\n      split_page  %d\n      side        %d\n", entry.split_count,
                entry.split_page, entry.side);
        print_text("preview    ", entry.preview, out);
        print_text("image      ", entry.image, out);
        print_text("info file  ", entry.info_file, out);
        print_text("dst        ", entry.dst, out);
    }
    fputs("\n\n", out);
}
