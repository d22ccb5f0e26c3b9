#pragma once

class QString;
class QWidget;

namespace platform {

/// Makes views that draw themselves accessible to screen readers: each one with an accessible name becomes a
/// picture, or a group if it contains controls. Auto-exclusive tool buttons become radio buttons. Lists, and
/// the fields of editable lists, get their accessible names. Call this once, when the application exists.
void announceOwnViews();

/// Sets the accessible description of a view. If the view has the focus, screen readers read out a new one,
/// also with versions of Qt that only tell them that there is one.
void describe(QWidget *view, const QString &text);

} // namespace platform
