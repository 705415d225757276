/*
 * Builds text from a time by copying the format and handing the letter after each % to field,
 * which takes names from fixed English tables because those of strftime follow the locale.
 */
#include "foundation/sprintf_date.h"

#include "foundation/clv_str.h"

#include <ctime>

// "Oktober" stands in the names of files that users have kept for years.
static constexpr const char *MONTHS[] = {"January",   "February", "March",    "April",
                                         "May",       "June",     "July",     "August",
                                         "September", "Oktober",  "November", "December"};
static constexpr const char *DAYS[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                       "Thursday", "Friday", "Saturday"};

static std::string field(char conversion, const tm &day)
{
    auto two_digits = [](int number) { return clv_strdup_printf("%02d", number); };
    switch (conversion) {
    case 'A': return DAYS[day.tm_wday];
    case 'B': return MONTHS[day.tm_mon];
    case 'H': return two_digits(day.tm_hour);
    // 15 gives 03, and 12 stays 12.
    case 'I': return two_digits(day.tm_hour > 12 ? day.tm_hour - 12 : day.tm_hour);
    case 'M': return two_digits(day.tm_min);
    case 'S': return two_digits(day.tm_sec);
    case 'Y': return std::to_string(day.tm_year + 1900L);
    case 'd': return two_digits(day.tm_mday);
    // tm_mon starts at 0, which suits MONTHS as an index, but a written month starts at 1.
    case 'm': return two_digits(day.tm_mon + 1);
    case 's': return std::to_string(day.tm_sec);
    case 'u': return std::to_string(day.tm_wday == 0 ? 7 : day.tm_wday);
    // Even %% ends here and adds nothing to the text.
    default: return {};
    }
}

std::string sprintf_date(std::string_view format, int64_t time)
{
    tm day = {};
    localtime_r(&time, &day);
    std::string text;
    // A % takes the next character with it; one at the very end is dropped.
    for (size_t i = 0; i < format.size(); ++i)
        if (format[i] != '%')
            text += format[i];
        else if (++i < format.size())
            text += field(format[i], day);
    return text;
}
