/*
 * Holds the table of what a script can call and enters it into an interpreter as global functions.
 * Each row pairs a name with an instance of lua_function, which reads the arguments by the
 * parameter types of the C++ function, calls it and pushes what it returns. Rows that also name
 * `idle` hold the script after the call until that wait returns. lua_kvn_thread.cpp passes
 * lua_functions_add to a new interpreter before it loads a chunk, so the names are there when the
 * script's first line runs.
 */
#include "embedded/lua_functions.h"

#include "config/kvn_env.h"
#include "embedded/embedded_kvn.h"
#include "embedded/lua_function.h"
#include "img-window/embedded_img_mng.h"
#include "img-window/embedded_mask.h"
#include "img-window/embedded_vr.h"
#include "jobs/embedded_job.h"
#include "script/script_signal_send.h"
#include "settings/embedded_settings.h"
#include "windows/embedded_dialog.h"

namespace
{

// The return type matters: lua_give turns an empty std::string into nil, but pushes an empty text
// that comes in an optional as it is.
std::optional<std::string> set_in_dialog(const char *settings, const char *changes) // also an empty text
{
    return DialogSet(settings, changes);
}

// Called after the function with the script's stop token, whatever the function returned, and its
// own result is ignored. A row needs it where the next line of the script relies on the images
// having settled. It is constexpr because it serves as a template argument.
constexpr auto idle = embedded_img_mng_wait_for_ready;

// A change to the parameters of a C++ function changes what scripts must pass, without an edit
// here. _KvnIoJobVarReadInt takes two values, a name and a number, as the stop token is filled in
// and uses up no argument. Default arguments are lost through the function pointer, so leaving the
// number out is an error. Ranges follow the types as well: _KvnCheckVersion takes an int, so
// 2147483648 ends in "number out of range".
constexpr struct {
    // What scripts call, so renaming one breaks those that use it. It need not match the C++ name:
    // _JobSetJobMsg calls SetJobMsg.
    const char *name;
    lua_CFunction call;
} FUNCTIONS[] = {
    {"_ImgMngIfImageAvail", lua_function<ImgMngIfImageAvail>},
    {"_ImgMngFirstImage", lua_function<ImgMngFirstImage, idle>},
    {"_ImgMngNextImage", lua_function<ImgMngNextImage, idle>},
    {"_ImgMngIfImageMarked", lua_function<ImgMngIfImageMarked>},
    {"_ImgMngDeleteImage", lua_function<ImgMngDeleteImage, idle>},
    {"_ImgMngSetImagePos", lua_function<ImgMngSetImagePos, idle>},
    {"_ImgMngGetImagePos", lua_function<ImgMngGetImagePos>},
    {"_ImgMngSetImageInfoInt", lua_function<ImgMngSetImageInfoInt>},
    {"_ImgMngSetImageInfoStr", lua_function<ImgMngSetImageInfoStr>},
    {"_ImgMngGetImageInfoInt", lua_function<ImgMngGetImageInfoInt>},
    {"_ImgMngGetImageInfoStr", lua_function<ImgMngGetImageInfoStr>},
    {"_ImgMngSetPageIndexInt", lua_function<ImgMngSetPageIndexInt>},
    {"_ImgMngSetPageIndexStr", lua_function<ImgMngSetPageIndexStr>},
    {"_ImgMngGetPageIndexInt", lua_function<ImgMngGetPageIndexInt>},
    {"_ImgMngGetPageIndexStr", lua_function<ImgMngGetPageIndexStr>},
    {"_ImgMngGetImageFile", lua_function<ImgMngGetImageFile>},
    {"_ImgMngGetImageTmpFile", lua_function<ImgMngGetImageTmpFile>},
    {"_ImgMngImportClr", lua_function<ImgMngImportClr>},
    {"_ImgMngImportAddImage", lua_function<ImgMngImportAddImage>},
    {"_ImgMngImportImages", lua_function<ImgMngImportImages, idle>},
    {"_ImgMngDuplicateImage", lua_function<ImgMngDuplicateImage, idle>},
    {"_ImgMngRotateImage", lua_function<ImgMngRotateImage, idle>},
    {"_ImgMngSetWindowCount", lua_function<ImgMngSetWindowCount, idle>},
    {"_ImgMngSetDisplayImage", lua_function<ImgMngSetDisplayImage, idle>},
    {"_ImgMngSetDisplayPreview", lua_function<ImgMngSetDisplayPreview, idle>},

    {"_VrGetSrcImageFile", lua_function<VrGetSrcImageFile>},
    {"_VrGetDstImageFile", lua_function<VrGetDstImageFile>},
    {"_VrBegin", lua_function<VrBegin>},
    {"_VrCommit", lua_function<VrCommit>},
    {"_VrAbort", lua_function<VrAbort>},
    {"_VrConfirm", lua_function<VrConfirm, idle>},
    {"_VrUndo", lua_function<VrUndo, idle>},
    {"_VrUndoAll", lua_function<VrUndoAll, idle>},

    {"_MaskSave", lua_function<MaskSave>},
    {"_MaskRestore", lua_function<MaskRestore>},
    {"_MaskClear", lua_function<MaskClear>},
    {"_MaskRectangle", lua_function<MaskRectangle>},
    {"_MaskFillRectangle", lua_function<MaskFillRectangle>},
    {"_MaskFillBorder", lua_function<MaskFillBorder>},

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
    {"_KvnSingleScan", lua_function<KvnSingleScan>},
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
    // Each registration sets a global, so of two rows with the same name the later one would win
    // without notice. The stack is left as it was found.
    for (const auto &row : FUNCTIONS)
        lua_register(state, row.name, row.call);
    // Lua copies the text, so the string need not outlive the call. Only the path is set; loading
    // the file is up to the script.
    lua_pushstring(state, KVN_ENV.path_lua_kvn_lib.c_str());
    lua_setglobal(state, "kvn_lib");
}
