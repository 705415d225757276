/*
 * Gives a known picture reader a copy of the page where it could not use the page itself, and
 * judges afterwards whether a program has used all that went in. The constructor and
 * finalize_lacks_pixels look the program up in the same table, so commands of other programs stay
 * as they are. The check of page counts does without the table and goes by the form of the
 * command.
 */
#include "finalize/finalize_pictures.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "image/pdf_image.h"
#include "job/page_picture.h"

#include <algorithm>

namespace
{

struct reader_row {
    const char *program; // how its name begins
    page_reader reader;
};
constexpr reader_row READERS[] = {
    {"tesseract", READS_PLAIN},
    {"convert", READS_PICTURES},
    {"magick", READS_PICTURES},
    {"vips", READS_PLAIN},
};

const reader_row *reader_of(const std::string &program)
{
    // The beginning is enough: "convert-im6" gets the row of "convert".
    const std::string name = clv_split_path_file(program).file;
    const auto row = std::ranges::find_if(
        READERS, [&](const reader_row &known) { return name.starts_with(known.program); });
    return row == std::end(READERS) ? nullptr : row;
}

bool is_pdf(const std::string &path) { return clv_read_img_format(path.c_str()) == IMG_TYPE_PDF; }

} // namespace

finalize_pictures::finalize_pictures(std::vector<std::string> command, const std::string &capture_path)
    : arguments(std::move(command))
{
    const reader_row *row = reader_of(arguments[0]);
    if (!row)
        return;
    const std::string pages = gen_path({capture_path, "images/"});
    // What comes first is read. The same name may follow as that of the result.
    const auto picture = std::ranges::find_if(arguments, [&](const std::string &argument) {
        // A plain reader may be given any file that exists, so the program's own path has to be
        // left out. For the others only a file among the job's pages counts.
        return argument.starts_with(pages) ||
               (row->reader == READS_PLAIN && &argument != &arguments[0] && clv_exists(argument.c_str()));
    });
    if (picture == arguments.end())
        return;
    const std::string info =
        picture->starts_with(pages) ? gen_path({capture_path, "info", picture->substr(pages.size())}) : "";
    if (page_picture_suits(*picture, info, row->reader))
        return;
    copy_.emplace("finalize-pictures");
    // The argument will point into the folder of copy_, so the program must have ended before this
    // object goes.
    const std::string copy = gen_path({copy_->path(), "page"});
    if (!copy_->path().empty() && page_picture_write(*picture, info, row->reader, copy))
        *picture = copy; // else the program tells what is wrong
}

bool finalize_lacks_pixels(const std::string &program, const std::string &log_file)
{
    return reader_of(program) && clv_img_tells_damage(clv_read_file(log_file.c_str()).value_or(""));
}

bool finalize_has_all_pages(const std::vector<std::string> &command, const std::string &output)
{
    // Our own program fails where a page does, and reading a long document again takes time and memory.
    if (clv_split_path_file(command[0]).file == "pdfassemble" || !is_pdf(output))
        return true;
    size_t pages = 0;
    // For {program, a.pdf, b.pdf, "output", c.pdf} the loop reads entries 1 and 2. With 3 and 4
    // pages in them, c.pdf must have 7.
    const bool joins = command.size() > 3 && command[command.size() - 2] == "output";
    for (size_t i = 1; joins && i + 2 < command.size(); ++i) {
        if (!is_pdf(command[i])) { // it was told which pages to take
            pages = 0;
            break;
        }
        pages += pdf_page_count(command[i].c_str());
    }
    const size_t made = pdf_page_count(output.c_str());
    return pages ? made == pages : made > 0;
}
