#include "foundation/lang.h"

#include "foundation/lang_letters.h"
#include "foundation/lang_table.h"
#include "foundation/log.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr size_t SYMBOL_NAME_SIZE = 33;

lang_table &used_table()
{
    static lang_table table;
    return table;
}

// What the texts in the programs are called in English: many are older than their words.
lang_table &english_table()
{
    static lang_table table;
    return table;
}

std::vector<lang_symbol> &system_symbols()
{
    static std::vector<lang_symbol> symbols = {{"PERCENT", "%"}};
    return symbols;
}

// The next printf conversion from '%' to its letter; empty when there is none.
std::string_view next_conversion(const char *&text)
{
    while ((text = strchr(text, '%')) && text[1] == '%')
        text += 2;
    if (!text)
        return {};
    const char *start = text;
    text += 1 + strspn(text + 1, " #'+-.*$0123456789hlLqjzt");
    text += *text != '\0';
    return {start, text};
}

// What printf takes for it. How wide it is written is left to the translation.
std::string_view taken_by(std::string_view conversion)
{
    if (conversion.find_first_of("*$") != conversion.npos)
        return conversion;
    return conversion.substr(std::min(conversion.find_first_not_of(" #'+-0123456789", 1), conversion.size()));
}

bool same_conversions(const char *a, const char *b)
{
    while (true) {
        const std::string_view one = next_conversion(a), other = next_conversion(b);
        if (one.empty() || other.empty())
            return one.empty() && other.empty();
        if (taken_by(one) != taken_by(other))
            return false;
    }
}

// It is this translation, with values in it.
bool is_made_of(std::string_view text, const char *translation)
{
    for (const char *rest = translation; *translation; translation = rest) {
        const std::string_view conversion = next_conversion(rest);
        const std::string_view piece = conversion.empty() ? std::string_view(translation)
                                                          : std::string_view(translation, conversion.data());
        const size_t at = text.find(piece);
        if (at == text.npos)
            return false;
        text.remove_prefix(at + piece.size());
        if (conversion.empty())
            break;
    }
    return true;
}

const lang_symbol *find_symbol(const std::vector<lang_symbol> &symbols, std::string_view name)
{
    auto found = std::find_if(symbols.begin(), symbols.end(),
                              [&](const lang_symbol &symbol) { return symbol.name == name; });
    return found == symbols.end() ? nullptr : &*found;
}

bool is_symbol_name(std::string_view name)
{
    constexpr char LETTERS[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";
    return !name.empty() && name.size() <= SYMBOL_NAME_SIZE && name.find_first_not_of(LETTERS) == name.npos;
}

} // namespace

const char *lang_get_string(const char *group, const char *text, std::source_location caller)
{
    const lang_table &used = used_table(), &english = english_table();
    if (const lang_entry *entry = used.find(group, text); entry && !entry->is_default && !entry->text.empty())
        return entry->text.c_str();
    if (const lang_entry *entry = english.find(group, text); entry && !entry->text.empty())
        return entry->text.c_str();
    return used.language == english.language ? text : lang_get_str(used, group, text, caller);
}

bool lang_offers_letters(std::string_view question)
{
    return std::ranges::any_of(used_table().entries, [question](const lang_entry &each) {
        return !each.text.empty() && each.key.find("Y/N") != std::string::npos &&
               is_made_of(question, each.text.c_str());
    });
}

const char *lang_get_string_fmt(const char *group, const char *text, std::source_location caller)
{
    const char *translation = lang_get_string(group, text, caller);
    if (translation == text || same_conversions(text, translation))
        return translation;
    LogPrint(LOG_TIME, "lang_get_string_fmt: ERROR file %s line %u conversions differ ->%s<>%s<-\n",
             caller.file_name(), caller.line(), text, translation);
    return text;
}

bool lang_check_string(const char *group, const char *text)
{
    return strcmp(lang_get_string(group, text), text) != 0;
}

int lang_load_file(const char *path) { return used_table().load(path); }

int lang_load_english(const char *path) { return english_table().load(path); }

void lang_sym_system_set(const char *name, const char *value)
{
    std::vector<lang_symbol> &symbols = system_symbols();
    std::erase_if(symbols, [&](const lang_symbol &symbol) { return symbol.name == name; });
    symbols.push_back({name, value ? value : ""});
}

std::string lang_rep_sym(const std::vector<lang_symbol> &symbols, const char *text)
{
    std::string out;
    std::string_view rest = text ? text : "";
    while (true) {
        size_t start = rest.find('%');
        out += rest.substr(0, start);
        if (start == rest.npos)
            return out;
        rest.remove_prefix(start + 1);
        // The '%' after a name that is not known may begin the next one.
        size_t end = rest.find('%');
        std::string_view name = rest.substr(0, end);
        const lang_symbol *symbol = nullptr;
        if (end != rest.npos && is_symbol_name(name)) {
            symbol = find_symbol(symbols, name);
            if (!symbol || symbol->value.empty())
                if (const lang_symbol *system = find_symbol(system_symbols(), name))
                    symbol = system;
        }
        out += symbol ? symbol->value : "%";
        if (symbol)
            rest.remove_prefix(end + 1);
    }
}

std::string lang_sym_get_str(const std::vector<lang_symbol> &symbols, const char *group, const char *text,
                             std::source_location caller)
{
    return lang_rep_sym(symbols, lang_get_string(group, text, caller));
}
