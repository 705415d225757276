#pragma once

#include <string>

std::string clv_kvn_create_job_id();                          // never the same twice
std::string clv_kvn_extract_job_id(const char *path_or_name); // empty: too short to be one
