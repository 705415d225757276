/*
 * Tests that a job draft keeps what was typed into its form, first when a field gets another
 * variable, then when loading another job fails.
 */
#include "jobs/job_draft.h"

#include "jobs/clv_job_usr_var.h"
#include "jobs_home.h"

class a_job_draft : public jobs_home
{
protected:
    // Beside the job's name, the form asks for one more value.
    void name_field(const char *variable) const
    {
        // Each call starts from the default form, so a second call replaces the extra entry. Its
        // remote_id stays 1, whatever the variable is.
        std::string form = clv_get_default_job_index_script();
        form.insert(form.find("item cfg_entry"),
                    std::string(R"(item cfg_entry { label = "Box"; remote_id = "1"; var = ")") + variable +
                        "\"; } ");
        std::ofstream(draft.files.file("job-index-script")) << form;
    }
    std::string value(const char *variable) const
    {
        return kvn_cfg_id_get_str(draft.open("job-index")->root, variable, "none");
    }

    job_draft draft;
};

TEST_F(a_job_draft, keeps_what_was_filled_in_when_its_field_gets_another_variable)
{
    ASSERT_EQ(draft.begin("default"), "");
    name_field("box");
    ASSERT_EQ(job_make_set_values(draft.files, {{"job_name", "Letters"}, {"box", "17"}}), "");
    // Taken before the form changes: the old fields tie box to remote_id 1, which is how 17 finds
    // its way to shelf.
    const auto before = draft.fields();
    name_field("shelf");
    draft.move_values(before);
    EXPECT_EQ(value("shelf"), "17");
    EXPECT_EQ(value("box"), "none");
    EXPECT_EQ(value("job_name"), "Letters");
}

TEST_F(a_job_draft, stays_as_it_is_when_another_job_cannot_be_read)
{
    const job_place made = make("default", "Letters");
    ASSERT_TRUE(draft.load(made));
    EXPECT_FALSE(draft.load({"gone", home / "jobs/gone.kvn-job", home / "capture/gone"}));
    EXPECT_EQ(draft.job.pointer, made.pointer);
    EXPECT_EQ(value("job_name"), "Letters");
}
