// An app or connector that a message calls by name.
import {
  mcpConnectorMentionPath,
  serverNameFromMcpConnectorMentionPath,
} from '@tarn/shared/mcpConnectors/names'
import type { AppItem } from './apps/records'
import { isRecord } from './tools/payloadValues'
import { TARN_APPS_SERVER_NAME } from './words/appsServer'

export interface AppMention {
  name: string
  /** "connector://" and the name of its server. */
  path: string
  /** As a message says it, where that is another name. The computer doesn't ask for it. */
  label?: string
}

export const isSameApp = (one: AppMention | undefined, other: AppMention | undefined) =>
  one !== undefined && one.path === other?.path && one.name === other.name

const MAX_NAME_LENGTH = 100

/** Nothing for anything but a sound mention: the agent would be told of an app that isn't there. */
export function appMentionFields(value: unknown): { mentions?: [AppMention] } {
  if (!isRecord(value)) return {}
  const { name, path } = value
  if (typeof name !== 'string' || !name.trim() || name.length > MAX_NAME_LENGTH) return {}
  return typeof path === 'string' && serverNameFromMcpConnectorMentionPath(path)
    ? { mentions: [{ name, path }] }
    : {}
}

/** An app as a conversation shows and sends it. */
export interface ChatApp {
  /** Stands after the "@". */
  label: string
  mention: AppMention
}

/** What decides whether a listed app or connector can be mentioned. */
export type MentionableApp = Pick<AppItem, 'name' | 'state' | 'serverName' | 'ref'>

/** Null for what is not connected, and for names that an agent could not call. */
export function chatApp({ name, state, serverName, ref }: MentionableApp): ChatApp | null {
  const label = name
    .replace(/[\r\n<>]+/g, ' ')
    .trim()
    .slice(0, MAX_NAME_LENGTH)
  if (state !== 'connected' || !label) return null
  if (ref.kind === 'connector' && ref.connectorId && serverName) {
    const path = mcpConnectorMentionPath(serverName)
    return serverNameFromMcpConnectorMentionPath(path) ? { label, mention: { name: label, path } } : null
  }
  return ref.kind === 'app' && ref.connectionId && /^[\w-]{1,100}$/.test(ref.slug)
    ? { label, mention: { name: ref.slug, path: mcpConnectorMentionPath(TARN_APPS_SERVER_NAME), label } }
    : null
}

/** As a draft keeps it, in whose words it stands. */
export const createAppChip = ({ label, mention }: ChatApp) =>
  ({
    id: `app:${mention.path}:${mention.name}`,
    category: 'app',
    label,
    icon: 'plug',
    appMention: mention,
    written: true,
  }) as const
