#include "pdf_options.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>
#include <cstring>
#include <getopt.h>
#include <span>

namespace
{

enum value_kind { FLAG, TEXT, PATH, NUMBER, SECRET, WORD }; // a text may be empty

struct option_row {
    int id;
    const char *name;
    value_kind kind;
    const char *echo = "";      // for the log
    const char *otherwise = ""; // its value when it is missing or, of a flag, when it is there
};

constexpr option_row OPTIONS[] = {
    {OUTFILE, "outfile", PATH, "outfile:         >%s<\n"},
    {VERBOSE, "verbose", FLAG, "", "1"},
    {HASPDF, "haspdf", FLAG, "", "2"}, // as meta_target counts
    {HASXMP, "hasxmp", FLAG, "", "4"},
    {MAC, "mac", TEXT, "mac:             >%s<\n"},
    {TITLE, "title", TEXT, "title:           >%s<\n", "Scanned Image"},
    {HELP, "help", FLAG, "", "1"},
    {SERIAL, "serial", TEXT, "serial:          >%s<\n", "01234567890"},
    {DEVICENAME, "devicename", TEXT, "devicename:      >%s<\n", "devicename"},
    {AUTHOR, "author", TEXT, "author:          >%s<\n", "Dravex Technology"},
    {SUBJECT, "subject", TEXT, "subject:         >%s<\n", "DRX Scanner Output"},
    {RIGHTS, "rights", TEXT, "rights:          >%s<\n", "None"},
    {VERSION, "version", TEXT, "version:         >%s<\n", "1.01"},
    {KEYWORDS, "keywords", TEXT, "keywords:        >%s<\n", "DRX, Scan, Image, KVN"},
    {WEBSTATEMENT, "webstatement", TEXT, "webstatement:    >%s<\n", "www.dravex.example"},
    {MARKER, "marker", TEXT, "marker:          >%s<\n", "Unknown"},
    {PROFILE, "profile", PATH, "profile:         >%s<\n"},
    {IMAGES, "images", PATH, "images:          >%s<\n"},
    {INFOS, "infos", PATH, "infos:           >%s<\n"},
    {SPECIAL, "special", PATH, "special:         >%s<\n"},
    {CAPTUREPATH, "capturepath", PATH, "capturepath:     >%s<\n"},
    {CAPTUREPATH_TMP, "capturepath-tmp", PATH, "capturepath_tmp: >%s<\n"},
    {PARAMETERFILE, "parameterfile", PATH, "parameterfile:   >%s<\n"},
    {STATUS_FILE, "status-file", TEXT, "status_file:     >%s<\n"},
    {TOTAL, "total", NUMBER, "total:           >%d<\n"},
    {XMP_FILE, "xmp-file", PATH, "xmp_file:        >%s<\n"},
    {COMPR, "compr", WORD},
    {RESAMPLE, "resample", WORD},
    {IMAGE_MAGICK, "image-magick", PATH},
    {PORTABLE_SIGNER + SIGNER_JAR, "portable-signer", TEXT, "portable_signer:            >%s<\n"},
    {PORTABLE_SIGNER + SIGNER_KEY_FILE, "portable-signer-file", TEXT, "portable_signer_file:       >%s<\n"},
    {PORTABLE_SIGNER + SIGNER_ACTIVE, "portable-signer-active", NUMBER, "portable_signer_active      >%d<\n"},
    {PORTABLE_SIGNER + SIGNER_PASSWORD, "portable-signer-passwd", SECRET, "portable_signer_passwd:     \n"},
    {PORTABLE_SIGNER + SIGNER_JAVA, "portable-signer-javaw-path", TEXT, "portable_signer_javaw_path  >%s<\n"},
    {PORTABLE_SIGNER + SIGNER_PAR_FILE, "portable-signer-par-file", TEXT, "portable_signer_par_file  >%s<\n"},
    {JSIGN_PDF + SIGNER_JAR, "jsign-pdf", TEXT, "jsign_pdf:            >%s<\n"},
    {JSIGN_PDF + SIGNER_KEY_FILE, "jsign-pdf-file", TEXT, "jsign_pdf_file:       >%s<\n"},
    {JSIGN_PDF + SIGNER_ACTIVE, "jsign-pdf-active", NUMBER, "jsign_pdf_active      >%d<\n"},
    {JSIGN_PDF + SIGNER_PASSWORD, "jsign-pdf-passwd", SECRET, "jsign_pdf_passwd:     \n"},
    {JSIGN_PDF + SIGNER_JAVA, "jsign-pdf-javaw-path", TEXT, "jsign_pdf_javaw_path  >%s<\n"},
    {JSIGN_PDF + SIGNER_PAR_FILE, "jsign-pdf-par-file", TEXT, "jsign_pdf_par_file  >%s<\n"},
    {TMP_PATH, "tmp-path", PATH, "tmp_path         >%s<\n"},
    {DESCRIPTION, "description", TEXT, "description:     >%s<\n"},
    {COPYRIGHT, "copyright", TEXT, "copyright:       >%s<\n"},
};
static_assert(std::size(OPTIONS) == PDF_OPTIONS && OPTIONS[TMP_PATH].id == TMP_PATH &&
              OPTIONS[JSIGN_PDF].id == JSIGN_PDF && OPTIONS[TOTAL].id == TOTAL);

constexpr int METADATA[] = {AUTHOR,  TITLE,  SERIAL,   DEVICENAME,   VERSION,
                            SUBJECT, RIGHTS, KEYWORDS, WEBSTATEMENT, MARKER};

// Who gives one of these wants it in the document, also where no option says in which form.
constexpr int TOLD[] = {TITLE,  AUTHOR,    SUBJECT,      DESCRIPTION, KEYWORDS,
                        RIGHTS, COPYRIGHT, WEBSTATEMENT, MARKER};

bool is_number(std::string_view text)
{
    return !text.empty() && text.size() < 10 && text.find_first_not_of("0123456789") == text.npos;
}

// Whether the option can have such a value.
bool suits(const option_row &row, std::string_view value)
{
    switch (row.kind) {
    case PATH: return !value.empty();
    case NUMBER: return is_number(value);
    case WORD:
        if (row.id == RESAMPLE)
            return is_number(value) || value == "orginal" || value == "original";
        return value == "on" ||
               std::ranges::any_of(std::initializer_list<const char *>{"of", "no", "0", "yes", "1"},
                                   [&](const char *word) { return value.starts_with(word); });
    default: return true;
    }
}

void take(const option_row &row, char *value, pdf_options &options, std::string &echo)
{
    if (row.kind != FLAG && !suits(row, value)) {
        fprintf(stderr, "pdfassemble: ERROR: -%s cannot be >%s<\n", row.name, value);
        options.understood = false;
        return;
    }
    std::string &text = options[row.id];
    switch (row.kind) {
    case FLAG: text = row.otherwise; break;
    case WORD:
        if (row.id == COMPR)
            text = value[0] == 'y' || value[0] == '1' || strcmp(value, "on") == 0 ? "1" : "";
        else
            text = value; // "orginal" is no number, and so 0
        break;
    case TEXT:
    case PATH:
        text = value;
        echo += clv_strdup_printf(row.echo, value);
        break;
    case NUMBER:
        text = value;
        echo += clv_strdup_printf(row.echo, atoi(value));
        break;
    case SECRET:
        text = value;
        echo += row.echo;
        explicit_bzero(value, strlen(value)); // every user of this computer can read our arguments
        break;
    }
    if (row.id == XMP_FILE)
        options[HASXMP].clear();
}

// ---- parameter files ----

struct parameter {
    const char *key;
    int option;
    KVN_CFG_TYP type = KVN_CFG_TYP_STRING;
    int otherwise = 0; // of an int
};

constexpr parameter METADATA_PARAMETERS[] = {
    {"PdfassemblePar.author", AUTHOR},     {"PdfassemblePar.title", TITLE},
    {"PdfassemblePar.subject", SUBJECT},   {"PdfassemblePar.marker", MARKER},
    {"PdfassemblePar.rights", RIGHTS},     {"PdfassemblePar.webstatement", WEBSTATEMENT},
    {"PdfassemblePar.keywords", KEYWORDS}, {"PdfassemblePar.hasxmp", HASXMP, KVN_CFG_TYP_INT, 4},
};
constexpr parameter PORTABLE_SIGNER_PARAMETERS[] = {
    {"PortableSigner.portable_signer_active", PORTABLE_SIGNER + SIGNER_ACTIVE, KVN_CFG_TYP_INT},
    {"PortableSigner.portable_signer_javaw_path", PORTABLE_SIGNER + SIGNER_JAVA},
    {"PortableSigner.portable_signer", PORTABLE_SIGNER + SIGNER_JAR},
    {"PortableSigner.portable_signer_file", PORTABLE_SIGNER + SIGNER_KEY_FILE},
    {"PortableSigner.portable_signer_passwd", PORTABLE_SIGNER + SIGNER_PASSWORD, KVN_CFG_TYP_CRYPT},
};
constexpr parameter JSIGN_PDF_PARAMETERS[] = {
    {"JSignPDF.jsign_pdf_active", JSIGN_PDF + SIGNER_ACTIVE, KVN_CFG_TYP_INT},
    {"JSignPDF.jsign_pdf_javaw_path", JSIGN_PDF + SIGNER_JAVA},
    {"JSignPDF.jsign_pdf", JSIGN_PDF + SIGNER_JAR},
    {"JSignPDF.jsign_pdf_file", JSIGN_PDF + SIGNER_KEY_FILE},
    {"JSignPDF.jsign_pdf_passwd", JSIGN_PDF + SIGNER_PASSWORD, KVN_CFG_TYP_CRYPT},
};

// Sets all these options, to nothing where the file has no such key. False: the file cannot be read.
bool read_parameters(const std::string &path, std::span<const parameter> parameters, pdf_options &options)
{
    auto file = kvn_cfg_read(path.c_str());
    if (!file)
        return false;
    for (const parameter &row : parameters)
        switch (row.type) {
        case KVN_CFG_TYP_INT:
            options[row.option] = std::to_string(kvn_cfg_id_get_int(file->root, row.key, row.otherwise));
            break;
        case KVN_CFG_TYP_CRYPT:
            options[row.option] = kvn_cfg_id_get_crypt(file->root, row.key, nullptr);
            break;
        default: options[row.option] = kvn_cfg_id_get_str(file->root, row.key, nullptr);
        }
    return true;
}

} // namespace

pdf_options read_options(int argc, char **argv, std::string &echo)
{
    std::vector<option> names;
    for (const option_row &row : OPTIONS)
        names.push_back({row.name, row.kind == FLAG ? no_argument : required_argument, nullptr, row.id});
    names.push_back({"h", no_argument, nullptr, HELP}); // which would be short for several
    names.push_back({});
    unsetenv("POSIXLY_CORRECT"); // pages may stand before options

    pdf_options options;
    for (int id; (id = getopt_long_only(argc, argv, "", names.data(), nullptr)) != -1;)
        if (id < PDF_OPTIONS)
            take(OPTIONS[id], optarg, options, echo);
        else // getopt has said what
            options.understood = false;
    options.pages.assign(argv + std::min(optind, argc), argv + argc);
    const bool is_told = std::ranges::any_of(TOLD, [&](int id) { return !options[id].empty(); });
    if (is_told && (options[HASPDF] + options[HASXMP] + options[XMP_FILE] + options[PARAMETERFILE]).empty()) {
        options[HASPDF] = OPTIONS[HASPDF].otherwise;
        options[HASXMP] = OPTIONS[HASXMP].otherwise;
    }
    return options;
}

std::string usage()
{
    return clv_strdup_printf(
        "pdfassemble: usage\n"
        "\n"
        "Builds a PDF document of scanned pages, with metadata, and has it signed.\n"
        "\n"
        "Example:\n"
        "--------\n"
        "pdfassemble -outfile letter.pdf page-1.jpg page-2.tif\n"
        "\n"
        "-outfile filename    -  the document; - is standard output\n"
        "-hasxmp, -haspdf     -  with metadata in one of its two forms only\n"
        "-compr yes|no        -  pages are compressed\n"
        "-resample dpi        -  pages get so many dots per inch\n"
        "\n"
        "Metadata:\n"
        "---------\n"
        "-title string        -  Title (default>%s<)\n"
        "-serial string       -  Serial number (default >%s<)\n"
        "-version string      -  Firmware version (default >%s<)\n"
        "-marker string       -  Copyright flag (default >%s<)\n"
        "-devicename string   -  Name of the scanner (default >%s<).\n"
        "                        For Creator and CreatorTool\n"
        "-author string       -  Author (default >%s<)\n"
        "-subject string      -  Subject (default >%s<)\n"
        "-description string  -  Description, in place of the subject\n"
        "-rights string       -  Rights (default >%s<)\n"
        "-copyright string    -  Terms of use\n"
        "-keywords string     -  Keywords (default >%s<)\n"
        "-webstatement string -  Address without http:// (default >%s<)\n"
        "\n"
        "-parameterfile file  -  settings file with the metadata\n"
        "-xmp-file file       -  ready XMP packet, in place of the metadata\n"
        "\n"
        "-profile filename    -  ICC profile for pages that have none of their own\n"
        "\n"
        "Pages of a job:\n"
        "---------------\n"
        "-capturepath path    -  its capture folder: pages are names in it\n"
        "-images folder       -  or in this folder of it\n"
        "-infos folder        -  where it has the info files of its pages\n"
        "-capturepath-tmp path - its temporary capture folder: \"recover\" is looked up\n"
        "                        first, and the XMP packet lies there\n",
        OPTIONS[TITLE].otherwise, OPTIONS[SERIAL].otherwise, OPTIONS[VERSION].otherwise,
        OPTIONS[MARKER].otherwise, OPTIONS[DEVICENAME].otherwise, OPTIONS[AUTHOR].otherwise,
        OPTIONS[SUBJECT].otherwise, OPTIONS[RIGHTS].otherwise, OPTIONS[KEYWORDS].otherwise,
        OPTIONS[WEBSTATEMENT].otherwise);
}

bool complete_metadata(pdf_options &options)
{
    const std::string &file = options[PARAMETERFILE];
    if (!file.empty() && !read_parameters(file, METADATA_PARAMETERS, options)) {
        LogPrint(0, "pdfassemble: ERROR: no parameter file >%s<\n", file.c_str());
        return false;
    }
    for (int id : METADATA) {
        if (options[id].empty())
            options[id] = OPTIONS[id].otherwise;
        LogPrint(0, "%-15s>%s<\n", OPTIONS[id].name, options[id].c_str());
    }
    return true;
}

bool read_signer_files(pdf_options &options)
{
    const struct {
        int signer;
        std::span<const parameter> parameters;
    } signers[] = {{PORTABLE_SIGNER, PORTABLE_SIGNER_PARAMETERS}, {JSIGN_PDF, JSIGN_PDF_PARAMETERS}};
    for (const auto &row : signers) {
        const std::string &path = options[row.signer + SIGNER_PAR_FILE];
        if (clv_exists(path.c_str()) && !read_parameters(path, row.parameters, options)) {
            LogPrint(0, "pdfassemble: ERROR: open file >%s<\n", path.c_str());
            return false;
        }
    }
    return true;
}
