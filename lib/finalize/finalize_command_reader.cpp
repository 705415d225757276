#include "finalize/finalize_command_reader.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_args.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "naming/name_path.h"
#include "scan/img_list.h"

#include <algorithm>
#include <utility>

struct finalize_command_reader::arguments {
    finalize_word word;
    const char *format; // see finalize_read_arguments
    place source = NOWHERE, target = NOWHERE;
    bool removes = false; // its source
};

const finalize_command_reader::arguments finalize_command_reader::ARGUMENTS[] = {
    {CMD_START, "S", NOWHERE, CAPTURE_0},
    {CMD_FINISH, "S"},
    {CMD_ABORT_LOCK, ""},
    {CMD_POSITION, "N"},
    {CMD_SRCID, "S"},
    {CMD_SINGLE, ""},
    {CMD_MULTI, ""},
    {CMD_BLOCK, "B"},
    {CMD_INFO, "S"},
    {CMD_READ_CUSTOM_INFO, ""},
    {CMD_CUSTOM_PREFIX, "S"},

    {CMD_COPY, "SS", TEXT_0, TEXT_1},
    {CMD_MOVE, "SS", TEXT_0, TEXT_1, true},
    {CMD_COPY_IMAGE, "SSN", PAGE, IMAGE_1},
    {CMD_MOVE_IMAGE, "SSN", PAGE, IMAGE_1, true},
    {CMD_MOVE_FILE, "SS", CAPTURE_0, IMAGE_1, true},
    {CMD_MOVE_FILE_DST, "SS", IMAGE_0, IMAGE_1, true},
    {CMD_COPY_DIR, "SS", TEXT_0, TEXT_1},

    {CMD_CREATE_DIR, "S", NOWHERE, TEXT_0},
    {CMD_DELETE_DIR, "S", TEXT_0, NOWHERE, true},
    {CMD_DELETE_EMPTY_DIR, "S", TEXT_0, NOWHERE, true},
    {CMD_DELETE_DST_DIR, "S", TEXT_0, NOWHERE, true},
    {CMD_CLEAN_DST_DIR, "S", TEXT_0, NOWHERE, true},
    {CMD_DELETE_LIST, "S", CAPTURE_0, NOWHERE, true},
    {CMD_DELETE_FILE, "S", TEXT_0, NOWHERE, true},

    {CMD_ECHO, "EUSS", NOWHERE, TEXT_1},
    {CMD_TEXT_FILE, "SC", NOWHERE, TEXT_0},
    {CMD_CREATE_TEXT_FILE, "S", NOWHERE, TEXT_0},
    {CMD_CREATE_TRACE_LOG, "STS", NOWHERE, TEXT_1},
    {CMD_EXEC, "SS", NOWHERE, TEXT_1},
    {CMD_JOINFILES, "SS", TEXT_1, TEXT_0},

    {CMD_CALL, "UNNXSS"},
    {CMD_CALLPF, "UNNXSSSS"},
    {CMD_CALLEXT, "P"},
    {CMD_CALL_BUILTIN, "P"},
    {CMD_FINALIZE_BATCH, "SSN", PAGE, IMAGE_1},
    {CMD_FINALIZE_BATCH_CMD, "SSN", PAGE, IMAGE_1},

    {CMD_MOVE_LOG_FILES, ""},
    {CMD_MOVE_LOG_FILES_TMP, ""},
    {CMD_DELETED, ""},
    {CMD_FINALIZED_DELETED, ""},
};

finalize_command_reader::finalize_command_reader(std::string capture_path)
    : capture_path_(std::move(capture_path)), path_(gen_path({capture_path_, FINALIZE_JOB_FILE}))
{
}

int finalize_command_reader::open(std::string &message)
{
    auto buf = clv_lex_buf_file_new(path_.c_str());
    if (!buf) {
        message = "no finalize job file >" + path_ + '<';
        return FINALIZE_ERR_LEX_BUF;
    }
    lex_ = finalize_lex_new();
    clv_lex_set_buf(*lex_, std::move(buf));
    return finalize_read_head(*lex_, head_, message);
}

std::string finalize_command_reader::path_of(place where, const finalize_command &command) const
{
    auto below = [&](const std::string &directory, size_t text) {
        return gen_path({directory, command.texts[text]});
    };
    switch (where) {
    case TEXT_0: return command.texts[0];
    case TEXT_1: return command.texts[1];
    case CAPTURE_0: return below(capture_path_, 0);
    case IMAGE_0: return below(head_.image_path, 0);
    case IMAGE_1: return below(head_.image_path, 1);
    case PAGE: {
        const std::string data = images ? file_list_get_data(*images, command.numbers[0]) : "";
        const std::string image = img_list_text(img_list_record<img_list_entry>(data).image);
        return image.empty() || !name_path_valid(image) ? ""
                                                        : gen_path({capture_path_, command.texts[0], image});
    }
    default: return "";
    }
}

int finalize_command_reader::next(finalize_command &command, std::string &message)
{
    const clv_token &token = clv_next_token(*lex_);
    command = {};
    command.word = token.id;
    command.at = static_cast<int>(token.at.offset);
    command.line = token.at.line;
    word_ = token.text.empty() && token.id < 0x80 ? std::string(1, static_cast<char>(token.id)) : token.text;
    const auto its = std::ranges::find(ARGUMENTS, command.word, &arguments::word);
    if (its == std::end(ARGUMENTS))
        return 0;
    if (const char *expected = finalize_read_arguments(*lex_, its->format, command)) {
        message = clv_strdup_printf("line %d expected %s", command.line, expected);
        return FINALIZE_ERR_PARSE;
    }
    if (command.word == CMD_CALL || command.word == CMD_CALLPF) {
        command.call.outputs = {command.texts[0]};
        command.call.arguments = gen_argv(command.texts[1]);
        if (command.word == CMD_CALLPF) {
            command.call.parameter_file = command.texts[2];
            command.call.content = command.texts[3];
        }
    }
    command.source = path_of(its->source, command);
    command.target = path_of(its->target, command);
    command.removes_source = its->removes;
    return 0;
}
