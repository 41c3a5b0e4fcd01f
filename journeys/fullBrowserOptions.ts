// The browser as people have it, for what the one without windows leaves out: it lies beside that one.
const fullBrowserPath = process.env.TARN_BROWSER?.replace(/-headless-shell$/, '')

export const fullBrowserOptions = fullBrowserPath
  ? { executablePath: fullBrowserPath }
  : { channel: 'chromium' }
