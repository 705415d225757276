#include "compile.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "lang_src.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <functional>
#include <map>
#include <unistd.h>

namespace
{

// Empty: refused.
std::string path_of(const lang_t &lang, const std::string &dst_dir)
{
    const std::string file = clv_add_file_ext(lang.file.empty() ? lang.language : lang.file, "lang");
    if (!misc_stays_in_folder(file) || !misc_is_lang_name(lang.language))
        return "";
    return dst_dir.empty() ? file : dst_dir + '/' + lang.language + "-edit/" + file;
}

class language_writer
{
public:
    language_writer(const group_t &table, const lang_t &lang, bool posnr)
        : language_(lang.language), default_lang_(table.default_lang), posnr_(posnr)
    {
        constexpr const char *FORMATS[] = {"", "ASCII\n", "UTF8\n"};
        out = clv_strdup_printf("/* automatically generated file, do not edit %s */\n\nFORMAT %s"
                                "LANGUAGE \"%s\"\n%sCTIME %lli\nSRC_MTIME %lli\n",
                                misc_comment_text(lang.file).c_str(), FORMATS[table.format],
                                lex_esc_str(language_).c_str(), posnr ? "POSNR\n" : "",
                                static_cast<long long>(time(nullptr)), static_cast<long long>(table.mtime));
    }

    std::string out;

    void add_group(const edit_t &group)
    {
        out += "\n\nGROUP \"" + lex_esc_str(group.name) + "\"\n";
        for (const item_t &item : group.items)
            if (item.used)
                add_item(item);
    }

private:
    const std::string language_, default_lang_;
    const bool posnr_;

    static const lang_entry_t *find(const item_t &item, const std::string &language)
    {
        const auto found = std::ranges::find_if(
            item.langs, [&](const lang_entry_t &entry) { return clv_str_same(entry.language, language); });
        return found == item.langs.end() ? nullptr : &*found;
    }

    void add_item(const item_t &item)
    {
        const lang_entry_t *entry = find(item, language_);
        const bool is_default = !entry;
        if (is_default)
            entry = find(item, default_lang_);
        if (!entry)
            return;
        std::vector<std::string> lines = entry->lines;
        std::erase_if(lines, std::not_fn(misc_is_utf8));
        lines = misc_end_as(std::move(lines), item.name);
        if (std::ranges::all_of(lines, &std::string::empty))
            return;
        misc_write_lang_string(out, 0, item.name);
        out += is_default ? " {\n   default" : " {\n";
        if (posnr_)
            misc_write_lang_string(out, 2, std::to_string(item.pos) + ':');
        for (const std::string &line : lines)
            misc_write_lang_string(out, 2, line);
        out += "    }\n";
    }
};

bool failed(const std::string &file, const char *why)
{
    printf("ERROR write lang file ->%s<-: %s\n", file.c_str(), why);
    LogPrint(LOG_TIME, "split_file: ERROR write lang file ->%s<-: %s\n", file.c_str(), why);
    return false;
}

bool write_files(const group_t &table, const split_options &options)
{
    std::map<std::string, std::string> texts;
    for (const lang_t &lang : table.langs) {
        if (lang.language.empty()) // has only just been added
            continue;
        const std::string path = path_of(lang, options.dst_dir);
        if (path.empty())
            return failed(lang.file, "it would lead out of its folder");
        language_writer writer(table, lang, options.posnr);
        for (const edit_t &group : table.groups)
            writer.add_group(group);
        if (!texts.emplace(path, std::move(writer.out)).second)
            return failed(path, "two languages have this file");
    }
    if (texts.empty())
        return failed("", "the source has no languages");
    for (const auto &[path, text] : texts)
        if (const size_t folder = path.rfind('/'); folder != path.npos && folder != 0)
            if (cre_dir(nullptr, path.substr(0, folder).c_str()) != CRE_DIR_OK)
                return failed(path, strerror(errno));
    if (replace_files(texts) != REPLACE_OK)
        return failed(options.dst_dir.empty() ? texts.begin()->first : options.dst_dir, strerror(errno));
    for (const auto &[path, text] : texts) {
        unlink(replaced_text(path).c_str());
        printf("READY lang file ->%s<-\n", path.c_str());
    }
    return true;
}

} // namespace

int split_file(const group_t &table, const split_options &options)
{
    LogPrint(LOG_TIME, "split_file: language directory >%s<\n", options.dst_dir.c_str());
    const bool written = write_files(table, options);
    LogPrint(LOG_TIME, "split_file: exit\n");
    return !written;
}
