#pragma once

#include <deque>
#include <lv2/urid/urid.h>
#include <mutex>
#include <string>
#include <unordered_map>

/// Assigns numbers to URIs, as units require. Thread-safe, because units may have threads of their own.
class Uris {
public:
    static LV2_URID number(const char *uri) {
        const std::lock_guard lock(mutex());
        const auto [entry, isNew] = numbers().try_emplace(uri, LV2_URID(names().size() + 1));
        if (isNew)
            names().push_back(entry->first);
        return entry->second;
    }
    static const char *uri(LV2_URID number) {
        const std::lock_guard lock(mutex());
        return number > 0 && number <= names().size() ? names()[number - 1].c_str() : nullptr;
    }

    static LV2_URID_Map *map() {
        static LV2_URID_Map map = {nullptr, [](LV2_URID_Map_Handle, const char *uri) { return number(uri); }};
        return &map;
    }
    static LV2_URID_Unmap *unmap() {
        static LV2_URID_Unmap unmap = {nullptr,
                                       [](LV2_URID_Unmap_Handle, LV2_URID number) { return uri(number); }};
        return &unmap;
    }

private:
    static std::mutex &mutex() {
        static std::mutex mutex;
        return mutex;
    }
    static std::unordered_map<std::string, LV2_URID> &numbers() {
        static std::unordered_map<std::string, LV2_URID> numbers;
        return numbers;
    }
    static std::deque<std::string> &names() {
        static std::deque<std::string> names;
        return names;
    }
};
