// Settings that the app shares with the tool that signs its releases. The public key is set when the app is built.

/** The first line of every signed text, so that a signature made for another purpose isn't valid here. */
export const TARN_UPDATE_SIGNATURE_DOMAIN = 'tarn-update-manifest-v1'

/** Used if the app was built without a key. No signature can match this key, so the app never updates itself. */
const NO_KEY = 'MCowBQYDK2VwAyEA//////////////////////////////////////////8='

export const TARN_UPDATE_MANIFEST_PUBLIC_KEY = process.env.EXPO_PUBLIC_TARN_UPDATE_KEY || NO_KEY

/**
 * The page that opens if the app can't install an update itself. Each release sets its real address. The default is a
 * placeholder.
 */
export const APP_DOWNLOAD_PAGE_URL =
  process.env.EXPO_PUBLIC_TARN_DOWNLOAD_PAGE || 'https://tarn.example/download'
