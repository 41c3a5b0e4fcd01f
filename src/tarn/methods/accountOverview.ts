// Who is signed in on the computer, and what computer it is.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { ifUnsupported, unreachable } from '../link/failures'
import type { Reading } from '../link/requestKinds'
import { flag, nullable, optional, record, type Shape, text } from '../shapes/shapes'
import { ifRead, isUnread, type OrUnread, orUnread } from '../unread'
import { addressOf, osName } from '../usage/devices'

export interface AccountOverview {
  /** Null when nobody is signed in. */
  account: OrUnread<AccountIdentity | null>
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

const signIn = { authenticated: optional(flag), configured: optional(flag) }
const accountState = record({
  ...signIn,
  modelGatewayConfigured: optional(flag),
  account: nullable(record({ displayName: nullable(text), email: nullable(text) })),
})
const phoneState = record({
  ...signIn,
  session: nullable(
    record({ user: optional(record({ displayName: nullable(text), phoneNumber: nullable(text) })) }),
  ),
})
const enterpriseState = record({ ...signIn, active: optional(flag), modelGatewayStatus: nullable(text) })

const environment = record({
  label: nullable(text),
  platform: nullable(record({ os: nullable(text) })),
  serverVersion: nullable(text),
})

/** The three ways to sign in; null for one that the computer doesn't have. */
export async function askSignIns(computer: Computer) {
  const [account, phone, enterprise] = await Promise.all([
    answerOf(computer, 'server.tarnCloudAccount.state', accountState),
    answerOf(computer, 'server.tarnAccount.session', phoneState),
    answerOf(computer, 'server.tarnEnterpriseKey.state', enterpriseState),
  ])
  return { accountState: account, phoneState: phone, enterpriseState: enterprise }
}

const answerOf = <Answer>(computer: Computer, tag: Reading, shape: Shape<Answer>) =>
  orUnread(computer.ask(tag, {}, shape).catch(ifUnsupported(null)))

export async function accountOverview(computer: Computer): Promise<AccountOverview> {
  if (computer.link.currentState !== 'open') throw unreachable()
  const [signIns, told] = await Promise.all([
    askSignIns(computer),
    answerOf(computer, 'server.getEnvironment', environment),
  ])
  const states = Object.values(signIns)
  if ([...states, told].every(isUnread)) throw unreachable()
  const about = ifRead(told, null)
  return {
    // Whoever is signed in may be so in the way that wasn't told.
    account: identityOf(signIns) ?? states.find(isUnread) ?? null,
    accountsAvailable: states.some(state => ifRead(state, null)?.configured === true),
    computer: {
      name: about?.label ?? null,
      address: addressOf(computer.credentials.origin),
      os: osName(about?.platform?.os),
      version: about?.serverVersion ?? null,
    },
  }
}

type SignIns = Awaited<ReturnType<typeof askSignIns>>

/** A key that is in use comes first, one that is not comes last. */
function identityOf(signIns: SignIns): AccountIdentity | null {
  const enterpriseState = ifRead(signIns.enterpriseState, null)
  const accountState = ifRead(signIns.accountState, null)
  const phoneState = ifRead(signIns.phoneState, null)
  const key = enterpriseState?.authenticated === true
  if (key && enterpriseState?.active === true) return enterpriseKey()
  const account = accountState?.authenticated && accountState.account
  if (account) return named(account.displayName, account.email)
  const session = phoneState?.authenticated && phoneState.session
  if (session) return named(session.user?.displayName, session.user?.phoneNumber)
  return key ? enterpriseKey() : null
}

function enterpriseKey(): AccountIdentity {
  const words = t('Enterprise API key')
  return { name: words, contact: words }
}

function named(name: string | null | undefined, contact: string | null | undefined): AccountIdentity {
  return { name: name ?? contact ?? '', contact: contact ?? '' }
}
