// For the layout of a place with pages of its own: whoever comes to one of them by its address, or reloads it, finds
// the place's home behind it.
export const unstable_settings = { anchor: 'index' }
