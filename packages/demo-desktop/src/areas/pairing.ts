// Who may talk to this desktop: one-time codes, the devices that redeemed one, and their tokens.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Clock, Stop } from '../clock.ts'
import type { Memory } from '../keep.ts'
import type { Area, Caller } from '../service/area.ts'
import { text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

/** A phone that got no answer sends the same code again; within this time it gets the same token. */
const REPEAT_MS = 12_000
const SOCKET_TOKEN_MS = 60_000
const YEAR_MS = 365 * 86_400_000

export interface Device {
  id: string
  /** What the phone calls itself; null for a browser. */
  label: string | null
  os: string | null
  browser: string | null
  /** Only the mark of the token is kept: whoever reads the file can't use it. */
  tokenMark: string
  pairedAt: string
  lastConnectedAt: string | null
}

interface Code {
  id: string
  createdAt: number
  expiresAt: number
  redeemed?: { at: number; sessionToken: string }
}

export class Pairing {
  readonly devices
  private readonly clock: Clock
  private readonly codes = new Map<string, Code>()
  private readonly untilUsed = new Map<string, () => void>()
  private readonly socketTokens = new Map<string, { deviceId: string; expiresAt: number }>()
  private readonly links = new Map<symbol, string>()
  private readonly leaving = new Set<(deviceId: string) => void>()

  constructor(memory: Memory, clock: Clock) {
    this.clock = clock
    this.devices = memory.value<Device[]>('devices', () => [])
  }

  newCode(validForMs = Number.POSITIVE_INFINITY): string {
    const code = randomBytes(9).toString('base64url')
    const createdAt = this.clock.now()
    this.codes.set(code, { id: randomUUID(), createdAt, expiresAt: createdAt + validForMs })
    return code
  }

  /** Resolves once a device has paired with this code; wrong ones change nothing. */
  untilRedeemed(code: string): Promise<void> {
    return new Promise(resolve => {
      if (this.codes.get(code)?.redeemed) resolve()
      else this.untilUsed.set(code, resolve)
    })
  }

  callerOf(request: IncomingMessage): Caller | null {
    const [, token] = /^Bearer (.+)$/.exec(request.headers.authorization ?? '') ?? []
    const device = token && this.devices.now.find(each => each.tokenMark === markOf(token))
    return device ? { deviceId: device.id, origin: originOf(request) } : null
  }

  /** Browsers can't put headers on a socket; they bring a token from "/api/auth/ws-token", good for once. */
  callerOfSocket(request: IncomingMessage, url: URL): Caller | null {
    const given = url.searchParams.get('wsToken')
    if (!given) return this.callerOf(request)
    const token = this.socketTokens.get(given)
    this.socketTokens.delete(given)
    const known = token && this.devices.now.some(device => device.id === token.deviceId)
    return known && token.expiresAt > this.clock.now()
      ? { deviceId: token.deviceId, origin: originOf(request) }
      : null
  }

  revoke(isRevoked: (device: Device) => boolean): void {
    const revoked = this.devices.now.filter(isRevoked)
    this.devices.record(this.devices.now.filter(device => !revoked.includes(device)))
    for (const listener of this.leaving) for (const device of revoked) listener(device.id)
  }

  /** A device's socket opened; the result is called when it closes. */
  enter(deviceId: string): Stop {
    const link = Symbol(deviceId)
    this.links.set(link, deviceId)
    const lastConnectedAt = new Date(this.clock.now()).toISOString()
    this.devices.record(
      this.devices.now.map(device => (device.id === deviceId ? { ...device, lastConnectedAt } : device)),
    )
    return () => {
      this.links.delete(link)
    }
  }

  isConnected(deviceId: string): boolean {
    return [...this.links.values()].includes(deviceId)
  }

  /** Codes that can still be redeemed. */
  openCodes(): Code[] {
    return [...this.codes.values()].filter(code => !code.redeemed && code.expiresAt > this.clock.now())
  }

  withdraw(codeId: string): void {
    for (const [code, { id }] of this.codes) if (id === codeId) this.codes.delete(code)
  }

  onRevoked(listener: (deviceId: string) => void): void {
    this.leaving.add(listener)
  }

  redeem(credential: string, userAgent: string): { sessionToken: string; expiresAt: null } {
    const code = this.codes.get(credential)
    const now = this.clock.now()
    const { redeemed } = code ?? {}
    const isKnown = ({ tokenMark }: Device) => tokenMark === markOf(redeemed!.sessionToken)
    if (redeemed && now - redeemed.at <= REPEAT_MS && this.devices.now.some(isKnown)) {
      return { sessionToken: redeemed.sessionToken, expiresAt: null }
    }
    if (!code || code.redeemed || code.expiresAt <= now) {
      throw new Refusal('This code has expired or was already used.', { status: 401 })
    }
    const sessionToken = randomBytes(32).toString('base64url')
    code.redeemed = { at: now, sessionToken }
    const device: Device = {
      id: randomUUID(),
      ...deviceFrom(userAgent),
      tokenMark: markOf(sessionToken),
      pairedAt: new Date(now).toISOString(),
      lastConnectedAt: null,
    }
    this.devices.record([...this.devices.now, device])
    this.untilUsed.get(credential)?.()
    this.untilUsed.delete(credential)
    return { sessionToken, expiresAt: null }
  }

  socketTokenFor(deviceId: string): string {
    const now = this.clock.now()
    for (const [token, { expiresAt }] of this.socketTokens) {
      if (expiresAt <= now) this.socketTokens.delete(token)
    }
    const token = randomBytes(24).toString('base64url')
    this.socketTokens.set(token, { deviceId, expiresAt: now + SOCKET_TOKEN_MS })
    return token
  }
}

export function pairingArea(pairing: Pairing): Area {
  return {
    requests: {
      'server.listAuthClients': (_, { deviceId }) =>
        pairing.devices.now.map(({ id, label, os, browser, pairedAt, lastConnectedAt }) => ({
          sessionId: id,
          current: id === deviceId,
          connected: pairing.isConnected(id),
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
        pairing.openCodes().map(({ id, createdAt, expiresAt }) => ({
          id,
          role: 'client',
          subject: 'one-time-token',
          createdAt: new Date(createdAt).toISOString(),
          expiresAt: new Date(Math.min(expiresAt, createdAt + YEAR_MS)).toISOString(),
        })),
      'server.revokeAuthClient'(payload) {
        const sessionId = text(payload, 'sessionId')
        pairing.revoke(device => device.id === sessionId)
      },
      'server.revokeOtherAuthClients'(_, { deviceId }) {
        pairing.revoke(device => device.id !== deviceId)
      },
      'server.revokeAuthPairingLink': payload => pairing.withdraw(text(payload, 'id')),
    },
    routes: [
      {
        at: 'POST /api/auth/bootstrap/bearer',
        open: true,
        async answer({ request, json }) {
          const credential = text(await json(), 'credential')
          return { body: pairing.redeem(credential, request.headers['user-agent'] ?? '') }
        },
      },
      { at: 'GET /api/auth/session', answer: () => ({ body: { authenticated: true } }) },
      {
        at: 'POST /api/auth/ws-token',
        answer: ({ caller }) => ({ body: { token: pairing.socketTokenFor(caller!.deviceId) } }),
      },
      {
        at: 'POST /api/auth/logout',
        answer({ caller }) {
          pairing.revoke(device => device.id === caller!.deviceId)
          return { body: { revoked: true } }
        },
      },
    ],
  }
}

/** The app names its phone; a browser build of it only shows what the browser is. */
function deviceFrom(userAgent: string): Pick<Device, 'label' | 'os' | 'browser'> {
  const found = (names: readonly string[]) => names.find(name => userAgent.includes(name)) ?? null
  return {
    label: /^TarnMobile\/[\d.]+ \((.+)\)/.exec(userAgent)?.[1] ?? null,
    os: found(['Android', 'iPhone', 'iPad', 'Windows', 'Mac OS', 'Linux']),
    browser: found(['Firefox', 'Edg', 'Chrome', 'Safari']),
  }
}

const originOf = ({ headers }: IncomingMessage) => `http://${headers.host}`

function markOf(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}
