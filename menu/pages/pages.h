// All pages of the menu. Each is declared here, and nothing else knows it.
#pragma once

#include "menu/controls/page.h"

#include <memory>

class CYMWindowBase;

extern const Page CYMenuConfigMisc, CYMenuConfigScalar, CYMenuEditKeyMode;

/// Null: there is none with this identifier.
const Page* findPage(int id);
/// The identifier of the first page or window of a family; without any, that of the family.
int firstOf(int family);
/// A window that is no page of rows; null for all others.
std::unique_ptr<CYMWindowBase> makeWindow(int id);
