/// copy-data SOURCE TARGET: brings a data folder up to date. What its user has changed, made or deleted there stays.
#include "storage/ShippedCopies.h"

#include <cstdio>

int main(int count, char** arguments) {
    if (count != 3)
        return 2;
    const std::string source = arguments[1], target = arguments[2];
    ShippedCopies copies(target + ShippedCopies::listName, source + ShippedCopies::listName);
    const bool isComplete = copies.update(source, target);
    for (const std::string& file : copies.getOldFiles())
        std::printf("The one that was here is kept: %s\n", file.c_str());
    if (isComplete && copies.saveList() == 0)
        return 0;
    std::fprintf(stderr, "Can't write all files to %s\n", target.c_str());
    return 1;
}
