#include "scanner/device_finder.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/replace_file.h"
#include "platform/worker.h"

#include <algorithm>
#include <ctime>
#include <mutex>

namespace
{

constexpr size_t MOST_ACTIONS = 64;
constexpr size_t MOST_PROBES = 256; // a whole network at once: most addresses say nothing for three seconds

std::string without_usual_port(const std::string &host)
{
    return host.ends_with(":80") ? host.substr(0, host.size() - 3) : host;
}

} // namespace

// ---- the list ----

device_finder::device_finder(std::string directory, std::string undo_file, std::function<void()> changed)
    : directory_(std::move(directory)),
      undo_file_(std::move(undo_file)),
      changed_(std::move(changed)),
      workers_(MOST_ACTIONS)
{
    load();
}

found_device *device_finder::device_of(const std::string &id)
{
    const auto found =
        std::ranges::find_if(devices_, [&id](const found_device &each) { return each.scanner.id == id; });
    return found == devices_.end() ? nullptr : &*found;
}

void device_finder::load()
{
    std::vector<found_device> all;
    for (kvn_scanner_cfg &scanner : kvn_scanner_cfg_read_all(directory_.c_str())) {
        if (scanner.hidden)
            continue;
        found_device *old = device_of(scanner.id);
        found_device device = old && old->scanner.host == scanner.host ? std::move(*old) : found_device();
        device.scanner = std::move(scanner);
        all.push_back(std::move(device));
    }
    std::ranges::sort(all, {}, [](const found_device &each) { return each.scanner.id; });
    devices_.swap(all);
    for (const found_device &gone : all)
        if (gone.task)
            gone.task->stop();
}

// Other programs, and other users of the same list, may have changed a definition since it was read.
void device_finder::change(found_device &device, const std::function<void(kvn_scanner_cfg &)> &change) const
{
    kvn_scanner_cfg now = kvn_scanner_cfg_read_file(directory_.c_str(), device.scanner.id.c_str());
    if (!now.id.empty())
        device.scanner = std::move(now);
    change(device.scanner);
    if (kvn_scanner_cfg_write_file(device.scanner, directory_.c_str()) != SCANNER_CFG_OK)
        device.status = lang_get_string("device-finder", "ERROR: write scanner definition file");
}

void device_finder::set_quick_select(const std::string &id, bool on)
{
    if (found_device *device = device_of(id)) {
        change(*device, [on](kvn_scanner_cfg &scanner) { scanner.quick_select_combo = on; });
        changed_();
    }
}

void device_finder::copy_name(const std::vector<std::string> &ids, std::string kvn_scanner_cfg::*name)
{
    for (const std::string &id : ids) {
        found_device *device = device_of(id);
        if (!device || (device->scanner.*name).size() < 2)
            continue;
        change(*device, [name](kvn_scanner_cfg &scanner) {
            const size_t colon = scanner.host.rfind(':');
            const bool has_port = colon != scanner.host.npos && atoi(scanner.host.c_str() + colon + 1) > 0;
            scanner.host = scanner.*name + (has_port ? scanner.host.substr(colon) : "");
        });
    }
    changed_();
}

bool device_finder::save_quick_list()
{
    load(); // other programs may have changed the definitions
    std::vector<std::string> ids;
    for (const found_device &device : devices_)
        if (device.scanner.quick_select_combo)
            ids.push_back(device.scanner.id);
    return kvn_scanner_cfg_save_quick_list(directory_.c_str(), ids) == SCANNER_CFG_OK;
}

// ---- removing ----

bool device_finder::remove(const std::string &id)
{
    found_device *device = device_of(id);
    if (!device)
        return false;
    const std::string path = gen_path({directory_, id});
    // The two folders may lie on two disks. The old copy goes only when the new one is whole.
    const std::optional<std::string> definition = clv_read_file(path.c_str());
    if (!definition || replace_file(undo_file_.c_str(), *definition) != REPLACE_OK)
        return false;
    if (clv_unlink(path.c_str()) != 0) {
        clv_unlink(undo_file_.c_str());
        return false;
    }
    if (device->task)
        device->task->stop();
    devices_.erase(devices_.begin() + (device - devices_.data()));
    changed_();
    return true;
}

bool device_finder::can_undo() const { return clv_exists(undo_file_.c_str()); }

std::string device_finder::undo()
{
    const std::optional<std::string> definition = clv_read_file(undo_file_.c_str());
    if (!definition)
        return {};
    const std::string id = kvn_scanner_cfg_new_id(directory_.c_str());
    if (replace_file(gen_path({directory_, id}).c_str(), *definition, 0666, REPLACE_NONE) != REPLACE_OK)
        return {};
    clv_unlink(undo_file_.c_str());
    load();
    changed_();
    return id;
}

// ---- actions ----

int device_finder::start(const std::vector<std::string> &ids, device_action action,
                         const std::string &firmware)
{
    int off = 0;
    for (const std::string &id : ids) {
        found_device *device = device_of(id);
        if (!device || device->task)
            continue;
        if (action != DEVICE_REFRESH && action != DEVICE_WAKE_UP && device->power != found_device::ON) {
            ++off;
            continue;
        }
        const auto task = std::make_shared<device_task>(action, device->scanner, firmware);
        device->task = task;
        workers_.run([this, task, gone = gone_.get_token()] {
            const device_outcome outcome = task->run();
            worker_show(gone, [this, task, outcome] { end_task(task, outcome); });
        });
    }
    changed_();
    return off;
}

void device_finder::stop(const std::vector<std::string> &ids)
{
    for (const std::string &id : ids)
        if (const found_device *device = device_of(id); device && device->task)
            device->task->stop();
}

void device_finder::end_task(const std::shared_ptr<device_task> &task, const device_outcome &outcome)
{
    found_device *device = device_of(task->scanner.id);
    if (!device || device->task != task) // removed meanwhile
        return;
    device->task = nullptr;
    device->status = outcome.status;
    if (outcome.is_on)
        device->power = *outcome.is_on ? found_device::ON : found_device::OFF;
    if (task->action == DEVICE_REFRESH && outcome.is_on == true)
        take_answer(*device, outcome.answer);
    changed_();
}

// Into the row's own file, whatever the scanner calls itself. Without a host its address stays.
void device_finder::take_answer(found_device &device, const scanner_answer &answer, const std::string &host)
{
    device.power = found_device::ON;
    device.status.clear();
    change(device, [&](kvn_scanner_cfg &scanner) {
        kvn_scanner_cfg_take_info(scanner, answer.info);
        if (!answer.mac2.empty())
            scanner.mac2 = answer.mac2;
        if (!host.empty())
            scanner.host = host;
        if (scanner.name.empty())
            scanner.name = scanner.device_name;
        scanner.last_on_time = uint64_t(time(nullptr));
    });
}

// ---- the search ----

struct device_finder::running_search {
    std::mutex mutex; // guards the walk
    ip_range_walk walk;
    std::stop_source stop;
    worker_pool workers{MOST_PROBES}; // the last member: they use the others

    explicit running_search(std::vector<ip_range> ranges) : walk(std::move(ranges)) {}
    ~running_search() { stop.request_stop(); }
    std::optional<std::string> next()
    {
        std::lock_guard lock(mutex);
        return walk.next();
    }
};

void device_finder::search(std::vector<ip_range> ranges, bool refresh)
{
    if (search_)
        return;
    search_ = std::make_unique<running_search>(std::move(ranges));
    // Each prober has a part of it; the last one to let go ends the search.
    const std::shared_ptr<void> end(nullptr, [this, gone = gone_.get_token()](void *) {
        worker_show(gone, [this] {
            search_ = nullptr;
            changed_();
        });
    });
    const size_t probers = std::min<uint64_t>(search_->walk.count(), MOST_PROBES);
    for (size_t i = 0; i < probers; ++i)
        search_->workers.run([this, refresh, end, its = search_.get(), gone = gone_.get_token()] {
            const std::stop_token stop = its->stop.get_token();
            for (std::optional<std::string> host; !stop.stop_requested() && (host = its->next());)
                if (const scanner_answer answer = ask_scanner_all(*host, "", stop);
                    answer.error == DRX_OK && !answer.info.mac.empty())
                    worker_show(gone, [this, host = *host, answer, refresh] {
                        take_found(without_usual_port(host), answer, refresh);
                    });
        });
    changed_();
}

void device_finder::stop_search()
{
    if (search_)
        search_->stop.request_stop();
}

void device_finder::take_found(const std::string &host, const scanner_answer &answer, bool refresh)
{
    const std::string &id = answer.info.mac;
    bool is_listed = false;
    for (found_device &device : devices_) {
        const kvn_scanner_cfg &known = device.scanner;
        const bool is_it = known.mac.empty() // it was off when the user defined it
                               ? clv_str_same(known.id, id) || without_usual_port(known.host) == host
                               : clv_str_same(known.mac, id);
        if (!is_it)
            continue;
        is_listed = true;
        if (refresh)
            take_answer(device, answer, host);
    }
    if (!is_listed) {
        if (!kvn_scanner_id_valid(id.c_str())) {
            LogPrint(LOG_TIME, "device_finder: ERROR >%s< calls itself >%s<\n", host.c_str(),
                     clv_str_one_line(id).c_str());
            return;
        }
        if (kvn_scanner_cfg_read_file(directory_.c_str(), id.c_str()).hidden)
            return;
        found_device device;
        device.scanner.id = kvn_scanner_cfg_id_for(directory_.c_str(), id);
        take_answer(device, answer, host);
        devices_.push_back(std::move(device));
    }
    if (refresh || !is_listed)
        changed_();
}

device_finder::~device_finder() { end(); }

void device_finder::end()
{
    gone_.request_stop();
    stop_search();
    for (const found_device &device : devices_)
        if (device.task)
            device.task->stop();
}
