#include "embedded/lua_functions.h"

#include "config/kvn_env.h"
#include "embedded/embedded_kvn.h"
#include "embedded/lua_function.h"
#include "jobs/embedded_job.h"
#include "script/script_signal_send.h"
#include "settings/embedded_settings.h"
#include "windows/embedded_dialog.h"

namespace
{

std::optional<std::string> set_in_dialog(const char *settings, const char *changes) // also an empty text
{
    return DialogSet(settings, changes);
}

constexpr struct {
    const char *name;
    lua_CFunction call;
} FUNCTIONS[] = {
    {"_ScriptSignalSend", lua_function<ScriptSignalSend>},

    {"_DialogRun", lua_function<DialogRun>},
    {"_DialogRetGetStr", lua_function<DialogRetGetStr>},
    {"_DialogRetGetInt", lua_function<DialogRetGetInt>},
    {"_DialogSet", lua_function<set_in_dialog>},

    {"_KvnIoJobVarSaveInt", lua_function<KvnIoJobVarSaveInt>},
    {"_KvnIoJobVarSaveStr", lua_function<KvnIoJobVarSaveStr>},
    {"_KvnIoJobVarReadInt", lua_function<KvnIoJobVarReadInt>},
    {"_KvnIoJobVarReadStr", lua_function<KvnIoJobVarReadStr>},
    {"_KvnIoJobVarFlush", lua_function<KvnIoJobVarFlush>},

    {"_JobSetJobIndexStr", lua_function<JobSetJobIndexStr>},
    {"_JobGetJobIndexStr", lua_function<GetJobIndexStr>},
    {"_JobSetJobMsg", lua_function<SetJobMsg>},
    {"_JobIfJobWidgetOpen", lua_function<IfJobWidgetOpen>},

    {"_KvnMiscSleep", lua_function<KvnMiscSleep>},

    {"_KvnIfJobOpen", lua_function<KvnIfJobOpen>},
    {"_KvnSingleScan", lua_function<KvnSingleScan, embedded_wait_for_scan_ready>},
    {"_KvnMsgBox", lua_function<KvnMsgBox>},
    {"_KvnGetScannerID", lua_function<KvnGetScannerID>},
    {"_KvnSelectScanner", lua_function<KvnSelectScanner>},
    {"_KvnCheckVersion", lua_function<KvnCheckVersion>},

    {"_SettingsSet", lua_function<SettingsSet>},
    {"_SettingsGet", lua_function<SettingsGet>},
    {"_SettingsSetStr", lua_function<SettingsSetStr>},
    {"_SettingsGetStr", lua_function<SettingsGetStr>},
    {"_SettingsSave", lua_function<SettingsSave>},
    {"_SettingsRestore", lua_function<SettingsRestore>},
};

} // namespace

void lua_functions_add(lua_State *state)
{
    for (const auto &row : FUNCTIONS)
        lua_register(state, row.name, row.call);
    if (KVN_ENV) {
        lua_pushstring(state, KVN_ENV->path_lua_kvn_lib.c_str());
        lua_setglobal(state, "kvn_lib");
    }
}
