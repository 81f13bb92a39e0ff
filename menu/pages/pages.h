// All pages of the menu. Each is declared here, and nothing else knows it.
#pragma once

#include "menu/controls/page.h"

#include <memory>

class CYMWindowBase;

extern const Page CYMenuConfigMisc, CYMenuConfigScalar, CYMenuEditKeyMode;

bool hasPage(int id);
/// The first one of a family; without any, the family's own identifier.
int firstOf(int family);
/// Null: there is none with this identifier.
std::unique_ptr<CYMWindowBase> makePage(int id);
