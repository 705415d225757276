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
--   ImgMngIfImageAvail()                      number of pages in the open job
--   ImgMngFirstImage(), ImgMngNextImage()     number go to a page with a picture: its position, or 0 at the end
--   ImgMngSetImagePos(position)               number goes to that page, from 1: where the user is then
--   ImgMngGetImagePos()                       number the current page, which all that follows works on
--   ImgMngIfImageMarked()                     1 when it is marked
--   ImgMngDeleteImage(ask)                    1 when it was deleted; the user is asked, unless `ask` is 0
--   ImgMngDuplicateImage()                    number
--   ImgMngRotateImage(degrees)                number clockwise, by whole degrees
--   ImgMngGetImageFile()                      text   its picture
--   ImgMngGetImageTmpFile()                   text   a name that no file has yet
--   ImgMngGetImageInfoInt(name)               number what is known of it, such as "image_width"
--   ImgMngGetImageInfoStr(name)               text
--   ImgMngSetImageInfoStr(name, text)         number only "user_name", "user_text" and "masking_name"
--   ImgMngGetPageIndexInt(name)               number its index values
--   ImgMngGetPageIndexStr(name)               text
--   ImgMngSetPageIndexInt(name, number)       number
--   ImgMngSetPageIndexStr(name, text)         number
--
--   ImgMngImportClr()                         number begins a list of files to import
--   ImgMngImportAddImage(file)                number
--   ImgMngImportImages(move)                  number makes pages of them; with 1 the files go
--
--   ImgMngSetWindowCount(columns, rows)       number the pages side by side
--   ImgMngSetDisplayImage()                   number whole pictures
--   ImgMngSetDisplayPreview()                 number previews
--
--   VrBegin()                                 number the script makes the current page another picture:
--   VrGetSrcImageFile()                       text   it reads this file
--   VrGetDstImageFile()                       text   and writes this one,
--   VrCommit(), VrAbort()                     number which becomes the page's new version, or does not
--   VrConfirm()                               number does what the tools on the page ask for
--   VrUndo(), VrUndoAll()                     number back to the version before, or to the first one
--
--   MaskSave(name)                            number keeps the tools that are on the page
--   MaskRestore(name, replace)                number with 0 they join what is there
--   MaskClear()                               number
--   MaskRectangle(name, x, y, width, height)  number a zone, in pixels
--   MaskFillRectangle(name, x, y, width, height, "#ffffff"), MaskFillBorder(...)
--                                             number fill it, or all around it
--
--   JobIfJobWidgetOpen()                      1 while the window is open in which a job is made or edited
--   JobGetJobIndexStr(name)                   text   its index values
--   JobSetJobIndexStr(name, text)             number
--   JobSetJobMsg(type, text)                  number its status line; 3 is a hint, 6 an error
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
--
-- The tool "Embedded" of the image view has functions of the job: those of the files in its folder
-- "embedded/view-tools". "Deskew" in its list is this one, which has only the language itself to work with:
--
--     function ViewToolDeskew(x, y, width, height, page, result)
--         -- reads the picture `page`, and writes `result`, a TIFF file of the kind "tiff64"
--     end

local functions = {}
for name, value in pairs(_G) do
    if type(value) == "function" and name:match("^_%u") then
        functions[name:sub(2)] = value
    end
end
for name, value in pairs(functions) do
    _G[name] = value
end
