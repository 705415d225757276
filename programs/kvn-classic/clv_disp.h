#pragma once

#include "classic_job.h"

#include "dialog/widget_class.h"
#include "image/clv_img.h"

#include <memory>

// The pages of a job: a grid of views above a scroll bar that goes from page to page. It shows the grid's
// worth of pages that the current one belongs to, and reads no more of the job than these, however many pages
// that has.

GType clv_disp_get_type();

struct disp_size {
    int columns, rows;
};
GtkWidget *clv_disp_new(const classic_job &job, disp_size size); // the job outlives it
void clv_disp_set_xy(GtkWidget *disp, disp_size size);           // at most 8 and 6
disp_size clv_disp_get_xy(GtkWidget *disp);

void clv_disp_set_job(GtkWidget *disp); // the job is another one: from its last page on
bool clv_disp_key(GtkWidget *disp,
                  unsigned key);           // turns pages: Page Up, Page Down, Home, End. False: another
int clv_disp_get_current(GtkWidget *disp); // the page that the user has turned to
void clv_disp_update(GtkWidget *disp);     // the current page was deleted
void clv_disp_refresh(GtkWidget *disp);    // the job shows its previews now, or its images

// ---- while scans run ----

void clv_disp_set_scan_active(GtkWidget *disp, bool on); // from now on new pages are turned to
void clv_disp_set_scanning(GtkWidget *disp, int page);   // it is being scanned; -1: none is
// Whether the preview of that page would be seen now.
bool clv_disp_wants_preview(GtkWidget *disp, int page);
void clv_disp_put_preview(GtkWidget *disp, int page, std::shared_ptr<clv_img> preview);
void clv_disp_put_page(GtkWidget *disp, int page); // it is whole
