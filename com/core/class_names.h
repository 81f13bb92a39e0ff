#pragma once

#include <string>
#include <typeinfo>

std::string nameOf(const std::type_info& type);  // as the source has it
