#include "helpers/units/UnitState.h"

#include "helpers/units/Uris.h"

#include <lv2/atom/atom.h>
#include <lv2/presets/presets.h>
#include <lv2/state/state.h>

static QByteArray textOf(const Description &description, const LilvState *state) {
    if (lilv_state_get_num_properties(state) == 0)
        return {};
    char *const text = lilv_state_to_string(description.lilvWorld(), Uris::map(), Uris::unmap(), state,
                                            "urn:velmora:state", nullptr);
    const QByteArray bytes(text);
    lilv_free(text);
    return bytes;
}

QByteArray stateOf(const Description &description, LilvInstance *unit, const LV2_Feature *const *features) {
    const Lilv<LilvState> state(lilv_state_new_from_instance(
        description.plugin(), unit, Uris::map(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
        LV2_STATE_IS_POD | LV2_STATE_IS_PORTABLE, features));
    return state ? textOf(description, state.get()) : QByteArray();
}

void restoreState(const Description &description, LilvInstance *unit, const LV2_Feature *const *features,
                  const QByteArray &state) {
    const Lilv<LilvState> parsed(
        lilv_state_new_from_string(description.lilvWorld(), Uris::map(), state.constData()));
    if (parsed)
        lilv_state_restore(parsed.get(), unit, nullptr, nullptr, 0, features);
}

QVariantMap settingsWith(const Description &description, const QVariantMap &values, const QByteArray &state) {
    QVariantMap settings = {{"uri", description.uri()}, {"values", values}};
    if (!state.isEmpty())
        settings["state"] = state;
    return settings;
}

static void addValue(const char *symbol, void *values, const void *value, uint32_t, uint32_t type) {
    double number = 0;
    if (type == Uris::number(LV2_ATOM__Float))
        number = double(*static_cast<const float *>(value));
    else if (type == Uris::number(LV2_ATOM__Double))
        number = *static_cast<const double *>(value);
    else if (type == Uris::number(LV2_ATOM__Int) || type == Uris::number(LV2_ATOM__Bool))
        number = *static_cast<const int32_t *>(value);
    else if (type == Uris::number(LV2_ATOM__Long))
        number = double(*static_cast<const int64_t *>(value));
    else
        return;
    (*static_cast<QVariantMap *>(values))[QString::fromUtf8(symbol)] = number;
}

QVariantList presetsOf(const Description &description) {
    LilvWorld *const world = description.lilvWorld();
    const Lilv<LilvNodes> presets(
        lilv_plugin_get_related(description.plugin(), description.node(LV2_PRESETS__Preset).get()));
    QVariantList list;
    LILV_FOREACH(nodes, i, presets.get()) {
        const LilvNode *const preset = lilv_nodes_get(presets.get(), i);
        lilv_world_load_resource(world, preset);
        const Lilv<LilvState> state(lilv_state_new_from_world(world, Uris::map(), preset));
        if (!state || !lilv_state_get_label(state.get()))
            continue;
        QVariantMap values;
        lilv_state_emit_port_values(state.get(), addValue, &values);
        list.append(
            QVariantMap{{"name", QString::fromUtf8(lilv_state_get_label(state.get()))},
                        {"value", settingsWith(description, values, textOf(description, state.get()))}});
    }
    return list;
}
