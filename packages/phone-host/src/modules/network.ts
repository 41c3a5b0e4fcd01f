// React Native's sockets and requests, on Node's own.
import { WebSocket } from 'ws'
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { ignores } from './ignores.ts'

/**
 * Gives the app HTTP, WebSockets and blobs on top of fetch, ws and Node's buffers. A call from the
 * app only starts something; what comes of it is told through host.emit, with the id of the
 * request or socket so that the app can match it. Three maps, created for each host, hold what is
 * running or stored. Blobs tie the parts together, since responses can become blobs and request
 * bodies can be made from them.
 */
const listened = ignores('addListener removeListeners')

export function networkModules(host: Host): Record<string, Record<string, Foreign>> {
  const sockets = new Map<number, WebSocket>()
  const requests = new Map<number, AbortController>()
  const blobs = new Map<string, Buffer>()
  const isAndroid = host.device.platform === 'android'
  const tell = (name: string, body: unknown) => host.emit(name, body)
  // Numbers both blobs and iOS requests, so the ids of either kind can have gaps.
  let last = 0
  // Ends what is still open with the host, since a live socket would keep the Node process
  // running. Requests aborted here tell the app nothing more.
  host.onEnd(() => {
    for (const socket of sockets.values()) socket.terminate()
    for (const request of requests.values()) request.abort()
  })

  // The app receives only this description; the bytes remain in the map until they are released.
  const keep = (bytes: Buffer) => {
    const blobId = `blob-${++last}`
    blobs.set(blobId, bytes)
    return { blobId, offset: 0, size: bytes.length }
  }
  // The first field with a truthy value decides, in the order base64, blob, string. Missing data
  // leads to an undefined body.
  const bodyOf = (data: Foreign) => {
    if (data?.base64) return Buffer.from(data.base64, 'base64')
    if (data?.blob) return blobs.get(data.blob.blobId)
    return data?.string
  }

  interface Request {
    id: number
    method: string
    url: string
    headers: Record<string, string>
    data: Foreign
    responseType: string
  }
  // Tells the app of the response, then the data, then the end. A failure at any step skips the
  // remaining events and ends the request with the error's text.
  const send = async ({ id, method, url, headers, data, responseType }: Request) => {
    const stop = new AbortController()
    requests.set(id, stop)
    try {
      // Throws if the phone may not send the request. The catch block below turns that into a
      // failed request for the app.
      host.nearby.pass(url)
      const answer = await fetch(url, { method, headers, body: bodyOf(data), signal: stop.signal })
      tell('didReceiveNetworkResponse', [id, answer.status, Object.fromEntries(answer.headers), answer.url])
      const body = Buffer.from(await answer.arrayBuffer())
      const received =
        responseType === 'blob' ? keep(body) : body.toString(responseType === 'base64' ? 'base64' : 'utf8')
      tell('didReceiveNetworkData', [id, received])
      tell('didCompleteNetworkResponse', [id, null, false])
    } catch (error) {
      // An aborted fetch rejects too, but the app ended that request itself and gets no event for
      // it.
      if (!stop.signal.aborted) tell('didCompleteNetworkResponse', [id, String(error), false])
    } finally {
      requests.delete(id)
    }
  }

  return {
    Networking: {
      ...listened,
      sendRequest: (...given: Foreign[]) => {
        if (isAndroid) {
          const [method, url, id, pairs, data, responseType] = given
          // Android's headers are a list of pairs. The inner Array.from makes an ordinary array of
          // each pair, for example ['Accept', 'text/html'], before they become an object.
          const headers = Object.fromEntries(Array.from<Foreign, Foreign>(pairs, pair => Array.from(pair)))
          void send({ id, method, url, headers, data, responseType })
        } else {
          const [{ method, url, data, headers, responseType }, started] = given
          const id = ++last
          // Has to come before `send`, which can emit its failure synchronously when the request
          // is refused. The app would then get an event for an id it doesn't know yet.
          started(id)
          void send({ id, method, url, headers: { ...headers }, data, responseType })
        }
      },
      abortRequest: (id: number) => requests.get(id)?.abort(),
      clearCookies: (done: (any: boolean) => void) => done(true),
    },
    WebSocketModule: {
      ...listened,
      connect: (url: string, protocols: Foreign, options: Foreign, id: number) => {
        const socket = new WebSocket(url, Array.from<string>(protocols ?? []), {
          headers: { ...options?.headers },
        })
        sockets.set(id, socket)
        socket.on('open', () => tell('websocketOpen', { id, protocol: socket.protocol }))
        socket.on('message', (data, isBinary) => {
          // Text stays as it is and bytes become base64; the `type` in the event tells the app
          // which of them it got.
          const text = (data as Buffer).toString(isBinary ? 'base64' : 'utf8')
          tell('websocketMessage', { id, type: isBinary ? 'binary' : 'text', data: text })
        })
        socket.on('close', (code, reason) => {
          // Whichever of 'close' and 'error' comes first removes the socket and is told to the
          // app. The other finds no entry and stays silent.
          if (sockets.delete(id)) tell('websocketClosed', { id, code, reason: reason.toString() })
        })
        socket.on('error', ({ message }) => {
          if (sockets.delete(id)) tell('websocketFailed', { id, message })
        })
      },
      send: (text: string, id: number) => sockets.get(id)?.send(text),
      // The app hands over bytes as base64, which is decoded so that the server receives a binary
      // message. An id without a socket is ignored.
      sendBinary: (base64: string, id: number) => sockets.get(id)?.send(Buffer.from(base64, 'base64')),
      ping: (id: number) => sockets.get(id)?.ping(),
      close: (code: number, reason: string | null, id: number) => sockets.get(id)?.close(code, reason ?? ''),
    },
    BlobModule: {
      getConstants: () => ({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: 'blobs' }),
      // The app chooses the id of the new blob. Buffer.concat copies the parts in their order, so
      // the new blob doesn't depend on them later.
      createFromParts: (parts: Foreign, id: string) => {
        const bytes = Array.from<Foreign, Buffer>(parts, ({ type, data }) =>
          type === 'string' ? Buffer.from(data) : blobs.get(data.blobId)!,
        )
        blobs.set(id, Buffer.concat(bytes))
      },
      release: (id: string) => void blobs.delete(id),
      ...ignores('addNetworkingHandler addWebSocketHandler removeWebSocketHandler sendOverSocket'),
    },
    FileReaderModule: {
      // A blob without a type is labelled application/octet-stream, so the address always names
      // one.
      readAsDataURL: async ({ blobId, type }: Foreign) =>
        `data:${type || 'application/octet-stream'};base64,${blobs.get(blobId)!.toString('base64')}`,
      readAsText: async ({ blobId }: Foreign) => blobs.get(blobId)!.toString('utf8'),
    },
  }
}
