#pragma once

namespace platform {

/// Makes views that draw themselves accessible to screen readers: each one with an accessible name becomes a
/// picture, or a group if it contains controls. Auto-exclusive tool buttons become radio buttons. Lists, and
/// the fields of editable lists, get their accessible names. Call this once, when the application exists.
void announceOwnViews();

} // namespace platform
