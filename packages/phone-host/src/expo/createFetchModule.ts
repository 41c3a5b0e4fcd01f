// The native side of Expo's own `fetch`, which can read the response body as a stream.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'

/**
 * State of one request. `nodeResponse` stays unset until `fetch` in `start` resolves, whereas the
 * controller is there from the first lookup.
 */
interface NativeFetch {
  nodeResponse?: Response
  abortController: AbortController
}

/**
 * Keeps the real Node response beside the app's response object. `NativeRequest` is constructed
 * with the response it will fill, `start` stores Node's answer under that object, and the getters
 * and body readers of `NativeResponse` find it there.
 */
export function createExpoFetchModule({
  app,
  localNetworkPermission,
}: SimulatedAppHost): Record<string, JsEngineValue> {
  const fetches = new WeakMap<object, NativeFetch>()
  // Creates the state on first use, so getters and cancel calls work before `start` has run. The
  // weak map lets the state go once the app drops its response object.
  const fetchOf = (response: object) => {
    if (!fetches.has(response)) fetches.set(response, { abortController: new AbortController() })
    return fetches.get(response)!
  }
  const responseOf = new WeakMap<object, object>()
  // Needs a finished `start`, because it reads from the stored response. The finalization event
  // follows the read, when the body is no longer needed.
  const readBody = async (
    response: JsEngineValue,
    readData: (nodeResponse: Response) => Promise<unknown>,
  ) => {
    const data = await readData(fetchOf(response).nodeResponse!)
    response.emit('readyForJSFinalization')
    return data
  }
  return {
    NativeResponse: {
      get: {
        _rawHeaders: (response: object) =>
          Array.from(fetchOf(response).nodeResponse?.headers ?? [], pair => [...pair]),
        // Until an answer has arrived the status reads -1, and the other getters likewise give
        // empty or false values.
        status: (response: object) => fetchOf(response).nodeResponse?.status ?? -1,
        statusText: (response: object) => fetchOf(response).nodeResponse?.statusText ?? '',
        url: (response: object) => fetchOf(response).nodeResponse?.url ?? '',
        redirected: (response: object) => fetchOf(response).nodeResponse?.redirected ?? false,
        bodyUsed: (response: object) => fetchOf(response).nodeResponse?.bodyUsed ?? false,
      },
      startStreaming(this: JsEngineValue) {
        const { nodeResponse } = fetchOf(this)
        // The loop runs detached, so the method returns null at once and the pieces reach the app
        // as events.
        void (async () => {
          try {
            // A response without a body yields no pieces and goes straight to `didComplete`.
            for await (const piece of nodeResponse?.body ?? [])
              this.emit('didReceiveResponseData', app.copyBytesIntoEngine(piece))
            this.emit('didComplete')
          } catch (error) {
            // An abort in the middle of the body also ends here, as a failed read.
            this.emit('didFailWithError', String(error))
          }
          this.emit('readyForJSFinalization')
        })()
        return null
      },
      cancelStreaming(this: object) {
        fetchOf(this).abortController.abort()
      },
      arrayBuffer(this: object) {
        return readBody(this, nodeResponse => nodeResponse.arrayBuffer())
      },
      text(this: object) {
        return readBody(this, nodeResponse => nodeResponse.text())
      },
    },
    NativeRequest: {
      construct: (request: object, response: object) => void responseOf.set(request, response),
      async start(this: object, url: string, init: JsEngineValue, body?: Uint8Array) {
        // Comes before the request, so a throw here rejects `start` with nothing sent.
        localNetworkPermission.assertRequestAllowed(url)
        const exchange = fetchOf(responseOf.get(this)!)
        // Resolves once the headers are in; the body is still to be read by one of the methods
        // above.
        exchange.nodeResponse = await fetch(url, {
          method: init.method,
          headers: Array.from<JsEngineValue, [string, string]>(init.headers ?? [], ([name, value]) => [
            name,
            value,
          ]),
          body: body && Buffer.from(body),
          redirect: init.redirect,
          signal: exchange.abortController.signal,
        })
      },
      // Aborts the same controller as `cancelStreaming`, which covers both a pending request and a
      // body still being read.
      cancel(this: object) {
        fetchOf(responseOf.get(this)!).abortController.abort()
      },
    },
  }
}
