#include "parameters/drx_par_xmp.h"

#include "foundation/lex_buf.h"
#include "foundation/meta_data.h"
#include "scanner/drx_info.h"
#include "parameters/drx_par_str.h"

namespace
{

std::string element_name(std::string name)
{
    for (char &c : name)
        if (!lex_is(static_cast<unsigned char>(c), LEX_WORD | LEX_POINT) && c != '-')
            c = '_';
    bool is_start = !name.empty() && lex_is(static_cast<unsigned char>(name[0]), LEX_WORD_START);
    return is_start ? name : "_" + name;
}

std::string element(const std::string &name, const std::string &value)
{
    return "    <" + name + ">" + meta_data_xml_escape(value) + "</" + name + ">\n";
}

std::string elements(const char *settings, const char *prefix)
{
    std::string text;
    for (const auto &[name, value] : drx_gen_par_list_from_str(settings))
        text += element(prefix + element_name(name), value);
    return text;
}

} // namespace

std::string drx_par_str_xmp_name_space(const char *settings, const drx_scanner_info *scanner,
                                       const char *name_space)
{
    std::string text = "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
                       "  <rdf:Description xmlns:drx=\"" +
                       meta_data_xml_escape(name_space) + "\" rdf:about=\"\">\n";
    if (scanner && !scanner->firmware_version.empty())
        text += element("drx:FirmwareVersion", scanner->firmware_version);
    if (scanner && !scanner->hostname.empty())
        text += element("drx:serial", scanner->hostname);
    if (scanner && !scanner->model.empty())
        text += element("drx:model", scanner->model);
    return text + elements(settings, "drx:") + "  </rdf:Description>\n  </rdf:RDF>\n";
}

std::string drx_par_str_to_xml(const char *settings)
{
    return elements(settings ? settings : "drx_xml:NoSettingsAvailable", "");
}
