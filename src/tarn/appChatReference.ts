// Apps and connectors that are mentioned in a message.
import {
  mcpConnectorMentionPath,
  serverNameFromMcpConnectorMentionPath,
} from '@tarn/shared/mcpConnectors/names'
import type { AppItem } from './apps/appsListingTypes'
import { isRecord } from './tools/payloadValues'
import { TARN_APPS_SERVER_NAME } from './words/tarnAppsToolLabels'

/**
 * The app that a draft mentions is stored under this prefix and the key of its conversation, a JSON list that begins
 * with the computer's fingerprint.
 */
export const DRAFT_APP_KEY_PREFIX = 'tarn.mobile.app-draft.'

export interface AppMention {
  name: string
  /** "connector://" followed by the name of the server. */
  path: string
  /** The name in the message, if it differs from `name`. The computer doesn't need it. */
  label?: string
}

export const isSameApp = (one: AppMention | undefined, other: AppMention | undefined) =>
  one !== undefined && one.path === other?.path && one.name === other.name

const MAX_NAME_LENGTH = 100

/** Returns an empty object for an invalid mention, so that the agent isn't told about an app that doesn't exist. */
export function appMentionFields(rawMention: unknown): { mentions?: [AppMention] } {
  if (!isRecord(rawMention)) return {}
  const { name, path } = rawMention
  if (typeof name !== 'string' || !name.trim() || name.length > MAX_NAME_LENGTH) return {}
  return typeof path === 'string' && serverNameFromMcpConnectorMentionPath(path)
    ? { mentions: [{ name, path }] }
    : {}
}

/** An app as a conversation shows and sends it. */
export interface ChatApp {
  /** The text after the "@". */
  label: string
  mention: AppMention
}

/** The fields that determine whether an app or connector can be mentioned. */
export type MentionableApp = Pick<AppItem, 'name' | 'state' | 'serverName' | 'ref'>

/** Returns null if the app isn't connected, or if an agent couldn't use its name. */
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

/** Returns a chip for a draft whose text already mentions the app. */
export const createAppChip = ({ label, mention }: ChatApp) =>
  ({
    id: `app:${mention.path}:${mention.name}`,
    category: 'app',
    label,
    icon: 'plug',
    appMention: mention,
    written: true,
  }) as const
