/*
 * Builds three texts from the same kind of pages and buttons, and writes each to the path given: a
 * notebook script, a menu script and a list of links. The scripts are put together from fixed
 * pieces whose "%s" fill() replaces with escaped values. A BEGIN or PAGE piece leaves its braces
 * open and the END piece that belongs to it closes them, so such pieces must change in pairs. What
 * replace_file returns is passed on to the caller.
 */
#include "hotkeys/hotkey_generate.h"

#include "foundation/clv_lex.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "net/clv_inet.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <glib.h>
#include <initializer_list>

namespace
{

// The form with each "%s" replaced, which stand in quotes in a layout script.
std::string fill(std::string_view form, std::initializer_list<std::string_view> values)
{
    // There must be as many values as the form has "%s", in the same order. With the value
    // script-sidebar, "%s-top" becomes "script-sidebar-top".
    std::string text;
    size_t at = 0;
    for (std::string_view value : values) {
        // The search goes through the form and not through the text made so far, so a "%s" inside
        // a value stays as it is.
        const size_t place = form.find("%s", at);
        text += form.substr(at, place - at);
        text += lex_esc_str(value);
        at = place + 2;
    }
    return text += form.substr(at);
}

// Leaves three items open: top, frame_top and notebook. The three places all take the name, so
// that the window and the notebook get ids derived from that of the frame.
constexpr std::string_view SIDEBAR_BEGIN = R"(version 1
no_check

  item top "%s-top"  {
    default_destroy = 0;
    x_pos           = 10;
    y_pos           = 20;
    width           = 400;
    height          = 600;
    allow_grow      = 1;
    allow_shrink    = 0;
    auto_shrink     = 0;
    signal_setup    =  "signal-setup";
    title =  lang_get_string("sidebar", "SideBar");
    name  =  "Sidebar";
    init_accel_group = 0;
    init_icon   = 1;
    init_cursor = 1;
    item frame_top "%s"  {
      homogeneous = 0;
      expand      = 0;
      fill        = 0;
      width       = 280;
      item notebook "%s-notebook"  {
        homogeneous = 0;
        expand      = 0;
        fill        = 0;
        scrollable  = 1;
)";
constexpr std::string_view SIDEBAR_PAGE = R"(          item notebook_vbox   "side_bar_note_book_main"  {
            label       =  lang_get_string("%s", "%s");
            homogeneous = 1;
            remote_id   = "%s";
            item scrolled   "scrolled"  {
              item vbox   "vbox"  {
                add         = "with_viewport";
)";
// Left open, as the button's commands belong inside the item; the generator writes the closing
// brace after them.
constexpr std::string_view SIDEBAR_BUTTON = R"(                item button {
                  add         = "box";
                  homogeneous = 0;
                  expand      = 0;
                  fill        = 0;
                  label       =  lang_get_string("%s", "%s");
                  remote_id   = "%s";
)";
constexpr std::string_view SIDEBAR_PAGE_END = R"(              }  /* vbox */
            }  /* scrolled */
          }  /* notebook_vbox */
)";
constexpr std::string_view SIDEBAR_END = R"(      }  /* notebook */
    }  /* frame_top */
  }  /* top */
)";

constexpr std::string_view MENU_BEGIN = R"(version 1
no_check

  exec_verbose = 1;
  item top   "%s-top"  {
    default_destroy = 0;
    x_pos = 10;
    y_pos = 20;
    width = 400;
    height = 600;
    allow_grow = 1;
    allow_shrink = 0;
    auto_shrink = 0;
    signal_setup =  "signal-setup";
    title =  lang_get_string("menu", "KvnMenu");
    name =  "Menu";
    init_accel_group = 0;
    init_icon = 1;
    init_cursor = 1;
    item frame   "%s"  {
      item vbox   "main_vbox"  {
        item menu_bar   "menu bar"  {
          add =  "box";
          homogeneous = 1;
          expand = 0;
          fill = 1;
)";
constexpr std::string_view MENU_PAGE = R"(          item menu_item  "kvn-menu-item"  {
            label =  lang_get_string("%s", "%s");
            states =  "%s";
            item menu   "kvn-menu"  {
)";
// The remote id fills the first two places, once as the id of the item and once as its remote_id.
// This item too is closed by the generator, behind the commands.
constexpr std::string_view MENU_ENTRY = R"(              item menu_image_item   "%s"  {
                remote_id  = "%s";
                label      =  lang_get_string("%s", "%s");
                states     =  "%s";
)";
constexpr std::string_view MENU_PAGE_END = R"(            }  /* item menu  "kvn-menu" */
          }  /* item menu_item  "kvn-menu-item" */
)";
constexpr std::string_view MENU_END = R"(        }  /* item menu_bar   "menu bar" */
      }  /* item vbox   "main_vbox" */
    }  /* item frame */
  }  /* item top */
/* EOF */)";

int write(const char *path, const std::string &text)
{
    const int result = replace_file(path, text);
    // The error text comes from errno, so no other call that may change it should come between
    // replace_file and this.
    if (result != REPLACE_OK)
        LogPrint(LOG_TIME, "ERROR Open >%s< %s\n", path, strerror(errno));
    return result;
}

} // namespace

int clv_hotkey_sidebar_generate(const hotkey_src &src, const char *path, const char *name)
{
    std::string text = fill(SIDEBAR_BEGIN, {name, name, name});
    for (const hotkey_page &page : src.pages) {
        text += fill(SIDEBAR_PAGE, {page.language_group, page.language_text, page.remote_id});
        // Such a page brings its own script text, which replaces the buttons. It is code and not a
        // quoted value, so it goes in without escaping; only the frame of the page around it is
        // the usual one.
        if (page.typ == hotkey_element::WIDGET)
            text += page.widget_str + "\n";
        else
            for (const hotkey_button &button : page.buttons) {
                if (button.typ == hotkey_element::WIDGET) {
                    text += button.widget_str + "\n";
                    continue;
                }
                text += fill(SIDEBAR_BUTTON, {button.language_group, button.language_text, button.remote_id});
                text += hotkey_cmd_list_print(button.commands) + "                }\n";
            }
        // Needed for both kinds of page, since SIDEBAR_PAGE has opened three items in either case.
        text += SIDEBAR_PAGE_END;
    }
    return write(path, text.append(SIDEBAR_END));
}

int clv_hotkey_menu_generate(const hotkey_src &src, const char *path, const char *name)
{
    std::string text = fill(MENU_BEGIN, {name, name});
    for (const hotkey_page &page : src.pages) {
        // The menu script, like the sidebar, holds the language group and text inside a
        // lang_get_string call, so the wording is looked up by the script and not here.
        text += fill(MENU_PAGE, {page.language_group, page.language_text, page.states});
        for (const hotkey_button &button : page.buttons) {
            text += fill(MENU_ENTRY, {button.remote_id, button.remote_id, button.language_group,
                                      button.language_text, button.states});
            text += hotkey_cmd_list_print(button.commands) + "              }  /* item menu_image_item */\n";
        }
        text += MENU_PAGE_END;
    }
    return write(path, text.append(MENU_END));
}

int clv_hotkey_html_generate(const hotkey_src &src, const char *path)
{
    std::string address = clv_inet_get_local_ip(), text;
    // Without a network address the links still work, but only in a browser on this same computer.
    if (address.empty())
        address = "127.0.0.1";
    for (const hotkey_page &page : src.pages)
        for (const hotkey_button &button : page.buttons) {
            // The id becomes part of a link, where a plus sign or a space would not arrive as
            // itself: "kvn-hotkey-Ctrl+F5" is written as "kvn-hotkey-Ctrl%2BF5".
            g_autofree char *id = g_uri_escape_string(button.remote_id.c_str(), nullptr, FALSE);
            // Unlike in the scripts, the wording is looked up now, so the page keeps the language
            // it was written in.
            const char *label = lang_get_string(button.language_group.c_str(), button.language_text.c_str());
            // A label such as "A < B" has to become "A &lt; B", or the browser would take part of
            // it for a tag.
            g_autofree char *shown = g_markup_escape_text(label, -1);
            text += "  <a href=\"http://" + address + ":8081/kvn-remote?" + id + "\">" + shown +
                    "<br></a><br>\n\n";
        }
    return write(path, text);
}
