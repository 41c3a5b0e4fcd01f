// The browser as people have it, for what the one without windows leaves out: it lies beside that one.
const whole = process.env.TARN_BROWSER?.replace(/-headless-shell$/, '')

export const wholeBrowser = whole ? { executablePath: whole } : { channel: 'chromium' }
