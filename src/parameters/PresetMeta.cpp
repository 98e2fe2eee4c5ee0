/*
 * Turns the texts at the head of a preset into their quoted form and back; read() unescapes each
 * text of the block, and which, the place in parameters, decides how backslashes are treated.
 */
#include "parameters/PresetMeta.h"

#include "foundation/Text.h"

std::string PresetMeta::escape(const std::string& text, int which) {
    const bool isAuthor = parameters[which] == k_MetaAuthor;
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\'' || (text[i] == '\\' && !isAuthor))
            result += '\\';
        result += text[i];
        // At the last character text[i + 1] is the string's terminating zero, so the look ahead
        // stays in range.
        if (text[i] == '*' && text[i + 1] == '/')
            result += ' ';
    }
    // Otherwise the closing quote would follow a backslash and look escaped.
    if (text.ends_with('\\'))
        result += ' ';
    return result;
}

std::string PresetMeta::unescape(std::string_view text, int which) {
    std::string result;
    if (parameters[which] != k_MetaAuthor) {
        result = text;
        AM_STD::unescape(result);
        return result;
    }
    // Authors are stored as they are, but for quotes.
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size() || text[i + 1] != '\'')
            result += text[i];
    }
    return result;
}

PresetMeta::Block PresetMeta::read(std::string_view preset) {
    const MetaBlock source(preset);
    Block block;
    block.end = source.end;
    for (int i = 0; i < numTexts; ++i) {
        block.texts[i] = unescape(source.texts[i], i);
        block.hasTexts = block.hasTexts || !source.texts[i].empty();
    }
    return block;
}
