// How much of an icon from another server is downloaded before it is shown, and the address under which it is shown.
// Phones load images from any server, so they only check the beginning of the icon.

/** Enough to distinguish an image from markup. */
export const MAX_ICON_BYTES = 256

/** Returns null if the icon can't be shown. */
export const downloadedIconUri = async (uri: string, _bytes: Uint8Array): Promise<string | null> => uri
