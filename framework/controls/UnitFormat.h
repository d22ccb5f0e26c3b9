#pragma once

#include <QString>
#include <optional>
#include <vector>

/// How a number of units is split into fields, as the user defaults and presets keep it. A field stands
/// between bars: what one of it is worth in units, and how many digits it has at least. In seconds,
/// "|60:2|:|1:2|.|1/1000:3|" shows 83.5 as "01:23.500".
class UnitFormat {
public:
    static constexpr size_t Most = 5; ///< fields

    explicit UnitFormat(const QString &format);
    const QString &format() const { return _format; }

    /// No: there is no field, more than five, or one that makes no sense beside the others.
    bool isValid() const { return !_ranked.empty(); }

    /// Rounded to the last digit. Only a valid format has a text.
    QString text(double units) const { return text(units, _fields.size()) + _end; }
    /// For a ruler with steps of that many units: without the fields that they don't need, as in 5'.
    QString label(double units, double step) const;

    /// Behind the first few fields the others may be missing. Behind a point, digits are a fraction: "1.5" is
    /// "1.500". None: the text doesn't fit the format.
    std::optional<double> units(const QString &text, size_t fewest = Most) const;

    /// What one of each field is worth, from the largest to the smallest.
    std::vector<double> factors() const;

private:
    struct Field {
        QString before; ///< what stands in front of it
        double factor;
        int digits;
        bool isFraction; ///< its digits go on behind the point of the field before
    };
    bool addField(const QString &before, const QString &definition);
    void rankFields();
    QString text(double units, size_t fields) const;

    const QString _format;
    std::vector<Field> _fields;
    QString _end;                ///< what stands behind the last field
    std::vector<size_t> _ranked; ///< the fields from the largest to the smallest
};
