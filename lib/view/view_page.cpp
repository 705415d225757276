#include "view/view_page.h"

#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"
#include "view/clv_draw.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr size_t KEPT = 64 << 20; // bytes of a whole page that stay when only a part of its pixels is needed

struct wanted_size {
    int width = 0, height = 0; // 0: all pixels
};

// What the window can show of a page.
wanted_size find_size(GtkWidget *draw)
{
    const int width = std::max(draw->allocation.width, 320), height = std::max(draw->allocation.height, 320);
    switch (clv_draw_get_fit(draw)) {
    case FIT_WINDOW: return {width, height};
    case FIT_WIDTH: return {width, CLV_IMG_LONGEST};
    case FIT_HEIGHT: return {CLV_IMG_LONGEST, height};
    default: return {};
    }
}

} // namespace

view_page::view_page(GtkWidget *draw) : draw_(draw)
{
    clv_draw_set_coarse_func(draw, [this] { refine(); });
}

// ---- puts ----

void view_page::put_preview(const view_put_struct &next)
{
    if (!next.force && !preview_name.empty() && next.file == preview_name)
        return;
    preview_name = next.file;
    image_size_ = next.image;
    put(next, VIEW_PREVIEW);
}

void view_page::put_image(const view_put_struct &next)
{
    if (!next.force && !image_name.empty() && next.file == image_name)
        return;
    image_name = next.file;
    image_size_ = next.image;
    put(next, VIEW_IMAGE);
}

void view_page::put(const view_put_struct &next, view_kind kind)
{
    version = next.version;
    const bool shows_preview = clv_draw_get_fit(draw_) != FIT_ZOOM && display_preview;
    if (shows_preview == (kind == VIEW_PREVIEW)) {
        if (next.file.empty()) {
            stop();
            wanted = VIEW_NONE;
            show(nullptr, true);
        } else {
            load(kind, true);
        }
        return;
    }
    // Only its size matters now: tools lie on the full image.
    if (kind != VIEW_IMAGE || next.file.empty())
        return;
    const auto resize = [this](view_size size) {
        image_size_ = size;
        if (shown == VIEW_PREVIEW && clv_draw_get_image(draw_))
            clv_draw_put_image(draw_, {clv_draw_get_image(draw_), image_size_, false});
    };
    if (image_size_.width > 0 && image_size_.height > 0)
        resize(image_size_);
    else
        worker_.run(
            [file = next.file](const std::stop_token &) {
                const clv_img_header header = clv_img_check_get_wh(file.c_str());
                return view_size{header.width, header.height};
            },
            [resize, file = next.file, this](view_size size) {
                if (file == image_name)
                    resize(size);
            });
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
    stop();
    preview_name.clear();
    image_name.clear();
    image_size_ = {};
    version = 0;
    wanted = VIEW_NONE;
    error = CLV_IMG_LOAD_OK;
    show(nullptr, true);
}

void view_page::put_picture(std::shared_ptr<clv_img> image, view_kind kind)
{
    stop();
    wanted = image ? kind : VIEW_NONE;
    error = CLV_IMG_LOAD_OK;
    show(view_picture_new(std::move(image)), true);
}

// ---- loading ----

void view_page::load(view_kind kind, bool is_new)
{
    const std::string path = kind == VIEW_PREVIEW ? preview_name : image_name;
    const wanted_size size = find_size(draw_);
    worker_.stop();
    is_busy_ = true;
    is_refined_ = false;
    wanted = kind;
    error = CLV_IMG_LOAD_OK;
    if (!std::exchange(is_loading_, true))
        tell(VIEW_LOAD_BEGINS);
    worker_.run(
        [path, size](const std::stop_token &stop) -> loaded {
            const clv_img_load_options options{
                .fit_width = size.width, .fit_height = size.height, .stop = stop};
            clv_img_load_result result = clv_load_image(path.c_str(), options);
            if (result.error == CLV_IMG_LOAD_ERR_OPEN) // named without its ending
                if (clv_img_load_result other = misc_load_image_try_all(path.c_str(), options); other.image)
                    result = std::move(other);
            return {view_picture_new(std::move(result.image)), result.error, {}};
        },
        [this, is_new, path](const loaded &result) {
            is_busy_ = is_loading_ = false;
            error = result.error;
            if (error != CLV_IMG_LOAD_OK)
                LogPrint(LOG_TIME, "clv_view_img_load_stop: error %d: %s\n", error, path.c_str());
            show(result.picture, is_new);
            tell(VIEW_LOAD_ENDS);
        });
}

void view_page::show(view_picture_ptr picture, bool is_new)
{
    shown = picture ? wanted : VIEW_NONE;
    const view_size full = shown == VIEW_PREVIEW ? image_size_ : view_size{};
    const bool is_missing = !picture && error != CLV_IMG_LOAD_OK;
    clv_draw_put_image(draw_, {std::move(picture), full, is_new});
    clv_draw_set_message(draw_, is_missing ? view_page_get_error_text(error, wanted) : nullptr);
    tell(VIEW_SHOWS);
}

// The window shows more of the page than was loaded: it was zoomed, or became larger.
void view_page::refine()
{
    if (is_loading_ || std::exchange(is_refined_, true))
        return;
    const std::string path = shown == VIEW_PREVIEW ? preview_name : image_name;
    if (path.empty())
        return;
    const wanted_size size = find_size(draw_);
    worker_.run(
        [path, size](const std::stop_token &stop) {
            const clv_img_load_options options{
                .fit_width = size.width, .fit_height = size.height, .stop = stop};
            clv_img_load_result result = clv_load_image(path.c_str(), options);
            return view_picture_new(std::move(result.image));
        },
        [this](view_picture_ptr picture) {
            if (!picture)
                return; // what is there stays
            is_refined_ = false;
            const view_size full = shown == VIEW_PREVIEW ? image_size_ : view_size{};
            clv_draw_put_image(draw_, {std::move(picture), full, false});
        });
}

bool view_page::reload(view_kind kind)
{
    if (lock_reload || (kind == VIEW_PREVIEW ? preview_name : image_name).empty())
        return false;
    if (wanted != kind || shown != kind)
        load(kind, shown == VIEW_NONE);
    return true;
}

void view_page::trim()
{
    const view_picture_ptr &picture = clv_draw_get_image(draw_);
    if (!picture || clv_draw_get_fit(draw_) == FIT_ZOOM || picture->loaded().data_size() < KEPT)
        return;
    auto smaller = std::make_shared<view_picture>(*picture);
    const double needed = smaller->size.width / clv_draw_get_space(draw_).scale;
    while (smaller->levels.size() > 1 && smaller->levels[1]->width >= needed)
        smaller->levels.erase(smaller->levels.begin());
    is_refined_ = false;
    clv_draw_put_image(draw_, {std::move(smaller), clv_draw_get_space(draw_).full, false});
}

void view_page::stop()
{
    worker_.stop();
    is_busy_ = false;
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
