/*
 * Runs xmp-rewrite on small documents, built with pdfassemble or pasted together as strings, and
 * checks exit status, output and the bytes of the file. The metadata packet is replaced where it
 * lies, within the room it has, so offsets taken before a run still hold afterwards; further
 * changes may only follow at the end of the file. A refusal has to leave the file as it was, and
 * its status tells the kind of refusal. File names are relative, so the current directory has to
 * be the test's folder.
 */
#include "image/pdfassemble.h"
#include "platform/replace_file.h"
#include "program_test.h"

#include <thread>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// BEGIN stops before the value of the attribute, so it finds packets whichever way that is
// written. END has to match to the last character; the 'w' marks a packet that may be changed in
// place.
constexpr std::string_view BEGIN = "<?xpacket begin", END = "<?xpacket end='w'?>";

class xmp_rewrite : public program_test
{
protected:
    int rewrite(words arguments) { return run("xmp-rewrite", std::move(arguments)); }

    // A document with nothing but this metadata.
    static std::string document(const std::string &metadata, const std::string &trailer = "")
    {
        // The catalog names object 2 as the metadata, and Length is its exact number of bytes.
        // There is no cross-reference table, so objects can only be found by reading through the
        // file. The extra trailer text lands inside the trailer's dictionary.
        return "%PDF-1.4\n1 0 obj\n<</Type /Catalog /Metadata 2 0 R>>\nendobj\n2 0 obj\n<</Length " +
               std::to_string(metadata.size()) + ">>\nstream\n" + metadata +
               "\nendstream\nendobj\ntrailer\n<</Root 1 0 R" + trailer + ">>\n%%EOF\n";
    }
    // Gives exactly room bytes without an end marker, which callers append: packet(20) is the 15
    // bytes of BEGIN and five times 'o'. A room below 15 would wrap around in the subtraction. The
    // filling is no XML, so such a packet can be replaced as a whole but not edited.
    static std::string packet(size_t room) { return std::string(BEGIN).append(room - BEGIN.size(), 'o'); }
};

TEST_F(xmp_rewrite, changes_the_documents_packet_and_not_that_of_a_page)
{
    // The picture of the page brings a complete packet with plenty of room, and it lies before the
    // document's own. The zero byte is added separately because a string made from a literal would
    // end there.
    const std::string image = "\xFF\xD8\xFF\xE1\x01\x01http://ns.adobe.com/xap/1.0/" + std::string(1, '\0') +
                              "<?xpacket begin=''?>" + std::string(5000, ' ') + "<?xpacket end='w'?>";
    replace_file("a.pdf", [&](FILE *out) {
        auto pdf = pdfassemble_start(out);
        // The title is stored twice, in the packet and in the document's information dictionary,
        // and a change has to reach both. The author is only in the dictionary.
        pdfassemble_add_meta_item(*pdf, {"title", "Old", META_DC | META_ALT, META_TO_XMP});
        pdfassemble_add_meta_item(*pdf, {"Title", "Old", META_INFO, META_TO_INFO});
        pdfassemble_add_meta_item(*pdf, {"Author", "Ann", META_INFO, META_TO_INFO});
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
    // The document's packet is the last one in the file, hence rfind. Both offsets are used on the
    // changed file too, which works only if the new packet is exactly as long as the old one.
    const size_t packet = before.rfind(BEGIN), end = before.rfind(END);
    // The first 8 bytes are the version, "%PDF-1.7" after the change. Everything from there to the
    // packet, the picture included, must be the same.
    EXPECT_EQ(after.substr(0, packet), "%PDF-1.7" + before.substr(8, packet - 8));
    // Not a comparison of the whole rest: the new information dictionary may be appended at the
    // end.
    EXPECT_THAT(after.substr(end), StartsWith(before.substr(end)));
    const std::string text = after.substr(packet, end - packet);
    // The three characters with a meaning in XML are escaped. The byte FF is never valid in UTF-8
    // and becomes the replacement character U+FFFD.
    EXPECT_THAT(text, HasSubstr("<rdf:li xml:lang=\"x-default\">Größe &lt;1&gt; &amp; \uFFFD</rdf:li>"));
    // The closing tag is 12 characters long; behind it only spaces may fill the packet up to its
    // end marker.
    EXPECT_EQ(text.find_first_not_of(' ', text.find("</x:xmpmeta>") + 12), text.npos);
    EXPECT_THAT(text, HasSubstr("pdfaid:part"));

    // Some viewers show only what the document's own dictionary says.
    process_run({"pdfinfo", "a.pdf"}, {"", "log"});
    EXPECT_THAT(read_text("log"), AllOf(HasSubstr("Title:           Größe <1> & \uFFFD\n"),
                                        HasSubstr("Author:          Ann\n"), Not(HasSubstr("Error"))));
    // An empty value removes the entry instead of leaving an empty one, and -creator is what
    // pdfinfo shows as the author.
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-title", "", "-creator", "Ben"}), 0) << said;
    process_run({"pdfinfo", "a.pdf"}, {"", "log"});
    EXPECT_THAT(read_text("log"), AllOf(HasSubstr("Author:          Ben\n"), Not(HasSubstr("Title"))));

    // Newer documents tell in numbers where everything lies.
    ASSERT_TRUE(process_run({"qpdf", "--object-streams=generate", "a.pdf", "b.pdf"}, {"", "log"}).ok());
    for (const char *title : {"One", "Two"}) {
        EXPECT_EQ(rewrite({"-pdf-file", "b.pdf", "-title", title}), 0) << said;
        process_run({"pdfinfo", "b.pdf"}, {"", "log"});
        EXPECT_THAT(read_text("log"),
                    AllOf(HasSubstr(std::string("Title:           ") + title), Not(HasSubstr("Error"))));
        EXPECT_TRUE(process_run({"qpdf", "--show-npages", "b.pdf"}, {"", "log"}).ok()) << read_text("log");
    }
}

TEST_F(xmp_rewrite, several_at_once_change_a_document_one_after_the_other)
{
    replace_file("a.pdf", [](FILE *out) {
        auto pdf = pdfassemble_start(out);
        pdfassemble_add_meta_item(*pdf, {"title", "Old", META_DC | META_ALT, META_TO_XMP});
        pdfassemble_add_meta_item(*pdf, {"Title", "Old", META_INFO, META_TO_INFO});
        pdfassemble_finish(*pdf);
        return 0;
    });
    std::vector<std::jthread> runs;
    for (int i = 0; i < 24; ++i)
        runs.emplace_back([i] {
            // The titles are 0 to 23 characters long, so the runs write different lengths, and the
            // first one removes the title. Which of them comes last is left open; what counts is
            // that no run fails.
            const words command = {bin_path("xmp-rewrite"), "-pdf-file", "a.pdf", "-title",
                                   std::string(static_cast<size_t>(i), 'x')};
            EXPECT_TRUE(process_run(command, {"", "log" + std::to_string(i)}).ok());
        });
    // Destroying the threads joins them, so all programs have ended before the document is
    // checked.
    runs.clear();
    EXPECT_TRUE(process_run({"qpdf", "--check", "a.pdf"}, {"", "log"}).ok()) << read_text("log");
}

TEST_F(xmp_rewrite, changes_the_packet_that_the_document_names)
{
    const auto stream = [&](int number, const std::string &text) {
        return std::to_string(number) + " 0 obj\n<</Length " + std::to_string(text.size()) + ">>\nstream\n" +
               text + "\nendstream\nendobj\n";
    };
    // Object 2 occurs twice, as after an update, and the later one counts. Object 3 lies even
    // further back, but the catalog does not name it, so being last is not enough.
    const std::string older = document(packet(20).append(END)), newer = stream(2, packet(20).append(END)),
                      of_a_picture = stream(3, packet(20).append(END)), text = "<x:xmpmeta/>";
    folder.file("a.pdf", older + newer + of_a_picture);
    folder.file("x", text);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 0) << said;
    // The room is 20 bytes and the text takes 12, so 8 spaces follow. The older object 2 and the
    // other packet keep their bytes.
    EXPECT_EQ(read_text("a.pdf"), older + stream(2, text + std::string(8, ' ').append(END)) + of_a_picture);
}

TEST_F(xmp_rewrite, a_packet_from_a_file_has_to_fit)
{
    folder.file("a.pdf", document(packet(100).append(END)));
    // 12 and 88 characters fill the room of 100 exactly; the file gets one more and no longer
    // fits.
    const std::string text = "<x:xmpmeta/>" + std::string(88, 'n');
    folder.file("x", text + 'n');
    const std::string before = read_text("a.pdf");
    // 9 stands for a text that is too long, 6 for an old packet that cannot be edited as XML, and
    // 8 for a file that is missing or holds no usable XML, such as an empty one or one with open
    // tags.
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 9);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-title", "x"}), 6);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "none"}), 8);
    for (const char *other : {"", "<x:xmpmeta><rdf:RDF>", "\xFF\xD8\xFF"}) {
        folder.file("other", other);
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "other"}), 8) << other;
    }
    EXPECT_EQ(read_text("a.pdf"), before);
    // The document keeps its own end marker, and with it the room for the next packet.
    for (const std::string ending : {"", "<?xpacket end='r'?>\n"}) {
        // An end marker in the file is dropped and does not count against the room: the text alone
        // already takes all 100 bytes, yet both forms fit and give the same document.
        folder.file("x", text + ending);
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-xmp-file", "x"}), 0);
        EXPECT_EQ(read_text("a.pdf"), document(text + std::string(END)));
        folder.file("a.pdf", before);
    }
}

TEST_F(xmp_rewrite, touches_nothing_but_documents)
{
    // The packet is complete and has room, so nothing but the start of the file, which is not that
    // of a PDF, speaks against a change.
    const std::string page =
        "\xFF\xD8 page " + std::string(BEGIN) + std::string(5000, ' ') + std::string(END);
    folder.file("a.jpg", page);
    EXPECT_EQ(rewrite({"-pdf-file", "a.jpg", "-v-1-7", "yes"}), 2);
    EXPECT_EQ(read_text("a.jpg"), page);
    EXPECT_EQ(rewrite({"-pdf-file", "none", "-title", "x"}), 2);
    EXPECT_FALSE(std::filesystem::exists("none"));

    for (size_t before : {100u, (1u << 20) - 5, 1u << 20}) { // files are read in pieces of this size
        // The spaces put "/ByteRange" at exactly this offset. With 5 bytes less than a piece,
        // "/Byte" ends the first piece and "Range" begins the second, so a search within single
        // pieces would miss it.
        const std::string is_signed = "%PDF-1.4" + std::string(before - 8, ' ') + "/ByteRange [0 9 99 9]";
        folder.file("a.pdf", is_signed);
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-v-1-7", "yes", "-title", "x"}), 2);
        EXPECT_THAT(said, HasSubstr("would end the signature"));
        // EXPECT_EQ would print both strings on a failure, here up to a megabyte each.
        EXPECT_TRUE(read_text("a.pdf") == is_signed) << before;
    }

    folder.file("a.pdf", "%PDF-1.4\n");
    // A document without metadata gives 4 when a title is to be set, but its version can still be
    // changed. With -test the run succeeds and writes nothing.
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-title", "x"}), 4);
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-test", "-v-1-7", "yes"}), 0);
    EXPECT_EQ(read_text("a.pdf"), "%PDF-1.4\n");
    folder.file("args", "-patch no -v-1-7 \"yes\" # comment\n-pdf-file \"a.pdf\"");
    EXPECT_EQ(rewrite({"--cmd-line-file", "args"}), 0) << said;
    EXPECT_EQ(read_text("a.pdf"), "%PDF-1.7\n");
    // The packet has a beginning but no end marker, so the room is unknown.
    folder.file("a.pdf", document(packet(99)));
    EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", "-title", "x"}), 5);
}

TEST_F(xmp_rewrite, shows_a_packet_of_test_values)
{
    EXPECT_EQ(rewrite({"-check"}), 0);
    EXPECT_THAT(said, StartsWith(std::string(BEGIN)));
    EXPECT_THAT(said, HasSubstr("<pdf:Producer>XmpRewriteTest-producer</pdf:Producer>"));
    EXPECT_THAT(said, Not(HasSubstr("$")));
}

TEST_F(xmp_rewrite, what_is_not_named_stays)
{
    // Valid XML in unusual form: the prefix a stands for the Dublin Core namespace, quotes are of
    // both kinds, there are spaces around a =, and two properties are attributes. The element
    // a:titles begins like a:title and must not be taken for it.
    const std::string packet =
        std::string(BEGIN) +
        R"(?><x:xmpmeta><rdf:RDF><rdf:Description rdf:about='' xmlns:pdf='http://ns.adobe.com/pdf/1.3/'
 xmlns:a="http://purl.org/dc/elements/1.1/" pdf:Producer = "Old" pdf:Keywords='k'>
<a:title><rdf:Alt><rdf:li xml:lang="x-default">Old</rdf:li></rdf:Alt></a:title><a:titles>2</a:titles>
</rdf:Description></rdf:RDF></x:xmpmeta>)";
    const auto change = [&](words arguments) {
        // Writes the document anew for each call, so the changes do not build on one another. The
        // 900 spaces are the room for longer values.
        folder.file("a.pdf", document(packet + std::string(900, ' ').append(END)));
        arguments.insert(arguments.end(), {"-pdf-file", "a.pdf"});
        EXPECT_EQ(rewrite(arguments), 0) << said;
        return read_text("a.pdf");
    };
    // There was no author, so an element is added at the end; up to the closing tag of rdf:RDF the
    // old text stays byte for byte.
    EXPECT_THAT(change({"-author", "Lund"}),
                AllOf(HasSubstr("<dc:creator><rdf:Seq><rdf:li>Lund</rdf:li></rdf:Seq></dc:creator>"),
                      HasSubstr(packet.substr(0, packet.find("</rdf:RDF>")))));
    // The title is changed under the prefix it has, the producer turns from an attribute into an
    // element, and the empty value removes the keywords. No "Old" may be left, or the packet would
    // hold two values for one property.
    EXPECT_THAT(change({"-title", "New", "-producer", "Newer", "-keywords", ""}),
                AllOf(HasSubstr("\"x-default\">New</rdf:li></rdf:Alt></a:title><a:titles>2</a:titles>"),
                      HasSubstr("<pdf:Producer>Newer</pdf:Producer>"), Not(HasSubstr("Old")),
                      Not(HasSubstr("Keywords"))));
}

// Its dictionary, which no update at the end can replace, would say something else than the packet.
TEST_F(xmp_rewrite, a_document_that_is_no_longer_pdf_a_does_not_say_so)
{
    // The information dictionary lies directly in the trailer and holds a title. A new -title
    // makes the packet differ from it, so the PDF/A mark goes; -rights has no entry there to
    // differ from, so the mark stays.
    const struct {
        const char *option;
        bool stays;
    } CASES[] = {{"-title", false}, {"-rights", true}};
    for (const auto &row : CASES) {
        folder.file("a.pdf",
                    document(std::string(BEGIN) + "?><rdf:RDF><pdfaid:part>1</pdfaid:part></rdf:RDF>" +
                                 std::string(900, ' ').append(END),
                             "/Info <</Title (Old)>>"));
        EXPECT_EQ(rewrite({"-pdf-file", "a.pdf", row.option, "New"}), 0) << said;
        EXPECT_THAT(read_text("a.pdf"), HasSubstr(">New<"));
        EXPECT_EQ(read_text("a.pdf").find("pdfaid:part") != std::string::npos, row.stays) << row.option;
    }
}

TEST_F(xmp_rewrite, what_it_does_not_understand_changes_nothing)
{
    folder.file("a.pdf", document(packet(3000).append(END)));
    const std::string before = read_text("a.pdf");
    const struct {
        words arguments;
        const char *says;
    } CASES[] = {
        {{}, "no -pdf-file"},
        {{"-title", "x"}, "no -pdf-file"},
        {{"-pdf-file", "a.pdf"}, "nothing to change"},
        {{"-pdf-file", "a.pdf", "-titel", "x"}, "Option Not Found >-titel<"},
        {{"-pdf-file", "a.pdf", "-title"}, "-title without a value"},
        {{"-pdf-file", "a.pdf", "-v-1-7", "ja"}, "-v-1-7 takes yes or no, not >ja<"},
        {{"-pdf-file", "a.pdf", "-title", "x", "-patch", "on"}, "-patch takes yes or no"},
        {{"--cmd-line-file"}, "open InputFile"},
    };
    for (const auto &[arguments, says] : CASES) {
        // The packet here could not be edited, which alone would give 6. That each case gives 1
        // shows that the arguments are checked first.
        EXPECT_EQ(rewrite(arguments), 1) << says;
        EXPECT_THAT(said, HasSubstr(says));
    }
    EXPECT_EQ(read_text("a.pdf"), before);
}
