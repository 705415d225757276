-- The functions of the program under friendlier names: KvnMsgBox for _KvnMsgBox, and so on. In a script:
--
--     dofile(kvn_lib)
--     KvnMsgBox("Hello")
--
-- What there is, and what it gives. A number is 0 when all went well, unless it says otherwise; a text is nil when
-- there is none.
--
--   ScriptSignalSend(group, signal, message)  text   what a button with this signal does; waits for a scan
--
--   KvnIfJobOpen()                            1 when a job is open
--   KvnSingleScan()                           number scans, and waits until that is done
--   KvnMsgBox(text)                           number waits until it was read
--   KvnGetScannerID()                         text
--   KvnSelectScanner(id)                      number
--   KvnCheckVersion(602043)                   1 when the program is as new; else the user is told
--   KvnMiscSleep(seconds)                     number
--
--   KvnIoJobVarSaveInt(name, number)          number variables that stay with the job; a name is "Group.Name"
--   KvnIoJobVarSaveStr(name, text)            number
--   KvnIoJobVarReadInt(name, otherwise)       number
--   KvnIoJobVarReadStr(name, otherwise)       text
--   KvnIoJobVarFlush()                        number writes them now, not when the job is closed
--
--   SettingsSet(name, value)                  number the scanner's settings, such as "dpi"
--   SettingsGet(name)                         text
--   SettingsSetStr("dpi:300+duplex:on")       1
--   SettingsGetStr()                          text   all of them
--   SettingsSave(name), SettingsRestore(name) 1      in the job, where the user finds them, too
--
--   DialogRun(values, defaults, settings, rules, layout, translation)
--                                             text   "name=value&..." of a box that the user fills in; nil: cancelled
--   DialogRetGetStr(result, name)             text   a value of that
--   DialogRetGetInt(result, name)             number
--   DialogSet("dpi:300+duplex:on", "dpi:600") text   with these changes

local functions = {}
for name, value in pairs(_G) do
    if type(value) == "function" and name:match("^_%u") then
        functions[name:sub(2)] = value
    end
end
for name, value in pairs(functions) do
    _G[name] = value
end
