#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "image/img_reader.h"
#include "image/magick_limits.h"
#include "pdf_document.h"
#include "pdf_sign.h"
#include "platform/keep_memory.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <unistd.h>

namespace
{

// Explains the program, and says what is missing.
int refuse(const char *reason)
{
    LogPrint(0, "%s", usage().c_str());
    fputs(reason, stderr);
    return 1;
}

// The document appears under its name when all is written, or goes to `piped`. True: with all its pages.
bool save_document(const pdf_options &options, const std::string &path, FILE *piped,
                   const std::stop_token &stop)
{
    size_t pages = 0;
    auto write = [&](FILE *out) {
        try {
            pages = write_document(out, options, stop);
        } catch (const std::exception &error) {
            LogPrint(0, "%s\n", error.what());
        }
        // The pages before one that fails are worth a document, but not the place of an older one.
        return pages == options.pages.size() || (pages && (piped || !clv_exists(path.c_str()))) ? 0 : 1;
    };
    if (piped)
        return write(piped) == 0 && fclose(piped) == 0 && pages == options.pages.size();
    cre_dir(nullptr, std::filesystem::path(path).parent_path().c_str());
    const replace_result result = replace_file(path.c_str(), write);
    if (result == REPLACE_OK)
        return pages == options.pages.size();
    if (result != REPLACE_NOT_WRITTEN || pages)
        fprintf(stderr, "pdfassemble: Could not %s Output file  >%s<: %s\n",
                result == REPLACE_NO_TEMPORARY ? "open" : "write", path.c_str(), strerror(errno));
    return false;
}

int main_pdfassemble(int argc, char **argv)
{
    magick_limits();
    const std::stop_token stop = app_stop_on_signal();
    std::string echo;
    pdf_options options = read_options(argc, argv, echo);
    // Only the document goes to standard output then, and all that anybody has to say to the other one.
    FILE *piped = nullptr;
    if (options[OUTFILE] == "-") {
        piped = fdopen(dup(STDOUT_FILENO), "wb");
        dup2(STDERR_FILENO, STDOUT_FILENO);
    }
    if (options.number(HELP)) {
        fputs(usage().c_str(), stdout);
        return 1;
    }
    LogOpen(nullptr, LOG_TO_STDOUT, "pdfassemble");
    LogPrint(0, "%s", echo.c_str());
    if (!options.understood || !complete_metadata(options))
        return 1;
    LogPrint(0, "compr          >%d<\nresample       >%d<\n\n", options.number(COMPR),
             options.number(RESAMPLE));
    if (options.pages.empty())
        return refuse("pdfassemble: No input files given. Exiting now.\n");
    if (options[OUTFILE].empty())
        return refuse("pdfassemble: No output file given. Exiting now\n");
    if (img_is_page(options[OUTFILE].c_str(), {IMG_TYPE_PDF})) {
        fprintf(stderr, "pdfassemble: ERROR: the outfile is a page >%s<\n", options[OUTFILE].c_str());
        return 1;
    }
    if (!read_signer_files(options))
        return 1;
    if (options.number(VERBOSE))
        fprintf(stderr, "\npasting %zu files together.\n==========================\n", options.pages.size());

    if (const int signer = active_signer(options)) {
        // The signer would not ask.
        if (write_protected(options[OUTFILE].c_str())) {
            fprintf(stderr, "pdfassemble: outfile no write access >%s<\n", options[OUTFILE].c_str());
            return 1;
        }
        const std::string document = name_beside(options[OUTFILE], "", ".tmp");
        return save_document(options, document, nullptr, stop) &&
                       sign_document(options, signer, document, stop)
                   ? 0
                   : 1;
    }
    return save_document(options, options[OUTFILE], piped, stop) ? 0 : 1;
}

} // namespace

int main(int argc, char **argv)
{
    keep_memory();
    return run_with_arguments(argc, argv, main_pdfassemble);
}
