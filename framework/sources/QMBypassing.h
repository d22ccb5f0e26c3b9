#pragma once

/// A source that can also deliver its original sound. Any thread may switch, also while another one pulls.
class QMBypassing {
public:
    virtual ~QMBypassing() = default;
    virtual bool bypass() const = 0;
    virtual void setBypass(bool bypass) = 0;
};
