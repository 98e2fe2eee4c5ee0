#include "storage/ShippedCopies.h"

#include "platform/Files.h"

#include <algorithm>
#include <boost/crc.hpp>
#include <fstream>

namespace fs = std::filesystem;

namespace {

bool isThere(const fs::path& path) {
    return platform::getFileKind(path) != platform::FileKind::Missing;
}

std::string getChecksum(const std::string& content) {
    boost::crc_32_type sum;
    sum.process_bytes(content.data(), content.size());
    return std::to_string(sum.checksum());
}

constexpr const char* ownFile = "own"; // no checksum: made by the user

} // namespace

ShippedCopies::ShippedCopies(const std::string& listPath, const std::string& sourceListPath, bool isSameUser)
    : listPath(listPath), list(readList(listPath)), sourceList(readList(sourceListPath)), isSameUser(isSameUser),
      hasList(isThere(listPath)) {}

ShippedCopies::List ShippedCopies::readList(const std::string& path) {
    List list;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        const size_t end = std::min(line.rfind('\t'), line.size());
        list[line.substr(0, end)] = line.substr(std::min(end + 1, line.size()));
    }
    return list;
}

int ShippedCopies::saveList() const {
    std::string text;
    for (const auto& [name, checksum] : list)
        text += name + (checksum.empty() ? "" : "\t" + checksum) + "\n";
    return platform::replaceFile(listPath, text);
}

/// A link to a folder stays one, as it can lead in circles.
bool ShippedCopies::update(const fs::path& source, const fs::path& target, const fs::path& name) {
    bool isComplete = true;
    std::error_code error;
    if (const std::string folder = name / ""; !contains(folder)) {
        fs::create_directories(target, error); // also an empty one
        add(folder);
    }
    std::vector<platform::FolderEntry> entries;
    platform::readFolder(source.string(), entries);
    for (const platform::FolderEntry& entry : entries) {
        const fs::path from = source / entry.name, to = target / entry.name, entryName = name / entry.name;
        if (entry.name.starts_with('.'))
            continue;
        if (!fs::is_directory(from, error)) {
            isComplete = updateFile(from, to, entryName) && isComplete;
        } else if (!fs::is_symlink(from, error)) {
            isComplete = update(from, to, entryName) && isComplete;
        } else if (!contains(entryName)) {
            fs::create_directories(target, error);
            fs::create_directory_symlink(fs::canonical(from, error), to, error);
            if (!error || error == std::errc::file_exists)
                add(entryName);
            else
                isComplete = false;
        }
    }
    return isComplete;
}

bool ShippedCopies::updateFile(const std::string& source, const fs::path& target, const std::string& name) {
    std::string shipped, present;
    if (platform::readFile(source, shipped) != 0)
        return true; // not meant for him
    const bool existed = isThere(target);
    const auto known = list.find(name);
    if (!existed && known != list.end() && !name.starts_with("Data/"))
        return true; // he has deleted it; without "Data" there would be no editor

    if (existed && platform::readFile(target, present) != 0)
        return true; // nobody knows what would be lost
    const auto original = sourceList.find(name);
    std::string checksum = original != sourceList.end() ? original->second
                           : sourceList.empty()         ? getChecksum(shipped)
                                                        : ownFile;
    // An empty file is what a killed program has left.
    if (present != shipped && !present.empty()) {
        const std::string before = known != list.end() ? known->second : hasList ? ownFile : "";
        if (before.empty() ? checksum == ownFile || !keepOld(target, present) : before != getChecksum(present))
            return true;
    }
    if (!isSameUser)
        checksum = getChecksum(shipped);
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if (!existed || present != shipped) {
        if (platform::replaceFile(target, shipped) != 0)
            return existed;
        if (hasList) // the update may end here, and what it has replaced mustn't seem changed by the user
            std::ofstream(listPath, std::ios::app) << name << '\t' << checksum << '\n';
    }
    list[name] = checksum;
    return true;
}

bool ShippedCopies::keepOld(const fs::path& path, const std::string& content) {
    fs::path old = path;
    if (path.parent_path().filename() == "MIDI Programs") // whose numbers follow from their order
        old = path.parent_path().parent_path() / path.filename();
    do
        old.replace_filename(old.stem().string() + " (old)" + old.extension().string());
    while (isThere(old));
    if (platform::replaceFile(old, content) != 0)
        return false;
    oldFiles.push_back(old);
    return true;
}
