/*
 * Turns the text of a tuning file into a table of 128 pitches. The table starts with each note at
 * its own number, so notes that the text leaves out stay where they are. parse looks for two
 * sections and hands each one it finds to the same line loop, which stores the pitches and counts
 * the lines it accepted; isEmpty rests on that count.
 */
#include "storage/TuneFile.h"

#include "foundation/Log.h"
#include "foundation/Text.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <strings.h>

static constexpr float k_SemitonesPerCent = 0.01f;
static constexpr float k_HighestTarget = 150;

AM_TuneFile::AM_TuneFile() {
    for (int i = 0; i < 128; i++)
        targets[i] = static_cast<float>(i);
}

AM_TuneFile::AM_TuneFile(const char* extension, const char* content) : AM_TuneFile() {
    parse(extension, content);
}

bool AM_TuneFile::isExtensionSupported(const char* extension) {
    AM_ASSERT_TEXT(AM_STD::Strlen(extension) < 16, "AM_STD::Strlen(EXT) < 16");
    return strcasecmp(extension[0] == '.' ? extension + 1 : extension, "tun") == 0;
}

void AM_TuneFile::parse(const char* extension, const char* content) {
    AM_ASSERT(content != NULL);
    AM_ASSERT(extension != NULL);
    AM_ASSERT(isExtensionSupported(extension));
    // The exact section comes second, so its values win.
    for (const char* header : {"[Tuning]", "[Exact Tuning]"})
        if (const char* section = AM_STD::Find(content, header, true))
            parseSection(section);
}

void AM_TuneFile::parseSection(const char* content) {
    AM_ASSERT(content != NULL);
    AM_LineReader reader(content);
    char buffer[512];
    while (reader.readLine(buffer)) {
        // The section has to start behind its own header, because a line that begins with a
        // bracket ends the loop.
        const char* line = buffer + std::strspn(buffer, " \t");
        if (*line == '[')
            break;
        // The scanner takes any four letters for "note", and a value without digits for 0.
        int note = -1;
        if (strncasecmp(line, "note", 4) != 0 || AM_STD::SScanf(line, "note %d", &note) != 1 || note < 0 || note > 127)
            continue;
        const char* value = std::strchr(line, '=');
        if (value)
            value += 1 + std::strspn(value + 1, " \t");
        float cents = 0;
        if (value && AM_STD::scanFloat(value, &cents) > 0 && std::isfinite(cents)) {
            // Cents become semitones: "note 60=6050" stores 60.5.
            targets[note] = cents * k_SemitonesPerCent;
            ++numNotes;
        } else {
            AM_STD::debugLog("bad line! found vars: %d", 0);
        }
    }
}

float AM_TuneFile::getTargetNote(int note) const {
    AM_ASSERT(note >= 0 && note < 128);
    // The cap applies on reading only: 20000 cents are stored as 200 and come back as 150. There
    // is no lower bound.
    return std::min(targets[note], k_HighestTarget);
}
