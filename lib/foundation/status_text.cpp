/*
 * Turns a numeric result code into a severity and a text in the user's language. The texts sit in
 * one constant table sorted by code: find searches it, and status_get_str translates the English
 * text of the row and puts the code in where the text asks for it. A code outside the table still
 * gets a warning that shows its number, so whoever must tell known from unknown asks
 * status_has_text. clv_drx_scan_to_kvn_stat maps the steps of a scan onto codes of the same table,
 * and status_print_msg lists the table through status_get_str, in the current language.
 */
#include "foundation/status_text.h"

#include "foundation/lang.h"
#include "foundation/log.h"

#include <algorithm>
#include <iterator>

namespace
{

// One code with its English text. The text is both what status_get_str looks up in the
// translations and the pattern that decides how the code is put in.
struct status_row {
    unsigned code;
    // One of status_severity; status_print_msg uses it as an index, so a value outside 0 to 3
    // would read past its array of prefixes.
    int severity;
    const char *text; // with "%d" for the code; translated in the group "status"
};

// Keep the rows in ascending order with each code once: find does a binary search, and a misplaced
// row can hide itself or its neighbours without any error from the compiler. The English text is
// handed to the translation lookup as it stands, so a change of spelling here asks for a different
// entry there. Rows may share a text: 0 and 20008 are both "Ready", the first as a warning, the
// second as a message. A text with a % must either hold one integer conversion for the code or the
// symbol %ERROR_CODE%.
constexpr status_row status_rows[] = {
    // clang-format off
    {0, SEVERITY_WARNING, lang_dummy("", "status", "Ready")},
    {1, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Scanner in use")},
    {2, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Session ID invalid or expired")},
    {4, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Invalid password")},
    {5, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: PCI hardware")},
    {7, SEVERITY_ERROR, lang_dummy("", "status", "STOP button pressed")},
    {8, SEVERITY_ERROR, lang_dummy("", "status", "Press START button or insert document")},
    {9, SEVERITY_ERROR, lang_dummy("", "status", "Warm up -> retry")},
    {10, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Setting out of range")},
    {11, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Setting does not exist")},
    {12, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Invalid docsize")},
    {13, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: No scan")},
    {14, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Invalid colormode or resolution")},
    {15, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Invalid picking")},
    {16, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Paper in exit")},
    {17, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Paper in transport")},
    {18, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Paper jam")},
    {19, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Buffer overflow")},
    {20, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Mechanical error CCD")},
    {21, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Mechanical error focus")},
    {22, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Mechanical error mirror")},
    {23, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: CCD hardware")},
    {30, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: File format")},
    {33, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: No image available")},
    {40, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: No focus point found")},
    {44, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: White balance failed")},
    {144, SEVERITY_WARNING, lang_dummy("", "status", "Scanner Warning %05d: Light level is low")},
    {180, SEVERITY_WARNING, lang_dummy("", "status", "Scanner Warning %05d: Deskew failed")},
    {1002, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Missing IP address")},
    {1003, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: File open error or disk full")},
    {1005, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Disconnect scanner")},
    {1007, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Transfering preview")},
    {1008, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Transfering image")},
    {1009, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Get scan parameter")},
    {1012, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Network connection failed")},
    {1013, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Unknown host")},
    {1014, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP write")},
    {1015, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP read")},
    {1016, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Socket")},
    {1017, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP write time out")},
    {1018, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP Read time out")},
    {1019, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Invalid HTTP header")},
    {1020, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Write image file or disk full")},
    {1021, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Can't stat file")},
    {1022, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP write time out")},
    {1023, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: TCP/IP Read time out")},
    {1024, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Not enough memory")},
    {1032, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Contentype text required")},
    {1033, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Contentype text required")},
    {1034, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: page not found")},
    {1035, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Network connection timeout")},
    {1037, SEVERITY_ERROR, lang_dummy("", "status", "Scan interupted")},
    {1038, SEVERITY_WARNING, lang_dummy("", "status", "No session id")},
    {1039, SEVERITY_WARNING, lang_dummy("", "status", "API Error %05d: Missing content type")},
    {1040, SEVERITY_WARNING, lang_dummy("", "status", "API Warning %05d: No status line available")},
    {1041, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Url to long")},
    {1045, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Socket gracefully closed")},
    {1046, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Probably not a Dravex device")},
    {1050, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Tiff image > 4GB")},
    {1051, SEVERITY_WARNING, lang_dummy("", "status", "API Warning %05d: Tiff image > 4GB, truncated")},
    {1052, SEVERITY_WARNING, lang_dummy("", "status", "API Warning %05d: Jpeg image >= 65499 lines, truncated")},
    {1053, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Invalid Location, check your network")},
    {1054, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: Write image file or disk full")},
    {1057, SEVERITY_WARNING, lang_dummy("", "status", "API Error %05d: Currently not implementet.")},
    {1058, SEVERITY_ERROR, lang_dummy("", "status", "API Error %ERROR_CODE%:\nAn unexpected error has occurred! - The requested image could not be delivered! - You must rescan the last scanned  image!")},
    {1059, SEVERITY_ERROR, lang_dummy("", "status", "API Error %ERROR_CODE%:\nAn unexpected error has occurred! - The requested image could not be delivered! - You must rescan the last scanned  image!")},
    {1060, SEVERITY_ERROR, lang_dummy("", "status", "HTTP Error %05d: Not enough image data was received")},
    {1061, SEVERITY_ERROR, lang_dummy("", "status", "API Error %05d: This computer does not trust the scanner's certificate")},
    {1200, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Status %05d: Status OK")},
    {1201, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Status %05d: Created")},
    {1202, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Status %05d: accepted")},
    {1204, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: No content")},
    {1301, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Moved permanently")},
    {1302, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Moved temporarily")},
    {1304, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Not modified")},
    {1400, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Bad request")},
    {1401, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Unauthorized")},
    {1403, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Forbidden")},
    {1404, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Not found")},
    {1500, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Internal server error")},
    {1501, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Not implemented")},
    {1502, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Bad gateway")},
    {1503, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Service unavailable")},
    {1504, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Gateway Timeout")},
    {1505, SEVERITY_WARNING, lang_dummy("", "status", "HTTP Error %05d: Request Timeout")},
    {2000, SEVERITY_INFO, lang_dummy("", "status", "Scanner Info")},
    {2001, SEVERITY_WARNING, lang_dummy("", "status", "Scanner Warning")},
    {2002, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error")},
    {9997, SEVERITY_WARNING, lang_dummy("", "status", "Scanner Error %05d: Create time")},
    {9998, SEVERITY_WARNING, lang_dummy("", "status", "Scanner Error %05d: Create id")},
    {9999, SEVERITY_ERROR, lang_dummy("", "status", "Scanner Error %05d: Internal error")},
    {10001, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: ERROR")},
    {10002, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Not enough memory for request")},
    {10006, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Can't create config file")},
    {10007, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Open config file")},
    {10008, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: can't create scan dir")},
    {10009, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Not enough memory")},
    {10010, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Reload, image file not found")},
    {10011, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Can't get scanner info")},
    {10013, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: To much images. More than 65536")},
    {10014, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: can't create trace dir")},
    {10015, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Job file ist locked")},
    {10016, SEVERITY_ERROR, lang_dummy("", "status", "KVN Error %05d: Open job file")},
    {10017, SEVERITY_WARNING, lang_dummy("", "status", "KVN Warning %05d: Max images reached")},
    {10018, SEVERITY_WARNING, lang_dummy("", "status", "KVN Error %05d: Open finalize job file")},
    {10019, SEVERITY_WARNING, lang_dummy("", "status", "KVN Error %05d: Reading finalize job file")},
    {20001, SEVERITY_MESSAGE, lang_dummy("", "status", "Connect scanner")},
    {20002, SEVERITY_MESSAGE, lang_dummy("", "status", "Transfering preview")},
    {20003, SEVERITY_MESSAGE, lang_dummy("", "status", "Transfer preview finished")},
    {20004, SEVERITY_MESSAGE, lang_dummy("", "status", "Transfering image")},
    {20005, SEVERITY_MESSAGE, lang_dummy("", "status", "Transfer image finished")},
    {20006, SEVERITY_MESSAGE, lang_dummy("", "status", "ERROR: Transfer failed")},
    {20007, SEVERITY_MESSAGE, lang_dummy("", "status", "Transfer interrupted")},
    {20008, SEVERITY_MESSAGE, lang_dummy("", "status", "Ready")},
    {20009, SEVERITY_MESSAGE, lang_dummy("", "status", "Set scan parameter")},
    {20010, SEVERITY_MESSAGE, lang_dummy("", "status", "Start scan")},
    {20011, SEVERITY_MESSAGE, lang_dummy("", "status", "Disconnect scanner")},
    {20012, SEVERITY_MESSAGE, lang_dummy("", "status", "Press START button or insert document")},
    {20013, SEVERITY_MESSAGE, lang_dummy("", "status", "Get scan parameter")},
    {20014, SEVERITY_MESSAGE, lang_dummy("", "status", "Display preview image")},
    {20015, SEVERITY_MESSAGE, lang_dummy("", "status", "Display image")},
    {20016, SEVERITY_MESSAGE, lang_dummy("", "status", "Reload image")},
    {20017, SEVERITY_MESSAGE, lang_dummy("", "status", "Scan stopped")},
    {20018, SEVERITY_MESSAGE, lang_dummy("", "status", "Wait for rescan or delete. Press START button!")},
    {20019, SEVERITY_MESSAGE, lang_dummy("", "status", "Waiting batch wait time")},
    {20021, SEVERITY_MESSAGE, lang_dummy("", "status", "Batch delay %d")},
    {20022, SEVERITY_WARNING, lang_dummy("", "status", "Check preview %d")},
    {20023, SEVERITY_WARNING, lang_dummy("", "status", "Check image %d")},
    {20024, SEVERITY_WARNING, lang_dummy("", "status", "Scan %d")},
    {20025, SEVERITY_WARNING, lang_dummy("", "status", "Transfering thumbnail")},
    {20026, SEVERITY_WARNING, lang_dummy("", "status", "Transfer thumbnail finished")},
    {20027, SEVERITY_WARNING, lang_dummy("", "status", "Unknown status %d")},
    {20028, SEVERITY_WARNING, lang_dummy("", "status", "Check thumbnail %d")},
    {20029, SEVERITY_MESSAGE, lang_dummy("", "status", "Batch start delay %d")},
    {20030, SEVERITY_WARNING, lang_dummy("", "status", "Check parameter %d")},
    // clang-format on
};

// The row of a code, or null when the table has none. The pointer goes into the constant table, so
// it stays valid for the whole run and nobody frees it.
const status_row *find(unsigned code)
{
    // Stops at the first row whose code is not below the wanted one. For 3 that is the row of 4,
    // for 18 the row of 18 itself.
    const auto *row =
        std::lower_bound(std::begin(status_rows), std::end(status_rows), code,
                         [](const status_row &other, unsigned wanted) { return other.code < wanted; });
    // The end must be tested first, since a code above 20030 leaves row behind the last element.
    // The second test sorts out gaps: 3 arrives at the row of 4 and gives null.
    return row != std::end(status_rows) && row->code == code ? row : nullptr;
}

// Puts the code into a printf format: 18 in "Scanner Error %05d: Paper jam" gives "Scanner Error
// 00018: Paper jam". The format is a translated text, so a translation must keep the one integer
// conversion of the English text; a %s in its place would make snprintf take the number for a
// pointer. Results longer than 1023 characters are cut, not overrun.
std::string with_code(const char *format, unsigned code)
{
    char text[1024];
    snprintf(text, sizeof text, format, code);
    return text;
}

// The caller puts the seconds in.
bool is_delay(unsigned code) { return code == 20021 || code == 20029; }

} // namespace

// Chooses among four ways to make the text: a code without a row, a text with the symbol
// %ERROR_CODE%, a text that is returned as translated, and a text that gets the code through
// printf. The severity comes from the row and does not depend on the language.
status_text status_get_str(unsigned code)
{
    const status_row *row = find(code);
    // The pattern for unknown codes is translated in the same group as the rows. Code 3, for
    // example, becomes a warning with "Unknown status code 3" where the English wording is in use.
    if (!row)
        return {SEVERITY_WARNING, with_code(lang_get_string_fmt("status", "Unknown status code %d"), code)};
    const std::string text = row->text;
    // This has to come before the printf way. To snprintf, %ERROR_CODE% would begin with the
    // conversion %E, which expects a double that is not passed. Rows 1058 and 1059 are of this
    // kind, and their code goes in as plain digits, "1058", without the leading zeros that %05d
    // gives to short codes.
    if (text.find("%ERROR_CODE%") != std::string::npos)
        return {row->severity, lang_sym_get_str({{"ERROR_CODE", std::to_string(code)}}, "status", row->text)};
    const char *translated = lang_get_string_fmt("status", row->text);
    // The English text decides whether the code goes in, not the translation. Without a % the
    // translation is returned untouched and does not pass through snprintf and its limit of 1023
    // characters. The two delays also come back untouched: "Batch delay %d" keeps its %d, because
    // printing the code there would show 20021 as a number of seconds.
    return {row->severity,
            text.find('%') == std::string::npos || is_delay(code) ? translated : with_code(translated, code)};
}

// True for 0 as well, since "Ready" has a row. The text from status_get_str cannot answer this,
// because it is filled for unknown codes too.
bool status_has_text(unsigned code) { return find(code); }

// Writes in the order of the table, thus by ascending code. The two delay rows appear with their
// %d still in them, as no seconds are known here.
void status_print_msg(FILE *file)
{
    // The order follows the numbers of status_severity: 0 message, 1 error, 2 warning, 3 info. A
    // new severity needs its prefix at the same place. All four are nine characters long, which
    // keeps the codes below each other.
    static constexpr const char *severities[] = {"MESSAGE: ", "ERROR::  ", "WARNING: ", "INFO:    "};
    for (const status_row &row : status_rows) {
        const status_text status = status_get_str(row.code);
        // Ten places are enough for the largest 32-bit code, so the column holds. The text is an
        // argument and not the format, so a %d left in a delay row is printed as it is.
        fprintf(file, "KVN_MSG: %s%10u >%s<\n", severities[status.severity], row.code, status.text.c_str());
    }
}

// Translates a step into a code for status_get_str. Steps 0 and 1 give 0; a step without an entry
// gives 20027 and a line in the log.
unsigned clv_drx_scan_to_kvn_stat(int step)
{
    // Indexed by the step: 2 gives 20001, "Connect scanner", and the last one, 22, gives 20030. A
    // 0 marks a step without a code, as at 5, 16 and 17. Steps 14 and 15 share 20012.
    static constexpr unsigned codes[] = {0,     0,     20001, 20009, 20010, 0,     20025, 20026,
                                         20002, 20003, 20004, 20005, 20011, 20008, 20012, 20012,
                                         0,     0,     20028, 20022, 20023, 20024, 20030};
    constexpr unsigned unknown = 20027;
    // Answered before the lookup because their code really is 0, which below stands for an unknown
    // step and would be logged.
    if (step == 0 || step == 1)
        return 0;
    // Negative steps and those from 23 on get 0 like the gaps in the array, so one test covers
    // them all. The cast keeps the comparison between signed numbers.
    const unsigned code = step > 0 && step < static_cast<int>(std::size(codes)) ? codes[step] : 0;
    if (code)
        return code;
    // The number of the step goes only into the log; the returned 20027 no longer tells which step
    // it was.
    LogPrint(LOG_TIME, "clv_drx_scan_to_kvn_stat: unknown code %d\n", step);
    return unknown;
}
