#pragma once

#include "framework/base/CObject.h"
#include "framework/base/CString.h"
#include "platform/base/FourChars.h"

/// A preset of a filter. Its listeners get 'chnm' when its name changes.
class CPreset : public virtual CObject {
public:
    CPreset() = default;
    /// Copies the name, but not the links.
    CPreset(const CPreset &other) : CObject(), _name(other._name) {}
    CPreset &operator=(const CPreset &) = delete;

    const CString &GetName() const { return _name; }
    void SetName(const CString &name) {
        _name = name;
        DispatchMessage(platform::fourChars("chnm"), this);
    }

private:
    CString _name;
};
