#include "editors/clv_function_name.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/name_compile.h"

#include <algorithm>

namespace
{

struct clv_function_name {
    explicit clv_function_name(GtkWidget *self);
    function_name_error error_of(const std::string &name) const;

    std::shared_ptr<const clv_index_list> variables;
    std::vector<std::string> counters;
    std::string own_name;
    GtkListStore *offered = gtk_list_store_new(1, G_TYPE_STRING);
    function_name_error error = FUNCTION_NAME_OK;
    char illegal = 0;
};

clv_function_name::clv_function_name(GtkWidget *self)
{
    GtkEntryCompletion *completion = gtk_entry_completion_new();
    gtk_entry_completion_set_model(completion, GTK_TREE_MODEL(offered));
    gtk_entry_completion_set_text_column(completion, 0);
    gtk_entry_set_completion(GTK_ENTRY(self), completion);
    g_object_unref(offered);
    g_object_unref(completion);
    on_signal(self, "changed", [this, self] {
        const std::string name = gtk_entry_get_text(GTK_ENTRY(self));
        illegal = name_check_illegal_char(name);
        error = error_of(name);
        g_signal_emit_by_name(self, "function-name-changed");
    });
}

function_name_error clv_function_name::error_of(const std::string &name) const
{
    if (illegal)
        return FUNCTION_NAME_ILLEGAL;
    const bool is_own = !own_name.empty() && clv_str_same(name, own_name);
    if (variables && !is_own && index_list_search_entry_by_id(*variables, name, ~0u))
        return FUNCTION_NAME_DEFINED;
    if (name_check_reserved_word(name))
        return FUNCTION_NAME_RESERVED;
    return std::ranges::find(counters, name) != counters.end() ? FUNCTION_NAME_COUNTER : FUNCTION_NAME_OK;
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("function-name-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_function_name &self_of(GtkWidget *entry) { return members<clv_function_name>(entry); }

} // namespace

GType clv_function_name_get_type()
{
    static const GType type = widget_class<clv_function_name>("ClvFunctionName", GTK_TYPE_ENTRY, add_signal);
    return type;
}

GtkWidget *clv_function_name_new() { return widget_new(clv_function_name_get_type()); }

void clv_function_name_set_index_list(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables)
{
    self_of(entry).variables = std::move(variables);
}

void clv_function_name_set_counter_list(GtkWidget *entry, std::vector<std::string> counters)
{
    self_of(entry).counters = std::move(counters);
}

void clv_function_name_set_completion(GtkWidget *entry, bool on)
{
    const clv_function_name &self = self_of(entry);
    gtk_list_store_clear(self.offered);
    for (const std::string &counter : self.counters)
        if (on && !counter.empty())
            gtk_list_store_insert_with_values(self.offered, nullptr, -1, 0, counter.c_str(), -1);
}

void clv_function_name_set_own_name(GtkWidget *entry, std::string name)
{
    self_of(entry).own_name = std::move(name);
}

function_name_error clv_function_name_get_error(GtkWidget *entry) { return self_of(entry).error; }

std::string clv_function_name_get_error_text(GtkWidget *entry)
{
    switch (self_of(entry).error) {
    case FUNCTION_NAME_OK: return "";
    case FUNCTION_NAME_RESERVED: return lang_get_string("function-name", "ERROR: Reserved word");
    case FUNCTION_NAME_ILLEGAL:
        return clv_strdup_printf("%s ->%c<-", lang_get_string("function-name", "ERROR: Illegal character"),
                                 self_of(entry).illegal);
    case FUNCTION_NAME_DEFINED:
    case FUNCTION_NAME_COUNTER: return lang_get_string("function-name", "ERROR: Variable already defined");
    }
    return "";
}
