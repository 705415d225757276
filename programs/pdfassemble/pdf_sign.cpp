#include "pdf_sign.h"

#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/log.h"
#include "foundation/tool_path.h"
#include "platform/descriptor.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "work_folder.h"

#include <cstring>
#include <fcntl.h>
#include <filesystem>

namespace
{

using words = std::vector<std::string>;

// The file is there and on the disk.
bool sync_file(const std::string &path)
{
    const descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    return file.fd >= 0 && fsync(file.fd) == 0;
}

// Every user can see what a program is given. Java, from version 9 on, reads it from a file too.
bool hide_arguments(words &command, work_folder &work)
try {
    std::string text;
    for (size_t i = 1; i < command.size(); ++i)
        lex_write_strh(text, command[i]);
    const std::string file = work / "arguments";
    command = {command[0], "@" + file};
    return replace_file(file.c_str(), text, 0600) == REPLACE_OK;
} catch (const std::exception &error) {
    LogPrint(0, "pdfassemble: %s\n", error.what());
    return false;
}

} // namespace

int active_signer(const pdf_options &options)
{
    for (int signer : {JSIGN_PDF, PORTABLE_SIGNER})
        if (options.number(signer + SIGNER_ACTIVE))
            return signer;
    return 0;
}

bool sign_document(const pdf_options &options, int signer, const std::string &document,
                   const std::stop_token &stop)
{
    const std::string &output = options[OUTFILE], &key_file = options[signer + SIGNER_KEY_FILE],
                      &password = options[signer + SIGNER_PASSWORD];
    words command = {tool_path(options[signer + SIGNER_JAVA], "java"), "-jar", options[signer + SIGNER_JAR]};
    auto add = [&](const words &more) { command.insert(command.end(), more.begin(), more.end()); };
    // Neither program may touch the document that is there: that goes when the new one is whole.
    const std::string signed_document = document + "..pdf"; // as JSignPDF names it
    if (signer == PORTABLE_SIGNER) {
        add({"-n", "-t", document, "-o", signed_document, "-s", key_file});
        if (!password.empty())
            add({"-p", password});
    } else {
        add({document, "-kst", "PKCS12", "-ksf", key_file});
        if (!password.empty())
            add({"-ksp", password});
        add({"--out-directory", clv_split_path_file(output).directory, "--out-suffix", ".",
             "--visible-signature"});
    }
    for (const std::string &word : command)
        LogPrint(0, "print_argv >%s<\n", !password.empty() && word == password ? "********" : word.c_str());

    auto fail = [&](const std::string &reason) {
        LogPrint(0, "pdfassemble: ERROR signing: %s %s\n", reason.c_str(),
                 disk_full(clv_split_path_file(output).directory).c_str());
        clv_unlink(signed_document.c_str()); // nobody may take it for the document
        return false;
    };
    clv_unlink(signed_document.c_str()); // what is found there later is new
    const auto unsigned_size = std::filesystem::file_size(document);
    work_folder work(options[TMP_PATH]);
    if (!password.empty() && !hide_arguments(command, work))
        return fail(std::string("hide the password: ") + strerror(errno));
    const process_result result = process_run(command, {.directory = "", .log_file = "", .stop = stop});
    if (!result.ok())
        return fail(clv_strdup_printf("%s %d", command[0].c_str(), result.status));
    std::error_code missing;
    const auto size = std::filesystem::file_size(signed_document, missing);
    if (missing)
        return fail("outfile does not exist");
    if (size <= unsigned_size)
        return fail("outfile <= tmpfile");
    // The unsigned document goes when the signed one is safe.
    if (!sync_file(signed_document) || rename(signed_document.c_str(), output.c_str()) != 0)
        return fail(std::string("rename: ") + strerror(errno));
    clv_unlink(document.c_str());
    return true;
}
