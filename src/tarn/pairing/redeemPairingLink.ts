// Exchanges a sign-in code for the token that the phone uses from then on.
import { delay, withTimeout } from '../clock'
import type { HttpAndSocketClient } from '../link/platformNetwork'
import { TarnRpcError } from '../link/requestErrors'
import { recordOrEmpty } from '../tools/payloadValues'
import type { PairingLink } from './pairingLink'

export interface PairingGrant {
  origin: string
  bearer: string
  expiresAt: unknown
}

export const PAIRING_REQUEST_TIMEOUT_MS = 12_000

const PAIRING_FAILURES = {
  unreachable:
    "Can't reach your computer. Check that it is on with Tarn open, and that the phone is on the same network.",
  used: 'This code was already used or has expired. Show a new one on your computer.',
  refused: 'The computer refused the sign-in. Show a new code and try again.',
} as const

export const isPairingCodeAlreadyUsedError = (failure: unknown) =>
  failure instanceof TarnRpcError && failure.code === 'used'

type Network = Pick<HttpAndSocketClient, 'http' | 'clock'>

/** How long to wait for the iPhone to ask the user for permission. The prompt appears within half of this time. */
const PERMISSION_PROMPT_MS = 1000

/**
 * An iPhone blocks an app's first request to the local network, and asks the user for permission. So this sends a
 * harmless request first, because the pairing code works only once and must not get lost.
 */
export async function waitForNetworkPermission(
  { http, clock, whenInForeground }: Network & { whenInForeground(): Promise<void> },
  { origin }: PairingLink,
): Promise<void> {
  const promptShown = delay(clock, PERMISSION_PROMPT_MS)
  // Use HEAD, because its response has no body. A body that isn't read would keep the connection open.
  const response = http.fetchWithKeepAliveEviction(
    `${origin}/api/auth/session`,
    { method: 'HEAD' },
    { timeoutMs: PERMISSION_PROMPT_MS },
  )
  try {
    // The phone blocks a request within `PERMISSION_PROMPT_MS` or not at all. After that time, the computer may only be
    // slow.
    await Promise.race([response, promptShown])
  } catch {
    await promptShown
    await whenInForeground()
  }
}

/**
 * Exchanges the code for a token. Sends the code only once, because a request that fails may still have reached the
 * computer.
 */
export async function redeemPairingLink(
  { http, clock }: Network,
  { origin, credential }: PairingLink,
  phoneName: string,
): Promise<PairingGrant> {
  const failure = (kind: keyof typeof PAIRING_FAILURES) => new TarnRpcError(PAIRING_FAILURES[kind], kind)
  const controller = new AbortController()
  const redeem = async () => {
    const response = await http
      .platformFetch(`${origin}/api/auth/bootstrap/bearer`, {
        method: 'POST',
        cache: 'no-store',
        headers: {
          'content-type': 'application/json',
          'user-agent': `TarnMobile/1.0 (${sanitizeUserAgentDeviceName(phoneName)})`,
        },
        body: JSON.stringify({ credential }),
        signal: controller.signal,
      })
      .catch(() => {
        throw failure('unreachable')
      })
    if ([400, 401, 403].includes(response.status)) throw failure('used')
    if (!response.ok) throw failure('refused')
    const { sessionToken, expiresAt } = recordOrEmpty(await response.json())
    if (typeof sessionToken !== 'string' || !sessionToken) throw failure('refused')
    return { origin, bearer: sessionToken, expiresAt: expiresAt ?? null }
  }
  return withTimeout(clock, PAIRING_REQUEST_TIMEOUT_MS, redeem(), () => {
    controller.abort()
    return failure('unreachable')
  })
}

/**
 * Removes characters that would break the User-Agent header: everything but ASCII characters, and parentheses, because
 * the header puts the name in parentheses.
 */
export function sanitizeUserAgentDeviceName(name: string): string {
  return (
    name
      .replace(/[^ -~]|[()]/g, ' ')
      .replace(/ +/g, ' ')
      .trim() || 'Phone'
  )
}
