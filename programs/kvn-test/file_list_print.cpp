/*
 * Writes a list file and its journal as readable text. The list can be followed in three ways:
 * over its entries with their data, over the slots in the order of the file, and along the links
 * from either end. The last two share print_entries, which reads raw records slot by slot and
 * takes the rule for the next slot from its caller. The journal is read separately, by the path of
 * the list, and its head and entry records are turned back into structures so that the same two
 * block printers can show them.
 */
#include "file_list_print.h"

#include "foundation/clv_file.h"
#include "foundation/name_table.h"
#include "scan/file_list_operation.h"

#include <algorithm>
#include <cstring>

namespace
{

// Also shows `entry_start`, which file_list_print_head leaves out.
void print_head_block(const file_list_head &head, FILE *out)
{
    fprintf(out,
            "\n            head->head_size:      %10d\n            head->head_data_size: %10d\n"
            "            head->entry_size:     %10d\n            head->data_size:      %10d\n"
            "            head->entry_start:    %10d\n            head->first:          %10d\n"
            "            head->last:           %10d\n            head->count:          %10d\n"
            "            head->used:           %10d\n            head->free:           %10d\n",
            head.head_size, head.head_data_size, head.entry_size, head.data_size, head.entry_start,
            head.first, head.last, head.count, head.used, head.free);
}

void print_entry_block(const file_list_entry &entry, FILE *out)
{
    // Both words are seven characters wide, which keeps the columns of used and deleted entries in
    // line.
    fprintf(
        out,
        "\n            entry->flag: %s\n            entry->size: %10d\n            entry->pos:  %10d --\n"
        "            entry->next: %10d ->\n            entry->prev: %10d <-\n            entry->free: %10d\n",
        entry.flag & FILE_LIST_DELETED ? "DELETED" : "USED   ", entry.size, entry.pos, entry.next, entry.prev,
        entry.free);
}

// Prints from this slot on, as long as `next` leads to another and no longer than there are slots.
template <class Next>
int print_entries(file_list &list, FILE *out, int slot, Next next)
{
    // The count of slots is the limit that makes the walk end even if damaged links lead in a
    // circle. In a sound chain it ends earlier, at the first slot that gives no record. The result
    // is the number of entries printed.
    int printed = 0;
    for (int count = file_list_get_head(list).count; printed < count; ++printed) {
        auto entry = file_list_read_entry(list, slot);
        if (!entry)
            break;
        print_entry_block(*entry, out);
        slot = next(*entry);
    }
    return printed;
}

// Copies the bytes instead of pointing into the string, whose data need not be aligned for the
// structure. The record starts out zeroed: 8 bytes of data fill its first 8 and leave the rest 0,
// and data longer than the record is cut off. `Record` must be a plain structure that may be
// copied bytewise.
template <class Record>
Record record_of(const std::string &data)
{
    Record record{};
    memcpy(&record, data.data(), std::min(data.size(), sizeof record));
    return record;
}

} // namespace

void file_list_print_head(file_list &list, FILE *out)
{
    file_list_head head = file_list_get_head(list);
    fprintf(out,
            "file_list->head->head_size:       %d\nfile_list->head->head_data_size:  %d\n"
            "file_list->head->entry_size:      %d\nfile_list->head->data_size:       %d\n"
            "file_list->head->free:            %d\nfile_list->head->first:           %d\n"
            "file_list->head->last:            %d\nfile_list->head->count:           %d\n"
            "file_list->head->used:            %d\n",
            head.head_size, head.head_data_size, head.entry_size, head.data_size, head.free, head.first,
            head.last, head.count, head.used);
}

void file_list_print(file_list &list, FILE *out, bool verbose)
{
    fputs("file_list_print: ----------------------------------------\n", out);
    file_list_print_head(list, out);
    int elements = 0;
    file_list_foreach(list, 0, [&](int slot, const std::string &data) {
        ++elements;
        // The record is read only for the verbose form. If it cannot be read, its lines are left
        // out and the data is still printed.
        if (auto entry = verbose ? file_list_read_entry(list, slot) : std::nullopt)
            fprintf(
                out,
                "entry -------------------\nentry->pos:   %u --\nentry->next:  %u ->\nentry->prev:  %u <-\n"
                "entry->size:  %u\n",
                entry->pos, entry->next, entry->prev, entry->size);
        // Printed as a C string, so the data shows up to its first zero byte; an entry without
        // data gets no line.
        if (!data.empty())
            fprintf(out, "entry->data:  ->%s<\n", data.c_str());
        // A result of 0 lets file_list_foreach go on to the next entry.
        return 0;
    });
    fprintf(out, "\nfile->list %d elements\n\n", elements);
    fflush(out);
}

void file_list_debug_list(file_list &list, FILE *out)
{
    fputs("file_list_debug_list_entrys: >>\n", out);
    print_head_block(file_list_get_head(list), out);
    // Slots are counted from 1. The step uses the number stored in the record itself, so the walk
    // follows the file only as long as `pos` names the slot that the record lies in. Deleted
    // entries appear too, since no link is followed.
    int printed = print_entries(list, out, 1, [](const file_list_entry &entry) { return entry.pos + 1; });
    fprintf(out, "file_list_debug_list_entrys: %d elements <<\n", printed);
}

void file_list_debug_links(file_list &list, FILE *out, bool reverse)
{
    fputs("file_list_debug_list_entrys: >>\n", out);
    file_list_head head = file_list_get_head(list);
    print_head_block(head, out);
    // The start and the link belong together: from `last` along `prev`, or from `first` along
    // `next`. The number printed below can be compared with `used` in the head to see whether the
    // chain is complete.
    int printed =
        print_entries(list, out, reverse ? head.last : head.first,
                      [&](const file_list_entry &entry) { return reverse ? entry.prev : entry.next; });
    fprintf(out, "file_list_debug_links: %d elements <<\n", printed);
}

void file_list_debug_print_log(const file_list &list, FILE *out)
{
    fputs("file_list_debug_print_log: entry\n", out);
    const std::string journal = clv_log_file_journal(file_list_path(list));
    std::vector<log_record> records;
    // A journal that does not exist and one that cannot be read both leave `records` empty, so
    // only the first and last lines are printed.
    if (clv_exists(journal.c_str()))
        records = clv_log_file_read(journal).value_or(records);
    for (const log_record &record : records) {
        static constexpr name_id KINDS[] = {{"START\n", LOG_START},
                                            {"END\n", LOG_END},
                                            {"WRITE_HEAD  ", LOG_HEAD},
                                            {"WRITE_ENTRY ", LOG_ENTRY},
                                            {"WRITE_DATA  ", LOG_DATA}};
        // The null default tells an unknown kind from the five known ones. Such a record is
        // reported, and the rest of the journal is still shown.
        const char *name = trans_id_str(KINDS, record.kind, nullptr);
        if (!name) {
            fprintf(out, "ERROR unknown type %u\n", record.kind);
            continue;
        }
        fprintf(out, "%soffs %016llx len %09zu ", name, static_cast<unsigned long long>(record.offset),
                record.data.size());
        if (record.kind == LOG_HEAD) {
            print_head_block(record_of<file_list_head>(record.data), out);
        } else if (record.kind == LOG_ENTRY) {
            print_entry_block(record_of<file_list_entry>(record.data), out);
        } else if (record.kind == LOG_DATA) {
            fputs("->", out);
            // The data may contain zero bytes, at which "%s" would stop, so it is written by its
            // length.
            fwrite(record.data.data(), 1, record.data.size(), out);
            fputs("->\n", out);
        }
    }
    fputs("file_list_debug_print_log: exit\n", out);
}

