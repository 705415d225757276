/*
 * Reads and writes the variables of the current page's info and index files for scripts, and gives
 * them file names. What the user has typed is stored first, so that a script reads the latest
 * values and does not overwrite them with older ones. Reading runs at once and falls back to 0 or
 * an empty text; writing waits for its turn, stores the file and refreshes the window. A name that
 * cannot be set ends in refuse, which tells the user.
 */
#include "img-window/embedded_members.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "imgmng/img_page.h"
#include "pages/clv_img_cmd.h"

#include <algorithm>

// The variables and files of the current page, for users' scripts.

namespace
{

int refuse(const clv_img_mng &self, const std::string &name, const std::stop_token &stop)
{
    clv_status_msg(self.self, icon_get("dlg_error"),
                   clv_strdup_printf("Variable: %s\n%s", name.c_str(),
                                     lang_get_string("img_mng", "ERROR: variable read only or unknown"))
                       .c_str(),
                   {.stop = stop});
    // Callers return this directly, so a refusal always reaches the script as 1.
    return 1;
}

// ---- values ----

int64_t number_of(const kvn_cfg_item *item)
{
    // Picks by the type that the variant holds: integers are widened, while texts and other types
    // give 0. A char is an integer to the language, so it is excluded by name.
    const auto number = []<class Type>(const Type &value) {
        if constexpr (std::is_integral_v<Type> && !std::is_same_v<Type, char>)
            return static_cast<int64_t>(value);
        else
            return int64_t{0};
    };
    return item ? std::visit(number, item->value) : 0;
}

std::optional<std::string> text_of(const kvn_cfg_item *item)
{
    // A missing item and one of another type both give an empty text. An optional without a value
    // therefore only comes from with_img_mng, when there is no manager or a stop came first.
    const auto *const text = item ? std::get_if<std::string>(&item->value) : nullptr;
    return text ? *text : "";
}

// False: the variable has no room for this number.
template <class Type>
bool put(kvn_cfg_item &item, int64_t number)
{
    // Checked before the cast, which would otherwise change the number silently: 3000000000 does
    // not fit int32_t, and -1 does not fit uint32_t. The item then keeps its value and the caller
    // refuses.
    if (!std::in_range<Type>(number))
        return false;
    item.value = static_cast<Type>(number);
    return true;
}

bool set_number(kvn_cfg_item &item, int64_t number)
{
    switch (item.type) {
    case KVN_CFG_TYP_INT: return put<int32_t>(item, number);
    case KVN_CFG_TYP_UINT: return put<uint32_t>(item, number);
    case KVN_CFG_TYP_INT64: return put<int64_t>(item, number);
    case KVN_CFG_TYP_UINT64: return put<uint64_t>(item, number);
    // A variable that is no number stays as it is, and that counts as done. False is kept for
    // numbers out of range.
    default: return true;
    }
}

bool set_text(kvn_cfg_item &item, const std::string &text)
{
    if (item.type == KVN_CFG_TYP_STRING)
        item.value = text;
    return true;
}

// ---- where they lie ----

kvn_cfg_item *find_index(const clv_img_mng &self, kvn_cfg &cfg, const std::string &name)
{
    // The group is the file part of the job's path. With group "abc" and name "sum", the search
    // tries "abc.sum", "abc.persistent.sum" and "abc.local.sum", and the first one found wins.
    const std::string group = clv_split_path_file(self.store->job_files).file;
    for (const char *const storage : {".", ".persistent.", ".local."})
        if (kvn_cfg_item *const item = kvn_cfg_search_item(cfg.root, group + storage + name))
            return item;
    return nullptr;
}

// What was typed in the forms of this page is in its file. False: it cannot be stored, which was told.
bool store_forms(const clv_img_mng &self)
{
    // Stops at the first form that cannot be stored; with no forms the result is true.
    return std::ranges::all_of(self.index_forms_of(self.current().slot), clv_img_cmd_write);
}

enum page_file { INFO, INDEX };

template <class Value>
Value read(const std::stop_token &stop, page_file from, const char *variable, Value otherwise,
           Value (*value_of)(const kvn_cfg_item *item))
{
    // Does not wait for its turn, so variables can be read while other work on the job goes on.
    return with_img_mng(stop, otherwise, [=, name = std::string(variable)](clv_img_mng &self) {
        // Brings the file up to date with what was typed. If that fails, the value is read from
        // the file as it stands.
        from == INFO ? self.store_edits() : store_forms(self);
        const std::string &file = from == INFO ? self.current().info : self.current().index;
        // Without a file the item is null, which value_of turns into 0 or an empty text.
        const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
        return value_of(!cfg           ? nullptr
                        : from == INFO ? kvn_cfg_search_item(cfg->root, name)
                                       : find_index(self, *cfg, name));
    });
}

// `text`: nothing, for a number.
int set_info(const std::stop_token &stop, const char *variable, const std::optional<std::string> &text)
{
    return when_img_mng_idle(stop, [=, name = std::string(variable)](clv_img_mng &self) {
        // The table lists the texts that can be set. Other names are refused, even if the info
        // file has them.
        const auto known = std::ranges::find(IMG_PAGE_TEXTS, name, [](const auto &row) { return row.id; });
        const int slot = self.current().slot;
        if (known == std::end(IMG_PAGE_TEXTS) || !slot)
            return refuse(self, name, stop);
        // A number for a known text changes nothing and gives 0.
        if (!text)
            return 0;
        // Must come before the texts are read. They are written back as a whole, so an edit not
        // yet stored would be replaced by its old value.
        self.store_edits();
        img_page_texts texts = img_page_get_texts(*self.store, slot);
        // The row holds a pointer to the member, which picks the one text to change.
        texts.*known->text = *text;
        if (img_page_set_texts(*self.store, slot, texts) != 0)
            return 1;
        self.refresh();
        return 0;
    });
}

int set_index(const std::stop_token &stop, const char *variable,
              const std::function<bool(kvn_cfg_item &item)> &set)
{
    return when_img_mng_idle(stop, [=, name = std::string(variable)](clv_img_mng &self) {
        const int slot = self.current().slot;
        const std::string file = self.current().index;
        // The forms are stored before the file is opened, or writing it back would undo what was
        // typed in them.
        if (!store_forms(self))
            return 1;
        const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_open(file.c_str(), LOCK_MODE_NONE) : nullptr;
        // A file that is absent or was not read whole yields no item, so it is refused here and
        // not written over.
        kvn_cfg_item *const item = cfg && !cfg->read_error ? find_index(self, *cfg, name) : nullptr;
        // When the number does not fit, only the copy in memory is dropped; the file has not been
        // touched yet.
        if (!item || !set(*item))
            return refuse(self, name, stop);
        if (!img_page_write(file, [&cfg] { return kvn_cfg_write(*cfg) == 0; }))
            return 1;
        file_list_set_nth_by_pos(*self.store->list, slot); // later pages may go on from this value
        self.refresh();
        return 0;
    });
}

} // namespace

int ImgMngSetImageInfoInt(const char *name, int64_t, const std::stop_token &stop)
{
    // The empty optional marks a number, so the value itself is not needed.
    return set_info(stop, name, {}); // all that can be set are texts
}

int ImgMngSetImageInfoStr(const char *name, const char *text, const std::stop_token &stop)
{
    return set_info(stop, name, text);
}

int64_t ImgMngGetImageInfoInt(const char *name, const std::stop_token &stop)
{
    // 1 stands for no manager or a stop; a variable that is missing reads as 0.
    return read<int64_t>(stop, INFO, name, 1, number_of);
}

std::optional<std::string> ImgMngGetImageInfoStr(const char *name, const std::stop_token &stop)
{
    return read<std::optional<std::string>>(stop, INFO, name, {}, text_of);
}

int ImgMngSetPageIndexInt(const char *name, int64_t value, const std::stop_token &stop)
{
    return set_index(stop, name, [value](kvn_cfg_item &item) { return set_number(item, value); });
}

int ImgMngSetPageIndexStr(const char *name, const char *text, const std::stop_token &stop)
{
    return set_index(stop, name,
                     [value = std::string(text)](kvn_cfg_item &item) { return set_text(item, value); });
}

int64_t ImgMngGetPageIndexInt(const char *name, const std::stop_token &stop)
{
    return read<int64_t>(stop, INDEX, name, 1, number_of);
}

std::optional<std::string> ImgMngGetPageIndexStr(const char *name, const std::stop_token &stop)
{
    return read<std::optional<std::string>>(stop, INDEX, name, {}, text_of);
}

// ---- files ----

std::string ImgMngGetImageFile(const std::stop_token &stop)
{
    return with_img_mng(stop, std::string(), [](const clv_img_mng &self) {
        const img_shown_file &image = self.current().image;
        // The path of a missing picture is held back, so the script gets an empty text for it.
        return image.is_missing ? "" : image.path;
    });
}

std::string ImgMngGetImageTmpFile(const std::stop_token &stop)
{
    return with_img_mng(stop, std::string(), [](const clv_img_mng &) {
        std::string path;
        do {
            std::string name = "IMG-MNG-";
            // The upper bound is exclusive, so 0 to 35 covers the 36 characters.
            for (int i = 0; i < 6; ++i)
                name += "abcdefghijklmnopqrstuvwxyz0123456789"[g_random_int_range(0, 36)];
            path = gen_path({KVN_ENV.path_tmp, name});
        } while (clv_exists(path.c_str()));
        // The file is not created here, so the name stays free only until somebody creates it.
        return path;
    });
}
