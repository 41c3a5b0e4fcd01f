// What the app shares with the tool that signs its releases. Whoever releases the app sets the key when building it.

/** Opens every signed text, so that a signature made for another purpose proves nothing here. */
export const TARN_UPDATE_SIGNATURE_DOMAIN = 'tarn-update-manifest-v1'

/** Has the form of a key and is none: no signature fits it, and an app built without a key never updates itself. */
const NO_KEY = 'MCowBQYDK2VwAyEA//////////////////////////////////////////8='

export const TARN_UPDATE_MANIFEST_PUBLIC_KEY = process.env.EXPO_PUBLIC_TARN_UPDATE_KEY || NO_KEY

/** Shown where the app can't install an update itself. The name is reserved; a release has the product's own page. */
export const APP_DOWNLOAD_PAGE_URL =
  process.env.EXPO_PUBLIC_TARN_DOWNLOAD_PAGE || 'https://tarn.example/download'
