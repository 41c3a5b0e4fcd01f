// Expo's own fetch: a request whose answer is read piece by piece.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'

/**
 * What is known of one request: `answer` is missing until the headers have come, `stop` ends the
 * request or the reading.
 */
interface Exchange {
  answer?: Response
  stop: AbortController
}

/**
 * Ties three objects together: the app's request, the app's response and Node's answer. The
 * request only remembers its response, and all else is filed under the response, so stopping from
 * either side reaches the same controller.
 */
export function fetchModule({ app, nearby }: Host): Record<string, Foreign> {
  const exchanges = new WeakMap<object, Exchange>()
  // Makes the entry when first asked, so a request can be stopped even before it starts: its
  // signal is then already aborted when `fetch` receives it.
  const of = (response: object) => {
    if (!exchanges.has(response)) exchanges.set(response, { stop: new AbortController() })
    return exchanges.get(response)!
  }
  const responseOf = new WeakMap<object, object>()
  // For reading in one go. `start` must have resolved first, as there is no answer to read before
  // that.
  const whole = async (response: Foreign, read: (answer: Response) => Promise<unknown>) => {
    const data = await read(of(response).answer!)
    response.emit('readyForJSFinalization')
    return data
  }
  return {
    NativeResponse: {
      get: {
        // Header pairs are copied into fresh arrays; before the answer comes the list is empty.
        _rawHeaders: (response: object) => Array.from(of(response).answer?.headers ?? [], pair => [...pair]),
        status: (response: object) => of(response).answer?.status ?? -1,
        statusText: (response: object) => of(response).answer?.statusText ?? '',
        url: (response: object) => of(response).answer?.url ?? '',
        redirected: (response: object) => of(response).answer?.redirected ?? false,
        bodyUsed: (response: object) => of(response).answer?.bodyUsed ?? false,
      },
      startStreaming(this: Foreign) {
        const { answer } = of(this)
        // Not awaited, so the caller gets null right away. Errors are caught inside and told by
        // event, since nobody holds this promise.
        void (async () => {
          try {
            for await (const piece of answer?.body ?? [])
              this.emit('didReceiveResponseData', app.bytes(piece))
            this.emit('didComplete')
          } catch (error) {
            this.emit('didFailWithError', String(error))
          }
          // Sent after success and failure alike, and after the last other event.
          this.emit('readyForJSFinalization')
        })()
        return null
      },
      cancelStreaming(this: object) {
        of(this).stop.abort()
      },
      arrayBuffer(this: object) {
        return whole(this, answer => answer.arrayBuffer())
      },
      text(this: object) {
        return whole(this, answer => answer.text())
      },
    },
    NativeRequest: {
      construct: (request: object, response: object) => void responseOf.set(request, response),
      async start(this: object, url: string, init: Foreign, body?: Uint8Array) {
        // Asked first: if it throws, no request goes out and `start` rejects.
        nearby.pass(url)
        const exchange = of(responseOf.get(this)!)
        // Waits for the headers, not the body. An abort before then makes `start` itself reject.
        exchange.answer = await fetch(url, {
          method: init.method,
          headers: Array.from<Foreign, [string, string]>(init.headers ?? [], ([name, value]) => [
            name,
            value,
          ]),
          body: body && Buffer.from(body),
          redirect: init.redirect,
          signal: exchange.stop.signal,
        })
      },
      cancel(this: object) {
        of(responseOf.get(this)!).stop.abort()
      },
    },
  }
}
