// rezc build FOLDER -o FILE [HEADER...]: compiles the readable sources of a folder into one resource file. The
// headers name the commands.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>

#include "tools/rezc/command_names.h"
#include "tools/rezc/records.h"

namespace {

namespace fs = std::filesystem;

// In the order of their names: the same sources give the same bytes on every machine.
std::vector<fs::path> Sources(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".txt") files.push_back(entry.path());
    std::sort(files.begin(), files.end());
    return files;
}

int Build(const fs::path& folder, const fs::path& output, std::span<const std::string> headers) {
    rezc::CommandNames commands;
    for (const std::string& header : headers) commands.ReadHeader(header);
    rezc::ResourceSet set(folder);
    std::vector<rezc::Line> later;  // they copy from other lists
    for (const fs::path& file : Sources(folder))
        for (rezc::Line& record : rezc::ReadSource(file)) {
            commands.Resolve(record);
            if (record.Plain(0) == "same")
                later.push_back(std::move(record));
            else
                set.Compile(record);
        }
    for (const rezc::Line& record : later) set.Compile(record);
    const std::vector<uint8_t> bytes = set.File();
    std::ofstream out(output, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    if (!out.flush()) throw rezc::SourceError(output.string() + ": cannot be written");
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words.size() < 4 || words[0] != "build" || words[2] != "-o") {
        std::cerr << "rezc build FOLDER -o FILE [HEADER...]\n";
        return 2;
    }
    try {
        return Build(words[1], words[3], std::span(words).subspan(4));
    } catch (const std::exception& problem) {
        std::cerr << problem.what() << "\n";
        return 1;
    }
}
