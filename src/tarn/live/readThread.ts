// Threads as everything behind this file may rely on them. One odd record, from an agent or a version of the desktop
// that the phone doesn't know, must not cost the user the chat that it stands in, let alone the lists.
import { isRecord } from '../tools/payload'
import type { Thread, ThreadActivity, ThreadMessage } from './records'

/** The very same object when nothing in it is odd; null when it can't be shown at all. */
export function readThread(value: unknown): Thread | null {
  if (!isThread(value)) return null
  const { title, pendingInteractions } = value
  const messages = soundList(value.messages, soundMessage)
  const activities = soundList(value.activities, activity => (isActivity(activity) ? activity : null))
  const hasTitle = typeof title === 'string'
  const hasInteractions = pendingInteractions == null || Array.isArray(pendingInteractions)
  if (messages === value.messages && activities === value.activities && hasTitle && hasInteractions)
    return value
  return {
    ...value,
    ...(messages && { messages }),
    ...(activities && { activities }),
    ...(!hasTitle && { title: '' }),
    ...(!hasInteractions && { pendingInteractions: [] }),
  }
}

export function isActivity(value: unknown): value is ThreadActivity {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    typeof value.kind === 'string' &&
    (value.summary == null || typeof value.summary === 'string')
  )
}

function isThread(value: unknown): value is Thread {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    typeof value.projectId === 'string' &&
    isRecord(value.modelSelection)
  )
}

function soundMessage(message: ThreadMessage): ThreadMessage | null {
  if (!isRecord(message) || typeof message.id !== 'string') return null
  const hasText = typeof message.text === 'string'
  const hasFiles = message.attachments === undefined || Array.isArray(message.attachments)
  if (hasText && hasFiles) return message
  return { ...message, ...(!hasText && { text: '' }), ...(!hasFiles && { attachments: [] }) }
}

function soundList<Item>(list: Item[] | undefined, sound: (item: Item) => Item | null): Item[] | undefined {
  if (list === undefined) return undefined
  if (!Array.isArray(list)) return []
  return list.every(item => item !== null && sound(item) === item)
    ? list
    : list.flatMap(item => sound(item) ?? [])
}
