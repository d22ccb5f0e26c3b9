#pragma once

namespace platform {

/// Lets screen readers stop at views that draw by themselves: each that has an accessible name is a picture
/// to them, or a group if it holds controls. The field of an editable list has the name of the list. To be
/// called once, when there is an application.
void announceOwnViews();

} // namespace platform
