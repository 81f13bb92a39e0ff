// The settings of an application as text: the first stretch of "appli.ini". After it come the sections of objects
// that have one of their own.

#pragma once

#include "com/settings/application_record.h"
#include "com/settings/parser.h"

// With the objects that belong to the application.
std::string applicationText(const TAppSet& settings, unsigned application);

// Where the lines of a section belong. Without lines: the name is none of this stretch.
TextSection applicationSection(std::string_view name, TAppSet& settings);

// Whether a line has the value that begins here in the settings.
bool isInApplicationText(std::size_t place);

// The lines of a single input or output. The panel's own stand in another file, with the same lines.
extern const std::span<const TextLine> gpiLines, gpoLines;
