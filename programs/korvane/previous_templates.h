#pragma once

// Takes over the job templates, image formats and settings of the newest older release that has some. Once:
// `again` does it whenever the user asks.
void import_previous_templates(bool again);
