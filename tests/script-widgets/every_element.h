#pragma once

// A window with every element that lays out, sends signals or follows them.
inline constexpr char EVERY_ELEMENT[] = R"(
item top "window" {
  title = "Reading room"; name = "every-element"; width = 820; height = 600; init_accel_group = 1;
  signal_destroy = "signal-test-close";
  item vbox {
    item menu_bar { add = "box"; fill = 1;
      item menu_item "job" { label = "_Job";
        item menu {
          item menu_image_item "new" { label = "_New job ..."; signal = "signal-kvn-job-create"; }
          item menu_image_item "edit" { label = "_Properties ..."; signal = "signal-kvn-job-edit"; }
          item menu_separator_item { }
          item menu_item "close" { label = "_Close"; signal = "signal-test-close"; hotkey_enable = 0;
            key = 0x77; modifier = 4; }
        }
      }
      item menu_item "view" { label = "_View";
        item menu {
          item menu_check_item "list" { label = "Page _list"; signal = "signal-test-list"; }
          item menu_check_item "info" { label = "Page _information"; signal = "signal-test-info"; }
        }
      }
    }
    item toolbar "bar" { add = "box"; fill = 1;
      item tool_button { label = "New job"; tooltip = "New job"; signal = "signal-kvn-job-create"; }
      item tool_button { label = "Finalize"; tooltip = "Finalize the job"; signal = "signal-kvn-finalize"; }
      item tool_separator { }
      item tool_toggle_button { label = "Mark"; tooltip = "Mark pages"; signal = "signal-test-mark"; icon = "confirm"; }
      item separator_tool_item { }
      item tool_radio_button "fit" { label = "Whole page"; tooltip = "Whole page"; radio_group = "zoom";
        signal = "signal-test-zoom"; msg = "fit"; icon = "fit_to_window"; active = 1; }
      item tool_radio_button "full" { label = "Full size"; tooltip = "Full size"; radio_group = "zoom";
        signal = "signal-test-zoom"; msg = "1:1"; icon = "zoom121"; }
      item tool_item { item label { text = "  2 pages marked"; } }
    }
    item settings { add = "box"; fill = 1; }
    item barbox { item barbox_box { name = "Units"; item setbox { item set { setting = "kvn_unit"; } } } }
    item hbox { add = "box"; expand = 1; fill = 1; padding = 6; spacing = 12;
      item vbox { add = "box"; fill = 1; padding = 6; spacing = 12;
        item frame { label = "Scan"; add = "box";
          item hbox { item vbox { add = "box"; expand = 1; fill = 1; padding = 8; spacing = 6;
            item label { text = "Duplex scanner"; add = "box"; padding = 4; }
            item button "scan" { label = "_Scan"; signal = "signal-kvn-single-scan"; add = "box"; }
            item toggle_button "duplex" { label = "_Both sides"; signal = "signal-test-duplex"; add = "box"; }
            item separator { add = "box"; padding = 2; }
            item box_drx_par { add = "box"; padding = 4;
              item radio_button "gray" { label = "_Gray"; group = "mode"; signal = "signal-test-mode"; }
              item radio_button "color" { label = "_Color"; group = "mode"; signal = "signal-test-mode"; }
            }
          } }
        }
        item widget_template { signal = "signal-test-duplex"; add = "box";
          item hbox { item label { text = "Back sides are turned"; add = "box"; padding = 8; height = 36; } }
        }
      }
      item notebook "pages" { add = "box"; expand = 1; fill = 1; padding = 6;
        item notebook_vbox { label = "Pages"; item scrolled { item vbox { item image { file = "logo"; } } } }
        item notebook_vbox { label = "Pixel"; item view_dbg { add = "box"; } }
        item notebook_vbox { label = "Images"; item img_mng_dbg { } }
        item notebook_vbox { label = "Log"; item dbg { } }
        item notebook_vbox { label = "Move"; item img_select { height = 440; } item img_list { } item mask_combo { } }
      }
    }
    item status { add = "box"; fill = 1; signal = "signal-test-status"; }
  }
}
item assistant "assistant" {
  item assistant_page { title = "Welcome"; type = 1; item label { text = "A few questions before the first scan."; } }
  item assistant_page { title = "Done"; type = 4; item label { text = "Ready to scan."; } }
}
item frame_top "alone" { label = "Scanner"; item vbox { item label { } } }
)";
