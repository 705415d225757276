#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The settings of a custom image format: which files it makes of every page, how they are named and what is
// written into them. The editor's form, the settings string in the format's file and the functions made from
// it (custom_format.h) all go by one table.

// An intermediate picture that another format of the job makes, offered as the source of this one.
struct custom_intermediate {
    std::string prefix, label; // of the other format
};
using custom_intermediates = std::vector<custom_intermediate>;

enum custom_setting_type { SETTING_ENUM, SETTING_RANGE, SETTING_STRING, SETTING_SEPARATOR };

struct custom_setting {
    const char *name;
    custom_setting_type type;
    const char *value;   // at first
    const char *choices; // the values of an enum, the options of a string
    int min = 0, max = 0;
    const char *options = ""; // of an enum or range
};
std::span<const custom_setting> custom_magick_settings();

bool custom_format_is_name(std::string_view text); // a name of the naming language

// ---- the editor's form ----

// The settings in the language of scanner parameters. Colour profiles and watermarks are offered from the
// job's directory, and what the format has in `source`, though new ones no longer get it or its file is not
// there.
std::string custom_magick_get_par(const custom_intermediates &sources, const std::string &directory,
                                  const char *source = nullptr);
std::string custom_magick_get_check();  // which of them are shown and can be changed: a parameter check
std::string custom_magick_get_layout(); // the pages of the form

struct custom_label {
    std::string key; // "fileformat", or with a value "fileformat:pdf"
    std::string label;
};
std::vector<custom_label> custom_magick_get_trans_table(const custom_intermediates &sources);

// ---- the settings string ----

// The value of every setting. Files may come from elsewhere and their values end up in scripts and commands:
// one that the form could not have given is dropped, and the setting has its first value.
class custom_settings
{
public:
    // Null: all first values. `source` is "name:value+name:value"; a "+" in a value is doubled.
    custom_settings(const char *source, const custom_intermediates &sources);

    void set(const char *name, std::string value); // unless it is to be dropped
    const std::string &operator[](std::string_view name) const;
    int number(std::string_view name) const;
    bool on(std::string_view name) const { return (*this)[name] == "on"; }
    bool yes(std::string_view name) const { return (*this)[name] == "yes"; }

private:
    const custom_intermediates &sources_;
    std::map<std::string_view, std::string> values_;
};
