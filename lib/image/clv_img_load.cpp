#include "image/clv_img_load.h"

#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "image/img_reader.h"

#include <atomic>
#include <cerrno>
#include <mutex>
#include <new>
#include <system_error>
#include <thread>
#include <vector>

namespace
{

clv_img_load_result load(const char *path, const clv_img_load_options &options)
{
    if (!path || !*path)
        return {{}, CLV_IMG_LOAD_ERR_IMAGE_PTR};
    img_file file;
    if (!img_file_open(path, file))
        return {{}, errno == EACCES ? CLV_IMG_LOAD_ERR_ACCESS : CLV_IMG_LOAD_ERR_OPEN};
    if (file.format == IMG_TYPE_PDF)
        return {{}, CLV_IMG_LOAD_ERR_PDF};
    const img_reader *reader = img_reader_of(file.format);
    if (!reader)
        return {{}, CLV_IMG_LOAD_ERR_FORMAT};
    img_rows rows(options);
    if (clv_img_load_error error = reader->load(file, rows))
        return {{}, error};
    auto image = rows.finish();
    return {image, image ? CLV_IMG_LOAD_OK : CLV_IMG_LOAD_ERR_MEMORY};
}

} // namespace

clv_img_load_result clv_load_image(const char *path, const clv_img_load_options &options)
{
    const clv_time watch;
    clv_img_load_result result;
    try {
        result = load(path, options);
    } catch (const std::bad_alloc &) {
        result.error = CLV_IMG_LOAD_ERR_MEMORY;
    }
    LogPrint(LOG_TIME, "clv_load_image: %s %d >%s< runtime %f\n", result.image ? "OK" : "ERROR", result.error,
             path ? path : "", clv_time_get_runtime_sec(watch));
    return result;
}

clv_img_load_result misc_load_image_try_all(const char *base, const clv_img_load_options &options)
{
    clv_img_load_result result{{}, CLV_IMG_LOAD_ERR_IMAGE_PTR};
    for (int type = IMG_TYPE_PNM_P4; base && type <= IMG_TYPE_TIFF64; ++type) {
        result = clv_load_image((std::string(base) + "." + clv_get_img_ext(type)).c_str(), options);
        if (result.error != CLV_IMG_LOAD_ERR_OPEN)
            break;
    }
    return result;
}

// ---- on a thread of its own ----

// One load. After it was given up it lives until its thread has noticed.
struct load_run {
    std::stop_source reading; // asked to stop when the picture is not wanted any more
    std::atomic<bool> over{false};
    std::jthread thread; // asked to stop when nobody waits any more, not even for the end
};

class clv_img_load
{
public:
    ~clv_img_load()
    {
        for (const auto &run : runs_)
            give_up(*run);
    }

    int start(const char *path, clv_img_load_events events, clv_img_load_options options);
    void stop()
    {
        std::lock_guard lock(mutex_);
        if (current_)
            give_up(*current_);
        current_ = nullptr;
    }
    void cancel()
    {
        std::lock_guard lock(mutex_);
        if (current_)
            current_->reading.request_stop();
    }
    bool busy() const
    {
        std::lock_guard lock(mutex_);
        return current_ && !current_->over;
    }

private:
    static void give_up(load_run &run)
    {
        run.thread.request_stop();
        run.reading.request_stop();
    }

    mutable std::mutex mutex_;
    std::vector<std::unique_ptr<load_run>> runs_;
    load_run *current_ = nullptr; // of runs_
};

int clv_img_load::start(const char *path, clv_img_load_events events, clv_img_load_options options)
{
    std::lock_guard lock(mutex_);
    if (current_ && !current_->over)
        return 1;
    std::erase_if(runs_, [](const auto &run) { return run->over.load(); });
    current_ = runs_.emplace_back(std::make_unique<load_run>()).get();
    options.stop = current_->reading.get_token();
    auto work = [run = current_, path = std::string(path ? path : ""), events = std::move(events),
                 options = std::move(options)](const std::stop_token &given_up) mutable {
        if (events.progress)
            options.progress = [&](int percent) {
                if (!given_up.stop_requested())
                    events.progress(percent, given_up);
            };
        const clv_img_load_result result = clv_load_image(path.c_str(), options);
        if (events.finish && !given_up.stop_requested())
            events.finish(result, given_up);
        run->over = true;
    };
    try {
        current_->thread = std::jthread(std::move(work));
    } catch (const std::system_error &error) {
        LogPrint(LOG_TIME, "clv_img_load_start: create thread FAILED %s\n", error.what());
        current_ = nullptr;
        runs_.pop_back();
        return 1;
    }
    return 0;
}

std::shared_ptr<clv_img_load> clv_img_load_new() { return std::make_shared<clv_img_load>(); }

int clv_img_load_start(clv_img_load &loader, const char *path, clv_img_load_events events,
                       const clv_img_load_options &options)
{
    return loader.start(path, std::move(events), options);
}

void clv_img_load_stop(clv_img_load &loader) { loader.stop(); }
void clv_img_load_cancel(clv_img_load &loader) { loader.cancel(); }
bool clv_img_load_busy(const clv_img_load &loader) { return loader.busy(); }
