// An app or connector that a message calls by name.
import { isRecord } from './tools/payload'

export interface AppMention {
  name: string
  /** "connector://" and the name of its server. */
  path: string
}

const CONNECTOR = /^connector:\/\/[a-z][a-z0-9_]*$/

/** Nothing for anything but a sound mention: the agent would be told of an app that isn't there. */
export function appMentionFields(value: unknown): { mentions?: [AppMention] } {
  if (!isRecord(value)) return {}
  const { name, path } = value
  if (typeof name !== 'string' || !name.trim() || name.length > 100) return {}
  return typeof path === 'string' && CONNECTOR.test(path) ? { mentions: [{ name, path }] } : {}
}
