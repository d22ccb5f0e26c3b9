#pragma once

#include <QString>
#include <optional>
#include <vector>

/// How a number of units is split into fields, in the notation of user defaults and presets. A field stands
/// between bars, as its size in units and the least number of its digits. In seconds,
/// "|60:2|:|1:2|.|1/1000:3|" shows 83.5 as "01:23.500".
class UnitFormat {
public:
    static constexpr size_t Most = 5; ///< the largest number of fields

    explicit UnitFormat(const QString &format);
    const QString &format() const { return _format; }

    /// Returns false if there is no field, if there are too many, or if one doesn't fit the others.
    bool isValid() const { return !_ranked.empty(); }

    /// Returns the text of a number, rounded to the last digit. The format must be valid.
    QString text(double units) const { return text(units, _fields.size()) + _end; }
    /// Returns the label for a ruler whose ticks are step units apart, without the fields that they don't
    /// need, as in 5'.
    QString label(double units, double step) const;

    /// Returns the number that a text means, or no value if the text doesn't fit the format. Fields after the
    /// first fewest ones may be missing. Digits behind a point are a fraction: "1.5" is "1.500".
    std::optional<double> units(const QString &text, size_t fewest = Most) const;

    /// Returns the size of each field in units, from the largest to the smallest.
    std::vector<double> factors() const;

private:
    struct Field {
        QString before; ///< the text in front of the field
        double factor;
        int digits;
        bool isFraction; ///< continues the digits of the field before, behind the point
    };
    bool addField(const QString &before, const QString &definition);
    void rankFields();
    QString text(double units, size_t fields) const;

    const QString _format;
    std::vector<Field> _fields;
    QString _end;                ///< the text behind the last field
    std::vector<size_t> _ranked; ///< indexes of the fields, from the largest to the smallest
};
