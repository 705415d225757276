#include "pdf_options.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <cstring>
#include <getopt.h>
#include <span>

namespace
{

enum value_kind { FLAG, TEXT, NUMBER, SECRET, WORD };

struct option_row {
    int id;
    const char *name;
    value_kind kind;
    const char *echo = "";      // for the log
    const char *otherwise = ""; // its value when it is missing or, of a flag, when it is there
};

constexpr option_row OPTIONS[] = {
    {OUTFILE, "outfile", TEXT, "outfile:         >%s<\n"},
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
    {PROFILE, "profile", TEXT, "profile:         >%s<\n"},
    {IMAGES, "images", TEXT, "images:          >%s<\n"},
    {INFOS, "infos", TEXT, "infos:           >%s<\n"},
    {SPECIAL, "special", TEXT, "special:         >%s<\n"},
    {CAPTUREPATH, "capturepath", TEXT, "capturepath:     >%s<\n"},
    {CAPTUREPATH_TMP, "capturepath-tmp", TEXT, "capturepath_tmp: >%s<\n"},
    {PARAMETERFILE, "parameterfile", TEXT, "parameterfile:   >%s<\n"},
    {STATUS_FILE, "status-file", TEXT, "status_file:     >%s<\n"},
    {TOTAL, "total", NUMBER, "total:           >%d<\n"},
    {XMP_FILE, "xmp-file", TEXT, "xmp_file:        >%s<\n"},
    {COMPR, "compr", WORD},
    {RESAMPLE, "resample", WORD},
    {IMAGE_MAGICK, "image-magick", TEXT},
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
    {TMP_PATH, "tmp-path", TEXT, "tmp_path         >%s<\n"},
};
static_assert(std::size(OPTIONS) == PDF_OPTIONS && OPTIONS[TMP_PATH].id == TMP_PATH &&
              OPTIONS[JSIGN_PDF].id == JSIGN_PDF && OPTIONS[TOTAL].id == TOTAL);

constexpr int METADATA[] = {AUTHOR,  TITLE,  SERIAL,   DEVICENAME,   VERSION,
                            SUBJECT, RIGHTS, KEYWORDS, WEBSTATEMENT, MARKER};

// "off", "no" and so on; any other word changes nothing.
void read_compr(std::string_view word, std::string &compr)
{
    if (word.starts_with("of") || word.starts_with("no") || word.starts_with("0"))
        compr.clear();
    else if (word == "on" || word.starts_with("yes") || word.starts_with("1"))
        compr = "1";
}

void take(const option_row &row, char *value, pdf_options &options, std::string &echo)
{
    std::string &text = options[row.id];
    switch (row.kind) {
    case FLAG: text = row.otherwise; break;
    case WORD:
        if (row.id == COMPR)
            read_compr(value, text);
        else
            text = value; // "orginal" is no number, and so 0
        break;
    case TEXT:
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
        if (id < PDF_OPTIONS) // anything else getopt has complained about
            take(OPTIONS[id], optarg, options, echo);
    options.pages.assign(argv + std::min(optind, argc), argv + argc);
    return options;
}

std::string usage()
{
    return clv_strdup_printf("pdfassemble: usage\n"
                             "\n"
                             "Builds a PDF document of scanned pages, with metadata, and has it signed.\n"
                             "\n"
                             "Example:\n"
                             "--------\n"
                             "pdfassemble -capturepath c:/Dravex 6.00/capture/$(job_id) "
                             "-capturepath_tmp c:/Dravex 6.00/tmp/$(job_id) "
                             "-images images -info info $(image_id) -outfile out.pdf\n"
                             "\n"
                             "-outfile filename    -  default is stdout\n"
                             "-hasxmp              -  hasxmp yes\n"
                             "-mac 001122334455    -  Mac address fuer die uuid\n"
                             "\n"
                             "XMP Metadaten:\n"
                             "--------------\n"
                             "-title string        -  Title (default>%s<)\n"
                             "-serial string       -  Serien nummer (default >%s<)\n"
                             "-version string      -  Firmware version (default >%s<)\n"
                             "-marker string       -  Copyright flag (default >%s<)\n"
                             "-devicename string   -  Devicename des scanners (default >%s<).\n"
                             "                        Fuer Creator und Creatortool\n"
                             "-author string       -  Author (default >%s<)\n"
                             "-subject string      -  Subject (default >%s<)\n"
                             "-rights string       -  Rights (default >%s<)\n"
                             "-keywords string     -  Keywords (default >%s<)\n"
                             "-webstatement string -  Url ohne http:// (default >%s<)\n"
                             "\n"
                             "-profile filename    -  Iccprofile (default (NULL))\n"
                             "-capturepath path    -  $(capturepath)/$(images)/$(image_file)\n"
                             "-capturepath_tmp     -  $(capturepath_tmp)/recover/$(image_file)\n"
                             "-images imagedir     -  $(capturepath)/$(images)/$(image_file)\n"
                             "-infos  infodir      -  $(capturepath)/$(infos)/$(image_file)\n"
                             "-parameterfile file  -  $(job)/$(parameterfile)\n"
                             "-xmp-file file       -  Ersetzt das Parameter file\n",
                             OPTIONS[TITLE].otherwise, OPTIONS[SERIAL].otherwise, OPTIONS[VERSION].otherwise,
                             OPTIONS[MARKER].otherwise, OPTIONS[DEVICENAME].otherwise,
                             OPTIONS[AUTHOR].otherwise, OPTIONS[SUBJECT].otherwise, OPTIONS[RIGHTS].otherwise,
                             OPTIONS[KEYWORDS].otherwise, OPTIONS[WEBSTATEMENT].otherwise);
}

void complete_metadata(pdf_options &options)
{
    const std::string &file = options[PARAMETERFILE];
    if (!file.empty() && !read_parameters(file, METADATA_PARAMETERS, options))
        LogPrint(0, "pdfassemble: no parameter file >%s<\n", file.c_str());
    for (int id : METADATA) {
        if (options[id].empty())
            options[id] = OPTIONS[id].otherwise;
        LogPrint(0, "%-15s>%s<\n", OPTIONS[id].name, options[id].c_str());
    }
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
