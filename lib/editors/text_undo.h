#pragma once

#include <gtk/gtk.h>

#include <string>
#include <vector>

// Takes back what the user did in a text view: Ctrl+Z, and Ctrl+Shift+Z or Ctrl+Y to do it again, also in the
// context menu. A word that was typed goes at once. When the program changes the text, the history ends.
class text_undo
{
public:
    explicit text_undo(GtkTextView *view); // lives as long as the view
    text_undo(const text_undo &) = delete;
    text_undo &operator=(const text_undo &) = delete;

    void undo();
    void redo();

private:
    struct edit {
        bool insert; // else the text was deleted
        int at;      // in characters
        std::string text;
    };
    void record(edit done);
    void change(const edit &wanted, bool insert);

    GtkTextView *view_;
    GtkTextBuffer *buffer_;
    std::vector<std::vector<edit>> actions_; // of the user, the first first
    size_t done_ = 0;                        // those behind it have been taken back
    bool by_user_ = false, begins_ = false, undoing_ = false;
};
