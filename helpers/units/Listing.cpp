/*
 * Lists the installed LV2 units that fit a mono or stereo track. installedUnits() first hashes the
 * files of all bundles and compares the result with the caller's stamp; a match ends the call
 * before a description is read. Otherwise each unit goes through entryFor(), whose empty map means
 * that the unit is left out.
 */
#include "helpers/units/Listing.h"

#include "helpers/units/Description.h"

#include <QCryptographicHash>
#include <QDir>
#include <QSet>
#include <algorithm>

using Type = Description::Port::Type;

/// Returns a stamp of the files of all units. Reading the descriptions takes seconds, but checking the files
/// takes milliseconds.
static QString stampOf(const LilvPlugins *plugins) {
    QStringList bundles;
    LILV_FOREACH(plugins, i, plugins) {
        const LilvNode *const uri = lilv_plugin_get_bundle_uri(lilv_plugins_get(plugins, i));
        // lilv allocates the path, so it must be released with lilv_free once the QString holds a
        // copy.
        char *const path = lilv_file_uri_parse(lilv_node_as_uri(uri), nullptr);
        bundles += QString::fromUtf8(path);
        lilv_free(path);
    }
    // Several units can share a bundle. Sorting puts equal paths side by side for
    // removeDuplicates() and makes the hash independent of the order in which lilv lists the
    // units.
    bundles.sort();
    bundles.removeDuplicates();
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (const QString &bundle : bundles)
        for (const QFileInfo &file : QDir(bundle).entryInfoList(QDir::Files, QDir::Name))
            hash.addData(QString("%1 %2 %3\n")
                             .arg(file.filePath())
                             .arg(file.size())
                             .arg(file.lastModified().toMSecsSinceEpoch())
                             .toUtf8());
    return hash.result().toHex();
}

/// Returns false for units that generate sound or only display it, because they can't be used on a track.
static bool isEffect(const QString &kind) {
    static const QSet<QString> others = {"InstrumentPlugin", "GeneratorPlugin", "OscillatorPlugin",
                                         "MIDIPlugin", "AnalyserPlugin"};
    return !others.contains(kind);
}

static QVariantMap entryFor(const Description &description) {
    const QString kind = description.kind();
    if (!isEffect(kind))
        return {};
    const std::vector<Description::Port> ports = description.ports();
    if (std::ranges::any_of(ports, [](const auto &port) { return port.type == Type::Cv; }))
        return {};
    // Side chains don't count: a compressor with two main inputs and two side-chain inputs has 2
    // inputs.
    const auto count = [&](bool isInput) {
        return std::ranges::count_if(ports, [&](const auto &port) {
            return port.type == Type::Audio && port.isInput == isInput && !port.isSideChain;
        });
    };
    const qint64 inputs = count(true), outputs = count(false);
    // Each direction needs one or two channels. 1 in and 2 out gives min 1 and max 2 and passes; 0
    // in and 2 out fails the first test, 2 in and 6 out the second.
    if (std::min(inputs, outputs) < 1 || std::max(inputs, outputs) > 2)
        return {};
    return {{"uri", description.uri()},
            {"name", description.name()},
            {"maker", description.maker()},
            {"kind", kind},
            {"inputs", inputs},
            {"outputs", outputs}};
}

QVariantMap installedUnits(const QString &stamp) {
    const Lilv<LilvWorld> world = Description::world();
    const LilvPlugins *const plugins = lilv_world_get_all_plugins(world.get());
    QVariantMap list = {{"stamp", stampOf(plugins)}};
    if (list["stamp"].toString() == stamp)
        return list;
    QVariantList units;
    LILV_FOREACH(plugins, i, plugins) {
        const QVariantMap entry = entryFor(Description(world.get(), lilv_plugins_get(plugins, i)));
        // An entry without a name is left out too.
        if (!entry.isEmpty() && !entry["name"].toString().isEmpty())
            units.append(entry);
    }
    list["units"] = units;
    return list;
}
