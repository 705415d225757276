#include "image/pdfassemble.h"
#include "platform/replace_file.h"
#include "program_test.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr std::string_view BEGIN = "<?xpacket begin", END = "<?xpacket end='w'?>";

class xmp_rewrite : public program_test
{
protected:
    int rewrite(words arguments) { return run("xmp-rewrite", std::move(arguments)); }

    // A text that stands for a document, with so much room for a packet.
    void write_document(size_t room)
    {
        folder.file("a.pdf",
                    std::string("%PDF-1.4\n").append(BEGIN).append(room - BEGIN.size(), 'o').append(END) +
                        "\n%%EOF");
    }
};

TEST_F(xmp_rewrite, changes_the_documents_packet_and_not_that_of_a_page)
{
    const std::string image = "\xFF\xD8\xFF\xE1\x01\x01http://ns.adobe.com/xap/1.0/" + std::string(1, '\0') +
                              "<?xpacket begin=''?>" + std::string(5000, ' ') + "<?xpacket end='w'?>";
    replace_file("a.pdf", [&](FILE *out) {
        auto pdf = pdfassemble_start(out);
        pdfassemble_add_meta_item(*pdf, {"title", "Old", META_DC | META_ALT, META_TO_XMP});
        pdfassemble_new_page(
            *pdf, {.width = 9, .height = 9, .image_width = 9, .image_height = 9, .filter = PDF_DCT});
        pdfassemble_write_data(*pdf, image.data(), image.size());
        pdfassemble_page_end(*pdf);
        pdfassemble_finish(*pdf);
        return 0;
    });
    const std::string before = read_text("a.pdf");
    ASSERT_EQ(rewrite({"-pdf-file", "a.pdf", "-title", "Größe <1> & \xFF", "-v-1-7", "yes"}), 0) << said;
    const std::string after = read_text("a.pdf");
    const size_t packet = before.rfind(BEGIN), end = before.rfind(END);
    EXPECT_EQ(after.substr(0, packet), "%PDF-1.7" + before.substr(8, packet - 8));
    EXPECT_EQ(after.substr(end), before.substr(end));
    const std::string text = after.substr(packet, end - packet);
    EXPECT_THAT(text, HasSubstr("<rdf:li xml:lang=\"x-default\">Größe &lt;1&gt; &amp; \uFFFD</rdf:li>"));
    EXPECT_EQ(text.find_first_not_of(' ', text.find("</x:xmpmeta>\n") + 13), text.npos);
}

TEST_F(xmp_rewrite, changes_the_packet_that_replaced_an_older_one)
{
    write_document(20);
    const std::string old = read_text("a.pdf");
    folder.file("a.pdf", old + "\n" + std::string(BEGIN) + "     <?xpacket end");
    folder.file("x", "new");
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 0) << said;
    EXPECT_EQ(read_text("a.pdf"), old + "\nnew                 <?xpacket end");
}

TEST_F(xmp_rewrite, a_packet_from_a_file_has_to_fit)
{
    write_document(100);
    folder.file("x", std::string(101, 'n'));
    const std::string before = read_text("a.pdf");
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 9);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf"}), 6);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "none"}), 8);
    EXPECT_EQ(read_text("a.pdf"), before);
    // The document keeps its own end marker, and with it the room for the next packet.
    for (const std::string ending : {"", "<?xpacket end='r'?>\n"}) {
        folder.file("x", std::string(100, 'n') + ending);
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 0);
        EXPECT_EQ(read_text("a.pdf"), "%PDF-1.4\n" + std::string(100, 'n').append(END) + "\n%%EOF");
        write_document(100);
    }
}

TEST_F(xmp_rewrite, finds_markers_wherever_they_lie)
{
    folder.file("x", "new");
    for (size_t before :
         {(1u << 20) - 20, (1u << 20) - 10, 1u << 20}) { // files are read in pieces of this size
        folder.file("a.pdf",
                    "%PDF-" + std::string(before - 6, '<') + "<" + std::string(BEGIN) + "<?xpacket end");
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 0) << said;
        EXPECT_EQ(read_text("a.pdf").substr(before), "new            <?xpacket end");
    }
}

TEST_F(xmp_rewrite, touches_nothing_but_documents)
{
    const std::string page =
        "\xFF\xD8 page " + std::string(BEGIN) + std::string(5000, ' ') + std::string(END);
    folder.file("a.jpg", page);
    EXPECT_EQ(rewrite({"-pdf-file", "a.jpg", "-v-1-7", "yes"}), 2);
    EXPECT_EQ(read_text("a.jpg"), page);
    EXPECT_EQ(rewrite({"-pdf-file", "none"}), 2);
    EXPECT_FALSE(std::filesystem::exists("none"));

    folder.file("a.pdf", "%PDF-1.4\n");
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf"}), 4);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-test", "-v-1-7", "yes"}), 0);
    EXPECT_EQ(read_text("a.pdf"), "%PDF-1.4\n");
    folder.file("args", "-patch no -v-1-7 \"yes\" # comment\n-pdf-file \"a.pdf\"");
    EXPECT_EQ(rewrite({"--cmd-line-file", "args"}), 0) << said;
    EXPECT_EQ(read_text("a.pdf"), "%PDF-1.7\n");
    folder.file("a.pdf", "%PDF-1.4\n" + std::string(BEGIN));
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf"}), 5);
}

TEST_F(xmp_rewrite, shows_a_packet_of_test_values)
{
    EXPECT_EQ(rewrite({"-check"}), 0);
    EXPECT_THAT(said, StartsWith(std::string(BEGIN)));
    EXPECT_THAT(said, HasSubstr("<pdf:Producer>XmpRewriteTest-producer</pdf:Producer>"));
    EXPECT_THAT(said, Not(HasSubstr("$")));
    EXPECT_EQ(rewrite({}), 1);
    EXPECT_EQ(rewrite({"--cmd-line-file"}), 1);
}
