#include "foundation/hide_secrets.h"

#include <gtest/gtest.h>

TEST(hide_secrets, no_password_leaves_the_house)
{
    const struct {
        const char *text, *hidden;
    } lines[] = {
        {"  string Password  \"geheim\"", "  string Password  ***"},
        {"  string \"proxy_password\"  \"ge\\\"heim\" ", "  string \"proxy_password\"  *** "},
        {"  crypt jsign  \"6f0a\"", "  crypt jsign  ***"},
        {"  crypt \"my key\"  \"6f0a\"", "  crypt \"my key\"  ***"},
        {"java -jar x.jar -ownerpasswd geheim a.pdf", "java -jar x.jar -ownerpasswd *** a.pdf"},
        {"java -jar JSignPdf.jar -ksf key.p12 -ksp geheim", "java -jar JSignPdf.jar -ksf key.p12 -ksp ***"},
        {"login?user=a&passwd=geheim&page=1", "login?user=a&passwd=***&page=1"},
        {"set: passwd: a, secret: b", "set: passwd: ***, secret: ***"},
        {"drx_open: password >ge<heim<", "drx_open: password >***<"},
        {"proxy http://me:geheim@proxy:3128/", "proxy http://***@proxy:3128/"},
        {"ERROR 12: Invalid password", "ERROR 12: Invalid password"},
        {"the password is wrong", "the password is wrong"},
        {"string Name  \"Shipyard 1954\"", "string Name  \"Shipyard 1954\""},
        {"", ""},
        // What commands of a job are given, as its files and its log have them
        {"call \"o.pdf\" \"pdfassemble -jsign-pdf-passwd \\\"my secret\\\" 0001\"",
         "call \"o.pdf\" \"pdfassemble -jsign-pdf-passwd *** 0001\""},
        {"prg=\"pdfassemble\" parh=\"-jsign-pdf-passwd\" parh=\"secret\" par=\"0001\"",
         "prg=\"pdfassemble\" parh=\"-jsign-pdf-passwd\" parh=*** par=\"0001\""},
        {"exec call >pdfassemble< >-jsign-pdf-passwd< >my secret< >0001<",
         "exec call >pdfassemble< >-jsign-pdf-passwd< >***< >0001<"},
        {"exec call >convert< >/top-secret< >/a<", "exec call >convert< >/top-secret< >/a<"},
    };
    for (const auto &row : lines)
        EXPECT_EQ(hide_secrets().line(row.text), row.hidden);

    hide_secrets settings;
    settings.line("  crypt long  \"6f0a\"");
    EXPECT_EQ(settings.line("              \"77b1\""), "              ***");
    EXPECT_EQ(settings.line("  string next  \"a\""), "  string next  \"a\"");
}
