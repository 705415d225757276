/*
 * Finds the signal and model configuration files that fit a scanner's firmware and device types,
 * and hands each to the code that reads it.
 */
#include "settings/scanner_model.h"

#include "config/kvn_env.h"
#include "config/model_cfg.h"
#include "scanner/device_id.h"
#include "script/signal_properties.h"

void scanner_model_use(const drx_scanner_info &info)
{
    const auto file = [&info](const char *kind) {
        return gen_check_cfg_file_name(KVN_ENV.path_config.c_str(), "Dravex",
                                       {info.firmware_major, info.firmware_minor},
                                       {info.device_type, info.device_class, info.sub_device_type}, kind);
    };
    // Both readers are called even without a file, then with null: leaving a call out would keep
    // what the scanner before had set.
    const std::string signals = file("signal-cfg"), model = file("model-cfg");
    kvn_script_signal_check_config_file(signals.empty() ? nullptr : signals.c_str());
    model_cfg_read_file(model.empty() ? nullptr : model.c_str());
}
