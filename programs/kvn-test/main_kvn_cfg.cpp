/*
 * Tries the functions for settings files from the command line and prints each step.
 * main_kvn_cfg() turns every word into an option number and gives it to handle(), which looks it
 * up in one table after another. Value and type options are only remembered in the settings
 * object; commands use what has been remembered so far, so "-file", "-id" and the like have to
 * come first. Commands that work on a whole file take its name from the words behind them instead.
 * main_kvn_cfg_debug() reads the same options but acts only on "-file", which it checks.
 */
#include "main_kvn_cfg.h"
#include "kvn_cfg_cmd_file.h"

#include "config/cfg.h"
#include "config/kvn_cfg_merge.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <glib.h>
#include <optional>

namespace
{

// END has to stay 0, because the reading loops stop at zero. UNKNOWN is the number handed in for
// words that OPTIONS does not have.
enum option {
    END = 0, // of the arguments
    ID,
    FILE_NAME,
    TYP,
    SET,
    VAL,
    DEF,
    VOID,
    CHAR,
    INT,
    STRING,
    CRYPT,
    DOUBLE,
    PRINT,
    GET,
    GET_INT,
    REPLACE,
    GROUP_FOREACH,
    CONVERT_CMD_FILE,
    UNKNOWN,
};
constexpr name_id OPTIONS[] = {
    {"-id", ID},
    {"-file", FILE_NAME},
    {"-typ", TYP},
    {"-set", SET},
    {"-val", VAL},
    {"-def", DEF},
    {"-void", VOID},
    {"-char", CHAR},
    {"-int", INT},
    {"-string", STRING},
    {"-crypt", CRYPT},
    {"-double", DOUBLE},
    {"-print", PRINT},
    {"-get", GET},
    {"-get-int", GET_INT},
    {"-replace", REPLACE},
    {"-group-foreach", GROUP_FOREACH},
    {"-convert-cmd-file", CONVERT_CMD_FILE},
};

constexpr const char *USAGE = R"(usage: 
--------------------------------------------------
cfg: -file filename -id identifier -get
cfg: -file filename -id identifier -val value -set

cfg: -group-foreach    filename
cfg: -convert-cmd-file filename

cfg: -replace src-file dst-file
options: 
--------------------------------------------------
-file             - filename
-id               - id
-val              - value
-def              - value
-set              - set id to value
-get              - get value from id
-void             -
-char             -
-int              -
-string           -
-double           -
-prin   t         -
-group-foreach    -
-convert-cmd-file -
)";

// name is echoed when the option is read, shown_as when do_get() prints a value. They differ for
// "crypt", whose value is shown as a string.
struct type_option {
    int option;
    KVN_CFG_TYP type;
    const char *name, *shown_as;
};
// The first row is also the default: without a type option, settings points to void.
constexpr type_option TYPE_OPTIONS[] = {
    {VOID, KVN_CFG_TYP_VOID, "void", "void"},      {CHAR, KVN_CFG_TYP_CHAR, "char", "char"},
    {INT, KVN_CFG_TYP_INT, "int", "int"},          {STRING, KVN_CFG_TYP_STRING, "string", "string"},
    {CRYPT, KVN_CFG_TYP_CRYPT, "crypt", "string"}, {DOUBLE, KVN_CFG_TYP_DOUBLE, "double", "double"},
};

// What the options before a command have said.
struct settings {
    // An optional keeps "not given" apart from an empty text; handle() refuses a command only for
    // the former. The values stay for later commands, so "-file a -id x -get -id y -get" reads
    // both items from a.
    std::optional<std::string> id, file, val, def;
    const type_option *type = &TYPE_OPTIONS[0];
};

// The member pointer says which field of settings the option fills, so one piece of code in
// handle() serves all the rows.
struct value_option {
    int option;
    const char *label;
    std::optional<std::string> settings::*value;
};
constexpr value_option VALUE_OPTIONS[] = {
    {ID, "ARG_ID  ", &settings::id},
    {FILE_NAME, "ARG_FILE", &settings::file},
    {VAL, "ARG_VAL ", &settings::val},
    {DEF, "ARG_DEF ", &settings::def},
};

// Works for each table whose rows have a field named option. The pointer leads into the table
// itself, so it stays valid after the call; null means that the option is not there.
const auto *find(const auto &table, int option)
{
    auto row = std::ranges::find(table, option, [](const auto &candidate) { return candidate.option; });
    return row == std::end(table) ? nullptr : &*row;
}

// A value as it is typed on the command line, and as it is shown.
kvn_cfg_item::value_type parse(KVN_CFG_TYP type, const std::optional<std::string> &text)
{
    // A missing text counts as empty for characters and numbers, which gives a zero character, 0
    // or 0.0.
    const char *given = text ? text->c_str() : "";
    switch (type) {
    case KVN_CFG_TYP_CHAR: return *given;
    // strtol() stops at the first character that does not fit: "12x" gives 12 and "x" gives 0.
    case KVN_CFG_TYP_INT: return static_cast<int32_t>(strtol(given, nullptr, 10));
    // Unlike strtod(), this does not depend on the locale: the decimal separator is always a
    // point.
    case KVN_CFG_TYP_DOUBLE: return g_ascii_strtod(given, nullptr);
    case KVN_CFG_TYP_STRING:
    // Without a text the value is default-constructed, while an empty text stays a string.
    case KVN_CFG_TYP_CRYPT: return text ? kvn_cfg_item::value_type(*text) : kvn_cfg_item::value_type();
    default: return {};
    }
}

std::string show(const kvn_cfg_item::value_type &value)
{
    if (auto *character = std::get_if<char>(&value))
        return std::string(1, *character);
    if (auto *number = std::get_if<int32_t>(&value))
        return std::to_string(*number);
    if (auto *number = std::get_if<double>(&value))
        return clv_ftoa(*number);
    // What is none of the four types, such as the value for void, is shown as an empty text.
    auto *text = std::get_if<std::string>(&value);
    return text ? *text : "";
}

// A failure is only printed. It does not reach the exit status, which main_kvn_cfg() leaves at 0.
void write_back(kvn_cfg &cfg)
{
    if (int error = kvn_cfg_write(cfg))
        printf("ERROR: %d write >%s<\n", error, cfg.file->path().c_str());
}

// ---- the commands ----

void do_set(const settings &now)
{
    printf("----- do_set: open config file ->%s<-\n", now.file->c_str());
    auto cfg = kvn_cfg_new(now.file->c_str(), LOCK_MODE_WRITE);
    printf("----- do_set: get handle ->%s<-\n", now.id->c_str());
    kvn_cfg_item *item = kvn_cfg_get_handle(cfg->root, *now.id);
    KVN_CFG_TYP type = now.type->type; // void: the item is there, and that is all
    // The order of the tests matters: the item is used only when there is one, and for void
    // nothing is parsed or set.
    if (!item || (type != KVN_CFG_TYP_VOID && kvn_cfg_set(*item, type, parse(type, now.val)) != 0))
        printf("ERROR: set >%s<\n", now.id->c_str());
    printf("----- do_set: free kvn_config struct\n");
    write_back(*cfg);
    printf("----- do_set: exit\n");
}

void do_get(const settings &now)
{
    printf("do_get: open config file ->%s<-\n", now.file->c_str());
    auto cfg = kvn_cfg_new(now.file->c_str(), LOCK_MODE_WRITE);
    // Returns before write_back(), so a file that could not be read is not written over.
    if (cfg->read_error) {
        printf("ERROR: open kvn-cfg file\n");
        return;
    }
    printf("do_get: get handle id ->%s<-\n", now.id->c_str());
    if (now.def)
        printf("do_get: default ->%s<-\n", now.def->c_str());
    KVN_CFG_TYP type = now.type->type;
    // The value starts out as the default, so it holds even when there is no item. With "-int -def
    // 7" and no item for the id, the output is "int", padded to eight characters, and then
    // "->7<-".
    kvn_cfg_item::value_type otherwise = parse(type, now.def), value = otherwise;
    if (kvn_cfg_item *item = kvn_cfg_get_handle(cfg->root, *now.id))
        kvn_cfg_get(*item, type, value, otherwise);
    if (type == KVN_CFG_TYP_VOID)
        printf("do_get: void\n");
    else
        printf("do_get: %-8s->%s<-\n", now.type->shown_as, show(value).c_str());
    printf("do_get: free kvn_config struct\n");
    write_back(*cfg); // a default that was created now stays
    printf("do_get: exit\n");
}

void do_get_int(const settings &now)
{
    printf("do_get_2: open config file ->%s<-\n", now.file->c_str());
    auto cfg = kvn_cfg_new(now.file->c_str(), LOCK_MODE_WRITE);
    if (cfg->read_error) {
        printf("ERROR: open kvn-cfg file\n");
        return;
    }
    printf("do_get_2: id ->%s<-\n", now.id->c_str());
    // Always parsed as int, whatever type option was given, so std::get() finds the alternative it
    // asks for.
    int otherwise = std::get<int32_t>(parse(KVN_CFG_TYP_INT, now.def));
    // Nothing is written back after this, unlike in do_get().
    printf("do_get_2: int    ->%d<-\n", kvn_cfg_id_get_int(cfg->root, *now.id, otherwise));
    printf("do_get_2: free kvn_config struct\ndo_get_2: exit\n");
}

void do_print(const settings &now)
{
    printf("----- do_print: open config file ->%s<-\n", now.file->c_str());
    auto cfg = kvn_cfg_new(now.file->c_str(), LOCK_MODE_WRITE);
    // The text is made from the settings in memory and goes to standard output; the file is not
    // written.
    fputs(kvn_cfg_write_text(*cfg).c_str(), stdout);
    printf("----- do_print: free kvn_config struct\n----- do_print: exit\n");
}

void do_replace(const char *source, const char *destination)
{
    auto from = kvn_cfg_new(source, LOCK_MODE_WRITE), to = kvn_cfg_open(destination, LOCK_MODE_WRITE);
    // The pointer for the destination is tested before its read_error, as kvn_cfg_open() may give
    // none.
    if (from->read_error || !to || to->read_error) {
        // When both files fail, the message names the source.
        printf("ERROR: do_replace:%d open >%s<\n", __LINE__, from->read_error ? source : destination);
        return;
    }
    printf("do_replace: src%s<\ndo_replace: dst%s<\n", source, destination);
    kvn_cfg_replace(from->root, to->root);
    write_back(*to);
}

void do_group_foreach(const char *file)
{
    // Opened without a lock, because the groups are only listed. If there is nothing to open, the
    // command ends without a message.
    auto cfg = kvn_cfg_open(file, LOCK_MODE_NONE);
    if (!cfg)
        return;
    printf("Start >%s<\n", file);
    kvn_cfg_group_foreach(cfg->root, "", [](kvn_cfg_item &group) {
        printf("  %s %s\n", kvn_cfg_get_typ_str(group), group.name().c_str());
    });
    printf("End   >%s<\n", file);
}

// On a copy: the file itself stays as it is.
void do_convert(const char *file)
{
    std::string copy = std::string(file) + ".convert-cmd-file";
    // The conversion runs only when the copy succeeded, and one message stands for both failures.
    // For "a" the result is left in "a.convert-cmd-file".
    if (clv_copy_file(file, copy.c_str()) != 0 || convert_cmd_file(copy.c_str(), LOCK_MODE_NONE) != 0)
        printf("ERROR: convert >%s<\n", file);
}

// The two flags say what must have been given before the command. A file name is needed by every
// row, so it has no flag.
struct command {
    int option;
    const char *label;
    bool needs_id, needs_val;
    void (*run)(const settings &now);
};
constexpr command COMMANDS[] = {
    {SET, "ARG_SET", true, true, do_set},
    {GET, "ARG_GET", true, false, do_get},
    {GET_INT, "ARG_GET_INT", true, false, do_get_int},
    {PRINT, "ARG_PRINT", false, false, do_print},
};

// These take the file from the word behind the command and ignore what "-file" has set.
struct file_command {
    int option;
    const char *label;
    void (*run)(const char *file);
};
constexpr file_command FILE_COMMANDS[] = {
    {GROUP_FOREACH, "ARG_GROUP_FOREACH", do_group_foreach},
    {CONVERT_CMD_FILE, "ARG_CONVERT_CMD_FILE", do_convert},
};

// One option with what belongs to it. False when that is missing, or there is no such option.
bool handle(int option, arg_cursor &cursor, settings &now)
{
    std::string text, second;
    if (const value_option *row = find(VALUE_OPTIONS, option)) {
        if (argv_get_str(cursor, text) != ARGV_OK)
            return false;
        printf("%s: ->%s<-\n", row->label, text.c_str());
        // The arrow binds tighter than the member pointer operator, so this is the field of now
        // that the row names.
        now.*row->value = text;
        return true;
    }
    if (const type_option *row = find(TYPE_OPTIONS, option)) {
        printf("ARG_TYP : ->%s<-\n", row->name);
        now.type = row;
        return true;
    }
    if (const command *row = find(COMMANDS, option)) {
        // "-file a -set" fails here for want of an id, before the label is printed or the file
        // opened.
        if (!now.file || (row->needs_id && !now.id) || (row->needs_val && !now.val))
            return false;
        printf("%s :\n", row->label);
        row->run(now);
        return true;
    }
    if (const file_command *row = find(FILE_COMMANDS, option)) {
        if (argv_get_str(cursor, text) != ARGV_OK)
            return false;
        printf("%s: ->%s<-\n", row->label, text.c_str());
        row->run(text.c_str());
        return true;
    }
    if (option == REPLACE) {
        // Read from left to right: the first word is the source, the second the destination.
        if (argv_get_str(cursor, text) != ARGV_OK || argv_get_str(cursor, second) != ARGV_OK)
            return false;
        printf("ARG_REPLACE :\n");
        do_replace(text.c_str(), second.c_str());
        return true;
    }
    printf("ARG_NOT_FOUND : ->%s<-\n", cursor.last.c_str());
    return false;
}

} // namespace

int main_kvn_cfg(int argc, char **argv)
{
    arg_cursor cursor(argc, argv);
    if (cursor.left())
        printf("kvn-cfg-test: ->entry<-\n");
    else
        fputs(USAGE, stdout);
    settings now;
    // Ends at END, or at the first option that handle() refuses. Commands in front of that one
    // have already run.
    while (int option = check_argv_str_to_num(cursor, OPTIONS, UNKNOWN))
        if (!handle(option, cursor, now)) {
            fputs(USAGE, stdout);
            break;
        }
    printf("kvn-cfg-test: ->exit<-\n");
    return 0;
}

int main_kvn_cfg_debug(int argc, char **argv)
{
    arg_cursor cursor(argc, argv);
    bool is_usable = cursor.left() > 0;
    std::string file;
    // Once is_usable is false, the condition yields END without reading another word, which ends
    // the loop.
    while (int option = is_usable ? check_argv_str_to_num(cursor, OPTIONS, UNKNOWN) : END) {
        // A "-file" without a name falls through to the next branch and ends the loop. Known
        // options other than "-file" match neither branch and are passed over, but a value behind
        // them is then read as an option of its own.
        if (option == FILE_NAME && argv_get_str(cursor, file) == ARGV_OK) {
            // A failed check is reported, and the loop goes on, so several files can be checked in
            // one call.
            if (int error = kvn_cfg_check(file.c_str()))
                printf("ERROR: %d check >%s<\n", error, file.c_str());
            printf("ARG_FILE: ->%s<-\n", file.c_str());
        } else if (option == FILE_NAME || option == UNKNOWN) {
            is_usable = false;
        }
    }
    // Also reached with an empty command line, where is_usable was false from the start.
    if (!is_usable)
        fputs(USAGE, stdout);
    printf("kvn-cfg-test: ->exit<-\n");
    return 0;
}
