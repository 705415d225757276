/*
 * Runs a simulated scanner and checks what it answers over HTTP: page images, settings, sessions,
 * panel events, uploads and faults. A test starts a scanner_sim and opens a session through
 * client, which then sends commands under that session's id. Pages come back as file data;
 * read_pnm takes grey ones apart and bar_codes reads the codes printed on them, which is how a
 * test tells one page from another. The simulator keeps settings, sheets and sessions between
 * requests, so the order of requests matters and many table rows build on the rows before them.
 */
#include "image/clv_img_load.h"

#include "scanner_sim.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <gmock/gmock.h>
#include <zbar.h>

using namespace testing;

namespace
{

// A client with a session, as simple as can be.
struct client {
    // Refers to the scanner without owning it, so the scanner has to be declared before the client
    // and outlive it.
    const scanner_sim &sim;
    std::string session;

    explicit client(const scanner_sim &scanner) : sim(scanner)
    {
        std::string reply = sim.get("/cgi/drxopen").body;
        // The answer begins with "ID: ", four characters, and the id runs from there to the line
        // end: "ID: 42" gives "42". A session has to be free at this point, as a refusal would be
        // cut up in the same way.
        session = reply.substr(4, reply.find('\n') - 4);
    }
    // With session 42, ask("set", "dpi:100") requests /cgi/set?42+dpi:100, and without an argument
    // the plus is left out too. The argument is sent as it stands, so the caller writes %20 for a
    // space.
    std::string ask(const std::string &command, const std::string &argument = "") const
    {
        return sim.get("/cgi/" + command + "?" + session + (argument.empty() ? "" : "+" + argument)).body;
    }
};

struct pnm {
    char kind;
    int width, height;
    std::string pixels;
};

pnm read_pnm(const std::string &data)
{
    pnm out{};
    int start = 0;
    // %n is not counted in the result of sscanf and stays unset if "255" does not match. Three
    // conversions alone would therefore let another depth pass; start, still 0, gives it away.
    if (sscanf(data.c_str(), "P%c %d %d 255%n", &out.kind, &out.width, &out.height, &start) < 3 || start == 0)
        ADD_FAILURE() << "no grey or colour PNM: " << data.substr(0, 40);
    // One byte of white space ends the header. In "P5 1654 2339 255" start is 16, so the pixels
    // begin at byte 17.
    out.pixels = data.substr(static_cast<size_t>(start) + 1);
    return out;
}

// The bar codes on a grey page, from left to right.
std::vector<std::string> bar_codes(const std::string &page)
{
    // The zbar image refers to these pixels without copying them, so grey has to live as long as
    // image does.
    pnm grey = read_pnm(page);
    // Y800 means one byte of grey per pixel, so a colour page would not fit the size given here.
    zbar::Image image(static_cast<unsigned>(grey.width), static_cast<unsigned>(grey.height), "Y800",
                      grey.pixels.data(), grey.pixels.size());
    zbar::ImageScanner scanner;
    scanner.scan(image);
    std::vector<std::pair<int, std::string>> found;
    for (auto symbol = image.symbol_begin(); symbol != image.symbol_end(); ++symbol)
        found.emplace_back(symbol->get_location_x(0), symbol->get_data());
    // Sorts by the x position, which comes first in the pair, as the reader's own order need not
    // be that of the page.
    std::ranges::sort(found);
    std::vector<std::string> texts;
    for (auto &[x, text] : found)
        texts.push_back(text);
    return texts;
}

// The whole answer to a command that returns nothing else, and the last line of an answer with
// content; hence EndsWith(OK) in many checks.
const std::string OK = "Status: OK\n";

} // namespace

TEST(scanner_sim, every_page_of_a_run_is_another_one_that_a_reader_can_tell)
{
    scanner_sim sim;
    client client(sim);
    // At 200 dpi an A4 page of 210 by 297 mm has 210 / 25.4 * 200 = 1654 by 2339 pixels, the size
    // expected below.
    EXPECT_EQ(client.ask("set", "colormode:grayscale+fileformat:pnm+dpi:200+duplex:on"), OK);
    EXPECT_THAT(client.ask("scan"), AllOf(HasSubstr("Images: 1\n"), EndsWith(OK)));
    EXPECT_THAT(client.ask("check", "image"),
                AllOf(HasSubstr("image_w: 1654\nimage_h: 2339\n"), EndsWith(OK)));
    std::string page = client.ask("image");
    EXPECT_EQ(read_pnm(page).width, 1654);
    EXPECT_EQ(read_pnm(page).height, 2339);
    EXPECT_THAT(bar_codes(page), ElementsAre("CHR-0001"));
    EXPECT_THAT(bar_codes(client.ask("image-back")), ElementsAre("CHR-0002"));
    EXPECT_EQ(client.ask("image"), page) << "the sheet stays on the glass";
    // The sheet before used up two codes, one for each side, so the next front is number 3.
    // Fetching an image does not move on to a new sheet; a scan does.
    client.ask("scan");
    EXPECT_THAT(bar_codes(client.ask("image")), ElementsAre("CHR-0003"));
}

TEST(scanner_sim, delivers_the_part_of_the_glass_that_was_asked_for)
{
    // The sizes follow from 200 dpi. An a5p page of 148 by 210 mm gives 1165 by 1654 pixels, and a
    // user height of 60 mm gives 472. A part that reaches beyond the page is clipped: from image_y
    // 1200 there are 2339 - 1200 = 1139 rows left, whatever image_h asks for.
    struct {
        const char *settings;
        int width, height;
        // From left to right, as bar_codes returns them; empty where the part lies below the code.
        std::vector<std::string> codes;
    } const cases[] = {
        {"docsize:a5p", 1165, 1654, {"CHR-0001"}},
        {"docsize:a4p+rotation:90", 2339, 1654, {"CHR-0001"}},
        {"rotation:0+image_x:1000+image_y:100+image_w:600+image_h:200", 600, 200, {"CHR-0001"}},
        {"image_x:0+image_y:1200+image_w:9999+image_h:9999", 1654, 1139, {}},
        {"image_x:0+image_y:0+image_w:0+image_h:0+docsize:a3l", 3307, 2339, {"CHR-0001", "CHR-0002"}},
        {"splitting:right", 1654, 2339, {"CHR-0002"}}, // of the open book
        {"splitting:off+docsize:maxl", 4677, 3307, {"CHR-0001"}},
        {"docsize:user+user_unit:mm+user_x:192+user_y:299+user_w:210+user_h:60", 1654, 472, {"CHR-0001"}},
    };
    scanner_sim sim;
    client client(sim);
    client.ask("set", "colormode:grayscale+fileformat:pnm+dpi:200");
    // One scan serves the whole table: the settings made afterwards choose which part of the glass
    // is delivered.
    client.ask("scan");
    // Settings last from row to row, so the order counts. The rotation by 90 holds until the next
    // row sets it to 0, and the part chosen by image_x to image_h until a later row sets these to
    // 0.
    for (const auto &each : cases) {
        SCOPED_TRACE(each.settings);
        EXPECT_EQ(client.ask("set", each.settings), OK);
        EXPECT_THAT(client.ask("check", "image"),
                    HasSubstr("image_w: " + std::to_string(each.width) +
                              "\nimage_h: " + std::to_string(each.height) + "\n"));
        std::string page = client.ask("image");
        EXPECT_EQ(read_pnm(page).width, each.width);
        EXPECT_EQ(read_pnm(page).height, each.height);
        EXPECT_EQ(bar_codes(page), each.codes);
    }
}

// Every way to send a page shows the same page.
TEST(scanner_sim, its_image_files_agree)
{
    scanner_sim sim;
    temp_folder folder;
    client client(sim);
    client.ask("set", "dpi:100");
    for (const char *colours : {"truecolor", "grayscale", "lineart", "photo", "indexed8"}) {
        // The PNG comes first for each colour mode and, being free of loss, is the measure for the
        // formats after it.
        std::shared_ptr<clv_img> first;
        for (const char *format :
             {"png", "tiff+tiff_compr:lzw", "tiff+tiff_compr:none", "tiff+tiff_compr:jpeg",
              "tiff+tiff_compr:g4", "tf8", "bmp", "jpeg+jpeg_quality:98"}) {
            SCOPED_TRACE(colours + std::string(" ") + format);
            // Not every format goes with every colour mode. For indexed8 the scanner puts tiff in
            // place of jpeg, as the settings test below shows, so the file that arrives may be of
            // another format than the one asked for.
            client.ask("set", "colormode:" + std::string(colours) + "+fileformat:" + format);
            // The name "page" has no ending that could tell the loader the format.
            clv_img_load_result loaded = clv_load_image(folder.file("page", client.ask("image")).c_str());
            ASSERT_TRUE(loaded.image) << loaded.error;
            if (!first)
                first = loaded.image;
            EXPECT_EQ(loaded.image->width, 827);
            // A wrong height has to end the test here, as the loop below reads 1169 rows.
            ASSERT_EQ(loaded.image->height, 1169);
            EXPECT_EQ(loaded.image->x_resolution, 100);
            // Compares the first byte of each pixel, stepping by each image's own pixel size, so
            // that a grey image can be held against one with three bytes per pixel. The mean may
            // differ by less than 4 of 255 levels, which leaves room for the loss of JPEG.
            double difference = 0;
            for (int y = 0; y < 1169; ++y)
                for (int x = 0; x < 827; ++x)
                    difference += std::abs(loaded.image->row(y)[x * loaded.image->bytes_per_pixel()] -
                                           first->row(y)[x * first->bytes_per_pixel()]);
            EXPECT_LT(difference / (827 * 1169), 4);
        }
    }
}

TEST(scanner_sim, settings_hang_together_in_whatever_order_they_come)
{
    // The rows share one scanner and build on each other. In the first, 240 dpi is accepted
    // although the mode that permits it comes later in the same command; going back to fixed then
    // moves 240 up to 300, the next listed value. A refused value does not stop the rest: after
    // dpi:301 fails, bright:7 still takes effect. In a text, "++" stands for a plus and %20 for a
    // space, and quotes keep "+" and ":" from separating.
    struct {
        const char *set, *reply, *name, *line;
    } const cases[] = {
        {"dpi:240+dpi_mode:flexible", "OK", "dpi", "dpi: 240 [range] 50 600\n"},
        {"dpi_mode:fixed", "OK", "dpi", "dpi: 300 [enum] 75 100 150 200 300 400 600\n"},
        {"fileformat:tiff+tiff_compr:jpeg", "OK", "tiff_compr", "tiff_compr: jpeg [enum] none g4 jpeg lzw\n"},
        {"COLORMODE:LineArt", "OK", "tiff_compr", "tiff_compr: g4 [enum] none g4 jpeg lzw\n"},
        {"colormode:indexed8+fileformat:jpeg", "OK", "fileformat",
         "fileformat: tiff [enum] jpeg tiff tf8 bmp pdf png pnm\n"},
        {"dpi:301+bright:7", "ERROR 11 Value%20not%20allowed dpi%3A301", "bright",
         "bright: 7 [range] 0 255\n"},
        {"bright:256+nosuch:1", "ERROR 11 Value%20not%20allowed bright%3A256", "bright",
         "bright: 7 [range] 0 255\n"},
        {"nosuch:1", "ERROR 10 Unknown%20setting nosuch%3A1", "nosuch",
         "Status: ERROR 10 Unknown%20setting nosuch\n"},
        {"+imprint:A++B%20%22c%22+", "OK", "imprint", "imprint: \"A+B c\" [string]\n"},
        {"imprint:\"a+b:c\"+mirror:off", "OK", "imprint", "imprint: \"a+b:c\" [string]\n"},
    };
    scanner_sim sim;
    client client(sim);
    for (const auto &each : cases) {
        SCOPED_TRACE(each.set);
        EXPECT_EQ(client.ask("set", each.set), std::string("Status: ") + each.reply + "\n");
        EXPECT_THAT(client.ask("get", each.name), StartsWith(each.line));
    }
    // The back has its own value: setting it to 9 leaves the front at the 7 from the table.
    client.ask("set-back", "bright:9");
    EXPECT_THAT(client.ask("get-back", "bright"), StartsWith("bright: 9 "));
    EXPECT_THAT(client.ask("get", "bright"), StartsWith("bright: 7 "));
}

TEST(scanner_sim, serves_one_session_at_a_time)
{
    // With "yielding", a session that has merely asked for events gives way to a new one and gets
    // ERROR 2 from then on. After a scan the session holds, and others get ERROR 1 until it is
    // closed.
    scanner_sim sim({"-sessions", "yielding"});
    client listener(sim);
    EXPECT_EQ(listener.ask("events", "poll"), OK);
    client worker(sim); // a listener does not keep others from scanning
    EXPECT_THAT(listener.ask("events", "poll"), StartsWith("Status: ERROR 2 "));
    EXPECT_THAT(worker.ask("scan"), EndsWith(OK));
    EXPECT_THAT(sim.get("/cgi/drxopen").body, StartsWith("Status: ERROR 1 "));
    EXPECT_EQ(worker.ask("drxclose"), OK);
    EXPECT_THAT(worker.ask("scan"), StartsWith("Status: ERROR 2 "));
    EXPECT_THAT(sim.get("/cgi/drxopen").body, StartsWith("ID: "));
}

// Whoever comes before the answer to "drxclose" comes too early.
TEST(scanner_sim, can_keep_a_listeners_session_until_it_has_answered_its_end)
{
    scanner_sim sim({"-sessions", "strict", "-answer_time", "200"});
    client listener(sim);
    EXPECT_EQ(listener.ask("events", "poll"), OK);
    EXPECT_THAT(sim.get("/cgi/drxopen").body, StartsWith("Status: ERROR 1 "));
    // Sends the request without waiting for the answer, so that the next drxopen arrives while the
    // close is still being answered.
    const int closing = sim.begin("GET /cgi/drxclose?" + listener.session + " HTTP/1.0\r\n\r\n");
    EXPECT_THAT(sim.get("/cgi/drxopen").body, StartsWith("Status: ERROR 1 "));
    char answer[1000];
    // Reads until the scanner ends the connection, the sign that the answer is complete. What it
    // says does not matter here.
    while (recv(closing, answer, sizeof answer, 0) > 0)
        ;
    close(closing);
    EXPECT_THAT(sim.get("/cgi/drxopen").body, StartsWith("ID: "));
}

TEST(scanner_sim, a_split_scan_gives_its_halves_and_a_tray_its_sheets)
{
    scanner_sim sim({"-sheets", "2"});
    client client(sim);
    client.ask(
        "set",
        "colormode:grayscale+fileformat:pnm+dpi:200+docsize:a3l+splitting:auto+splitting_startpage:right");
    for (const char *code : {"CHR-0002", "CHR-0001", "CHR-0004", "CHR-0003"}) {
        // A scan hands out one half, and "Images" counts those left including this one: 2 for the
        // first half, 1 for the second. The right half has the even code and comes first, so the
        // parity of the last digit tells which is due; '2' is 50 in ASCII and even as well.
        EXPECT_THAT(client.ask("scan"), HasSubstr(*(code + 7) % 2 ? "Images: 1\n" : "Images: 2\n"));
        EXPECT_THAT(bar_codes(client.ask("image")), ElementsAre(code));
    }
    client.ask("set", "docsize:a4p+splitting:off+scanmode:continuous");
    // The tray holds two sheets. The third scan finds it empty, which the check of the image
    // reveals while the scan itself still ends with OK; the fourth has a sheet again.
    for (bool there : {true, true, false, true}) {
        EXPECT_THAT(client.ask("scan"), EndsWith(OK));
        EXPECT_THAT(client.ask("check", "image"), StartsWith(there ? "image_w: " : "Status: ERROR 33 "));
    }
}

TEST(scanner_sim, its_panel_starts_a_waiting_scan_or_asks_for_one)
{
    scanner_sim sim;
    client client(sim);
    EXPECT_EQ(client.ask("events", "poll"), OK);
    // No scan is waiting, so the button leaves an event, which the next poll takes away; the poll
    // after that finds nothing.
    sim.press("start");
    EXPECT_EQ(client.ask("events", "poll"), "scanner: ExternalScanRequest\n" + OK);
    EXPECT_EQ(client.ask("events", "poll"), OK);

    client.ask("set", "scanmode:wait");
    EXPECT_THAT(client.ask("scan"), StartsWith("Status: ERROR 8 "));
    sim.press("delay:1"); // a real scanner waits
    // The request is not answered before the button is pressed, so it needs a thread of its own.
    auto scan = std::async(std::launch::async, [&] { return client.ask("scan"); });
    EXPECT_EQ(scan.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    sim.press("start");
    EXPECT_THAT(scan.get(), EndsWith(OK));
}

TEST(scanner_sim, goes_wrong_as_it_is_told)
{
    // An empty head or body matches anything, so a row names just what marks its fault.
    struct {
        const char *fault, *request; // with the session where it says ID
        int status;
        const char *head, *body;
    } const cases[] = {
        {"fault:paperjam", "/cgi/scan?ID", 200, "", "Status: ERROR 18 Paper%20jam "},
        {"fault:whitebalance", "/cgi/scan?ID", 200, "", "\nside: front\nStatus: WARNING 144 "},
        {"fault:nostatus", "/cgi/scan?ID", 200, "", "\nside: front\n"},
        {"fault:busy", "/cgi/drxopen", 200, "", "Status: ERROR 1 "},
        {"fault:foreign", "/cgi/drxinfo", 404, "\r\nServer: Another Server/1.0\r\n", ""},
        {"fault:http503", "/cgi/drxinfo", 503, "\r\nServer: Dravex Technology\r\n", ""},
        {"fault:redirect", "/cgi/drxinfo?document", 302, "/cgi/drxinfo?document", ""},
        {"fault:paperjam+fault_at:get set", "/cgi/get?ID+dpi", 200, "", "Status: ERROR 18 "},
    };
    scanner_sim sim({"-sessions", "yielding"});
    for (const auto &each : cases) {
        SCOPED_TRACE(each.fault);
        // The session of the round before is still open and would not yield after a scan, so it is
        // dropped before the next client asks for one.
        sim.press("forget");
        client client(sim);
        // Lets one request pass and spoils the one after it, so the three equal requests below
        // come out good, bad and good.
        sim.press(std::string(each.fault) + "+fault_after:1+fault_count:1");
        std::string request = each.request;
        if (size_t at = request.find("ID"); at != request.npos)
            request.replace(at, 2, client.session);
        std::string good = sim.get(request).body;
        scanner_sim::reply bad = sim.get(request);
        EXPECT_EQ(bad.status, each.status);
        EXPECT_THAT(bad.head, HasSubstr(each.head));
        EXPECT_THAT(bad.body, HasSubstr(each.body));
        // Needed for "nostatus": looking for a part of the body cannot show that the last line is
        // missing, but the difference from the good answer does.
        EXPECT_NE(bad.body, good);
        EXPECT_THAT(sim.get(request).body, AnyOf(EndsWith(OK), StartsWith("Status: ERROR 1 ")))
            << "only once";
        // The same scanner serves the next row, so the fault settings go back, including the
        // fault_at that a row may have set.
        sim.press("fault:none+fault_at:default+fault_after:0+fault_count:0");
    }
    sim.press("forget");
    client client(sim);
    size_t whole = client.ask("preview").size();
    sim.press("fault:cut");
    EXPECT_EQ(client.ask("preview").size(), whole / 2);
    sim.press("fault:reset");
    // A reset connection may also lose data that was sent but not yet read, so half is the upper
    // limit here and not the exact size.
    EXPECT_LE(client.ask("preview").size(), whole / 2);
}

TEST(scanner_sim, outlives_a_client_that_does_not_wait_for_its_picture)
{
    scanner_sim sim;
    client client(sim);
    client.ask("set", "fileformat:bmp");
    // Closes the connection before reading anything, so the scanner writes to a client that is
    // gone. By default SIGPIPE ends a process that does so; the requests after this and the 0 from
    // stop() show that it lives on.
    close(sim.begin("GET /cgi/image?" + client.session + " HTTP/1.0\r\n\r\n"));
    EXPECT_FALSE(client.ask("image").empty()); // by then the first has been sent
    EXPECT_THAT(client.ask("check", "image"), EndsWith(OK));
    EXPECT_EQ(sim.stop(), 0);
}

TEST(scanner_sim, keeps_what_is_uploaded)
{
    scanner_sim sim;
    std::string script = "remote_port = 8117;\r\n\r\nitem {}\r\n";
    std::string body =
        "----KestrelMoor\r\nContent-Disposition: form-data; name=\"files\"; filename=\"C:/s/user.txt\"\r\n"
        "Content-Type: application/octet-stream\r\n\r\n" +
        script + "\r\n----KestrelMoor--\r\n";
    // Clients leave the line end after the file out of the length.
    EXPECT_EQ(
        sim.send(
               "POST /cgi/cfg-upload HTTP/1.0\r\nContent-Type: multipart/form-data; boundary=KestrelMoor\r\n"
               "Content-Length: " +
               std::to_string(body.size() - 2) + "\r\n\r\n" + body)
            .body,
        OK);
    // The file is kept under the last part of the name sent with it, without "C:/s/", and its CR
    // LF line ends come back unchanged.
    EXPECT_EQ(sim.get("/cgi/download?user.txt").body, script);
    EXPECT_EQ(sim.get("/cgi/download?../etc/passwd").status, 404);
}

TEST(scanner_sim, ends_at_once_with_its_parent_a_signal_or_a_shutdown)
{
    for (const char *how : {"parent", "signal", "shutdown"}) {
        SCOPED_TRACE(how);
        scanner_sim sim({"-delay", "1000"});
        client client(sim);
        client.ask("set", "scanmode:wait");
        // The future waits for its thread when it is destroyed. It is declared after sim and
        // client, so both still exist until the request is over.
        auto scan = std::async(std::launch::async, [&] { return client.ask("scan"); });
        while (sim.requests().size() < 2)
            usleep(1000);
        auto start = std::chrono::steady_clock::now();
        if (how == std::string("signal"))
            kill(sim.process(), SIGTERM);
        if (how == std::string("shutdown")) {
            EXPECT_EQ(client.ask("shutdown"), OK);
        }
        // For "parent" nothing has been done up to here, and stop() alone brings about the end.
        EXPECT_EQ(sim.stop(), 0);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    }
}
