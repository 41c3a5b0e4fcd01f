// Trades a sign-in code for the token that this phone proves itself with from then on.
import { inTime } from '../clock'
import { TarnRpcError } from '../link/failures'
import type { LinkNetwork } from '../link/network'
import { recordOf } from '../tools/payload'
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

export const isUsedUp = (failure: unknown) => failure instanceof TarnRpcError && failure.code === 'used'

export async function redeemPairingLink(
  { http, clock }: Pick<LinkNetwork, 'http' | 'clock'>,
  { origin, credential }: PairingLink,
  phoneName: string,
): Promise<PairingGrant> {
  const failure = (kind: keyof typeof PAIRING_FAILURES) => new TarnRpcError(PAIRING_FAILURES[kind], kind)
  const unreachable = () => failure('unreachable')
  const started = clock.now()
  const response = await http
    .fetchWithKeepAliveEviction(
      `${origin}/api/auth/bootstrap/bearer`,
      {
        method: 'POST',
        headers: {
          'content-type': 'application/json',
          'user-agent': `TarnMobile/1.0 (${sanitizeUserAgentDeviceName(phoneName)})`,
        },
        body: JSON.stringify({ credential }),
      },
      // The code is good for once: a second request that overtakes the first would find it used.
      { timeoutMs: PAIRING_REQUEST_TIMEOUT_MS, firstAttemptTimeoutMs: PAIRING_REQUEST_TIMEOUT_MS },
    )
    .catch(() => {
      throw unreachable()
    })
  if ([400, 401, 403].includes(response.status)) throw failure('used')
  if (!response.ok) throw failure('refused')

  const left = PAIRING_REQUEST_TIMEOUT_MS - (clock.now() - started)
  const { sessionToken, expiresAt } = recordOf(await inTime(clock, left, response.json(), unreachable))
  if (typeof sessionToken !== 'string' || !sessionToken) throw failure('refused')
  return { origin, bearer: sessionToken, expiresAt: expiresAt ?? null }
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
