/*
 * Loads the files of a page on a worker and hands the pictures to the drawing widget, which asks
 * for more or fewer pixels through the function set in the constructor. A put notes name and size,
 * then starts load() if its kind is the one to show. load() and refine() both end in show(), which
 * passes the picture on and tells the listener. `wanted` is what was asked for, `shown` what is
 * really there, and image_ holds the size of the full image even while a preview shows.
 */
#include "view/view_page.h"

#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"
#include "view/clv_draw.h"

#include <algorithm>
#include <future>
#include <mutex>
#include <utility>

namespace
{

constexpr view_size PREPARED = {800, 600}; // what the first window of a program shows at most
constexpr size_t KEPT = 64 << 20; // bytes of a whole page that stay when only a part of its pixels is needed

// What the window can show of a page; 0: all pixels.
view_size find_size(GtkWidget *draw)
{
    // A widget that was not laid out yet has next to no allocation, so at least 320 pixels are
    // assumed for each side.
    const int width = std::max(draw->allocation.width, 320), height = std::max(draw->allocation.height, 320);
    switch (clv_draw_get_fit(draw)) {
    case FIT_WINDOW: return {width, height};
    case FIT_WIDTH: return {width, CLV_IMG_LONGEST};
    case FIT_HEIGHT: return {CLV_IMG_LONGEST, height};
    default: return {};
    }
}

// A few bytes of the file. 0: it does not tell.
page_size read_size(const std::string &file)
{
    const clv_img_header header = clv_img_check_get_wh(file.c_str());
    return {{header.width, header.height}, header.x_dpi};
}

// A picture that is on its way before there is a view.
struct {
    std::mutex mutex;
    std::string file; // empty: none, or somebody has it
    std::future<clv_img_load_result> result;
} prepared;

} // namespace

void view_page_prepare(const std::string &file)
{
    // The loader works on its own copy of the name and does not touch `prepared`. Assigning the
    // future waits for an earlier std::async that still runs, so a second call can block here.
    std::lock_guard lock(prepared.mutex);
    prepared.file = file;
    prepared.result = std::async(std::launch::async, [file] {
        return clv_load_image(file.c_str(), {.fit_width = PREPARED.width, .fit_height = PREPARED.height});
    });
}

clv_img_load_result view_page_load(const std::string &file, const clv_img_load_options &options)
{
    {
        // Clearing the name claims the picture for one caller, since a future gives its result
        // once. get() waits with the mutex held. A request for 700 x 500 takes the prepared
        // picture; one for 1000 x 500 waits as well, drops it and loads the file anew.
        std::lock_guard lock(prepared.mutex);
        if (!file.empty() && prepared.file == file) {
            prepared.file.clear();
            const bool is_enough = options.fit_width > 0 && options.fit_width <= PREPARED.width &&
                                   options.fit_height <= PREPARED.height;
            if (const clv_img_load_result ready = prepared.result.get(); ready.image && is_enough)
                return ready;
        }
    }
    clv_img_load_result result = clv_load_image(file.c_str(), options);
    if (result.error == CLV_IMG_LOAD_ERR_OPEN)
        if (clv_img_load_result other = misc_load_image_try_all(file.c_str(), options); other.image)
            return other;
    return result;
}

view_page::view_page(GtkWidget *draw) : draw_(draw)
{
    // Each need but the one for less becomes a size for refine(), where {} stands for all pixels.
    // The function holds `this`, so the destructor must take it back from the widget, which lives
    // on.
    clv_draw_set_need_func(draw, [this](clv_draw_need need) {
        switch (need) {
        case DRAW_NEEDS_MORE: return refine(find_size(draw_));
        case DRAW_NEEDS_ALL: return refine({});
        case DRAW_NEEDS_LESS: return trim();
        case DRAW_NEEDS_DETAILS: return refine({DRAW_DETAILS, DRAW_DETAILS});
        }
    });
}

view_page::~view_page() { clv_draw_set_need_func(draw_, nullptr); }

// ---- puts ----

// It shows already. Pages that could not be read are tried again.
bool view_page::is_same(const view_put_struct &next, const std::string &file) const
{
    return !next.force && !file.empty() && next.file == file && error == CLV_IMG_LOAD_OK;
}

void view_page::put_preview(const view_put_struct &next)
{
    if (is_same(next, preview_name))
        return;
    preview_name = next.file;
    image_ = {next.image, next.dpi};
    put(next, VIEW_PREVIEW);
}

void view_page::put_image(const view_put_struct &next)
{
    if (!is_same(next, image_name)) {
        image_name = next.file;
        image_ = {next.image, next.dpi};
        put(next, VIEW_IMAGE);
    }
    use_image_size(); // also of the same one: its preview may be new
}

void view_page::put(const view_put_struct &next, view_kind kind)
{
    // A put of the kind that is not to be shown ends here, with its name and version noted. Zoomed
    // in, or without display_preview, the image loads and the preview waits for a reload();
    // otherwise it is the other way round.
    version = next.version;
    const bool shows_preview = clv_draw_get_fit(draw_) != FIT_ZOOM && display_preview;
    if (shows_preview != (kind == VIEW_PREVIEW))
        return;
    is_new_ = true;
    if (!next.file.empty())
        return load(kind);
    stop();
    wanted = VIEW_NONE;
    error = CLV_IMG_LOAD_OK;
    show(nullptr);
}

void view_page::set_image_name(const char *file)
{
    image_name = file ? file : "";
    image_ = {};
    use_image_size();
}

// Tools lie on the full image, also while its preview shows.
void view_page::use_image_size()
{
    if (wanted == VIEW_IMAGE)
        return; // it comes itself
    if (image_.size.width < 1 && !image_name.empty())
        image_ = read_size(image_name);
    if (image_.size.width < 1)
        return;
    // While the page still loads, its size is announced; once the preview is on show, the same
    // picture is put again with the new full size.
    if (is_loading_)
        expect();
    else if (shown == VIEW_PREVIEW && image_.size != clv_draw_get_space(draw_).full) // tools look at it anew
        clv_draw_put_image(draw_, {clv_draw_get_image(draw_), image_.size, image_.dpi});
}

// Whoever turns to a page may draw on it before it is on the screen.
void view_page::expect() const
{
    // For a preview the size of the full image counts as soon as it is known, else that of the
    // file being loaded. Nothing is announced when that file's header told no size.
    const page_size &full = wanted == VIEW_PREVIEW && image_.size.width > 0 ? image_ : loading_;
    if (is_new_ && loading_.size.width > 0)
        clv_draw_expect_page(draw_, full.size, loading_.size, full.dpi);
}

void view_page::put_place_holder(const view_put_struct &next)
{
    put_none();
    version = next.version;
    wanted = VIEW_PLACE_HOLDER;
    tell(VIEW_SHOWS);
}

void view_page::put_none()
{
    // Must come first: it may set `error`, which is cleared below before show() would make a
    // message of it.
    stop();
    preview_name.clear();
    image_name.clear();
    image_ = {};
    version = 0;
    wanted = VIEW_NONE;
    error = CLV_IMG_LOAD_OK;
    show(nullptr);
}

void view_page::put_picture(std::shared_ptr<clv_img> image, view_kind kind)
{
    stop();
    wanted = image ? kind : VIEW_NONE;
    error = CLV_IMG_LOAD_OK;
    is_new_ = true;
    // Forgets the size last tried, or refine() could refuse to load the named file at that size.
    refined_ = std::nullopt;
    if (image_name.empty())
        image_ = {}; // of the page before
    show(view_picture_new(std::move(image)));
    use_image_size();
}

// ---- loading ----

void view_page::load(view_kind kind)
{
    const std::string path = kind == VIEW_PREVIEW ? preview_name : image_name;
    const view_size size = find_size(draw_);
    // Stops the worker directly, not through stop(), which would tell VIEW_LOAD_ENDS. A load that
    // replaces another thus keeps one VIEW_LOAD_BEGINS paired with one VIEW_LOAD_ENDS.
    worker_.stop();
    is_busy_ = true;
    is_refining_ = false;
    refined_ = size;
    wanted = kind;
    error = CLV_IMG_LOAD_OK;
    if (is_new_)
        loading_ = read_size(path);
    expect();
    if (!std::exchange(is_loading_, true))
        tell(VIEW_LOAD_BEGINS);
    struct loaded {
        view_picture_ptr picture;
        clv_img_load_error error;
    };
    // The first function uses its copies and no member, and also builds the smaller levels; the
    // second one writes the members.
    worker_.run(
        [path, size](const std::stop_token &stop) {
            const clv_img_load_result result = view_page_load(
                path, {.fit_width = size.width, .fit_height = size.height, .stop = stop, .progress = {}});
            return loaded{view_picture_new(result.image), result.error};
        },
        [this, path](const loaded &result) {
            is_busy_ = is_loading_ = false;
            error = result.error;
            if (error != CLV_IMG_LOAD_OK)
                LogPrint(LOG_TIME, "clv_view_img_load_stop: error %d: %s\n", error, path.c_str());
            show(result.picture);
            tell(VIEW_LOAD_ENDS);
        });
}

void view_page::show(view_picture_ptr picture)
{
    // All that is read from the picture comes before the std::move below, which leaves the pointer
    // null. is_new_ is used up here, so that a refined picture is not announced as another page.
    shown = picture ? wanted : VIEW_NONE;
    if (shown == VIEW_IMAGE)
        image_ = {picture->size, picture->loaded().file_dpi};
    const bool is_missing = !picture && error != CLV_IMG_LOAD_OK;
    const page_size full = shown == VIEW_PREVIEW ? image_ : page_size();
    clv_draw_put_image(draw_, {std::move(picture), full.size, full.dpi, std::exchange(is_new_, false)});
    clv_draw_set_message(draw_, is_missing ? view_page_get_error_text(error, wanted) : nullptr);
    tell(VIEW_SHOWS);
}

// Loads the page on show with as many pixels as fit that size; 0: with all. Where that fails, what is there
// stays.
void view_page::refine(view_size size)
{
    // All pixels of a preview are loaded only when the page has no image; otherwise that wish
    // turns to the image file, unless lock_reload forbids the switch.
    const bool is_preview = shown == VIEW_PREVIEW && (size.width > 0 || image_name.empty());
    const std::string path = is_preview ? preview_name : image_name;
    if (is_loading_ || is_refining_ || refined_ == size || path.empty() ||
        (shown == VIEW_PREVIEW && !is_preview && lock_reload))
        return;
    is_refining_ = true;
    // Stays also after a failure, so that asking for the same size again does not repeat a load
    // that failed.
    refined_ = size;
    worker_.run(
        [path, size](const std::stop_token &stop) {
            return view_picture_new(
                view_page_load(
                    path, {.fit_width = size.width, .fit_height = size.height, .stop = stop, .progress = {}})
                    .image);
        },
        [this, is_preview](view_picture_ptr picture) {
            is_refining_ = false;
            if (!picture)
                return;
            if (!is_preview)
                wanted = VIEW_IMAGE;
            show(std::move(picture));
        });
}

bool view_page::reload(view_kind kind)
{
    if (lock_reload || (kind == VIEW_PREVIEW ? preview_name : image_name).empty())
        return false;
    // Nothing starts while the wanted kind is on show or on its way. One that failed is neither,
    // so it is loaded again.
    if (wanted != kind || (shown != kind && !is_loading_)) {
        is_new_ |= shown == VIEW_NONE;
        load(kind);
        use_image_size();
    }
    return true;
}

// Pixels that are no longer on show go, if they can come back.
void view_page::trim()
{
    const view_picture_ptr &picture = clv_draw_get_image(draw_);
    if (!picture || is_loading_ || picture->loaded().data_size() < KEPT ||
        (shown == VIEW_PREVIEW ? preview_name : image_name).empty())
        return;
    // Copies the pointers to the levels, not their pixels. The largest goes as long as the next is
    // wide enough: an image 4960 wide at scale 4 needs 1240, so 4960 and 2480 go and 1240 stays.
    auto smaller = std::make_shared<view_picture>(*picture);
    const double needed = smaller->size.width / clv_draw_get_space(draw_).scale;
    while (smaller->levels.size() > 1 && smaller->levels[1]->width >= needed)
        smaller->levels.erase(smaller->levels.begin());
    refined_ = std::nullopt;
    const view_space &space = clv_draw_get_space(draw_);
    clv_draw_put_image(draw_, {std::move(smaller), space.full, space.dpi, false});
}

void view_page::stop()
{
    worker_.stop();
    // A refinement ends silently; a load tells its end, with an error that says it was stopped.
    is_busy_ = is_refining_ = false;
    if (std::exchange(is_loading_, false)) {
        error = CLV_IMG_LOAD_ERR_STOPPED;
        tell(VIEW_LOAD_ENDS);
    }
}

const char *view_page_get_error_text(clv_img_load_error error, view_kind kind)
{
    switch (error) {
    case CLV_IMG_LOAD_ERR_OPEN:
        return kind == VIEW_PREVIEW ? lang_get_string("disp", "Preview missing")
                                    : lang_get_string("disp", "Image missing");
    case CLV_IMG_LOAD_ERR_FORMAT: return lang_get_string("disp", "Unknown format");
    case CLV_IMG_LOAD_ERR_MEMORY: return lang_get_string("disp", "Not enough memory");
    case CLV_IMG_LOAD_ERR_IMAGE_PTR: return lang_get_string("disp", "No image file");
    case CLV_IMG_LOAD_ERR_LOAD: return lang_get_string("disp", "Load error");
    case CLV_IMG_LOAD_ERR_STOPPED: return lang_get_string("disp", "Image loading stopped");
    case CLV_IMG_LOAD_ERR_ACCESS: return lang_get_string("disp", "Access denied");
    case CLV_IMG_LOAD_ERR_PNM_HEAD: return lang_get_string("disp", "Invalid PNM header");
    case CLV_IMG_LOAD_ERR_PNM_SIZE: return lang_get_string("disp", "Invalid PNM size");
    case CLV_IMG_LOAD_ERR_PDF: return lang_get_string("disp", "PDF only external viewer");
    case CLV_IMG_LOAD_ERR_CORRUPT_JPEG: return lang_get_string("disp", "Corrupt jpeg file");
    case CLV_IMG_LOAD_ERR_CORRUPT_TIFF: return lang_get_string("disp", "Corrupt tiff file");
    case CLV_IMG_LOAD_ERR_CORRUPT_BMP: return lang_get_string("disp", "Corrupt bmp file");
    default: return nullptr;
    }
}
