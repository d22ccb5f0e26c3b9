#pragma once

namespace platform {

/// Lets screen readers stop at views that draw by themselves: each that has an accessible name is a picture
/// to them, or a group if it holds controls. Tool buttons that are exclusive by themselves are radio buttons.
/// Lists have their accessible names, as have the fields of editable ones. To be called once, when there is
/// an application.
void announceOwnViews();

} // namespace platform
