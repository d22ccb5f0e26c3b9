#pragma once

#include <QTranslator>

/// The texts of a language. A key that stands for a text, such as "alac", has a single entry in the context
/// "keys", which serves all other contexts.
class Catalogue : public QTranslator {
public:
    using QTranslator::QTranslator;
    QString translate(const char *context, const char *source, const char *comment,
                      int number) const override;
};

/// Shows texts in the user's language from now on, and in English where that has no translation.
void installCatalogues();
