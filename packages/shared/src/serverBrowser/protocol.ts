// Protocol of the live stream that shows the browser of an agent. Each binary message is one JPEG image, which the
// viewer acknowledges when it is ready for the next. All other messages are JSON.

export const SERVER_BROWSER_STREAM_PATH = '/api/server-browser/ws'
export const SERVER_BROWSER_STREAM_THREAD_PARAM = 'threadId'
export const SERVER_BROWSER_STREAM_PRESENCE_PARAM = 'presence'
export const SERVER_BROWSER_DOWNLOAD_PATH = '/api/server-browser/download'
export const SERVER_BROWSER_DOWNLOAD_TOKEN_PARAM = 'download'

/**
 * Close code for a thread that has no browser. Any other close code except 1000 means that the connection was
 * interrupted.
 */
export const SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE = 4404

/** The desktop sends the next image only after it has received exactly this text for the last one. */
export const SERVER_BROWSER_STREAM_ACK = '{"type":"ack"}'

/** Maximum total size of the files that are sent for one file chooser, after decoding. */
export const SERVER_BROWSER_UPLOAD_MAX_BYTES = 25 * 1024 * 1024

const MODIFIER_BITS = { altKey: 1, ctrlKey: 2, metaKey: 4, shiftKey: 8 } as const

/** Returns the `modifiers` field for mouse, wheel and key input. */
export function serverBrowserModifiers(keys: Readonly<Record<keyof typeof MODIFIER_BITS, boolean>>): number {
  let mask = 0
  for (const [key, bit] of Object.entries(MODIFIER_BITS))
    if (keys[key as keyof typeof MODIFIER_BITS]) mask |= bit
  return mask
}
