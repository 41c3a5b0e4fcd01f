// React Native's modules for HTTP requests, WebSockets and blobs, implemented with Node.js.
import { WebSocket } from 'ws'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createNoOpFunctions } from './noOpFunctions.ts'

/**
 * Carries the app's HTTP requests and WebSockets over real connections and keeps its blobs in
 * memory. Calls from the app start the work, and results return later as device events that carry
 * the id of the request or socket. Requests, sockets and blobs are held in maps that belong to one
 * host, and its shutdown ends the open connections. Blobs link the modules: a response can be
 * stored as one, and request bodies and FileReaderModule read them by id.
 */
const eventEmitterMethods = createNoOpFunctions('addListener removeListeners')

export function createNetworkModules(host: SimulatedAppHost): Record<string, Record<string, JsEngineValue>> {
  const sockets = new Map<number, WebSocket>()
  const requests = new Map<number, AbortController>()
  const blobs = new Map<string, Buffer>()
  const isAndroid = host.device.platform === 'android'
  const emitEvent = (name: string, body: unknown) => host.emitDeviceEvent(name, body)
  // Shared by blobs and by the requests of iOS, so neither has consecutive ids: if request 1
  // downloads a blob, that blob is `blob-2`.
  let lastId = 0
  // Sockets are dropped without a closing handshake. Aborted requests send no further completion
  // event, because `send` checks for the abort.
  host.onShutdown(() => {
    for (const socket of sockets.values()) socket.terminate()
    for (const request of requests.values()) request.abort()
  })

  // Returns the description that the app gets instead of the bytes. The bytes stay in memory until
  // the app calls release.
  const storeBlob = (bytes: Buffer) => {
    const blobId = `blob-${++lastId}`
    blobs.set(blobId, bytes)
    return { blobId, offset: 0, size: bytes.length }
  }
  // Picks the body by the field that is present, with base64 first, then blob, then string. A
  // request without data gets undefined, which fetch treats as no body.
  const bodyOf = (data: JsEngineValue) => {
    if (data?.base64) return Buffer.from(data.base64, 'base64')
    if (data?.blob) return blobs.get(data.blob.blobId)
    return data?.string
  }

  interface Request {
    id: number
    method: string
    url: string
    headers: Record<string, string>
    data: JsEngineValue
    responseType: string
  }
  // Reports a successful request in three events: response, data, completion. Errors become a
  // completion event with the error's text, which is why the callers needn't await the promise.
  const send = async ({ id, method, url, headers, data, responseType }: Request) => {
    const abortController = new AbortController()
    requests.set(id, abortController)
    try {
      // Stands inside the try block so that a refused request reaches the app as a failed one.
      host.localNetworkPermission.assertRequestAllowed(url)
      const response = await fetch(url, {
        method,
        headers,
        body: bodyOf(data),
        signal: abortController.signal,
      })
      emitEvent('didReceiveNetworkResponse', [
        id,
        response.status,
        Object.fromEntries(response.headers),
        response.url,
      ])
      // Waits for the whole body, so the app gets it in a single data event.
      const body = Buffer.from(await response.arrayBuffer())
      const received =
        responseType === 'blob'
          ? storeBlob(body)
          : body.toString(responseType === 'base64' ? 'base64' : 'utf8')
      emitEvent('didReceiveNetworkData', [id, received])
      emitEvent('didCompleteNetworkResponse', [id, null, false])
    } catch (error) {
      if (!abortController.signal.aborted) emitEvent('didCompleteNetworkResponse', [id, String(error), false])
    } finally {
      requests.delete(id)
    }
  }

  return {
    Networking: {
      ...eventEmitterMethods,
      sendRequest: (...args: JsEngineValue[]) => {
        if (isAndroid) {
          // Android passes its arguments by position and chooses the id itself. Headers arrive as
          // pairs: [['Accept', 'text/html']] becomes { Accept: 'text/html' }.
          const [method, url, id, pairs, data, responseType] = args
          const headers = Object.fromEntries(
            Array.from<JsEngineValue, JsEngineValue>(pairs, pair => Array.from(pair)),
          )
          void send({ id, method, url, headers, data, responseType })
        } else {
          const [{ method, url, data, headers, responseType }, started] = args
          const id = ++lastId
          // The app must know the id before the first event. `send` runs synchronously up to its
          // first await, so a refused request would otherwise complete before the app had its id.
          started(id)
          void send({ id, method, url, headers: { ...headers }, data, responseType })
        }
      },
      abortRequest: (id: number) => requests.get(id)?.abort(),
      clearCookies: (done: (hadCookies: boolean) => void) => done(true),
    },
    WebSocketModule: {
      ...eventEmitterMethods,
      connect: (url: string, protocols: JsEngineValue, options: JsEngineValue, id: number) => {
        const socket = new WebSocket(url, Array.from<string>(protocols ?? []), {
          headers: { ...options?.headers },
        })
        sockets.set(id, socket)
        socket.on('open', () => emitEvent('websocketOpen', { id, protocol: socket.protocol }))
        socket.on('message', (data, isBinary) => {
          // Events carry text, so binary messages are encoded as base64.
          const text = (data as Buffer).toString(isBinary ? 'base64' : 'utf8')
          emitEvent('websocketMessage', { id, type: isBinary ? 'binary' : 'text', data: text })
        })
        socket.on('close', (code, reason) => {
          // `delete` returns true just once per id. After an error, ws also emits 'close', and
          // this check keeps the app from getting both events for one socket.
          if (sockets.delete(id)) emitEvent('websocketClosed', { id, code, reason: reason.toString() })
        })
        socket.on('error', ({ message }) => {
          if (sockets.delete(id)) emitEvent('websocketFailed', { id, message })
        })
      },
      send: (text: string, id: number) => sockets.get(id)?.send(text),
      sendBinary: (base64: string, id: number) => sockets.get(id)?.send(Buffer.from(base64, 'base64')),
      ping: (id: number) => sockets.get(id)?.ping(),
      close: (code: number, reason: string | null, id: number) => {
        const socket = sockets.get(id)
        // Android ignores this call while the socket is connecting.
        if (!isAndroid || socket?.readyState === WebSocket.OPEN) socket?.close(code, reason ?? '')
      },
    },
    BlobModule: {
      getConstants: () => ({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: 'blobs' }),
      // Joins texts, as UTF-8, and stored blobs into new bytes: 'ab' and a blob of 3 bytes give 5.
      // The result is a copy, so the parts can be released afterwards.
      createFromParts: (parts: JsEngineValue, id: string) => {
        const bytes = Array.from<JsEngineValue, Buffer>(parts, ({ type, data }) =>
          type === 'string' ? Buffer.from(data) : blobs.get(data.blobId)!,
        )
        blobs.set(id, Buffer.concat(bytes))
      },
      release: (id: string) => void blobs.delete(id),
      ...createNoOpFunctions(
        'addNetworkingHandler addWebSocketHandler removeWebSocketHandler sendOverSocket',
      ),
    },
    FileReaderModule: {
      // The bytes of `hi` with the type text/plain give `data:text/plain;base64,aGk=`.
      readAsDataURL: async ({ blobId, type }: JsEngineValue) =>
        `data:${type || 'application/octet-stream'};base64,${blobs.get(blobId)!.toString('base64')}`,
      readAsText: async ({ blobId }: JsEngineValue) => blobs.get(blobId)!.toString('utf8'),
    },
  }
}
