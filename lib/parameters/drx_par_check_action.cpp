#include "parameters/drx_par_check_prog.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_req.h"

namespace
{

using action = par_check_action;
using entry = drx_par_entry;
using text = const std::string;

void force(entry &on, text &value) { drx_par_entry_set_par_enum(on, value); }
void validate(entry &on, text &value)
{
    if (!drx_par_entry_is_valid_par_set(on))
        drx_par_entry_set_par(on, value);
}
void force_valid(entry &on, text &value)
{
    if (!drx_par_entry_is_valid_par_set(on))
        force(on, value);
}
void set_type(entry &on, text &type)
{
    drx_par_entry_set_typ_active(on, type == "enum" ? DRX_PAR_ENUM : DRX_PAR_RANGE);
}
void send(entry &on, text &value) { drx_par_set_ext(*on.par->req, on.name.c_str(), value.c_str()); }

constexpr action ACTIONS[] = {
    {"hide", action::SETTING, [](entry &on, text &) { drx_par_entry_set_visible(on, false); }},
    {"show", action::SETTING, [](entry &on, text &) { drx_par_entry_set_visible(on, true); }},
    {"insensitive", action::SETTING, [](entry &on, text &) { drx_par_entry_set_sensitive(on, false); }},
    {"sensitive", action::SETTING, [](entry &on, text &) { drx_par_entry_set_sensitive(on, true); }},
    {"active", action::SETTING_TYPE, set_type},
    {"set", action::SETTING_VALUE, [](entry &on, text &value) { drx_par_entry_set_par(on, value); }},
    {"validate", action::SETTING_VALUE, validate},
    {"disable", action::SETTING_VALUE, [](entry &on, text &value) { drx_par_entry_disable_enum(on, value); }},
    {"enable", action::SETTING_VALUE, [](entry &on, text &value) { drx_par_entry_enable_enum(on, value); }},
    {"disable_all", action::SETTING, [](entry &on, text &) { drx_par_entry_disable_all_enum(on); }},
    {"enable_all", action::SETTING, [](entry &on, text &) { drx_par_entry_enable_all_enum(on); }},
    {"remove_enum", action::SETTING_VALUE,
     [](entry &on, text &value) { drx_par_entry_remove_enum(on, value); }, action::DESCRIBES},
    {"remove_enums_except", action::SETTING_VALUE,
     [](entry &on, text &values) { drx_par_entry_remove_enums_except(on, values); }, action::DESCRIBES},
    {"refresh", action::SETTING_LIST, [](entry &on, text &) { drx_par_entry_refresh(on); }, action::ONLINE},
    {"emit", action::SETTING_LIST, [](entry &on, text &) { drx_par_entry_emit(on); }, action::ONLINE},
    {"send", action::SETTING_VALUE, send, action::ONLINE},
    {"force", action::SETTING_VALUE, force, action::BUILT_IN},
    {"force_valid", action::SETTING_VALUE, force_valid, action::BUILT_IN},
};

} // namespace

std::span<const par_check_action> par_check_actions() { return ACTIONS; }
