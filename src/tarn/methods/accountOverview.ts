// Who is signed in on the computer, and what computer it is.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { fallbackIfUnsupported, unreachableError } from '../link/failures'
import type { ReadTag } from '../link/requestKinds'
import { flag, nullable, optional, record, type Shape, text } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, type OrUnavailable, valueOr } from '../unavailableParts'
import { addressOf, osName } from '../usage/connectedDevices'

export interface AccountOverview {
  /** Null when nobody is signed in. */
  account: OrUnavailable<AccountIdentity | null>
  /** The computer can have an account at all. */
  accountsAvailable: boolean
  computer: ComputerInfo
}

/** Both are the words "Enterprise API key" while the computer works with one. */
export interface AccountIdentity {
  name: string
  contact: string
}

/** Null is what it didn't tell, just now or ever. */
export interface ComputerInfo {
  name: string | null
  address: string
  os: string | null
  version: string | null
}

const signInFields = { authenticated: optional(flag), configured: optional(flag) }
const accountState = record({
  ...signInFields,
  modelGatewayConfigured: optional(flag),
  account: nullable(record({ displayName: nullable(text), email: nullable(text) })),
})
const phoneState = record({
  ...signInFields,
  session: nullable(
    record({ user: optional(record({ displayName: nullable(text), phoneNumber: nullable(text) })) }),
  ),
})
const enterpriseState = record({
  ...signInFields,
  active: optional(flag),
  modelGatewayStatus: nullable(text),
})

const environment = record({
  label: nullable(text),
  platform: nullable(record({ os: nullable(text) })),
  serverVersion: nullable(text),
})

/** The three ways to sign in; null for one that the computer doesn't have. */
export async function querySignInStates(computer: Computer) {
  const [account, phone, enterprise] = await Promise.all([
    queryIfSupported(computer, 'server.tarnCloudAccount.state', accountState),
    queryIfSupported(computer, 'server.tarnAccount.session', phoneState),
    queryIfSupported(computer, 'server.tarnEnterpriseKey.state', enterpriseState),
  ])
  return { accountState: account, phoneState: phone, enterpriseState: enterprise }
}

const queryIfSupported = <Answer>(computer: Computer, tag: ReadTag, shape: Shape<Answer>) =>
  catchAsUnavailable(computer.query(tag, {}, shape).catch(fallbackIfUnsupported(null)))

export async function queryAccountOverview(computer: Computer): Promise<AccountOverview> {
  if (computer.link.currentState !== 'open') throw unreachableError()
  const [signIns, reportedEnvironment] = await Promise.all([
    querySignInStates(computer),
    queryIfSupported(computer, 'server.getEnvironment', environment),
  ])
  const states = Object.values(signIns)
  if ([...states, reportedEnvironment].every(isUnavailable)) throw unreachableError()
  const environmentDetails = valueOr(reportedEnvironment, null)
  return {
    // Whoever is signed in may be so in the way that wasn't told.
    account: identityOf(signIns) ?? states.find(isUnavailable) ?? null,
    accountsAvailable: states.some(state => valueOr(state, null)?.configured === true),
    computer: {
      name: environmentDetails?.label ?? null,
      address: addressOf(computer.credentials.origin),
      os: osName(environmentDetails?.platform?.os),
      version: environmentDetails?.serverVersion ?? null,
    },
  }
}

type SignIns = Awaited<ReturnType<typeof querySignInStates>>

/** A key that is in use comes first, one that is not comes last. */
function identityOf(signIns: SignIns): AccountIdentity | null {
  const enterpriseState = valueOr(signIns.enterpriseState, null)
  const accountState = valueOr(signIns.accountState, null)
  const phoneState = valueOr(signIns.phoneState, null)
  const hasEnterpriseKey = enterpriseState?.authenticated === true
  if (hasEnterpriseKey && enterpriseState?.active === true) return enterpriseIdentity()
  const account = accountState?.authenticated && accountState.account
  if (account) return identityFrom(account.displayName, account.email)
  const session = phoneState?.authenticated && phoneState.session
  if (session) return identityFrom(session.user?.displayName, session.user?.phoneNumber)
  return hasEnterpriseKey ? enterpriseIdentity() : null
}

function enterpriseIdentity(): AccountIdentity {
  const label = t('Enterprise API key')
  return { name: label, contact: label }
}

function identityFrom(name: string | null | undefined, contact: string | null | undefined): AccountIdentity {
  return { name: name ?? contact ?? '', contact: contact ?? '' }
}
