// Who is signed in on the computer, and what computer it is.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import type { DesktopLink } from '../link/desktopLink'
import { unreachable } from '../link/failures'
import { isRecord, recordOf } from '../tools/payload'
import { addressOf, osName } from '../usage/devices'
import type { TarnSignIns } from '../usage/tarnUsageState'

export interface AccountOverview {
  /** Null when nobody is signed in. */
  account: AccountIdentity | null
  /** The computer can have an account at all. */
  accountsAvailable: boolean
  computer: ComputerInfo
}

/** Both are the words "Enterprise API key" while the computer works with one. */
export interface AccountIdentity {
  name: string
  contact: string
}

export interface ComputerInfo {
  name: string | null
  address: string
  os: string | null
  version: string | null
}

type Link = Pick<DesktopLink, 'request'>
type Answer = Readonly<Record<string, unknown>> | null

/** The three ways to sign in; null for one that did not answer. */
export async function askSignIns(link: Link) {
  const [accountState, phoneState, enterpriseState] = await Promise.all([
    answerOf(link, 'server.tarnCloudAccount.state'),
    answerOf(link, 'server.tarnAccount.session'),
    answerOf(link, 'server.tarnEnterpriseKey.state'),
  ])
  return { accountState, phoneState, enterpriseState } satisfies Partial<Record<keyof TarnSignIns, Answer>>
}

async function answerOf(link: Link, tag: string): Promise<Answer> {
  const answer = await link.request(tag, {}).catch(() => null)
  return isRecord(answer) ? answer : null
}

export async function accountOverview({ link, credentials }: Computer): Promise<AccountOverview> {
  if (link.currentState !== 'open') throw unreachable()
  const [signIns, environment] = await Promise.all([
    askSignIns(link),
    answerOf(link, 'server.getEnvironment'),
  ])
  const states = Object.values(signIns)
  if ([...states, environment].every(answer => answer === null)) throw unreachable()
  const { label, platform, serverVersion } = environment ?? {}
  return {
    account: identityOf(signIns),
    accountsAvailable: states.some(state => state?.configured === true),
    computer: {
      name: textOf(label),
      address: addressOf(credentials.origin),
      os: osName(textOf(recordOf(platform).os)),
      version: textOf(serverVersion),
    },
  }
}

type SignIns = Awaited<ReturnType<typeof askSignIns>>

/** A key that is in use comes first, one that is not comes last. */
function identityOf({ accountState, phoneState, enterpriseState }: SignIns): AccountIdentity | null {
  const key = enterpriseState?.authenticated === true
  if (key && enterpriseState.active === true) return enterpriseKey()
  const account = accountState?.authenticated === true && accountState.account
  if (isRecord(account)) return named(account, account.email)
  const session = phoneState?.authenticated === true && phoneState.session
  if (isRecord(session)) {
    const user = recordOf(session.user)
    return named(user, user.phoneNumber)
  }
  return key ? enterpriseKey() : null
}

function enterpriseKey(): AccountIdentity {
  const words = t('Enterprise API key')
  return { name: words, contact: words }
}

function named({ displayName }: Readonly<Record<string, unknown>>, contact: unknown): AccountIdentity {
  const words = textOf(contact) ?? ''
  return { name: textOf(displayName) ?? words, contact: words }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : null)
