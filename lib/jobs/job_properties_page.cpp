/*
 * Shows the job's properties in a form that a layout script describes: four delays of 0 to 20
 * seconds, the open mode of the Scan Tool and two check boxes. read() fills the form from the
 * draft's "job-properties" and write() stores it under the same name, while changes in between are
 * reported to the host.
 */
#include "jobs/job_properties_page.h"

namespace
{

// The box name, the config name and the signal prefix "signal-job-properties-" are also given to
// `form_` in the header; change them in both places. The combo keeps its value in ScantoolOpenMode
// but has ScantoolAlwaysOpen as its remote, unlike the other items, where both names are the same.
constexpr char PROPERTIES[] = R"layout(
variable "kvn-cfg-t" "cfg-job-properties";
item vbox "job_properties_vbox" {
  top = 1;
  item cfg_box "job_properties_box" {
    padding = 2; orientation = "horizontal"; label_x = 240; entry_x = 120; kvn_cfg = "cfg-job-properties";
    signal_set_cfg = "signal-job-properties-set-cfg"; signal_get_cfg = "signal-job-properties-get-cfg";
    signal_changed = "signal-job-properties-changed";
    item cfg_spin {
      label = lang_get_string("job-properties", "Batch scan start delay time (sec.)");
      var = "JobProperties.BatchStartDelayTime"; remote = "JobProperties.BatchStartDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_spin {
      label = lang_get_string("job-properties", "Batch scan delay time (sec.)");
      var = "JobProperties.BatchDelayTime"; remote = "JobProperties.BatchDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_spin {
      label = lang_get_string("job-properties", "Image delay time (sec.)");
      var = "JobProperties.ImageDelayTime"; remote = "JobProperties.ImageDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_separator { padding = 2; }
    item cfg_spin {
      label = lang_get_string("job-properties", "Masking delay time (sec.)");
      var = "JobProperties.MaskingDelayTime"; remote = "JobProperties.MaskingDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_separator { padding = 2; }
    item cfg_combo {
      label = lang_get_string("job-properties", "Scan Tool open mode");
      var = "JobProperties.ScantoolOpenMode"; remote = "JobProperties.ScantoolAlwaysOpen";
      typ = "int"; default_value = "0";
      item cfg_combo_entry { label = lang_get_string("job-properties", "Off"); value = "0"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Open"); value = "1"; }
    }
    item cfg_check {
      label = lang_get_string("job-properties", "Confirm job name");
      var = "JobProperties.ConfirmJobName"; remote = "JobProperties.ConfirmJobName"; typ = "int";
    }
    item cfg_check {
      label = lang_get_string("job-properties", "Copy user name");
      var = "JobProperties.CopyUserName"; remote = "JobProperties.CopyUserName"; typ = "int";
    }
  }
})layout";

} // namespace

job_properties_page::job_properties_page(const job_page_host &host) : host_(host)
{
    form_.set_text(PROPERTIES, "job-properties", {.vertical = false, .parent = host_.dialog});
    // The flag from the form is dropped, so the host hears of each change alike. The lambda keeps
    // `this`: the page must stay where it is while the form lives.
    form_.changed = [this](bool) { host_.changed(); };
}

// If the file gives no config, host_.read() supplies an empty one, so the form is still shown.
void job_properties_page::read() { form_.show(host_.read("job-properties")); }
bool job_properties_page::write() { return form_.store(host_.draft.open("job-properties")); }
