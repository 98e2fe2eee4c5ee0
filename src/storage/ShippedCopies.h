#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

/// Shipped files that were copied to where their user can change them. When a later version is copied over them, what
/// he has changed, made or deleted stays, and everything else is new. A list beside the copies tells which is which.
class ShippedCopies {
public:
    /// The list's place in a data folder.
    static constexpr const char* listName = "/.copied.txt";

    /// The list need not exist. What is copied may be in use itself, with a list of its own. What its user has made
    /// then takes no other file's place. If he is the same one, what he has changed or made is his here, too.
    explicit ShippedCopies(const std::string& listPath, const std::string& sourceListPath = {}, bool isSameUser = true);

    /// Copies a folder; `name` stands for it in the list. False when something is missing afterwards.
    bool update(const std::filesystem::path& source, const std::filesystem::path& target,
                const std::filesystem::path& name = {});

    /// Files that the user may have changed, or not: the new ones stand in their place, and these beside them.
    const std::vector<std::string>& getOldFiles() const { return oldFiles; }

    bool contains(const std::string& name) const { return list.contains(name); }
    void add(const std::string& name) { list.try_emplace(name); }
    /// Returns 0 or the system's error number.
    int saveList() const;

private:
    struct File {
        std::string source;
        std::filesystem::path target;
        std::string name;
    };
    bool updateFolder(const std::filesystem::path& source, const std::filesystem::path& target,
                      const std::filesystem::path& name, std::vector<File>& files);
    bool announce(const std::vector<File>& files);
    std::string getOrigin(const std::string& name, const std::string& content) const;
    bool isShipped(const std::string& name, const std::string& content) const;
    bool updateFile(const File& file);
    bool keepOld(const std::filesystem::path& path, const std::string& content);

    /// By name: the checksum of what a file held when it was shipped. Lists of earlier versions don't have it.
    using List = std::map<std::string, std::string>;
    static List readList(const std::string& path);

    const std::string listPath;
    List list;
    const List sourceList;
    const bool isSameUser;
    const bool hasList;
    std::set<std::string> announced; // lines of the list as updates want it that haven't ended yet
    std::vector<std::string> oldFiles;
};
