// Settings as text. An object of the panel's own keeps its settings of the installation in a section of the environment
// file; it lists them as rows, over the same fields as its keywords:
//
//     {"Shape",         AT(TGPOEnvironment, shape),         choice(shapes)},       Shape=Pulse
//     {"PulseDuration", AT(TGPOEnvironment, pulseDuration), decimal(2, 255)},      PulseDuration=2
//     {"Location",      TEXT(TDiagnosis, location),         words()},              Location="Control room 2"

#pragma once

#include "com/messages/keywords.h"

#include <string>

struct Choice {
    std::string_view text;
    s32 value;
};

struct TextForm {
    enum Kind : u8 { choice, decimal, hexadecimal, words } kind;
    s64 start = 0, most = 0;               // the default, and the highest number; a text may name no lower limit
    std::span<const Choice> choices = {};  // the first is the default
    std::string_view text = {};            // the default of words
};
constexpr TextForm choice(std::span<const Choice> choices) { return {TextForm::choice, choices[0].value, 0, choices}; }
constexpr TextForm decimal(s64 start, s64 most) { return {TextForm::decimal, start, most}; }
constexpr TextForm hexadecimal(s64 start, s64 most) { return {TextForm::hexadecimal, start, most}; }
constexpr TextForm words(std::string_view start = "") { return {TextForm::words, 0, 0, {}, start}; }

struct Setting {
    std::string_view key;
    Field field;
    TextForm form;
};

// An empty text stands for the default, and so does one that says nothing for this setting.
void readSetting(CMessageTarget& object, const Setting& setting, std::string_view text);
std::string lineOf(const CMessageTarget& object, const Setting& setting);  // "key=value" and the end of the line
