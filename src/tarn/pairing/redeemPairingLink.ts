// Trades a sign-in code for the token that this phone proves itself with from then on.
import { delay, withTimeout } from '../clock'
import { TarnRpcError } from '../link/failures'
import type { NetworkServices } from '../link/network'
import { asRecord } from '../tools/payloadValues'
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

type Network = Pick<NetworkServices, 'http' | 'clock'>

/** An iPhone asks within half of this time. */
const PERMISSION_PROMPT_MS = 1000

/**
 * An iPhone refuses an app's first request to a computer nearby, at once, and only then asks its owner whether the app
 * may. The code must not be in that request: it is good for once, and one that was refused looks like one whose answer
 * was lost. So another request goes first, and when that fails, the code waits for the owner's word.
 */
export async function waitForNetworkPermission(
  { http, clock, whenInForeground }: Network & { whenInForeground(): Promise<void> },
  { origin }: PairingLink,
): Promise<void> {
  const promptShown = delay(clock, PERMISSION_PROMPT_MS)
  // Whoever leaves the words of an answer unread keeps its connection open: this one has none.
  const response = http.fetchWithKeepAliveEviction(
    `${origin}/api/auth/session`,
    { method: 'HEAD' },
    { timeoutMs: PERMISSION_PROMPT_MS },
  )
  try {
    // A computer that only takes long has refused nothing.
    await Promise.race([response, promptShown])
  } catch {
    await promptShown
    await whenInForeground()
  }
}

/** Sends the code once: whatever fails may have arrived all the same. */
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
    const { sessionToken, expiresAt } = asRecord(await response.json())
    if (typeof sessionToken !== 'string' || !sessionToken) throw failure('refused')
    return { origin, bearer: sessionToken, expiresAt: expiresAt ?? null }
  }
  return withTimeout(clock, PAIRING_REQUEST_TIMEOUT_MS, redeem(), () => {
    controller.abort()
    return failure('unreachable')
  })
}

/** Only plain letters survive in a header, and a bracket would end the name early. */
export function sanitizeUserAgentDeviceName(name: string): string {
  return (
    name
      .replace(/[^ -~]|[()]/g, ' ')
      .replace(/ +/g, ' ')
      .trim() || 'Phone'
  )
}
