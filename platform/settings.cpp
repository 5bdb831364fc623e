#include "platform/settings.h"

#include "platform/files.h"
#include "platform/locale.h"
#include "platform/trimmed.h"

namespace host {

namespace {

constexpr char kUserSettings[] = "WIN.INI", kRegistry[] = "REGISTRY.INI";

// Values that hold as long as the files say nothing else.
struct BuiltInValue {
    const char *file, *section, *key, *value;
};
constexpr BuiltInValue kBuiltInValues[] = {
    {kUserSettings, "intl", "sDecimal", "."},
    {kUserSettings, "intl", "sThousand", ","},
    {kUserSettings, "intl", "sDate", "/"},
    {kUserSettings, "intl", "sTime", ":"},
    {kUserSettings, "intl", "sList", ","},
    {kUserSettings, "TrueType", "TTEnable", "1"},
    {kUserSettings, "TrueType", "TTOnly", "0"},
    {kRegistry, "HKEY_CLASSES_ROOT\\AVIFile\\shell\\open\\command", "", "xdg-open \"%1\""},
};

std::string_view WithoutQuotes(std::string_view text) {
    const bool quoted = text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.back() == text[0];
    return quoted ? text.substr(1, text.size() - 2) : text;
}

std::string PathOf(std::string_view file) {
    return file.find_first_of("\\/:") == file.npos ? SettingsFolder() + "\\" + std::string(file) : std::string(file);
}

// An INI file by its lines; what is not touched stays as the user wrote it.
class IniFile {
  public:
    explicit IniFile(std::string_view file) : path(PathOf(file)) {
        const std::string text = ReadWholeFile(path).value_or("");
        for (std::string_view rest = text; !rest.empty();) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            std::string_view line = rest.substr(0, end);
            if (line.ends_with('\r')) line.remove_suffix(1);
            lines.emplace_back(line);
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }

    std::optional<std::string> Get(std::string_view section, std::string_view key) const {
        const Place place = Find(section, key);
        if (!place.hasKey) return {};
        const std::string_view line = lines[place.line];
        return std::string(WithoutQuotes(Trimmed(line.substr(line.find('=') + 1))));
    }

    void Set(std::string_view section, std::string_view key, const char* value) {
        const Place place = Find(section, key);
        const auto at = lines.begin() + place.line;
        if (!value) {
            if (place.hasKey) lines.erase(at);
            return;
        }
        const std::string text = std::string(key) + "=" + value;
        if (place.hasKey) {
            *at = text;
        } else if (place.hasSection) {
            lines.insert(at, text);
        } else {
            lines.push_back("[" + std::string(section) + "]");
            lines.push_back(text);
        }
    }

    bool Save() const {
        std::string text;
        for (const auto& line : lines) text += line + "\r\n";
        return ReplaceWholeFile(path, text);
    }

  private:
    struct Place {
        size_t line = 0;  // of the key; without it, where it would go
        bool hasKey = false, hasSection = false;
    };

    Place Find(std::string_view section, std::string_view key) const {
        Place place = {.line = lines.size()};
        bool inside = false;
        for (size_t i = 0; i < lines.size(); ++i) {
            const std::string_view line = Trimmed(lines[i]);
            if (line.starts_with('[')) {
                inside = !place.hasSection && EqualIgnoringCase(Trimmed(line.substr(1, line.rfind(']') - 1)), section);
                if (inside) place = {.line = i + 1, .hasSection = true};
            } else if (inside && !line.empty() && line[0] != ';') {
                const size_t equals = line.find('=');
                if (equals != line.npos && EqualIgnoringCase(Trimmed(line.substr(0, equals)), key))
                    return {i, true, true};
                place.line = i + 1;
            }
        }
        return place;
    }

    std::string path;
    std::vector<std::string> lines;
};

std::optional<std::string> GetValue(std::string_view file, std::string_view section, std::string_view key) {
    if (auto value = IniFile(file).Get(section, key)) return value;
    for (const auto& known : kBuiltInValues)
        if (EqualIgnoringCase(file, known.file) && EqualIgnoringCase(section, known.section) &&
            EqualIgnoringCase(key, known.key))
            return known.value;
    return {};
}

std::string RegistrySection(std::string_view root, std::string_view key) {
    while (key.ends_with('\\')) key.remove_suffix(1);
    return std::string(root) + "\\" + std::string(key);
}

}  // namespace

DWORD GetPrivateProfileStringA(const char* section, const char* key, const char* otherwise, char* buffer, DWORD size,
                               const char* file) {
    if (!buffer || !size) return 0;
    std::string text;
    if (auto value = GetValue(file, section, key)) {
        text = *value;
    } else if (otherwise) {
        text = otherwise;
        text.resize(text.find_last_not_of(' ') + 1);
    }
    text.resize(std::min<size_t>(text.size(), size - 1));
    memcpy(buffer, text.c_str(), text.size() + 1);
    return static_cast<DWORD>(text.size());
}

UINT GetPrivateProfileIntA(const char* section, const char* key, int otherwise, const char* file) {
    const auto value = GetValue(file, section, key);
    return static_cast<UINT>(value ? strtol(value->c_str(), nullptr, 10) : otherwise);
}

BOOL WritePrivateProfileStringA(const char* section, const char* key, const char* value, const char* file) {
    IniFile ini(file);
    ini.Set(section, key, value);
    return ini.Save();
}

DWORD GetProfileStringA(const char* section, const char* key, const char* otherwise, char* buffer, DWORD size) {
    return GetPrivateProfileStringA(section, key, otherwise, buffer, size, kUserSettings);
}
UINT GetProfileIntA(const char* section, const char* key, int otherwise) {
    return GetPrivateProfileIntA(section, key, otherwise, kUserSettings);
}
BOOL WriteProfileStringA(const char* section, const char* key, const char* value) {
    return WritePrivateProfileStringA(section, key, value, kUserSettings);
}

std::optional<std::string> GetRegistryText(std::string_view root, std::string_view key, std::string_view value) {
    return GetValue(kRegistry, RegistrySection(root, key), value);
}

bool SetRegistryText(std::string_view root, std::string_view key, std::string_view value, std::string_view text) {
    IniFile ini(kRegistry);
    ini.Set(RegistrySection(root, key), value, std::string(text).c_str());
    return ini.Save();
}

std::string GetEnvironmentPath(const char* name) {
    const char* value = getenv(name);
    if (!value) return "";
    return value[0] == '/' ? WindowsPath(value) : value;
}

}  // namespace host
