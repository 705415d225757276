#include "finalize/finalize_new_files.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <unistd.h>
#include <utility>

namespace
{

constexpr int64_t LONGEST_TEXT = 32 << 20; // a document's list of 100,000 pages is shorter

bool may_be_of_name(char each)
{
    return isalnum(static_cast<unsigned char>(each)) || static_cast<signed char>(each) < 0 ||
           std::string_view("._-/").find(each) != std::string_view::npos;
}

// Only where it is a whole path: "/a/x.pdf" is not meant in "/a/x.pdf.old".
bool put_name(std::string &text, const std::string &name, const std::string &hidden)
{
    bool is_found = false;
    for (size_t at = 0; (at = text.find(name, at)) != text.npos;) {
        const size_t end = at + name.size();
        const bool is_whole =
            (at == 0 || !may_be_of_name(text[at - 1])) && (end == text.size() || !may_be_of_name(text[end]));
        if (is_whole)
            text.replace(at, name.size(), hidden);
        is_found |= is_whole;
        at += is_whole ? hidden.size() : name.size();
    }
    return is_found;
}

// Some programs add the extension themselves.
bool put_name_without_extension(std::string &argument, const std::string &name, const std::string &hidden)
{
    const bool is_it = argument == clv_del_file_ext(name);
    if (is_it)
        argument = clv_del_file_ext(hidden);
    return is_it;
}

} // namespace

finalize_new_files::~finalize_new_files()
{
    for (const std::string &text : texts_)
        unlink(text.c_str());
}

bool finalize_new_files::tell(finalize_call &call,
                              const std::function<bool(const std::string &)> &is_finished,
                              const std::vector<std::string> &folders)
{
    finalize_call told = call;
    std::map<size_t, std::string> texts; // of arguments
    const auto is_text = [&folders](const std::string &argument) {
        std::error_code error;
        return std::ranges::any_of(folders,
                                   [&](const std::string &folder) {
                                       return !folder.empty() && argument.starts_with(folder + '/');
                                   }) &&
               std::filesystem::is_regular_file(argument, error) &&
               std::filesystem::file_size(argument, error) <= LONGEST_TEXT;
    };
    for (std::string &output : told.outputs) {
        if (!is_finished(output))
            continue;
        const std::string hidden = hidden_.place_of(output, below_);
        bool is_told = false;
        for (size_t i = 1; i < told.arguments.size(); ++i)
            is_told |= put_name(told.arguments[i], output, hidden) ||
                       put_name_without_extension(told.arguments[i], output, hidden);
        for (size_t i = 1; i < told.arguments.size() && !is_told; ++i)
            if (texts.contains(i) || is_text(call.arguments[i])) {
                std::string text =
                    texts.contains(i) ? texts[i] : clv_read_file(call.arguments[i].c_str()).value_or("");
                is_told = text.find('\0') == text.npos && put_name(text, output, hidden);
                if (is_told)
                    texts[i] = std::move(text);
            }
        if (!is_told) {
            files_.clear();
            return false;
        }
        files_.push_back(std::exchange(output, hidden));
    }
    const replace_unsynced working_copies;
    for (const auto &[i, text] : texts) {
        texts_.push_back(name_beside(call.arguments[i], ".", ".told"));
        if (replace_file(texts_.back().c_str(), text) != REPLACE_OK)
            return false;
        told.arguments[i] = texts_.back();
    }
    call = std::move(told);
    return true;
}

bool finalize_new_files::open()
{
    return std::ranges::all_of(files_,
                               [this](const std::string &file) { return hidden_.open(file, below_); });
}

std::map<std::string, std::string> finalize_new_files::made() const
{
    std::map<std::string, std::string> all;
    for (const std::string &file : files_) {
        const std::string folder = directory_of(hidden_.place_of(file, below_));
        std::error_code error;
        for (const auto &entry : std::filesystem::directory_iterator(folder, error))
            all[entry.path()] = directory_of(file) + entry.path().filename().string();
    }
    return all;
}

std::string finalize_new_files::with_names(std::string said) const
{
    for (const std::string &file : files_) {
        const std::string hidden = clv_split_path_file(hidden_.place_of(file, below_)).directory;
        for (size_t at; (at = said.find(hidden)) != said.npos;)
            said.replace(at, hidden.size(), clv_split_path_file(file).directory);
    }
    return said;
}
