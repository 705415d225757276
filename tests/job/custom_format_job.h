/*
 * Writes a settings string out as a format file, loads that file into the job, activates it and
 * builds, so that a test can go straight on to commands().
 */
#pragma once

#include "job/custom_format.h"
#include "job_script.h"

// A job whose only output is a custom format.
class custom_format_job : public job_script
{
protected:
    void use(const std::string &settings, const std::string &file_name = "%s(job_name)-%04d(page_number)")
    {
        custom_format_request request;
        request.settings = settings.c_str();
        request.prefix = "shipyard_01";
        request.sources = {{"step", "Intermediate"}};
        std::filesystem::create_directory(folder / "image-formats");
        const std::string path = folder / "image-formats/shipyard_01.image-format";
        ASSERT_EQ(custom_magick_save_format(path.c_str(), request), 0);
        ASSERT_EQ(clv_image_files_load(files, folder.path()), 0);
        activate({"shipyard_01"});
        // Comes after the load that fills the entries and before build(), which writes the script.
        format("shipyard_01").name = file_name;
        build();
    }
};
