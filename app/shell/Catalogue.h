#pragma once

#include <QTranslator>

/// The texts of a language. What stands for a text, as "alac" does, needs one entry among the "keys",
/// whoever asks for it.
class Catalogue : public QTranslator {
public:
    using QTranslator::QTranslator;
    QString translate(const char *context, const char *source, const char *comment,
                      int number) const override;
};

/// Shows the texts of the user's language from now on, and the English ones where it has none.
void installCatalogues();
