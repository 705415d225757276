#pragma once

#include <cstdint>
#include <gtk/gtk.h>
#include <optional>
#include <stop_token>
#include <string>

// What users' scripts do with the pages of the open job. From any thread: the work is done on the GUI thread,
// and waited for until `stop`. Without an image manager each gives 1, or no text.
//
// What changes pages first waits until nobody else does. It may go on after the call:
// embedded_img_mng_wait_for_ready waits for its end.

// The image manager of all scripts: the first one, until it goes.
void embedded_img_mng_init(GtkWidget *manager);
void embedded_img_mng_deinit(GtkWidget *manager);
int embedded_img_mng_wait_for_ready(const std::stop_token &stop = {}); // 1: a stop came first

// Positions count from 1; 0: there is none.
int ImgMngIfImageAvail(const std::stop_token &stop = {}); // the number of pages
int ImgMngFirstImage(const std::stop_token &stop = {});   // goes to the first page with a picture
int ImgMngNextImage(const std::stop_token &stop = {});
int ImgMngSetImagePos(int position, const std::stop_token &stop = {}); // where the user is afterwards
int ImgMngGetImagePos(const std::stop_token &stop = {});

// The current page. The user is asked before it is deleted, if `ask` is not 0; 1: it was.
int ImgMngIfImageMarked(const std::stop_token &stop = {});
int ImgMngDeleteImage(int ask, const std::stop_token &stop = {});
int ImgMngDuplicateImage(const std::stop_token &stop = {});
int ImgMngRotateImage(double degrees, const std::stop_token &stop = {}); // clockwise; whole ones above 0

// Its variables. Of its info file, scripts can set the texts that the operator types; of its index values,
// all. 0: done, or the variable is of the other type and stays as it is. 1: there is no such variable, which
// the user is told. A missing one reads as 0 or as an empty text.
int ImgMngSetImageInfoInt(const char *name, int64_t value, const std::stop_token &stop = {});
int ImgMngSetImageInfoStr(const char *name, const char *text, const std::stop_token &stop = {});
int64_t ImgMngGetImageInfoInt(const char *name, const std::stop_token &stop = {});
std::optional<std::string> ImgMngGetImageInfoStr(const char *name, const std::stop_token &stop = {});
int ImgMngSetPageIndexInt(const char *name, int64_t value, const std::stop_token &stop = {});
int ImgMngSetPageIndexStr(const char *name, const char *text, const std::stop_token &stop = {});
int64_t ImgMngGetPageIndexInt(const char *name, const std::stop_token &stop = {});
std::optional<std::string> ImgMngGetPageIndexStr(const char *name, const std::stop_token &stop = {});

std::string ImgMngGetImageFile(const std::stop_token &stop = {});
std::string ImgMngGetImageTmpFile(const std::stop_token &stop = {}); // a name that no file has yet

// Files are gathered, by each script for itself, then imported together, where the next pages go. 0: all of
// them have become pages. On the GUI thread, which cannot wait for that: it has begun.
int ImgMngImportClr(const std::stop_token &stop = {});
int ImgMngImportAddImage(const char *file, const std::stop_token &stop = {});
int ImgMngImportImages(int move, const std::stop_token &stop = {}); // not 0: each file goes once it is a page

// The window.
int ImgMngSetWindowCount(int columns, int rows, const std::stop_token &stop = {});
int ImgMngSetDisplayImage(const std::stop_token &stop = {});
int ImgMngSetDisplayPreview(const std::stop_token &stop = {});
