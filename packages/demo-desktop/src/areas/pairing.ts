// Decides who may connect to this desktop. Manages one-time codes, the devices that paired with them, and their tokens.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Clock, Stop } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'
import { readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'

/**
 * How long a pairing code still works after it was used. A phone that got no response sends its code again, and gets
 * the same token.
 */
const RETRY_WINDOW_MS = 12_000
/**
 * Lifetime of the one-time tokens for opening a WebSocket. One created at 1,000,000 expires at
 * 1,060,000, and the strict comparison in authenticateSocket already rejects it at that exact
 * moment.
 */
const SOCKET_TOKEN_LIFETIME_MS = 60_000
/**
 * Upper limit for the expiry date reported for a pairing link. A code without a lifetime expires
 * at Infinity, which toISOString can't convert (it throws a RangeError), so the list reports
 * creation time plus 365 days instead.
 */
const YEAR_MS = 365 * 86_400_000

export interface PairedDevice {
  id: string
  /** The name that the phone reports; null for a browser. */
  label: string | null
  os: string | null
  browser: string | null
  /** A hash of the device's token. The token itself isn't stored, so that nobody can copy it from the file. */
  tokenMark: string
  pairedAt: string
  /**
   * Stays null until the device opens its first WebSocket; markDeviceConnected then fills in an
   * ISO time.
   */
  lastConnectedAt: string | null
}

/**
 * The code's own text is the key in the registry's map and isn't repeated here. Lists and
 * revocations use the id, so the text needn't be shown again.
 */
interface PairingCode {
  id: string
  createdAt: number
  expiresAt: number
  /**
   * Set at the first use and never cleared. It keeps the plain token in memory, because the stored
   * hash couldn't answer a repeated request.
   */
  redeemed?: { at: number; sessionToken: string }
}

export class PairedDeviceRegistry {
  /**
   * The stored list is replaced through record and never changed in place, so each change to a
   * device builds a new array.
   */
  readonly devices
  private readonly clock: Clock
  private readonly codes = new Map<string, PairingCode>()
  private readonly redeemedCallbacks = new Map<string, () => void>()
  private readonly socketTokens = new Map<string, { deviceId: string; expiresAt: number }>()
  /**
   * One entry per open socket, not per device. A device with two sockets therefore still counts as
   * connected after one of them closes.
   */
  private readonly deviceIdsByConnection = new Map<symbol, string>()
  private readonly revokedListeners = new Set<(deviceId: string) => void>()

  constructor(storage: DesktopStateStorage, clock: Clock) {
    this.clock = clock
    this.devices = storage.openValueStore<PairedDevice[]>('devices', () => [])
  }

  /**
   * Nine random bytes give a code of 12 URL-safe characters. With the default lifetime, expiresAt
   * is Infinity, so the code works until it is used or revoked.
   */
  createPairingCode(lifetimeMs = Number.POSITIVE_INFINITY): string {
    const code = randomBytes(9).toString('base64url')
    const createdAt = this.clock.now()
    this.codes.set(code, { id: randomUUID(), createdAt, expiresAt: createdAt + lifetimeMs })
    return code
  }

  /** Resolves once a device has paired with this code. Attempts with other codes have no effect. */
  waitUntilCodeRedeemed(code: string): Promise<void> {
    return new Promise(resolve => {
      // A code that was used before anyone waited resolves at once, since redeemCode calls the
      // callback only at the moment of use.
      if (this.codes.get(code)?.redeemed) resolve()
      else this.redeemedCallbacks.set(code, resolve)
    })
  }

  authenticate(request: IncomingMessage): RequestingDevice | null {
    // A missing or differently formed header leaves the token undefined, and the result is null.
    // The scheme is case-sensitive and needs exactly "Bearer " before the token.
    const [, token] = /^Bearer (.+)$/.exec(request.headers.authorization ?? '') ?? []
    const device = token && this.devices.current.find(each => each.tokenMark === hashToken(token))
    return device ? { deviceId: device.id, origin: originOf(request) } : null
  }

  /**
   * Returns the device that opens a WebSocket, or null if it isn't paired. Browsers can't set headers here, so they
   * send a one-time token from "/api/auth/ws-token" in the URL.
   */
  authenticateSocket(request: IncomingMessage, url: URL): RequestingDevice | null {
    const tokenInUrl = url.searchParams.get('wsToken')
    if (!tokenInUrl) return this.authenticate(request)
    const token = this.socketTokens.get(tokenInUrl)
    // Deleted before any check, so a token is used up by the first attempt, even one that fails.
    this.socketTokens.delete(tokenInUrl)
    // The device is looked up again because it may have been revoked after the token was issued. A
    // token in the URL that turns out invalid gives null; the authorization header isn't tried
    // then.
    const isPaired = token && this.devices.current.some(device => device.id === token.deviceId)
    return isPaired && token.expiresAt > this.clock.now()
      ? { deviceId: token.deviceId, origin: originOf(request) }
      : null
  }

  revokeDevices(shouldRevoke: (device: PairedDevice) => boolean): void {
    // The affected devices are collected before the list changes, since the listeners need their
    // ids afterwards. By the time they run, the store has already been given the shorter list. If
    // nothing matches, no listener is called.
    const revoked = this.devices.current.filter(shouldRevoke)
    this.devices.record(this.devices.current.filter(device => !revoked.includes(device)))
    for (const listener of this.revokedListeners) for (const device of revoked) listener(device.id)
  }

  /** Called when a device has opened its WebSocket. The returned function must be called when the socket closes. */
  markDeviceConnected(deviceId: string): Stop {
    // Each symbol is unique even with the same description, so two connections of one device get
    // separate keys, and each returned function removes just its own.
    const connection = Symbol(deviceId)
    this.deviceIdsByConnection.set(connection, deviceId)
    const lastConnectedAt = new Date(this.clock.now()).toISOString()
    this.devices.record(
      this.devices.current.map(device => (device.id === deviceId ? { ...device, lastConnectedAt } : device)),
    )
    return () => {
      this.deviceIdsByConnection.delete(connection)
    }
  }

  isDeviceConnected(deviceId: string): boolean {
    return [...this.deviceIdsByConnection.values()].includes(deviceId)
  }

  redeemableCodes(): PairingCode[] {
    return [...this.codes.values()].filter(code => !code.redeemed && code.expiresAt > this.clock.now())
  }

  revokeCode(codeId: string): void {
    // Looks for the id because callers don't have the code's text. Without its entry, redeemCode
    // rejects the code, and a repeated request within the retry window fails too.
    for (const [code, { id }] of this.codes) if (id === codeId) this.codes.delete(code)
  }

  onDeviceRevoked(listener: (deviceId: string) => void): void {
    this.revokedListeners.add(listener)
  }

  /**
   * Exchanges a code for a new device and its token. A repeated request shortly afterwards gets
   * the first token again instead of creating a second device.
   */
  redeemCode(pairingCode: string, userAgent: string): { sessionToken: string; expiresAt: null } {
    const code = this.codes.get(pairingCode)
    const now = this.clock.now()
    const { redeemed } = code ?? {}
    const isStillPaired = ({ tokenMark }: PairedDevice) => tokenMark === hashToken(redeemed!.sessionToken)
    // With a first use at 100,000, a repeat at 112,000 still gets the same token, while one at
    // 112,001 falls through to the error below. The code's own expiry doesn't matter here, but the
    // device must still be paired, so revoking it ends the retries.
    if (redeemed && now - redeemed.at <= RETRY_WINDOW_MS && this.devices.current.some(isStillPaired)) {
      return { sessionToken: redeemed.sessionToken, expiresAt: null }
    }
    if (!code || code.redeemed || code.expiresAt <= now) {
      throw new RequestError('This code has expired or was already used.', { status: 401 })
    }
    const sessionToken = randomBytes(32).toString('base64url')
    // Marking the code happens in the same synchronous run as the check above, so two simultaneous
    // requests can't both create a device.
    code.redeemed = { at: now, sessionToken }
    const device: PairedDevice = {
      id: randomUUID(),
      ...parseUserAgent(userAgent),
      tokenMark: hashToken(sessionToken),
      pairedAt: new Date(now).toISOString(),
      lastConnectedAt: null,
    }
    // The device is recorded before the waiting caller is notified, so whoever continues there
    // finds it in the list.
    this.devices.record([...this.devices.current, device])
    this.redeemedCallbacks.get(pairingCode)?.()
    this.redeemedCallbacks.delete(pairingCode)
    return { sessionToken, expiresAt: null }
  }

  createWebSocketToken(deviceId: string): string {
    const now = this.clock.now()
    // Tokens that were never used would otherwise pile up, so each new token first clears out the
    // expired ones.
    for (const [token, { expiresAt }] of this.socketTokens) {
      if (expiresAt <= now) this.socketTokens.delete(token)
    }
    const token = randomBytes(24).toString('base64url')
    this.socketTokens.set(token, { deviceId, expiresAt: now + SOCKET_TOKEN_LIFETIME_MS })
    return token
  }
}

export function pairingEndpoints(pairing: PairedDeviceRegistry): ApiEndpoints {
  return {
    requests: {
      'server.listAuthClients': (_, { deviceId }) =>
        pairing.devices.current.map(({ id, label, os, browser, pairedAt, lastConnectedAt }) => ({
          sessionId: id,
          current: id === deviceId,
          connected: pairing.isDeviceConnected(id),
          issuedAt: pairedAt,
          ...(lastConnectedAt && { lastConnectedAt }),
          client: {
            deviceType: 'mobile',
            ...(label && { label }),
            ...(os && { os }),
            ...(browser && { browser }),
          },
        })),
      'server.listAuthPairingLinks': () =>
        pairing.redeemableCodes().map(({ id, createdAt, expiresAt }) => ({
          id,
          role: 'client',
          subject: 'one-time-token',
          createdAt: new Date(createdAt).toISOString(),
          expiresAt: new Date(Math.min(expiresAt, createdAt + YEAR_MS)).toISOString(),
        })),
      'server.revokeAuthClient'(payload) {
        const sessionId = readTextField(payload, 'sessionId')
        pairing.revokeDevices(device => device.id === sessionId)
      },
      'server.revokeOtherAuthClients'(_, { deviceId }) {
        // Keeps just the device that sent the request; the sockets of all the others are closed
        // through the revocation listeners.
        pairing.revokeDevices(device => device.id !== deviceId)
      },
      'server.revokeAuthPairingLink': payload => pairing.revokeCode(readTextField(payload, 'id')),
    },
    routes: [
      {
        pattern: 'POST /api/auth/bootstrap/bearer',
        isPublic: true,
        async respond({ request, json }) {
          const credential = readTextField(await json(), 'credential')
          return { body: pairing.redeemCode(credential, request.headers['user-agent'] ?? '') }
        },
      },
      { pattern: 'GET /api/auth/session', respond: () => ({ body: { authenticated: true } }) },
      {
        pattern: 'POST /api/auth/ws-token',
        respond: ({ caller }) => ({ body: { token: pairing.createWebSocketToken(caller!.deviceId) } }),
      },
      {
        pattern: 'POST /api/auth/logout',
        respond({ caller }) {
          pairing.revokeDevices(device => device.id === caller!.deviceId)
          return { body: { revoked: true } }
        },
      },
    ],
  }
}

/**
 * The app reports the phone's name in its user agent. In a browser, only the browser and the operating system are
 * known.
 */
function parseUserAgent(userAgent: string): Pick<PairedDevice, 'label' | 'os' | 'browser'> {
  // The first match wins, so the order matters. Android user agents also contain "Linux", iPhone
  // ones contain "Mac OS", and Edge ones contain "Chrome" and "Safari"; the more specific name has
  // to come first.
  const findIn = (names: readonly string[]) => names.find(name => userAgent.includes(name)) ?? null
  return {
    label: /^TarnMobile\/[\d.]+ \((.+)\)/.exec(userAgent)?.[1] ?? null,
    os: findIn(['Android', 'iPhone', 'iPad', 'Windows', 'Mac OS', 'Linux']),
    browser: findIn(['Firefox', 'Edg', 'Chrome', 'Safari']),
  }
}

const originOf = ({ headers }: IncomingMessage) => `http://${headers.host}`

/**
 * Plain hashing without a salt gives the same result each time, which lets a token be found by
 * comparing hashes. The input is 32 random bytes, not a password that could be guessed.
 */
function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}
