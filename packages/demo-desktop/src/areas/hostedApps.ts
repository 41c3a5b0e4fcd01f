// Apps that are connected through the user's account: what can be connected, and what is. What the user enters to
// connect one is checked and let go of.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import { SOUND_KEY } from '../samples/connectors.ts'
import { fieldsOf as connectFieldsOf, toolkits } from '../samples/hostedApps.ts'
import type { Area, Caller } from '../service/area.ts'
import { type Fields, fieldsOf, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import { iconAddress } from './appIcons.ts'
import type { Settings } from './settings.ts'
import type { SignInPages } from './signInPages.ts'

/** The one server through which agents reach all of them. */
export const APPS_SERVER = 'tarn_apps'

interface Connection {
  connectionId: string
  toolkitSlug: string
  status: 'active' | 'pending'
  createdAt: string
}

export interface HostedApps extends Area {
  isConnected(slug: string): boolean
  nameOf(slug: string): string
  /** The page on which the user lets an app in. */
  signInTo(slug: string, caller: Caller): string
}

export function hostedAppsArea(
  memory: Memory,
  settings: Settings,
  signIns: SignInPages,
  clock: Clock,
): HostedApps {
  const kept = memory.value<Connection[]>('hosted-apps', () => [connectionOf('github', 'active', clock)])
  const put = (connection: Connection) => {
    const others = kept.now.filter(({ toolkitSlug }) => toolkitSlug !== connection.toolkitSlug)
    kept.record([...others, connection])
    return connection
  }
  const begin = (slug: string, caller: Caller) => {
    const { name } = toolkitOf(slug)
    const connection = put(connectionOf(slug, 'pending', clock))
    const signInUrl = signIns.begin(caller, name, () => put({ ...connection, status: 'active' }))
    return { connection, signInUrl }
  }
  /** The person at the computer may do without these apps. */
  const checkReady = () => {
    if (fieldsOf(settings.now.hostedApps).enabled === false)
      throw new Refusal('Apps are turned off.', { code: 'apps_unconfigured' })
  }

  return {
    isConnected: slug => kept.now.some(each => each.toolkitSlug === slug && each.status === 'active'),
    nameOf: slug => toolkitOf(slug).name,
    signInTo: (slug, caller) => begin(slug, caller).signInUrl,
    requests: {
      'tarnApps.getStatus': () => ({
        availability: fieldsOf(settings.now.hostedApps).enabled === false ? 'unconfigured' : 'ready',
      }),
      'tarnApps.listToolkits'(payload, caller) {
        checkReady()
        if (payload.all !== true) throw new Refusal('"all" must be true.')
        return { toolkits: toolkits.map(each => ({ ...each, logoUrl: iconAddress(caller, each.slug) })) }
      },
      'tarnApps.listConnections'() {
        checkReady()
        return { connections: kept.now }
      },
      'tarnApps.connectFields': payload => connectFieldsOf(toolkitOf(text(payload, 'toolkitSlug')).slug),
      'tarnApps.connect'(payload, caller) {
        checkReady()
        const { slug, signIn, name } = toolkitOf(text(payload, 'toolkitSlug'))
        const given = fieldsOf(payload.credentials)
        if (signIn === 'setup') throw new Refusal(`${name} has to be set up on the computer.`)
        if (signIn === 'managed') {
          checkFields(slug, given)
          return begin(slug, caller)
        }
        checkFields(slug, given)
        return { connection: put(connectionOf(slug, 'active', clock)) }
      },
      'tarnApps.disconnect'(payload) {
        const id = text(payload, 'connectionId')
        if (!kept.now.some(({ connectionId }) => connectionId === id))
          throw new Refusal('This app is no longer connected.', { code: 'NOT_FOUND' })
        kept.record(kept.now.filter(({ connectionId }) => connectionId !== id))
      },
    },
  }
}

function toolkitOf(slug: string) {
  const toolkit = toolkits.find(each => each.slug === slug)
  if (!toolkit) throw new Refusal(`There is no app ${slug}.`, { code: 'NOT_FOUND' })
  return toolkit
}

/** What is asked for must be there, and nothing else. */
function checkFields(slug: string, given: Fields): void {
  const { fields } = connectFieldsOf(slug)
  for (const name of Object.keys(given)) {
    if (!fields.some(field => field.name === name)) throw new Refusal(`There is no field "${name}".`)
  }
  for (const { name, label, secret, required } of fields) {
    const value = given[name]
    if (value === undefined) {
      if (required) throw new Refusal(`${label} is missing.`, { code: 'apps_credentials_required' })
    } else if (secret && !SOUND_KEY.test(text(given, name))) throw new Refusal(`${label} was not accepted.`)
  }
}

const connectionOf = (toolkitSlug: string, status: Connection['status'], clock: Clock): Connection => ({
  connectionId: randomUUID(),
  toolkitSlug,
  status,
  createdAt: new Date(clock.now()).toISOString(),
})
