/*
 * Checks what reaches the disk when images and files are fetched, and what reaches the scanner
 * when files are uploaded. For images a connection object sends one prepared raw answer to every
 * request, and drx_image_to_file writes it to the path in a temporary folder; the tests then
 * compare the code, the bytes of the file and the fields of drx_req. The theme throughout is that
 * data which is incomplete or of the wrong kind must not pass as success. Transfers of whole files
 * run against scanner_sim, which stores what it is sent.
 */
#include "image/img_bmp.h"
#include "image/img_files.h"
#include "image/img_type.h"
#include "net/clv_http.h"
#include "net/reply_server.h"
#include "scanner/drx_image.h"
#include "scanner/drx_receive.h"
#include "scanner/drx_transfer.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// Builds a bitmap whose lines run from top to bottom. The palette takes four bytes a colour, so
// 256 colours put the pixels at 54 + 1024. The file size is given as 1, so a true size in the
// written file shows that it was corrected on the way.
std::string bmp(int width, int height, uint16_t bits, uint32_t colors, const std::string &pixels)
{
    clv_bmp_header header;
    header.width = width;
    header.height = height;
    header.top_down = true;
    header.bits = bits;
    header.planes = 1;
    header.data_offset = 54 + colors * 4;
    header.file_size = 1;
    return clv_bmp_gen_header(header) + std::string(colors * 4, 'c') + pixels;
}

struct connection {
    // The answer is complete with its HTTP head and is copied for the server. The id spares the
    // test a drx_open, which would get the same answer.
    explicit connection(const std::string &answer) : server([answer](const std::string &) { return answer; })
    {
        drx_set_host(req, server.address().c_str());
        drx_set_id(req, "1");
    }
    reply_server server;
    drx_req req;
    temp_folder folder;
    // Made from folder, which therefore has to be declared before it.
    std::string path = folder / "image";
};
} // namespace

TEST(drx_image, top_down_bitmaps_are_turned)
{
    // Bitmap lines are padded to a multiple of four bytes. Five pixels of 8 bits, 40 of 1 bit and
    // 2 of 24 bits take 5, 5 and 6 bytes, so each makes a line of 8, and the same 24 bytes serve
    // every depth.
    std::string lines = "11111---22222---33333---", turned = "33333---22222---11111---";
    // A bitmap without a palette gets one: 256 entries or 1024 bytes for 8 bits, two entries or 8
    // bytes for 1 bit, none for 24 bits. Bytes behind the last line are dropped.
    struct {
        std::string sent;
        int result;
        size_t head;
        std::string pixels;
    } cases[] = {
        {bmp(5, 3, 8, 256, lines), 0, 54 + 1024, turned},
        {bmp(5, 3, 8, 0, lines + "what follows"), 0, 54 + 1024, turned}, // grey by default
        {bmp(40, 3, 1, 0, lines), 0, 54 + 8, turned},
        {bmp(2, 3, 24, 0, lines), 0, 54, turned},
        {bmp(5, 3, 8, 0, "11111---22222---"), DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA, 54 + 1024, ""},
    };
    for (auto &each : cases) {
        connection scanner(reply(each.sent, "image/bmp"));
        EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()), each.result);
        std::string file = read_text(scanner.path);
        clv_bmp_header header = clv_bmp_parse_header(file);
        EXPECT_FALSE(header.top_down);
        EXPECT_EQ(header.height, 3);
        EXPECT_EQ(header.data_offset, each.head);
        EXPECT_EQ(scanner.req.image_type, IMG_TYPE_BMP);
        // With a line missing, the header has already been turned, but neither pixels nor size are
        // promised.
        if (each.result != 0)
            continue;
        EXPECT_EQ(file.substr(each.head), each.pixels);
        EXPECT_EQ(header.file_size, file.size());
        EXPECT_EQ(scanner.req.image.received_height, 3);
    }
}

TEST(drx_image, headers_that_lie_cost_neither_the_data_nor_memory)
{
    // Four bytes a pixel make the first size too large for a signed 64-bit number, and the second
    // about 43 GB, while six bytes arrive. Memory must follow the data received, not the header.
    // The file is kept as it was sent, without turning.
    for (auto [width, height] :
         {std::pair(0x7fffffff, 0x7fffffff), std::pair(5, 0x7fffffff), std::pair(5, 0)}) {
        std::string data = bmp(width, height, 32, 0, "pixels");
        connection scanner(reply(data, "image/bmp"));
        EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()), DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA);
        EXPECT_EQ(read_text(scanner.path), data);
    }
}

TEST(drx_image, older_scanners_bitmaps_get_their_true_size)
{
    // One line of 15 bytes, padded to 16. A bitmap with its lines from top to bottom has a
    // negative height, so writing 1 into the four height bytes makes it an ordinary one that needs
    // no turning.
    std::string data = bmp(5, 1, 24, 0, std::string(16, 'x'));
    data[22] = 1; // the height, the right way up
    data[23] = data[24] = data[25] = 0;
    connection scanner(reply(data, "image/bmp"));
    scanner.req.patch_bmp_file_size = true;
    EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()), 0);
    clv_bmp_header header = clv_bmp_parse_header(read_text(scanner.path));
    // The size is now 54 + 16 = 70 instead of the 1 in the header that was sent.
    EXPECT_EQ(header.file_size, data.size());
    EXPECT_EQ(header.colors_used, 0u);
}

TEST(drx_image, what_is_no_whole_image_is_no_success)
{
    // A scanner may answer a request for an image with a status text. Its error is then passed on,
    // and even a good status is a failure, because no image came. Nine bytes announced and three
    // sent are a failed read, while an empty image without such a gap is too little data.
    struct {
        std::string reply;
        int result;
    } cases[] = {
        {reply("Status: ERROR 18 Paper%20jam\n"), DRX_ERR_PAPERJAM},
        {reply("Status: OK\n"), DRX_API_ERR_CT_IMAGE_REQUIRED},
        {reply("<a/>", "text/xml"), DRX_API_ERR_CT_IMAGE_REQUIRED},
        {reply("", "image/jpeg"), DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA},
        {"HTTP/1.0 200 OK\r\nContent-Type: image/jpeg\r\nContent-Length: 9\r\n\r\n\xff\xd8\xff",
         DRX_API_ERR_TCPIP_READ},
    };
    for (auto &each : cases) {
        connection scanner(each.reply);
        EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()), each.result);
    }
    connection scanner(reply("\xff\xd8\xff", "image/jpeg"));
    EXPECT_EQ(drx_image_to_file(scanner.req, "/no/such/folder/image"), DRX_API_ERR_FILE_OPEN);
    // This Linux device can be opened like a file but refuses every write for lack of space.
    EXPECT_EQ(drx_image_to_file(scanner.req, "/dev/full"), DRX_API_ERR_WRITE_FILE);
}

// As scanners write it, who don't know the end when they begin: the directory first. 100 x 100 grey pixels.
std::string tiff_with_directory_first()
{
    // The pixels begin behind 8 bytes of header, 2 for the number of entries, 8 entries of 12
    // bytes and 4 for the next directory: 8 + 2 + 96 + 4 = 110. Another tag moves DATA by 12 and
    // changes the number of entries below.
    constexpr uint32_t WIDTH = 100, HEIGHT = 100, DATA = 110;
    constexpr std::pair<uint16_t, uint32_t> TAGS[] = {
        {256, WIDTH}, {257, HEIGHT}, {258, 8},      {259, 1},
        {262, 1},     {273, DATA},   {278, HEIGHT}, {279, WIDTH * HEIGHT}};
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end.
    std::string file("II*\0\x08\0\0\0\x08\0", 10);
    for (const auto &[tag, value] : TAGS) {
        constexpr uint16_t LONG = 4;
        constexpr uint32_t ONE = 1;
        // Each entry is tag, type, count and value. The numbers are copied as they lie in memory,
        // which fits the "II" at the start on little-endian machines.
        file.append(reinterpret_cast<const char *>(&tag), 2).append(reinterpret_cast<const char *>(&LONG), 2);
        file.append(reinterpret_cast<const char *>(&ONE), 4)
            .append(reinterpret_cast<const char *>(&value), 4);
    }
    file.append(4, '\0'); // no other page
    return file + std::string(WIDTH * HEIGHT, 'x');
}

// Scanners that don't tell the length break off like others.
TEST(drx_image, half_an_image_is_no_success_without_a_length_either)
{
    const temp_folder folder;
    const std::string path = folder / "page";
    // With no length in the head, a closed connection looks the same after a whole and after half
    // an image, so the format itself has to show its end. Half of this TIFF is 5055 of 10110
    // bytes: the directory is complete and just the pixels are cut. Half of the PDF lacks the
    // %%EOF.
    const std::function<void()> WRITERS[] = {
        [&] { write_jpeg(path, {}); },
        [&] { write_png(path, {}); },
        [&] { write_tiff(path, {}); },
        [&] { folder.file("page", tiff_with_directory_first()); },
        [&] { write_pnm(path, {}, "P5"); },
        [&] { write_pnm(path, {}, "P4"); },
        [&] { folder.file("page", "%PDF-1.4\n" + std::string(100000, ' ') + "%%EOF\n"); },
    };
    for (const auto &write : WRITERS) {
        write();
        const std::string page = read_text(path);
        // The whole page runs first, to show that the check does not refuse good images.
        for (const size_t size : {page.size(), page.size() / 2}) {
            connection scanner("HTTP/1.0 200 OK\r\nContent-Type: image/any\r\n\r\n" + page.substr(0, size));
            EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()),
                      size == page.size() ? int(DRX_OK) : int(DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA))
                << page.substr(0, 4) << size;
        }
    }
}

TEST(drx_image, a_jpeg_that_the_scanner_had_to_cut_is_kept_with_a_warning)
{
    // The data is the same in both rounds; the height already known to the request decides. 65498
    // lines pass, and one more gives the warning.
    for (auto [height, result] : {std::pair(65498, 0), std::pair(65499, int(DRX_API_WARN_JPEG_TRUNCATED))}) {
        connection scanner(reply("\xff\xd8\xff\xe1rest", "image/jpeg"));
        scanner.req.image.height = height;
        scanner.req.policy = DRX_POLICY_NO_WATERMARK;
        scanner.req.side = DRX_BACK;
        // The result is not 0 for a warning, yet the file is written in full. Callers have to look
        // at err_typ to tell it from an error.
        EXPECT_EQ(drx_image_to_file(scanner.req, scanner.path.c_str()), result);
        EXPECT_EQ(scanner.req.err_typ, result ? DRX_IS_WARNING : DRX_NO_ERROR);
        EXPECT_EQ(read_text(scanner.path), "\xff\xd8\xff\xe1rest");
        // The side changes the command's name, and the policy is added behind the session id.
        EXPECT_THAT(scanner.server.requests(), ElementsAre("GET /cgi/image-back?1+-nowm HTTP/1.0"));
    }
}

TEST(drx_transfer, files_go_to_the_scanner_and_come_back)
{
    scanner_sim scanner;
    temp_folder folder;
    std::string text;
    // About 690,000 bytes, so the file takes many blocks. The line ends would show a transfer that
    // changes text.
    for (int i = 0; i < 100000; ++i)
        text += std::to_string(i) + "\r\n";
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    EXPECT_EQ(drx_cfg_upload(req, folder.file("user.txt", text).c_str()), 0);
    EXPECT_EQ(req.bytes_sent, int64_t(text.size()));
    // Both transports fetch the same file. The loop ends with use_curl switched on, which the
    // refused upload further down needs.
    for (bool use_curl : {false, true}) {
        req.use_curl = use_curl;
        EXPECT_EQ(drx_download_to_file(req, (folder / "back").c_str(), "user.txt"), 0);
        EXPECT_EQ(read_text(folder / "back"), text);
    }
    EXPECT_EQ(drx_download_to_file(req, (folder / "none").c_str(), "none"), 1404);
    // A 404 must not leave an empty file behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "none"));
    EXPECT_EQ(drx_cfg_upload(req, (folder / "user.txt").c_str()), DRX_API_ERR_CURL_NOT_IMPLEMENTED);
    req.use_curl = false;
    drx_set_host(req, ("https://" + scanner.address()).c_str()); // the address alone asks for libcurl, too
    EXPECT_EQ(drx_firmware_upload(req, (folder / "user.txt").c_str()), DRX_API_ERR_CURL_NOT_IMPLEMENTED);
    drx_set_host(req, scanner.address().c_str());
    // An empty file is refused before anything is sent.
    EXPECT_EQ(drx_cfg_upload(req, folder.file("empty", "").c_str()), DRX_API_ERR_STAT_FILE);
    std::string content, type;
    EXPECT_EQ(drx_get_content(req, "/cgi/ioshow?x", content, &type), 0);
    EXPECT_EQ(type, "text/html");
    EXPECT_THAT(content, HasSubstr("<title>"));
}

// Firmware that is given up halfway leaves a scanner that does not start any more.
TEST(drx_transfer, an_upload_waits_as_long_as_the_scanner_takes)
{
    const scanner_sim scanner({"-flash_time", "2500"});
    const temp_folder folder;
    const std::string firmware(12 << 20, 'f'); // more than a network holds on its way
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    EXPECT_EQ(drx_firmware_upload(req, folder.file("firmware.zip", firmware).c_str()), 0);
    EXPECT_EQ(drx_download_to_file(req, (folder / "back").c_str(), "firmware.zip"), 0);
    // Not EXPECT_EQ, which would print both texts of 12 MiB if they differed.
    EXPECT_TRUE(read_text(folder / "back") == firmware);

    // Waiting long must not mean that nobody can stop it: this comes after 300 ms, while the
    // upload is still under way.
    std::jthread stop([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        drx_stop(req);
    });
    EXPECT_EQ(drx_firmware_upload(req, (folder / "firmware.zip").c_str()), DRX_API_ERR_INTERUPTED);
}

TEST(drx_transfer, a_text_without_end_does_not_fill_the_memory)
{
    struct endless : clv_http_response {
        // Gives the same MiB again at each call and never an empty block, so reading ends only
        // through the limit in drx_receive_text.
        std::string_view next_block() override { return block; }
        const std::string block = std::string(1 << 20, 'x');
    } scanner;
    drx_req req;
    std::string content;
    EXPECT_EQ(drx_receive_text(req, scanner, content), DRX_API_ERR_MEMORY);
}

TEST(drx_transfer, an_upload_is_the_form_that_scanners_know)
{
    // Filled by the server before it replies, so it is complete when drx_upload returns.
    std::string sent;
    reply_server scanner([&](const std::string &request) {
        sent = request;
        return reply("Status: OK\n");
    });
    temp_folder folder;
    std::string path = folder.file("a.txt", "data");
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    EXPECT_EQ(drx_upload(req, path.c_str()), 0);
    std::string start = "----KestrelMoor\r\nContent-Disposition: form-data; name=\"files\"; filename=\"" +
                        path + "\"\r\nContent-Type: application/octet-stream\r\n\r\n",
                end = "----KestrelMoor--\r\n";
    // The three checks cover the request line, the head and the form. The file's name is sent with
    // its whole path.
    EXPECT_THAT(sent, StartsWith("POST /cgi/upload?reboot?short HTTP/1.0\r\n"));
    EXPECT_THAT(sent,
                HasSubstr("Content-Type: multipart/form-data; boundary=KestrelMoor\r\nContent-Length: " +
                          std::to_string(start.size() + 4 + end.size()) + "\r\n\r\n"));
    EXPECT_THAT(sent, EndsWith(start + "data\r\n" + end));
}

TEST(drx_download, one_that_breaks_off_leaves_the_older_file_whole)
{
    const std::string whole = reply("all of the new file", "application/octet-stream");
    for (const bool breaks_off : {true, false}) {
        // The first round lacks the last five bytes, the second is complete.
        connection scanner(whole.substr(0, whole.size() - (breaks_off ? 5 : 0)));
        scanner.folder.file("image", "older");
        EXPECT_EQ(drx_download_to_file(scanner.req, scanner.path, "file") != 0, breaks_off);
        // The older text can survive only if the new one does not go straight into that file. A
        // whole download does replace it.
        EXPECT_EQ(read_text(scanner.path), breaks_off ? "older" : "all of the new file");
    }
}
