// Returns who is signed in on the computer, and describes the computer itself.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { returnFallbackIfRequestUnsupported, unreachableError } from '../link/requestErrors'
import type { ReadTag } from '../link/requestTagKinds'
import { flag, nullable, optional, record, type ShapeValidator, text } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, type OrUnavailable, valueOr } from '../unavailableResponseParts'
import { addressOf, osName } from '../usage/authorizedDevices'

export interface AccountOverview {
  /** Null when nobody is signed in. */
  account: OrUnavailable<AccountIdentity | null>
  /** Whether the computer offers any way to sign in. */
  accountsAvailable: boolean
  computer: ComputerInfo
}

/** Both fields are "Enterprise API key" if the computer uses such a key. */
export interface AccountIdentity {
  name: string
  contact: string
}

/** Null stands for details that the computer didn't report. */
export interface ComputerInfo {
  name: string | null
  address: string
  os: string | null
  version: string | null
}

const signInFields = { authenticated: optional(flag), configured: optional(flag) }
const accountStateShape = record({
  ...signInFields,
  modelGatewayConfigured: optional(flag),
  account: nullable(record({ displayName: nullable(text), email: nullable(text) })),
})
/** The sign-in with a phone number. */
const phoneStateShape = record({
  ...signInFields,
  session: nullable(
    record({ user: optional(record({ displayName: nullable(text), phoneNumber: nullable(text) })) }),
  ),
})
const enterpriseStateShape = record({
  ...signInFields,
  active: optional(flag),
  modelGatewayStatus: nullable(text),
})

const environmentShape = record({
  label: nullable(text),
  platform: nullable(record({ os: nullable(text) })),
  serverVersion: nullable(text),
})

/**
 * Queries the three ways to sign in: with an account, a phone number or an enterprise key. The result is null for each
 * one that the computer doesn't support.
 */
export async function queryAccountSignInStates(computer: ComputerClient) {
  const [account, phone, enterprise] = await Promise.all([
    queryIfSupported(computer, 'server.tarnCloudAccount.state', accountStateShape),
    queryIfSupported(computer, 'server.tarnAccount.session', phoneStateShape),
    queryIfSupported(computer, 'server.tarnEnterpriseKey.state', enterpriseStateShape),
  ])
  return { accountState: account, phoneState: phone, enterpriseState: enterprise }
}

const queryIfSupported = <Answer>(computer: ComputerClient, tag: ReadTag, shape: ShapeValidator<Answer>) =>
  catchAsUnavailable(computer.query(tag, {}, shape).catch(returnFallbackIfRequestUnsupported(null)))

export async function queryAccountOverview(computer: ComputerClient): Promise<AccountOverview> {
  if (computer.link.currentState !== 'open') throw unreachableError()
  const [signIns, reportedEnvironment] = await Promise.all([
    queryAccountSignInStates(computer),
    queryIfSupported(computer, 'server.getEnvironment', environmentShape),
  ])
  const states = Object.values(signIns)
  if ([...states, reportedEnvironment].every(isUnavailable)) throw unreachableError()
  const environmentDetails = valueOr(reportedEnvironment, null)
  return {
    // If a query has failed and no account was found, report the account as unavailable. The user may still be signed
    // in.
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

type SignIns = Awaited<ReturnType<typeof queryAccountSignInStates>>

/**
 * Returns the account that the computer is signed in to. An active enterprise key comes first, then the other accounts,
 * then an inactive key.
 */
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
