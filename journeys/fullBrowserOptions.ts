// The complete browser, for features that the headless shell doesn't have. It's installed next to the headless shell.
const fullBrowserPath = process.env.TARN_BROWSER?.replace(/-headless-shell$/, '')

export const fullBrowserOptions = fullBrowserPath
  ? { executablePath: fullBrowserPath }
  : { channel: 'chromium' }
