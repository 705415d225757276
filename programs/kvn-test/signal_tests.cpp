/*
 * Exercises script signals and the parts around them: hotkey programs, the key database, MIDI
 * input and Lua scripts. Each command is a function with the signature of main, bound to one or
 * more words in ROWS, and prints its steps so that a person can judge them. The commands do not
 * build on each other. Some of them use fixed file names such as "test.lua", so the directory they
 * are started in matters.
 */
#include "test_row.h"

#include "embedded/lua_kvn_thread.h"
#include "embedded/lua_script.h"
#include "foundation/clv_file.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "hotkeys/hotkey_db.h"
#include "hotkeys/hotkey_keys.h"
#include "hotkeys/hotkey_translate.h"
#include "hotkeys/midi_devices.h"
#include "hotkeys/signal_hotkey_run.h"
#include "script/script_signal.h"
#include "script/signal_properties.h"

#include <algorithm>

// Signals, hotkeys and users' scripts.

namespace
{

constexpr char RULE[] = "--------------------------------------------------------------";

void print_added(const char *title)
{
    printf("%s\n%s\n", title, RULE);
    // The list comes from the handler of this signal; the function only puts a title and rules
    // around it.
    kvn_script_signal_send("signal-script-print-added-signals");
    puts(RULE);
}

// Handlers that go away and send on while they run, and those that hear only what is sent to their group.
int main_signal_test(int, char **)
{
    // These arrays are passed both as signal names and as the objects that handlers belong to, and
    // an object is removed with the same array it was added with.
    static char first[] = "signal-test-01", second[] = "signal-test-02", third[] = "signal-test-03";
    static char one[] = "01", two[] = "02";
    int marks = 0;
    const auto print_mark = [&marks] { printf("Send signal %4d ---------------------\n", marks++); };
    const clv_time watch;
    printf("Send signal test loop %d\n\n", 0);

    // Each takes itself out, and sends the next.
    char *const chain[] = {first, second, third};
    for (size_t i = 0; i < std::size(chain); ++i) {
        // Round by round this gives first with second, second with third, and third with null,
        // which ends the chain.
        char *const name = chain[i], *const next = i + 1 < std::size(chain) ? chain[i + 1] : nullptr;
        // name and next are captured by value because they end with each round of the loop. The
        // handler still reads next after it has removed itself, so this also tests that a running
        // handler stays alive until it returns.
        kvn_script_signal_add(nullptr, name, nullptr, name, [name, next](const script_signal_call &) {
            printf("        %s\n", name);
            kvn_script_signal_rem(name, name);
            return next ? kvn_script_signal_send(next) : 0;
        });
    }
    print_mark();
    print_mark();
    const auto print_name = [](const script_signal_call &call) {
        printf("        %s\n", call.name);
        return 0;
    };
    // These signals are not sent here. They are there for the two lists below: the first should
    // show all three entries, and the second none, as removing an object takes out each handler it
    // has, both of them in the case of one.
    kvn_script_signal_add(nullptr, one, nullptr, "signal-test-04-01", print_name);
    kvn_script_signal_add(nullptr, two, nullptr, "signal-test-04-01", print_name);
    kvn_script_signal_add(nullptr, one, nullptr, "signal-test-04-02", print_name);
    print_mark();
    // The first send runs through the whole chain and prints 01, 02 and 03. By then each handler
    // has removed itself, so the other three sends should print nothing.
    for (const char *name : {first, first, second, third})
        kvn_script_signal_send(name);
    puts("Send signal end--------------------------------");
    printf("loops = %d time = %ld\n", 1, static_cast<long>(clv_time_get_runtime_sec(watch)));

    print_added("Added Signals");
    kvn_script_signal_rem_obj(one);
    kvn_script_signal_rem_obj(two);
    print_added("Remove Dst");

    // Prints object as text, so it fits only handlers whose object is a C string, and the sender
    // must give a message.
    const auto print_object = [](const script_signal_call &call) {
        printf("        signal-test-04-02 %s >%s<\n", static_cast<const char *>(call.object), call.message);
        return 0;
    };
    kvn_script_signal_add(nullptr, one, "g1", "signal-test-01-01-group", print_object);
    kvn_script_signal_add(nullptr, two, "g2", "signal-test-01-01-group", print_object);
    // Both handlers listen to the same name and differ only in their group. Sending to "g1" should
    // print 01 with >g1<, and sending to "g2" should print 02 with >g2<; a line from the other
    // handler would mean that groups leak.
    for (const char *group : {"g1", "g2"})
        kvn_script_signal_send({.name = "signal-test-01-01-group", .message = group, .group = group});
    kvn_script_signal_rem_obj(one);
    kvn_script_signal_rem_obj(two);
    return 0;
}

int main_signal_cfg_write(int argc, char **argv)
{
    if (argc < 2)
        return usage();
    const int result = script_signal_cfg_write(argv[1]);
    if (result != 0)
        fprintf(stderr, "unable to write >%s<\n", argv[1]);
    return result;
}

int main_python(int, char **)
{
    debug_printf(__func__, __LINE__, "<<<<<<<<<< Python auskommentiert\n");
    return 0;
}

void signal_hotkey_print_cmd(const signal_hotkey &program, FILE *out)
{
    using cmd = signal_hotkey_cmd;
    // Indexed by the value of the command, so the names must stand in the order of the
    // enumeration, and a new command needs its name at the same place.
    constexpr const char *names[] = {"NOP", "SIGNAL", "PAUSE",       "REPEAT",       "UNTIL",
                                     "TRY", "CATCH",  "CATCH_BREAK", "INTERUPTABLE", "EXIT"};
    fprintf(out, "\nPrint hotkey instructions start\nhotkey->count = %zu\n", program.cmds.size());
    int indent = 2;
    for (size_t i = 0; i < program.cmds.size(); ++i) {
        const cmd &now = program.cmds[i];
        // A closing command moves left before it is printed, and an opening one moves the rest
        // right only after it is printed, so both stand in the same column. REPEAT, SIGNAL, UNTIL
        // are indented by 2, 4 and 2. The lower limit of 0 keeps the width valid when there are
        // more closing commands than opening ones.
        if (now.cmd == cmd::UNTIL || now.cmd == cmd::CATCH)
            indent = std::max(indent - 2, 0);
        fprintf(out, "HOTKEY_CMD: %4zu:%*s%s", i, indent, "", names[now.cmd]);
        // value depends on the command: for UNTIL it is the count, with the address in jump, while
        // for TRY it is the address itself.
        if (now.cmd == cmd::UNTIL)
            fprintf(out, " count=%d jump addr=%d", now.value, now.jump);
        else if (now.cmd == cmd::TRY)
            fprintf(out, " addr=%d", now.value);
        else if (now.cmd == cmd::SIGNAL)
            fprintf(out, " >%s<", now.text.c_str());
        // INTERUPTABLE shows its argument even when it is empty; SIGNAL and PAUSE show theirs only
        // when there is one.
        if (now.cmd == cmd::SIGNAL && !now.argument.empty())
            fprintf(out, ">%s<", now.argument.c_str());
        else if (now.cmd == cmd::INTERUPTABLE || (now.cmd == cmd::PAUSE && !now.argument.empty()))
            fprintf(out, " >%s<", now.argument.c_str());
        fputc('\n', out);
        if (now.cmd == cmd::REPEAT || now.cmd == cmd::TRY)
            indent += 2;
    }
    fprintf(out, "Print hotkey instructions end\n\n");
    fflush(out);
}

int main_hotkey_parse(int argc, char **argv)
{
    if (argc < 2) {
        puts("ERROR no file name given");
        return 1;
    }
    const std::optional<std::string> text = clv_read_file(argv[1]);
    if (!text) {
        printf("ERROR read file >%s<\n", argv[1]);
        return 1;
    }
    const signal_hotkey_ptr program = signal_hotkey_parse_str("Test", *text);
    if (!program) {
        puts("ERROR: until without repeat");
        return 1;
    }
    signal_hotkey_print_cmd(*program, stdout);
    kvn_script_signal_init();
    signal_hotkey_thread_start(program);
    // The program runs in a thread of its own, so without this wait the command would return while
    // it is still at work.
    signal_hotkey_wait();
    return 0;
}

int main_hotkey_translate(int, char **)
{
    std::vector<std::string> commands = convert_hotkey_all_commands();
    // Samples with arguments, lists of commands joined by ';', and last some words that are not a
    // command, to show what the translation makes of each.
    for (const char *other :
         {"signal \"signal-test\" \"message\"", "set batch_delay 5", "set image_delay",
          "setting dpi:300+duplex:on", "setting_file \"settings\"", "pause \"Turn the page\"",
          "repeat 3; move forward", "try; move back; catch", "interuptable on", "unknown words"})
        commands.emplace_back(other);
    for (const std::string &command : commands)
        printf("%-40s %s\n", command.c_str(), convert_hotkey_gen_str(command).c_str());
    return 0;
}

// ---- keys and MIDI devices; these work in the folder where they were started ----

int main_hotkey_db(int, char **)
{
    constexpr char FILE_NAME[] = "hotkey-db.kvn-cfg";
    // A file that gives no database counts as an empty one, so the first run creates it.
    hotkey_db db = hotkey_db_read(FILE_NAME).value_or(hotkey_db());
    for (int key = 1; key <= 4; ++key) {
        const std::string name = hotkey_db_key_name(key, 0, "group");
        // Only missing keys are added, so entries that are already in the file keep their ids on a
        // further run. Starting from nothing, the ids run from "button-id-01" to "button-id-04".
        if (!hotkey_db_find(db, name))
            db.push_back({name, "button-id-0" + std::to_string(key), hotkey_gen_key_label(0, key), ""});
    }
    for (const hotkey_db_entry &entry : db)
        printf("%-40s %s\n", entry.name.c_str(), entry.id.c_str());
    return hotkey_db_write(db, FILE_NAME);
}

void print_midi_devices(midi_direction direction)
{
    // The blank after Input makes both words equally long, so the columns line up.
    const char *const title = direction == MIDI_IN ? "Input " : "Output";
    for (const midi_device &device : midi_device_list_get(direction))
        printf("%s Device Name %2d >%s<\n", title, device.port, device.name.c_str());
}

// Prints what the devices send until Return is pressed.
void listen_to_midi(const std::vector<std::string> &names)
{
    midi_monitor_init([](const midi_message &message) {
        // The low four bits of the status byte are the channel, counted from 0: a status of 93 in
        // hexadecimal gives channel 3.
        printf("%02x %02x %02x channel %02x %s\n", message.status, message.data1, message.data2,
               message.status & 0x0f, midi_gen_label(message).c_str());
        // Without this, messages would be held back in the buffer when the output goes to a pipe
        // or a file.
        fflush(stdout);
    });
    for (const std::string &name : names)
        midi_devices_set_selected(name, true);
    puts("MIDI: Return to stop");
    GMainLoop *loop = g_main_loop_new(nullptr, FALSE);
    // Descriptor 0 is the standard input. A terminal normally delivers whole lines, so it becomes
    // readable when Return is pressed. G_IO_HUP ends the loop as well when the input is closed,
    // where no Return can come any more.
    GIOChannel *input = g_io_channel_unix_new(0);
    g_io_add_watch(
        input, GIOCondition(G_IO_IN | G_IO_HUP),
        [](GIOChannel *, GIOCondition, gpointer data) -> gboolean {
            // The loop arrives through data because a lambda that serves as a plain C callback
            // cannot capture anything.
            g_main_loop_quit(static_cast<GMainLoop *>(data));
            return G_SOURCE_REMOVE;
        },
        loop);
    g_main_loop_run(loop);
    g_io_channel_unref(input);
    g_main_loop_unref(loop);
    midi_monitor_deinit();
}

// The port that the user types; -1: he does not.
int ask_midi_port()
{
    int port = -1, read = 0;
    // scanf gives 1 for a number, 0 for other text and EOF at the end of the input, and only 0
    // leads to another question. The rest of the line must be dropped first, or scanf would meet
    // the same characters again: "abc" is thrown away and asked again, "3" returns 3, and a closed
    // input returns -1.
    while (read == 0) {
        printf("Type input number: ");
        fflush(stdout);
        read = scanf("%d", &port);
        for (int c = 0; c != '\n' && c != EOF;)
            c = getchar();
    }
    return read == 1 ? port : -1;
}

int main_midi(int argc, char **argv)
{
    constexpr char MIDI_USAGE[] = "Usage\n\nmidi options\n------------\n-list\n-test-monitor\n"
                                  "-test-input [device name]";
    if (argc < 2) {
        puts(MIDI_USAGE);
        puts("MIDI: Exit");
        return 1;
    }
    puts("MIDI: Start");
    std::vector<std::string> names; // of the inputs to listen to
    bool listens = false;
    // Options are taken from left to right. -list and an unknown word return at once, while the
    // two tests only collect device names, so that listening starts once after the last option.
    for (int i = 1; i < argc; ++i) {
        const std::string_view option = argv[i];
        if (option == "-list") {
            puts("MIDI: List Devices");
            print_midi_devices(MIDI_IN);
            print_midi_devices(MIDI_OUT);
            return 0;
        }
        if (option == "-test-monitor") {
            puts("MIDI: Monitor Thread Test");
            listens = true;
            for (const midi_device &device : midi_device_list_get(MIDI_IN))
                names.push_back(device.name);
        } else if (option == "-test-input") {
            puts("MIDI: Input Test");
            print_midi_devices(MIDI_IN);
            // The increment takes the next argument as the device name, so the loop does not see
            // it as an option. When there is none, the user is asked for a port.
            const char *const name = ++i < argc ? argv[i] : nullptr;
            const int port = name ? -1 : ask_midi_port();
            const auto inputs = midi_device_list_get(MIDI_IN);
            // A name must match exactly. The port is compared only when no name was given.
            const auto found = std::ranges::find_if(
                inputs, [&](const midi_device &one) { return name ? one.name == name : one.port == port; });
            const bool is_there = found != inputs.end();
            // When nothing is found, the line shows -1 with the name that was asked for, or with
            // an empty text after a question for the port.
            printf("MIDI: Input Test %2d >%s<\n", is_there ? found->port : -1,
                   is_there ? found->name.c_str()
                   : name   ? name
                            : "");
            if (is_there) {
                listens = true;
                names.push_back(found->name);
            }
        } else {
            puts("MIDI: Print Usage");
            puts(MIDI_USAGE);
            return 1;
        }
    }
    // listens is separate from names because -test-monitor listens even when there is no input
    // device; the list is then empty.
    if (listens)
        listen_to_midi(names);
    else
        puts(MIDI_USAGE);
    puts("MIDI: Ende PRG");
    return 0;
}

void five_times(int number, const std::function<void()> &test)
{
    debug_printf(__func__, __LINE__, ">>>>>>>>>> Entry Test %d\n", number);
    for (int i = 0; i < 5; ++i) {
        printf("Loop %02d ========\n", i);
        test();
    }
    debug_printf(__func__, __LINE__, "<<<<<<<<<< Exit  Test %d\n", number);
}

int main_lua_comp(int, char **)
{
    constexpr char TEXT[] = "\n\n  -- Init Lua Test String\nfunction test_string()\n"
                            "  print(\"  Lua Test String\")\nend\n\n";
    // Each call makes a new runner, from the text or from the file, so the tests below can choose
    // between fresh runners and one that is used again.
    const auto text = [&TEXT] { return lua_kvn_thread_new(TEXT, LUA_TEXT); };
    const auto file = [] { return lua_kvn_thread_new("test.lua", LUA_FILE); };
    const auto run = [](lua_kvn_thread &runner, const char *function) {
        // Waits only for a function that was really started; after any other result there is
        // nothing to wait for.
        if (lua_kvn_thread_exec(runner, function) == LUA_STARTED)
            lua_kvn_thread_wait(runner);
    };
    // Each round makes two new runners, ten in all. The temporary ones live until the call of run
    // is complete, and so until their function has ended.
    five_times(1, [&] {
        run(*text(), "test_string");
        run(*file(), "test_file");
    });
    // From here on one runner for each source is used five times over, which shows whether a
    // second call works on a runner that has already run something.
    const auto one_text = text(), one_file = file();
    five_times(2, [&] { run(*one_text, "test_string"); });
    five_times(3, [&] { run(*one_file, "test_file"); });
    return 0;
}

int main_tcl_comp(int, char **) // there is no Tcl, so no script runs
{
    five_times(1, [] {});
    five_times(2, [] {});
    return 0;
}

// The interpreter alone, made and ended again and again.
int main_lua_loop(int, char **)
{
    for (int i = 0; i < 100; ++i) {
        auto script = std::make_unique<lua_script>();
        script->run({}, [](lua_State *state) {
            // A successful load leaves the chunk on the stack, where lua_call takes it from. A
            // file that does not load is passed over. lua_call is not protected, so an error
            // inside the script goes up to whoever called this function.
            if (luaL_loadfile(state, "./test.lua") == LUA_OK)
                lua_call(state, 0, 0);
        });
        debug_printf(__func__, __LINE__, "before\n");
        // Ends the interpreter here and not at the end of the scope, so that its destruction falls
        // between the two log lines.
        script = nullptr;
        debug_printf(__func__, __LINE__, "after\n");
    }
    return 0;
}

constexpr test_row ROWS[] = {
    {"signal-test", CONSOLE, main_signal_test},
    {"signal-cfg-write", CONSOLE, main_signal_cfg_write},
    {"signal-hotkey", CONSOLE, main_hotkey_parse},
    {"hotkey-parse", CONSOLE, main_hotkey_parse},
    {"hotkey-translate", CONSOLE, main_hotkey_translate},
    {"hotkey-db", WINDOW, main_hotkey_db},
    {"midi", CONSOLE, main_midi},
    {"lua", CONSOLE, main_lua_comp},
    {"lua-loop", CONSOLE, main_lua_loop},
    {"tcl", CONSOLE, main_tcl_comp},
    {"python", CONSOLE, main_python},
};

} // namespace

// The span only refers to ROWS, which exists as long as the program does.
const std::span<const test_row> SIGNAL_TESTS = ROWS;
