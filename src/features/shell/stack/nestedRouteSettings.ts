// Router settings for layouts with nested pages. If such a page is opened by its URL or reloaded, "Back" leads to the
// first page of the layout.
export const unstable_settings = { anchor: 'index' }
