/*
 * Keeps the table of MIDI assignments and editor pages and brings it into line with a text file
 * that others may edit too. The table is guarded by the map's own lock, the file by fileLock,
 * which all maps share; where both are needed, fileLock is taken first. savedAssigns holds the
 * assignments as last seen in the file, which lets merge tell a change made here from one made
 * there. writeFile reads the file, merges it, formats the new text around the old one and replaces
 * the file. Changes to the table raise the revision.
 */
#include "storage/MidiAssignMap.h"

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Unicode.h"
#include "model/FindParameter.h"
#include "storage/Filesystem.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

using AM_STD::debugLog;

namespace {

constexpr const char* modeNames[k_NumMidiModes] = {"none",          "normal",   "integer",      "fine",   "octaves",
                                                   "semitone",      "selected", "fineSelected", "page",   "pageUpDown",
                                                   "pageLeftRight", "pageLeft", "pageRight",    "pageUp", "pageDown"};
constexpr const char* typeNames[k_NumMidiControllerTypes] = {"Encoder127", "Encoder64", "Continuous7bit",
                                                             "Continuous14bit"};

// Longest line that is parsed. format cuts its lines to this length too before it hands them to
// parseLine.
constexpr size_t maxLine = 127;
constexpr size_t maxShortId = 7;
constexpr int64_t maxFileSize = 1 << 20; // far beyond any real one

constinit std::mutex fileLock; // one file at a time, whole
constinit std::atomic<int> fileWriteCount{0};

bool contains(const std::vector<AM_MidiAssign>& assigns, const AM_MidiAssign& assign) {
    return std::find(assigns.begin(), assigns.end(), assign) != assigns.end();
}

/// 0 for an unknown name.
template <size_t size> int findName(const char* const (&names)[size], const std::string& name) {
    const auto found = std::find(std::begin(names), std::end(names), name);
    return found == std::end(names) ? 0 : static_cast<int>(found - names);
}

// The numbers are parsed as int and stored as uint8_t, so this must come before the assignment. It
// also turns down the -1 that a field has when it wasn't read.
template <class... Numbers> bool areBytes(Numbers... numbers) {
    return ((numbers >= 0 && numbers <= 255) && ...);
}

// Leaves the page untouched unless all six fields are there and the numbers fit a byte.
// "Page1:Main, 0, 2, 0, 0" gives page 1 with no left neighbour and page 2 on its right.
bool parsePage(const char* line, AM_MidiPage& page) {
    std::string name;
    int id = -1, left = -1, right = -1, up = -1, down = -1;
    const int count = AM_STD::SScanf(line, "Page%d:%s, %d, %d, %d, %d", &id, &name, &left, &right, &up, &down);
    if (count != 6 || !areBytes(id, left, right, up, down)) {
        debugLog("%d results", count);
        return false;
    }
    debugLog("result: Page id %d, %s, %d, %d, %d, %d ", id, name, left, right, up, down);
    // One byte of the 24 is kept for the closing zero, so at most 23 bytes of the name remain.
    AM_STD::sprintv(page.name, "%s", cutText(name, sizeof page.name - 1));
    page.id = id;
    page.left = left;
    page.right = right;
    page.up = up;
    page.down = down;
    return true;
}

} // namespace

std::span<const char* const> MidiAssignMap::getModeNames() {
    return modeNames;
}

std::span<const char* const> MidiAssignMap::getTypeNames() {
    return typeNames;
}

int MidiAssignMap::getNumberOfMIDIassigns() {
    const std::lock_guard guard(lock);
    return static_cast<int>(assigns.size());
}

int MidiAssignMap::getNumberOfPages() {
    const std::lock_guard guard(lock);
    return static_cast<int>(pages.size());
}

std::vector<AM_MidiAssign> MidiAssignMap::getAssigns() {
    const std::lock_guard guard(lock);
    return assigns;
}

std::vector<AM_MidiPage> MidiAssignMap::getPages() {
    const std::lock_guard guard(lock);
    return pages;
}

std::optional<AM_MidiAssign> MidiAssignMap::findAssignByParameter(int parameter) {
    const std::lock_guard guard(lock);
    for (const AM_MidiAssign& assign : assigns)
        if (assign.parameter == parameter && assign.mode != AM_MidiMode_Selected &&
            assign.mode != AM_MidiMode_FineSelected)
            return assign;
    return {};
}

void MidiAssignMap::setNumberOfMIDIassigns(int count) {
    if (count > maxAssigns) {
        debugLog("error: MidiAssignMap::setNumberOfMIDIassigns, number of assigns is limited to 1024");
        count = maxAssigns;
    }
    const std::lock_guard guard(lock);
    // Added entries are default ones, with mode none and parameter -1; a smaller count drops
    // entries from the end.
    assigns.resize(count);
    ++revision;
}

// The caller must hold the lock. It isn't taken here because a std::mutex can't be locked again by
// the thread that has it, and merge appends several times under one lock.
bool MidiAssignMap::append(const AM_MidiAssign& assign) {
    if (assigns.size() >= maxAssigns) {
        debugLog("error: too many midi assigns. cannot set any more!");
        return false;
    }
    assigns.push_back(assign);
    ++revision;
    return true;
}

bool MidiAssignMap::addAssign(const AM_MidiAssign& assign) {
    const std::lock_guard guard(lock);
    return append(assign);
}

void MidiAssignMap::learnAssign(const AM_MidiAssign& assign) {
    // The search and the append share one lock, so two threads that learn the same assignment
    // can't both add it.
    const std::lock_guard guard(lock);
    if (!contains(assigns, assign))
        append(assign);
}

bool MidiAssignMap::replaceAssign(int index, const AM_MidiAssign& assign) {
    const std::lock_guard guard(lock);
    // A negative index becomes a huge number in the cast, so the one comparison covers both ends.
    if (static_cast<size_t>(index) >= assigns.size())
        return false;
    assigns[index] = assign;
    ++revision;
    return true;
}

bool MidiAssignMap::removeAssign(int index) {
    const std::lock_guard guard(lock);
    if (static_cast<size_t>(index) >= assigns.size())
        return false;
    assigns.erase(assigns.begin() + index);
    ++revision;
    return true;
}

void MidiAssignMap::removeAssignsOfParameter(int parameter) {
    const std::lock_guard guard(lock);
    // The revision grows only if something was removed, so users that watch it aren't woken for
    // nothing.
    if (std::erase_if(assigns, [=](const AM_MidiAssign& assign) { return assign.parameter == parameter; }))
        ++revision;
}

// The file

AM_FilePath MidiAssignMap::getFilePath(const char* maker, const char* product) {
    return AM_STD::formatText("/support/com.%s.%s.midiassign.txt", maker, product);
}

int MidiAssignMap::getFileWriteCount() {
    return fileWriteCount;
}

// Writes the line that parseLine reads. What follows the "//" is there for human readers. Without
// a known parameter the line says "none", as in "1:74=none, normal, 0, Continuous7bit, No //no
// parameter", which is read back as parameter -1.
std::string MidiAssignMap::formatAssign(const AM_MidiAssign& assign, AM_IParameterProvider& provider) {
    const char* const mode = modeNames[assign.mode];
    const char* const type = typeNames[assign.type];
    const char* const pageBound = assign.pageBound ? "Yes" : "No";
    const AM_ParamInfo* info = provider.getParameterInfo(assign.parameter, false);
    const AM_ObjectNameRecord* module = info ? provider.getModule(info->moduleIndex) : nullptr;
    if (!module)
        return AM_STD::formatText("%d:%d=none, %s, %d, %s, %s //no parameter\n", assign.channel, assign.controller,
                                  mode, assign.page, type, pageBound);
    return AM_STD::formatText("%d:%d=%s:%s, %s, %d, %s, %s //%s:%s\n", assign.channel, assign.controller,
                              module->shortId, info->shortName, mode, assign.page, type, pageBound, module->longName,
                              info->name);
}

// Returns false for a line that isn't an assignment and also for one that names a parameter this
// provider doesn't have. Such a line isn't counted as an assignment, so format leaves it in the
// file as it does a comment. The assign may already be changed when this fails.
bool MidiAssignMap::parseLine(const char* line, AM_MidiAssign& assign, AM_IParameterProvider& provider) {
    int channel = -1, controller = -1, page = -1;
    std::string parameter, mode, type, pageBound;
    const int count = AM_STD::SScanf(line, "%d:%d=%s, %s, %d, %s, %s ", &channel, &controller, &parameter, &mode, &page,
                                     &type, &pageBound);
    debugLog("numFounds = %d", count);
    if (count != 7 || !areBytes(channel, controller, page)) {
        debugLog("Error: was not able to parse line: %s", line);
        return false;
    }
    debugLog("Result: %d:%d=%s, %s, %d, %s, %s", channel, controller, parameter, mode, page, type, pageBound);

    assign.parameter = -1;
    // Without a colon, as in "none", find gives npos, which is above maxShortId: the name isn't
    // looked up, the parameter stays -1 and the line still counts.
    const size_t colon = parameter.find(':');
    if (parameter.empty() || static_cast<unsigned char>(parameter[0]) < '!') {
        debugLog("Param starts non-ascii '%s'", parameter);
    } else if (controller <= 127 && colon <= maxShortId) {
        const std::string module = parameter.substr(0, colon);
        // "VCF0:Cut" has its colon at 4 and gives the module "VCF0" and the short name "Cut".
        std::string shortId = parameter.substr(colon + 1, maxShortId + 1);
        // Cuts at the first space. If there is none, min turns npos into the size and nothing is
        // erased.
        shortId.erase(std::min(shortId.find(' '), shortId.size()));
        const AM_ParamInfo* info = findParameter(provider, module.c_str(), shortId.c_str());
        if (!info)
            return false;
        assign.parameter = info->ParamID;
    }
    assign.channel = channel;
    assign.controller = controller;
    // An unknown type name becomes the first type, Encoder127, and an unknown mode name below
    // becomes none; the line isn't refused for either.
    assign.type = static_cast<AM_MidiControllerType>(findName(typeNames, type));
    debugLog("Type = %d - %s", assign.type, type);
    assign.mode = static_cast<AM_MidiMode>(findName(modeNames, mode));
    debugLog("Mode = %d - %s", assign.mode, mode);
    assign.page = page;
    assign.pageBound = pageBound == "Yes";
    return true;
}

void MidiAssignMap::parseText(const char* text, AM_IParameterProvider& provider) {
    // The text is parsed into local vectors without the lock, so other threads wait only for the
    // exchange at the end and don't see a half-read table.
    std::vector<AM_MidiAssign> newAssigns;
    std::vector<AM_MidiPage> newPages;
    AM_LineReader reader(text);
    for (char line[maxLine + 1]; reader.readLine(line);) {
        debugLog("\n%s", line);
        // Page lines are told by their first letter. Anything else is tried as an assignment,
        // which headings and comments fail.
        if (line[0] == 'P') {
            debugLog("PAGE!");
            if (AM_MidiPage page; parsePage(line, page) && newPages.size() < maxPages)
                newPages.push_back(page);
        } else if (AM_MidiAssign assign; parseLine(line, assign, provider)) {
            if (newAssigns.size() < maxAssigns)
                newAssigns.push_back(assign);
            else
                debugLog("error: MidiAssignMap::setNumberOfMIDIassigns, number of assigns is limited to 1024");
        }
    }
    const std::lock_guard guard(lock);
    // Table and saved state are now equal, so isSaved holds until the next change.
    savedAssigns = newAssigns;
    assigns.swap(newAssigns);
    // A text without pages keeps the pages that are already here.
    if (!newPages.empty())
        pages.swap(newPages);
    ++revision;
}

/// Empty when there is no such file.
static std::string readText(AM_Filesystem& filesystem, const AM_FilePath& path) {
    const std::shared_ptr<AM_VirtualFile> file = filesystem.open(path, AM_Filesystem::kRead);
    // A file that is missing, too large, unreadable or empty gives the same empty text, so callers
    // have one case to handle.
    if (file->hasError() || file->getSize() > maxFileSize || !file->loadContent() || file->getSize() == 0) {
        debugLog("No midiassign-file");
        return {};
    }
    debugLog("READING midiAssignFile");
    return file->getContentBuffer();
}

// The table stays as it was when there is no text, and the result is false.
bool MidiAssignMap::readFile(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider) {
    const std::lock_guard guard(fileLock);
    const std::string text = readText(filesystem, path);
    if (!text.empty())
        parseText(text.c_str(), provider);
    return !text.empty();
}

void MidiAssignMap::copyFrom(MidiAssignMap& other) {
    // The copies are made before this map's own lock is taken. Holding both locks at once could
    // block two maps that copy from each other, or one that copies from itself. savedAssigns isn't
    // copied: it belongs to this map's file.
    std::vector<AM_MidiAssign> newAssigns = other.getAssigns();
    std::vector<AM_MidiPage> newPages = other.getPages();
    const std::lock_guard guard(lock);
    assigns.swap(newAssigns);
    pages.swap(newPages);
    ++revision;
}

bool MidiAssignMap::isSaved() {
    const std::lock_guard guard(lock);
    // Compares the order as well as the contents. Pages aren't looked at.
    return assigns == savedAssigns;
}

/// Adds and removes what the file has gained and lost since it was last read or written here.
void MidiAssignMap::merge(const MidiAssignMap& file) {
    // The caller holds the lock. Say the saved state is A B, the table A B C and the file A D: B
    // goes because the file has lost it, C stays because it is new here, and D is added, which
    // gives A C D.
    std::erase_if(assigns, [&](const AM_MidiAssign& assign) {
        return contains(savedAssigns, assign) && !contains(file.assigns, assign);
    });
    // An assignment that is in the saved state but no longer in the table was removed here, so it
    // isn't brought back.
    for (const AM_MidiAssign& assign : file.assigns)
        if (!contains(savedAssigns, assign) && !contains(assigns, assign))
            append(assign);
    if (!file.pages.empty())
        pages = file.pages;
    // The file's state, not the merged one: as long as the two differ, isSaved returns false.
    savedAssigns = file.assigns;
    ++revision;
}

void MidiAssignMap::updateFromFile(AM_Filesystem& filesystem, const AM_FilePath& path,
                                   AM_IParameterProvider& provider) {
    const std::lock_guard fileGuard(fileLock);
    const std::string text = readText(filesystem, path);
    if (text.empty())
        return;
    // A map of its own takes the parsed text, so this one isn't touched until it is known whether
    // the file differs.
    MidiAssignMap file;
    file.parseText(text.c_str(), provider);
    const std::lock_guard guard(lock);
    if (file.assigns != savedAssigns)
        merge(file);
}

/// The file's text with the present assignments. What stands between others, such as comments, stays there.
std::string MidiAssignMap::format(const std::string& oldText, const MidiAssignMap& file,
                                  AM_IParameterProvider& provider) const {
    // The caller holds the lock, and file must have been parsed from oldText, because the loop
    // below matches the lines to its assignments by their order. With A B C in the file and A X C
    // in the table, only X is formatted anew: A is kept, X goes in before B, B is dropped and C is
    // kept.
    const auto& old = file.assigns;
    // The lines before the first difference stay as they are, and those behind the last one.
    const auto [oldFirst, first] = std::mismatch(old.begin(), old.end(), assigns.begin(), assigns.end());
    // The search from the end stops at the first difference, so that no assignment counts both as
    // part of the equal head and of the equal tail.
    const auto [oldLast, last] = std::mismatch(old.rbegin(), std::make_reverse_iterator(oldFirst), assigns.rbegin(),
                                               std::make_reverse_iterator(first));
    std::string changed;
    for (auto assign = first; assign != last.base(); ++assign)
        changed += formatAssign(*assign, provider);

    std::string text;
    // Heading and pages are written for a new file only. In an old one the page lines are kept
    // like any other text.
    if (oldText.empty()) {
        text = "// Global MidiCC Map\n\n\n";
        for (const AM_MidiPage& page : pages)
            text += AM_STD::formatText("Page%d:%s, %d, %d, %d, %d\n", page.id, page.name, page.left, page.right,
                                       page.up, page.down);
    }
    // Points to the old assignment that the next assignment line stands for.
    auto next = old.begin();
    for (size_t start = 0; start < oldText.size();) {
        const size_t end = std::min(oldText.find('\n', start), oldText.size());
        const std::string line = oldText.substr(start, end - start);
        start = end + 1;
        AM_MidiAssign assign;
        const bool isAssign = next != old.end() && parseLine(line.substr(0, maxLine).c_str(), assign, provider);
        // The new lines go where the first differing one stood. exchange empties the string, so
        // they aren't added again at the end.
        if (isAssign && next == oldFirst)
            text += std::exchange(changed, {});
        // Drops just the assignment lines between the first and the last difference.
        if (!isAssign || next < oldFirst || next >= oldLast.base())
            text += line + '\n';
        next += isAssign;
    }
    // Still holds the new lines if no old line differed, as when assignments were only added at
    // the end or the file is new.
    return text + changed;
}

bool MidiAssignMap::writeFile(AM_Filesystem& filesystem, const AM_FilePath& path, AM_IParameterProvider& provider,
                              SaveReport* report) {
    const std::lock_guard fileGuard(fileLock); // before the text is made: else an older one could come last
    const std::string oldText = readText(filesystem, path);
    MidiAssignMap file;
    file.parseText(oldText.c_str(), provider);
    std::string text;
    std::vector<AM_MidiAssign> written;
    {
        const std::lock_guard guard(lock);
        // A missing file must not be merged: it would look as if every assignment had been deleted
        // there.
        if (!oldText.empty())
            merge(file);
        text = format(oldText, file, provider);
        // The table may change while the file is written without the lock. This copy records what
        // the text contains, so such a change still counts as unsaved.
        written = assigns;
    }
    debugLog("WRITING midiAssignFile\n%s", text);
    const bool isWritten = filesystem.replaceFile(path, text, report);
    ++fileWriteCount;
    if (!isWritten) {
        debugLog("Can't open midiAssignFile for writing");
        return false;
    }
    const std::lock_guard guard(lock);
    savedAssigns.swap(written);
    return true;
}
