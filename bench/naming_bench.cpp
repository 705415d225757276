/*
 * Compares the naming script language with Lua, on compiling a script and on running it for each
 * page of a job. Both scripts do the same work and keep their variables global, so that the host
 * can set the page's position, call exec and read tif_full_path by name. The running benchmarks
 * compile once before the clock starts; the compiling ones do it anew in each round.
 */
#include "foundation/clv_lex.h"
#include "naming/name_builtin.h"
#include "naming/name_compile.h"

#include <benchmark/benchmark.h>
#include <lua.hpp>

// A job of 10,000 pages, each numbered and named by the job's script: here, and in Lua as a user would
// write it. The host sets the page's position and reads its name.

namespace
{

constexpr int PAGES = 10'000;

// Pages of the first half get the odd numbers and those of the second the even ones. With 10000
// images, half is 5000: position 3 gives (3 * 2) + 1 = 7, and position 5000 gives (5001 - 5000) *
// 2 = 2. Odd positions are backs, so the name for position 3 begins with Invoices 2024-0007-back.
constexpr char SCRIPT[] = R"(
init {
  int image_pos; int images; int numbering_offset = 1; int page_number; int page_number_reverse;
  int side; int half; int chapter;
  string job_name = "Invoices 2024"; string side_str; string image_path = "/jobs/out";
  string tif_ext; string tif_name; string tif_full_path;
}
function __func_numbering_order__ {
  half = images/2;
  if(image_pos < half) {
    page_number = (image_pos * 2) + 1;
  }
  else {
    page_number = (image_pos + 1 - half) * 2;
  }
  page_number_reverse = (images-(page_number-numbering_offset)) + numbering_offset - 1;
}
function __func_side__ {
  switch(image_pos & 0x01) {
    case 0: side_str = "front"; break;
    case 1: side_str = "back"; break;
  }
  if(page_number % 50 == 1) chapter = chapter + 1;
}
function __func_check_limits__ {
  if(page_number > 999999 || page_number < 0) return 1
  return 0
}
function __func_generate_tif_name__ {
  strcpy      (tif_ext, "tif");
  sprintf(tif_name, "%s-%04d-%s" , job_name, page_number, side_str);
  repl_img_ext(tif_name, tif_ext, 1);
  create_path (tif_full_path, 0, image_path, tif_name);
}
exec {
  __func_numbering_order__();
  if(__func_check_limits__() == 0) {
    __func_side__();
    __func_generate_tif_name__();
  }
}
)";

// The same steps, written out where the other script calls built-in functions. The last four
// characters are compared with .tif, so the extension is added only if it is not there yet. The //
// keeps half an integer.
constexpr char LUA[] = R"(
numbering_offset = 1; chapter = 0; job_name = "Invoices 2024"; image_path = "/jobs/out"
function numbering_order()
  half = images//2
  if image_pos < half then
    page_number = (image_pos * 2) + 1
  else
    page_number = (image_pos + 1 - half) * 2
  end
  page_number_reverse = (images-(page_number-numbering_offset)) + numbering_offset - 1
end
function set_side()
  local odd = image_pos & 1
  if odd == 0 then side_str = "front" elseif odd == 1 then side_str = "back" end
  if page_number % 50 == 1 then chapter = chapter + 1 end
end
function check_limits()
  if page_number > 999999 or page_number < 0 then return 1 end
  return 0
end
function generate_name()
  tif_ext = "tif"
  tif_name = string.format("%s-%04d-%s", job_name, page_number, side_str)
  if tif_name:sub(-#tif_ext - 1) ~= "." .. tif_ext then tif_name = tif_name .. "." .. tif_ext end
  tif_full_path = image_path .. "/" .. tif_name
end
function exec()
  numbering_order()
  if check_limits() == 0 then
    set_side()
    generate_name()
  end
end
)";

// The built-in functions go in before the text is parsed, since the script calls them. Nothing is
// checked here: the caller has to look at error before running the script.
std::shared_ptr<name_script> compiled()
{
    auto script = name_comp_new();
    name_init_builtin_functions(*script);
    name_new_parse_and_finish(*script, clv_lex_buf_mem_new(SCRIPT));
    return script;
}

void compiling_naming(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(compiled());
}

void compiling_lua(benchmark::State &state)
{
    for (auto _ : state) {
        lua_State *lua = luaL_newstate();
        luaL_openlibs(lua);
        // On failure the message is on top of the stack, and it has to be read before the state is
        // closed.
        if (luaL_dostring(lua, LUA))
            state.SkipWithError(lua_tostring(lua, -1));
        lua_close(lua);
    }
}

void running_naming(benchmark::State &state)
{
    auto script = compiled();
    if (script->error)
        return state.SkipWithError("script");
    // The symbols are looked up once and used by reference on each page, so script has to live as
    // long as the loop.
    name_sym &image_pos = *name_symtab_get(script->symtab, "image_pos");
    name_symtab_put_val(script->symtab, "images", PAGES);
    const name_sym &path = *name_symtab_get(script->symtab, "tif_full_path");
    for (auto _ : state)
        for (int page = 0; page < PAGES; ++page) {
            name_sym_set_int(image_pos, page);
            name_exec(*script, "exec");
            benchmark::DoNotOptimize(path.text.c_str());
        }
    state.SetItemsProcessed(state.iterations() * PAGES);
    state.SetLabel(path.text);
}

void running_lua(benchmark::State &state)
{
    lua_State *lua = luaL_newstate();
    luaL_openlibs(lua);
    if (luaL_dostring(lua, LUA))
        return state.SkipWithError(lua_tostring(lua, -1));
    lua_pushinteger(lua, PAGES);
    lua_setglobal(lua, "images");
    std::string path;
    for (auto _ : state)
        for (int page = 0; page < PAGES; ++page) {
            lua_pushinteger(lua, page);
            lua_setglobal(lua, "image_pos");
            lua_getglobal(lua, "exec");
            lua_call(lua, 0, 0);
            lua_getglobal(lua, "tif_full_path");
            benchmark::DoNotOptimize(lua_tostring(lua, -1));
            // Takes the path off again, or the stack would grow by one value with each page.
            lua_pop(lua, 1);
        }
    state.SetItemsProcessed(state.iterations() * PAGES);
    lua_getglobal(lua, "tif_full_path");
    // The string belongs to the Lua state, so the label is set before lua_close.
    state.SetLabel(lua_tostring(lua, -1));
    lua_close(lua);
}

BENCHMARK(compiling_naming);
BENCHMARK(compiling_lua);
BENCHMARK(running_naming);
BENCHMARK(running_lua);

} // namespace
