#include "foundation/ini_file.h"

#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>

namespace
{

ini_file::section &make_section(ini_file &file, std::string_view name)
{
    auto found = std::ranges::find(file.sections, name, &ini_file::section::name);
    return found != file.sections.end() ? *found : file.sections.emplace_back(std::string(name));
}

std::string &make_value(ini_file::section &section, std::string_view key)
{
    auto found = std::ranges::find(section.entries, key, &ini_file::entry::key);
    return found != section.entries.end() ? found->value
                                          : section.entries.emplace_back(std::string(key)).value;
}

const std::string *find_value(const ini_file &file, std::string_view name, std::string_view key)
{
    auto section = std::ranges::find(file.sections, name, &ini_file::section::name);
    if (section == file.sections.end())
        return nullptr;
    auto entry = std::ranges::find(section->entries, key, &ini_file::entry::key);
    return entry == section->entries.end() ? nullptr : &entry->value;
}

void read(ini_file &file, std::string_view text)
{
    size_t section = 0;           // by its number: new ones move the others
    std::string *value = nullptr; // that a quoted piece on the next line would go on
    for (int number = 1; !text.empty(); ++number) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r'))
            line.remove_suffix(1);

        std::string trimmed = clv_str_trim(line);
        if (trimmed.starts_with('"') && value) {
            value->append("\n").append(line);
            continue;
        }
        value = nullptr;
        if (trimmed.empty() || trimmed.starts_with(';'))
            continue;
        if (trimmed.starts_with('[')) {
            std::string name = clv_str_trim(std::string_view(trimmed).substr(1, trimmed.find(']') - 1));
            section = size_t(&make_section(file, name) - file.sections.data());
        } else if (size_t equals = line.find('='); equals != line.npos) {
            value = &make_value(file.sections[section], clv_str_trim(line.substr(0, equals)));
            *value = line.substr(equals + 1);
        } else {
            LogPrint(LOG_TIME, "ini_file_open: WARNING: line %d '=' expected >%s<\n", number,
                     file.path.c_str());
        }
    }
}

} // namespace

ini_file ini_file_open(const char *path)
{
    ini_file file = {.path = path, .sections = {{}}};
    if (auto text = clv_read_file(path))
        read(file, *text);
    else if (errno != ENOENT)
        file.readable = false;
    return file;
}

int ini_file_write(const ini_file &file)
{
    if (!file.readable) {
        LogPrint(LOG_TIME, "ini_file_write: ERROR could not be read, and stays >%s<\n", file.path.c_str());
        return 2;
    }
    std::string text;
    for (const ini_file::section &section : file.sections) {
        if (!section.name.empty())
            text += "\n[" + section.name + "]\n";
        for (const ini_file::entry &entry : section.entries)
            text += entry.key + "=" + entry.value + "\n";
    }
    if (replace_file(file.path.c_str(), text, 0666, REPLACE_PROTECTED) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "ini_file_write: ERROR >%s< %s\n", file.path.c_str(), strerror(errno));
    return 4;
}

int ini_file_get_int(const ini_file &file, std::string_view section, std::string_view key, int otherwise)
{
    std::string text = ini_file_get_text(file, section, key);
    int value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() ? value : otherwise;
}

std::string ini_file_get_text(const ini_file &file, std::string_view section, std::string_view key,
                              std::string_view otherwise)
{
    const std::string *value = find_value(file, section, key);
    if (!value)
        return std::string(otherwise);
    std::string text = clv_str_trim(*value);
    if (!text.starts_with('"'))
        return text;
    auto lex = clv_lex_new({}, LEX_ESCAPES | LEX_KEEP_ESCAPES | LEX_NEWLINE_BLANK | LEX_NO_COMMENTS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
    return lex_get_concat_str(*lex).value_or(std::string(otherwise));
}

void ini_file_set_int(ini_file &file, std::string_view section, std::string_view key, int value)
{
    make_value(make_section(file, section), key) = std::to_string(value);
}

void ini_file_set_text(ini_file &file, std::string_view section, std::string_view key, std::string_view text)
{
    make_value(make_section(file, section), key) = clv_str_one_line(text);
}

void ini_file_set_quoted(ini_file &file, std::string_view section, std::string_view key,
                         std::string_view text)
{
    std::string quoted;
    lex_write_split_str_by_sep(quoted, int(key.size()) + 1, text, '\n', true);
    quoted.pop_back(); // the line end
    make_value(make_section(file, section), key) = text.empty() ? "" : quoted;
}
