/*
 * Prints lists of naming variables as text tables, help texts, an Excel XML sheet or a
 * documentation. The bits in an entry's wise decide what is shown: the table and the documentation
 * look them up one by one in USES, while the sheet sums them up in three groups.
 * index_print_index_list builds and sorts its own list of built-in variables and hands it to the
 * printers that the mode asks for; clv_index_list_print_var_docu takes the caller's list in the
 * order it has. Output goes straight to the open file, which stays open.
 */
#include "naming/clv_index_print.h"

#include "foundation/name_table.h"
#include "naming/name_print.h"

#include <algorithm>

namespace
{

// A use as the table's column, the documentation and traces call it; null: left out there.
struct index_use {
    unsigned bit;
    const char *column, *use, *name;
};
// The order of the rows is the order of the table's columns and of the uses in the documentation.
// Column texts must stay within the 24 characters that print_table reserves; the longest now,
// "Combo PDF Meta data set", has 23.
constexpr index_use USES[] = {
    {INDEX_FOR_IMAGE_PATH, "Image path", "Image path", "IMAGE_PATH"},
    {INDEX_FOR_IMAGE_NAME, "Image name", "Image name", "IMAGE_NAME"},
    {INDEX_FOR_TRACE_PATH, "Trace path", "Trace path", "TRACE_PATH"},
    {INDEX_FOR_TRACE_FILE, "Trace file", "Trace file", "TRACE_FILE"},
    {INDEX_FOR_TRACE_ENTRY, "Trace entry", "Trace entry", "TRACE_ENTRY"},
    {INDEX_FOR_TRACE_PREFIX, "Trace prefix", "Trace prefix", "TRACE_PREFIX"},
    {INDEX_FOR_TRACE_POSTFIX, "Trace postfix", "Trace postfix", "TRACE_POSTFIX"},
    {INDEX_FOR_INDEX_PATH, "Index path", "Index path", "INDEX_PATH"},
    {INDEX_FOR_CAPTURE_PATH, "Capture path", "Capture path", "CAPTURE_PATH"},
    {INDEX_FOR_FINALIZE_BATCH, "Finalize batch", "Finalize batch", "FINALIZE_BATCH"},
    {INDEX_FOR_TEXT_PATH, "Text path", "Text file path", "TEXT_PATH"},
    {INDEX_FOR_TEXT_FILE, "Text file", "Text file", "TEXT_FILE"},
    {INDEX_FOR_TEXT_ENTRY, "Text entry", "Text entry", "TEXT_ENTRY"},
    {INDEX_FOR_IMAGE_TEXT, "Image text", "Image Text", "IMAGE_TEXT"},
    {INDEX_FOR_PDFASSEMBLE, "Multi page PDF", "Multipage PDF", "PDFASSEMBLE"},
    {INDEX_FOR_MPAGE_NAME, "Multi page name", "Multipage image name", "MPAGE_NAME"},
    {INDEX_FOR_TRACE_ENTRY_PREFIX, "Trace entry prefix", "Trace entry prefix", "TRACE_ENTRY_PREFIX"},
    {INDEX_FOR_TRACE_ENTRY_POSTFIX, "Trace entry postfix", "Trace entry postfix", "TRACE_ENTRY_POSTFIX"},
    {INDEX_FOR_DATE_TIME, "Date/Time", nullptr, nullptr},
    {INDEX_COMBO_PDF_META_DATA_SET, "Combo PDF Meta data set", "Combo pdf meta data set", nullptr},
    {INDEX_FOR_JOB_INDEX, "Job index", "Job index", "JOB_INDEX"},
    {INDEX_FOR_PAGE_INDEX, "Page index", "Page index", "PAGE_INDEX"},
    {INDEX_COMBO_NUMBERING_ORDER, "Combo Numbering order", "Combo numbering order", nullptr},
    {INDEX_FOR_META_DATA_SET, "Meta data set", "Meta data set", "META_DATA_SET"},
    {INDEX_FOR_NUMBERING_ORDER, "Numbering order", "Numnering order", "NUMBERING_ORDER"},
    {INDEX_FOR_JOB_NAME, "Job name", nullptr, nullptr},
    {INDEX_COMBO_TIF_META_DATA_SET, "Combo tiff meta data", nullptr, nullptr},
};

constexpr name_id INDEX_TYPES[] = {{"system index", INDEX_SYSTEM},
                                   {"user index", INDEX_USER},
                                   {"builtin index", INDEX_BUILTIN},
                                   {"job index", INDEX_JOB},
                                   {"page index", INDEX_PAGE}};
// INDEX_TEXT has no row, so the documentation hands in "none" as the word for it.
constexpr name_id DATA_TYPES[] = {{"integer", INDEX_INT},
                                  {"string", INDEX_STRING},
                                  {"integer function", INDEX_INT_FUNCTION},
                                  {"string function", INDEX_STRING_FUNCTION}};
constexpr name_id ACCESS[] = {{"rw", 6}, {"ro", 4}, {"wo", 2}};
constexpr name_id ELEMENTS[] = {{"Entry", 1},
                                {"Spint button", 2},
                                {"COmbo box", 3},
                                {"Radio box", 4},
                                {"Counter", 5},
                                {"Chapter counter", 6},
                                {"Display", 7},
                                {"Path", 8},
                                {"Check mark", 9},
                                {"Counter continous", 10},
                                {"Counter2", 11},
                                {"Counter2 continous", 12},
                                {"Counter chapter pages", 13},
                                {"Count chapter continous", 14},
                                {"Job counter", 15},
                                {"Path combo box", 16},
                                {"Page counter", 17},
                                {"Count to N", 18},
                                {"Job exec", 19},
                                {"Page exec", 20},
                                {"Count every n images", 21}};
constexpr name_id CALLS[] = {{"msprintf", INDEX_CALL_NONE},
                             {"return_msprintf", INDEX_CALL_MSPRINTF},
                             {"msprintf", INDEX_CALL_KOMPLETTE},
                             {"fprintf", INDEX_CALL_FPRINTF},
                             {"append_multi_page_list", INDEX_CALL_APPEND_MULTI_PAGE_LIST},
                             {"printf_meta_data_file", PRINTF_META_DATA_FILE},
                             {"printf_tag_data_file", PRINTF_TAG_DATA_FILE},
                             {"prepend_multi_page_list", INDEX_CALL_PREPEND_MULTI_PAGE_LIST},
                             {"msprintf", INDEX_CALL_PRINTF_DATA_FILE},
                             {"sprintf_path", INDEX_CALL_SPRINTF_PATH}};

void print_table(FILE *file, const clv_index_list &list)
{
    for (const clv_index_entry &entry : list) {
        fprintf(file, " %-48s  ;", entry.var.c_str());
        // Each use takes its field of 24 characters and a semicolon even when the entry lacks it,
        // so that the columns stay under each other and a reader of the semicolons can count them.
        // Only a variable name of more than 48 characters pushes its line to the right.
        for (const index_use &use : USES)
            fprintf(file, "%-24s;", entry.wise & use.bit ? use.column : "");
        fputc('\n', file);
    }
    fprintf(file, "-------------------------------------\nVariable count: %zu\n", list.size());
}

void print_help(FILE *file, const clv_index_list &list)
{
    constexpr char LINE[] = "=====================================\n";
    // The double line stands before each entry, and once more before the count, which closes the
    // last help text.
    for (const clv_index_entry &entry : list)
        fprintf(file, "%s%-48s\n----\n %s\n", LINE, entry.var.c_str(), entry.help.c_str());
    fprintf(file, "%sVariable count: %zu\n", LINE, list.size());
}

// ---- the spreadsheet ----

constexpr char SHEET_HEAD[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<?mso-application progid="Excel.Sheet"?>
<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet"
 xmlns:o="urn:schemas-microsoft-com:office:office"
 xmlns:x="urn:schemas-microsoft-com:office:excel"
 xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"
 xmlns:html="http://www.w3.org/TR/REC-html40">
 <DocumentProperties xmlns="urn:schemas-microsoft-com:office:office">
  <Author>Dravex Technology</Author>
  <LastAuthor>Dravex Technology</LastAuthor>
  <Created>2016-02-17T12:29:23Z</Created>
  <LastSaved>2016-02-17T12:31:21Z</LastSaved>
  <Version>12.00</Version>
 </DocumentProperties>
 <ExcelWorkbook xmlns="urn:schemas-microsoft-com:office:excel">
  <WindowHeight>13350</WindowHeight>
  <WindowWidth>22515</WindowWidth>
  <WindowTopX>240</WindowTopX>
  <WindowTopY>30</WindowTopY>
  <ProtectStructure>False</ProtectStructure>
  <ProtectWindows>False</ProtectWindows>
 </ExcelWorkbook>
 <Styles>
  <Style ss:ID="Default" ss:Name="Normal">
   <Font ss:FontName="Calibri" x:Family="Swiss" ss:Size="11" ss:Color="#000000"/>
  </Style>
  <Style ss:ID="s62">
   <Alignment ss:Vertical="Bottom" ss:WrapText="1"/>
  </Style>
 </Styles>
 <Worksheet ss:Name="Variablen list">
)";
// ss:Index="2" lets the widths begin at the second column: 60 each for path, file and entries, and
// 772 for the help text. The variable's column keeps the default width. A new column needs a
// heading here, a cell in each row and a higher ss:ExpandedColumnCount in print_spreadsheet.
constexpr char SHEET_COLUMNS[] = R"(   <Column ss:Index="2" ss:Width="60"/>
   <Column ss:Width="60"/>
   <Column ss:Width="60"/>
   <Column ss:Width="772"/>
   <Row ss:Height="15">
    <Cell><Data ss:Type="String">Variable</Data></Cell>
    <Cell><Data ss:Type="String">Path</Data></Cell>
    <Cell><Data ss:Type="String">File</Data></Cell>
    <Cell><Data ss:Type="String">Entrys</Data></Cell>
    <Cell><Data ss:Type="String">Help text</Data></Cell>
   </Row>
)";
constexpr char SHEET_TAIL[] = R"(  </Table>
  <WorksheetOptions xmlns="urn:schemas-microsoft-com:office:excel">
   <PageSetup>
    <Header x:Margin="0.3"/>
    <Footer x:Margin="0.3"/>
    <PageMargins x:Bottom="0.78740157499999996" x:Left="0.7" x:Right="0.7" x:Top="0.78740157499999996"/>
   </PageSetup>
   <Selected/>
   <Panes>
    <Pane>
     <Number>3</Number>
     <ActiveRow>1</ActiveRow>
    </Pane>
   </Panes>
   <ProtectObjects>False</ProtectObjects>
   <ProtectScenarios>False</ProtectScenarios>
  </WorksheetOptions>
 </Worksheet>
</Workbook>
)";
// These three masks fill the sheet's columns Path, File and Entrys. One common bit is enough for a
// mark, and an entry whose uses lie outside all three, such as INDEX_FOR_JOB_INDEX alone, gets
// three empty cells.
constexpr unsigned PATHS =
    INDEX_FOR_IMAGE_PATH | INDEX_FOR_TRACE_PATH | INDEX_FOR_INDEX_PATH | INDEX_FOR_TEXT_PATH;
constexpr unsigned FILES = INDEX_FOR_IMAGE_NAME | INDEX_FOR_TRACE_FILE | INDEX_FOR_TEXT_FILE;
constexpr unsigned ENTRIES = INDEX_FOR_TRACE_ENTRY | INDEX_FOR_TRACE_PREFIX | INDEX_FOR_TRACE_POSTFIX |
                             INDEX_FOR_TEXT_ENTRY | INDEX_FOR_TRACE_ENTRY_PREFIX |
                             INDEX_FOR_TRACE_ENTRY_POSTFIX;

std::string cell(std::string_view text, const char *style = "")
{
    // Cells are placed by counting, so an empty one must still be written, or the following ones
    // would move a column to the left.
    if (text.empty())
        return "    <Cell/>\n";
    std::string escaped;
    // Names and help texts may hold characters such as < or &, which would break the XML if they
    // went in as they are. The style is put in unescaped: it is a ready attribute with its leading
    // blank.
    name_print_out(escaped, text, NAME_ESC_EXCELXML);
    return std::string("    <Cell") + style + "><Data ss:Type=\"String\">" + escaped + "</Data></Cell>\n";
}

void print_spreadsheet(FILE *file, const clv_index_list &list)
{
    // The row count includes the heading, hence one more than the entries: 10 variables give 11.
    // The fixed parts are passed as arguments and not as the format, so a percent sign in them
    // would do no harm.
    fprintf(file,
            "%s  <Table ss:ExpandedColumnCount=\"5\" ss:ExpandedRowCount=\"%zu\" x:FullColumns=\"1\""
            " x:FullRows=\"1\" ss:DefaultRowHeight=\"90\">\n%s",
            SHEET_HEAD, list.size() + 1, SHEET_COLUMNS);
    for (const clv_index_entry &entry : list) {
        // Room for three lines of 15, and 15 more for each line break in the help: three breaks
        // give 45 + 45 = 90. Lines that Excel wraps by itself are not counted. The sum has the
        // signed type of std::count, which is why it is printed with %td.
        auto height = 45 + 15 * std::count(entry.help.begin(), entry.help.end(), '\n');
        std::string row = cell(entry.var);
        for (unsigned uses : {PATHS, FILES, ENTRIES})
            row += cell(entry.wise & uses ? "X" : "");
        // Style s62 from SHEET_HEAD turns on wrapping, which makes the line breaks of the help
        // visible in its cell.
        row += cell(entry.help, " ss:StyleID=\"s62\"");
        fprintf(file, "   <Row ss:Height=\"%td\">\n%s   </Row>\n", height, row.c_str());
    }
    fputs(SHEET_TAIL, file);
}

} // namespace

void index_print_index_list(FILE *file, unsigned mode)
{
    clv_index_list list;
    clv_index_get_builtin_list(list);
    // Names are compared byte by byte, so capitals come before small letters.
    std::ranges::sort(list, {}, &clv_index_entry::var);
    if (mode & INDEX_PRINT_TABLE)
        print_table(file, list);
    if (mode & INDEX_PRINT_HELP)
        print_help(file, list);
    // An XML declaration must be the very first thing in a file. For a sheet that Excel can open,
    // this mode has to be the only one and the file still empty.
    if (mode & INDEX_PRINT_SPREADSHEET)
        print_spreadsheet(file, list);
}

void clv_index_list_print_var_docu(FILE *file, const clv_index_list &list, bool all)
{
    // In bits of index_wise: 0x600000 is the metadata set and the numbering order; 0x1e6300 adds
    // the capture path, finalize batch, multi-page PDF and name, job and page index, and the
    // combos for PDF metadata and numbering order.
    constexpr unsigned SPECIAL = 0x600000 | 0x1e6300;
    for (const clv_index_entry &entry : list) {
        // One special bit is enough to leave an entry out: wise 0x102, an image name that also
        // serves as capture path, appears only with `all`. Entries without var are passed over in
        // both cases.
        if (entry.var.empty() || (!all && entry.wise & SPECIAL))
            continue;
        fprintf(file,
                "--------------------------------------------------\nvariable:     %s\ndata_typ:     %s\n"
                "Variable for:\n",
                entry.var.c_str(), trans_id_str(DATA_TYPES, entry.data_typ, "none"));
        // Some uses have no text here, and printf must not get a null for %s. A variable with only
        // such uses, INDEX_FOR_DATE_TIME for instance, has nothing below "Variable for:".
        for (const index_use &use : USES)
            if (entry.wise & use.bit && use.use)
                fprintf(file, "              %s\n", use.use);
        // Ends with one blank line in either case: after a help text it takes two line breaks,
        // without one a single break.
        fprintf(file, "%s%s\n", entry.help.c_str(), entry.help.empty() ? "" : "\n");
    }
}
