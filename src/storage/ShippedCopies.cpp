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
constexpr const char* unfinished = ".new";

} // namespace

ShippedCopies::ShippedCopies(const std::string& listPath, const std::string& sourceListPath, bool isSameUser)
    : listPath(listPath), list(readList(listPath)), sourceList(readList(sourceListPath)), isSameUser(isSameUser),
      hasList(isThere(listPath)) {
    std::ifstream file(listPath + unfinished);
    for (std::string line; std::getline(file, line);)
        announced.insert(line);
}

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
    const int error = platform::replaceFile(listPath, text);
    if (!error)
        platform::removeFile(listPath + unfinished);
    return error;
}

bool ShippedCopies::update(const fs::path& source, const fs::path& target, const fs::path& name) {
    std::vector<File> files;
    bool isComplete = updateFolder(source, target, name, files);
    if (!announce(files))
        return false;
    // What links lead to comes first: it is kept where it lies.
    std::error_code error;
    std::stable_partition(files.begin(), files.end(),
                          [&](const File& file) { return !fs::is_symlink(file.target, error); });
    for (const File& file : files)
        isComplete = updateFile(file) && isComplete;
    return isComplete;
}

/// Makes the folders and finds what goes into them. A link to a folder stays one, as it can lead in circles.
bool ShippedCopies::updateFolder(const fs::path& source, const fs::path& target, const fs::path& name,
                                 std::vector<File>& files) {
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
            files.push_back({from, to, entryName});
        } else if (!fs::is_symlink(from, error)) {
            isComplete = updateFolder(from, to, entryName, files) && isComplete;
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

/// Whatever ends the update half way: what it has copied mustn't seem changed by the user afterwards.
bool ShippedCopies::announce(const std::vector<File>& files) {
    const size_t numBefore = announced.size();
    for (const File& file : files) {
        std::string content;
        if (platform::readFile(file.source, content) != 0)
            continue;
        const std::string checksum = getOrigin(file.name, content);
        if (const auto known = list.find(file.name); known == list.end() || known->second != checksum)
            announced.insert(file.name + '\t' + checksum);
    }
    std::string text;
    for (const std::string& line : announced)
        text += line + '\n';
    return announced.size() == numBefore || platform::replaceFile(listPath + unfinished, text) == 0;
}

/// The checksum that the list is to hold.
std::string ShippedCopies::getOrigin(const std::string& name, const std::string& content) const {
    if (sourceList.empty() || !isSameUser)
        return getChecksum(content);
    const auto original = sourceList.find(name);
    return original != sourceList.end() ? original->second : ownFile;
}

/// False for what the source's user has made or changed there.
bool ShippedCopies::isShipped(const std::string& name, const std::string& content) const {
    if (sourceList.empty())
        return true;
    const auto original = sourceList.find(name);
    if (original == sourceList.end() || original->second == ownFile)
        return false;
    return !isSameUser || original->second == getChecksum(content);
}

bool ShippedCopies::updateFile(const File& file) {
    const auto& [source, target, name] = file;
    std::string shipped, present;
    if (platform::readFile(source, shipped) != 0)
        return true; // not meant for him
    const bool existed = isThere(target);
    const auto known = list.find(name);
    if (!existed && known != list.end() && !name.starts_with("Data/"))
        return true; // he has deleted it; without "Data" there would be no editor

    if (existed && platform::readFile(target, present) != 0)
        return true; // nobody knows what would be lost
    // An empty file is what a killed program has left.
    if (present != shipped && !present.empty() && !announced.contains(name + '\t' + getChecksum(present))) {
        const std::string before = known != list.end() ? known->second : hasList ? ownFile : "";
        if (before.empty() && !isShipped(name, shipped)) {
            if (sourceList.contains(name)) // the next update may bring the shipped one
                add(name);
            return true;
        }
        if (before.empty() ? !keepOld(target, present) : before != getChecksum(present))
            return true;
    }
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if ((!existed || present != shipped) && platform::replaceFile(target, shipped) != 0)
        return existed;
    list[name] = getOrigin(name, shipped);
    return true;
}

bool ShippedCopies::keepOld(const fs::path& path, const std::string& content) {
    fs::path old = path;
    if (path.parent_path().filename() == "MIDI Programs") // whose numbers follow from their order
        old = path.parent_path().parent_path() / path.filename();
    std::string present; // an update that ended half way may have kept it already
    do
        old.replace_filename(old.stem().string() + " (old)" + old.extension().string());
    while (isThere(old) && (platform::readFile(old, present) != 0 || present != content));
    if (platform::replaceFile(old, content) != 0)
        return false;
    oldFiles.push_back(old);
    return true;
}
