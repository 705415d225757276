#pragma once

#include "scanner/drx_encode.h"
#include "script-widgets/scr_img_rows.h"
#include "script/script_signal.h"

#include <algorithm>
#include <utility>
#include <vector>

// Stands in for the image manager: the images of a job, one of them on the screen.
class image_manager
{
public:
    explicit image_manager(std::vector<std::pair<int, std::string>> job) : images(std::move(job))
    {
        on("signal-img-mng-intern-get", [this](const script_signal_call &call) {
            if (call.result && at < images.size())
                *call.result =
                    drx_encode_querry_fmt_strdup('&', {{"image_list_pos", number(images[at].first)},
                                                       {"image_pos", number(at + 1)},
                                                       {"image_name", images[at].second}});
        });
        on("signal-img-mng-goto-image", [this](const script_signal_call &call) {
            show(place(call.record.get<img_select_entry>()->list_pos));
        });
        on("signal-img-mng-move-pos1", [this](const script_signal_call &) { show(0); });
        on("signal-img-mng-move-end", [this](const script_signal_call &) { show(images.size() - 1); });
        on("signal-img-mng-image-back", [this](const script_signal_call &) { show(at ? at - 1 : 0); });
        on("signal-img-mng-image-forward",
           [this](const script_signal_call &) { show(std::min(at + 1, images.size() - 1)); });
        on("signal-img-mng-intern-exec-move-list", [this](const script_signal_call &call) {
            if (closes)
                gtk_widget_destroy(closes);
            if (!busy && !gives_up)
                move(std::exchange(*call.record.get<scr_img_select_list>(), {}));
            return gives_up ? SIGNAL_GIVEN_UP : 0;
        });
    }
    ~image_manager() { kvn_script_signal_rem_obj(this); }
    image_manager(const image_manager &) = delete;
    image_manager &operator=(const image_manager &) = delete;

    void remove(size_t image)
    {
        tell(5, image);
        images.erase(images.begin() + static_cast<long>(image));
    }
    void show(size_t image)
    {
        at = image;
        tell(4, at);
    }
    void open()
    {
        for (size_t i = 0; i < images.size(); ++i)
            tell(3, i);
        show(0);
    }
    std::string order() const
    {
        std::string names;
        for (const auto &image : images)
            names += (names.empty() ? "" : " ") + image.second;
        return names;
    }
    const std::string &shown() const { return images.at(at).second; }

    std::vector<std::pair<int, std::string>> images; // list position and name
    size_t at = 0;
    bool busy = false, gives_up = false;
    GtkWidget *closes = nullptr; // a window that goes before the images are moved
    scr_img_select_list moved;

private:
    static std::string number(size_t value) { return std::to_string(value); }
    template <class action>
    void on(const char *signal, action act)
    {
        kvn_script_signal_add(nullptr, this, nullptr, signal, [act](const script_signal_call &call) -> int {
            if constexpr (std::is_same_v<decltype(act(call)), int>)
                return act(call);
            act(call);
            return 0;
        });
    }
    void tell(int command, size_t image) const
    {
        kvn_script_signal_send("signal-intern-img-mng-changed",
                               drx_encode_querry_fmt_strdup('&', {{"cmd", number(command)},
                                                                  {"pos_list", number(images[image].first)},
                                                                  {"pos_image", number(image + 1)},
                                                                  {"image_name", images[image].second}})
                                   .c_str());
    }
    size_t place(int list_pos) const
    {
        return std::ranges::find(images, list_pos, &std::pair<int, std::string>::first) - images.begin();
    }
    void move(scr_img_select_list list)
    {
        moved = list;
        for (size_t i = 1; i < list.size(); ++i) {
            const auto image = images[place(list[i].list_pos)];
            std::erase(images, image);
            images.insert(images.begin() + place(list[i - 1].list_pos) + 1, image);
        }
        show(0);
    }
};

inline std::vector<img_row> rows_of(GtkWidget *view)
{
    std::vector<img_row> rows;
    gtk_tree_model_foreach(
        gtk_tree_view_get_model(GTK_TREE_VIEW(view)),
        [](GtkTreeModel *model, GtkTreePath *, GtkTreeIter *place, gpointer out) -> gboolean {
            gchar *name;
            img_row row;
            gtk_tree_model_get(model, place, 0, &name, 1, &row.pos.image_pos, 2, &row.pos.list_pos, -1);
            row.name = name;
            g_free(name);
            static_cast<std::vector<img_row> *>(out)->push_back(row);
            return FALSE;
        },
        &rows);
    return rows;
}

// "first 1/3, second 2/7"
inline std::string listed(GtkWidget *view)
{
    std::string text;
    for (const img_row &row : rows_of(view))
        text += (text.empty() ? "" : ", ") + row.name + " " + std::to_string(row.pos.image_pos) + "/" +
                std::to_string(row.pos.list_pos);
    return text;
}

inline void choose_row(GtkWidget *view, int row)
{
    GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE);
    gtk_tree_path_free(path);
}
