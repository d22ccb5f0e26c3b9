#pragma once

/// A source that can also deliver its sound as it was. Any thread switches, also while another one pulls.
class QMBypassing {
public:
    virtual ~QMBypassing() = default;
    virtual bool bypass() const = 0;
    virtual void setBypass(bool bypass) = 0;
};
