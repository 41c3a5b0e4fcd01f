// Who may talk to this desktop: one-time codes, the devices that redeemed one, and their tokens.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import type { Area, Caller } from '../service/area.ts'
import { text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

/** A phone that got no answer sends the same code again; within this time it gets the same token. */
const REPEAT_MS = 12_000
const SOCKET_TOKEN_MS = 60_000

export interface Device {
  id: string
  name: string
  /** Only the mark of the token is kept: whoever reads the file can't use it. */
  tokenMark: string
  pairedAt: string
}

interface Code {
  expiresAt: number
  redeemed?: { at: number; sessionToken: string }
}

export class Pairing {
  readonly devices
  private readonly clock: Clock
  private readonly codes = new Map<string, Code>()
  private readonly socketTokens = new Map<string, { deviceId: string; expiresAt: number }>()
  private readonly leaving = new Set<(deviceId: string) => void>()

  constructor(memory: Memory, clock: Clock) {
    this.clock = clock
    this.devices = memory.value<Device[]>('devices', () => [])
  }

  newCode(validForMs = Number.POSITIVE_INFINITY): string {
    const code = randomBytes(9).toString('base64url')
    this.codes.set(code, { expiresAt: this.clock.now() + validForMs })
    return code
  }

  callerOf(request: IncomingMessage): Caller | null {
    const [, token] = /^Bearer (.+)$/.exec(request.headers.authorization ?? '') ?? []
    const device = token && this.devices.now.find(each => each.tokenMark === markOf(token))
    return device ? { deviceId: device.id } : null
  }

  /** Browsers can't put headers on a socket; they bring a token from "/api/auth/ws-token", good for once. */
  callerOfSocket(request: IncomingMessage, url: URL): Caller | null {
    const given = url.searchParams.get('wsToken')
    if (!given) return this.callerOf(request)
    const token = this.socketTokens.get(given)
    this.socketTokens.delete(given)
    const known = token && this.devices.now.some(device => device.id === token.deviceId)
    return known && token.expiresAt > this.clock.now() ? { deviceId: token.deviceId } : null
  }

  revoke(deviceId: string): void {
    this.devices.record(this.devices.now.filter(device => device.id !== deviceId))
    for (const listener of this.leaving) listener(deviceId)
  }

  onRevoked(listener: (deviceId: string) => void): void {
    this.leaving.add(listener)
  }

  redeem(credential: string, name: string): { sessionToken: string; expiresAt: null } {
    const code = this.codes.get(credential)
    const now = this.clock.now()
    if (code?.redeemed && now - code.redeemed.at <= REPEAT_MS) {
      return { sessionToken: code.redeemed.sessionToken, expiresAt: null }
    }
    if (!code || code.redeemed || code.expiresAt <= now) {
      throw new Refusal('This code was used or has expired.', { status: 401 })
    }
    const sessionToken = randomBytes(32).toString('base64url')
    code.redeemed = { at: now, sessionToken }
    const device: Device = {
      id: randomUUID(),
      name,
      tokenMark: markOf(sessionToken),
      pairedAt: new Date(now).toISOString(),
    }
    this.devices.record([...this.devices.now, device])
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
    routes: [
      {
        at: 'POST /api/auth/bootstrap/bearer',
        open: true,
        async answer({ request, json }) {
          const [, name = 'Phone'] =
            /^TarnMobile\/[\d.]+ \((.+)\)/.exec(request.headers['user-agent'] ?? '') ?? []
          return { body: pairing.redeem(text(await json(), 'credential'), name) }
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
          pairing.revoke(caller!.deviceId)
          return { body: { revoked: true } }
        },
      },
    ],
  }
}

function markOf(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}
