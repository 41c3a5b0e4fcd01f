// The live stream of the browser that an agent drives: where it is served, and what both sides agree on. Each binary
// message is one JPEG, which its viewer acknowledges once it has taken it; everything else is JSON.

export const SERVER_BROWSER_STREAM_PATH = '/api/server-browser/ws'
export const SERVER_BROWSER_STREAM_THREAD_PARAM = 'threadId'
export const SERVER_BROWSER_STREAM_PRESENCE_PARAM = 'presence'
export const SERVER_BROWSER_DOWNLOAD_PATH = '/api/server-browser/download'
export const SERVER_BROWSER_DOWNLOAD_TOKEN_PARAM = 'download'

/** The thread has no browser. Every other code but 1000 is an interruption. */
export const SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE = 4404

/** The desktop sends no further frame before the last one was acknowledged, by exactly this text. */
export const SERVER_BROWSER_STREAM_ACK = '{"type":"ack"}'

/** For all files of one answer together, decoded. */
export const SERVER_BROWSER_UPLOAD_MAX_BYTES = 25 * 1024 * 1024

const MODIFIER_BITS = { altKey: 1, ctrlKey: 2, metaKey: 4, shiftKey: 8 } as const

/** The `modifiers` of mouse, wheel and key input. */
export function serverBrowserModifiers(keys: Readonly<Record<keyof typeof MODIFIER_BITS, boolean>>): number {
  let mask = 0
  for (const [key, bit] of Object.entries(MODIFIER_BITS))
    if (keys[key as keyof typeof MODIFIER_BITS]) mask |= bit
  return mask
}
