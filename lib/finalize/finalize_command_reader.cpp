/*
 * Reads a job file command by command and works out the whole paths that its commands name. After
 * a successful open, next takes the word of a command, and read takes what stands behind it, in
 * the form that the caller passes for that word. All three read on in the same lexer, so read has
 * to follow its next directly.
 */
#include "finalize/finalize_command_reader.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_args.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "naming/name_path.h"
#include "scan/img_list.h"

#include <algorithm>
#include <utility>

// path_ is built from the member, not from the parameter, which has been moved from by then; this
// needs capture_path_ to be declared first.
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

std::string finalize_command_reader::path_of(finalize_place where, const finalize_command &command) const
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
        // The name comes from the page list, not from the command; an empty or invalid one gives
        // no path at all.
        return image.empty() || !name_path_valid(image) ? ""
                                                        : gen_path({capture_path_, command.texts[0], image});
    }
    default: return "";
    }
}

finalize_command finalize_command_reader::next()
{
    const clv_token &token = clv_next_token(*lex_);
    // A token such as ';' may have no text; then its character is kept for word().
    word_ = token.text.empty() && token.id < 0x80 ? std::string(1, static_cast<char>(token.id)) : token.text;
    finalize_command command;
    command.word = token.id;
    command.at = static_cast<int>(token.at.offset);
    command.line = token.at.line;
    return command;
}

int finalize_command_reader::read(const finalize_form &form, finalize_command &command, std::string &message)
{
    if (const char *expected = finalize_read_arguments(*lex_, form.arguments, command)) {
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
    // These come last: path_of indexes texts and numbers, which the form's arguments must have
    // filled. IMAGE_1, for one, needs two texts.
    command.source = path_of(form.source, command);
    command.target = path_of(form.target, command);
    return 0;
}
