// Runs the test cases that the built library carries: selftest [--run_test=fft] [--list_content]

#include <cstdio>
#include <dlfcn.h>
#include <filesystem>

int main(int argc, char** argv) {
    const auto library = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Quillane.so";
    void* handle = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    void* entry = handle ? dlsym(handle, "UnitTestMain") : nullptr;
    if (!entry) {
        fprintf(stderr, "%s\n", dlerror());
        return 200;
    }
    const int result = reinterpret_cast<int (*)(int, char**)>(entry)(argc, argv);

    // The cases leave the folders that they work in.
    std::error_code ignored;
    for (const char* folder : {"test_filesystem_factory_Quillane.data", "test_platform_filesystem_Quillane.data"})
        std::filesystem::remove_all(std::filesystem::path("tmp") / folder, ignored);
    std::filesystem::remove("tmp", ignored); // unless it holds something else
    return result;
}
