// Apps, assistants, skills and files that a message can name with "@".
import type { ReactElement } from 'react'
import { startsWithWords } from '@/i18n/names'
import type { AppMention } from '@/tarn/appChatReference'
import type { IconName } from '@/ui/icons/Icon'
import { rankMatches } from '../rankMatches'

export type MentionCategory = 'app' | 'bot' | 'skill' | 'file'

export interface MentionCandidate {
  /** Unique in its list. */
  id: string
  category: MentionCategory
  label: string
  subtitle?: string
  /** Found by, never shown. */
  keywords?: readonly string[]
  icon?: IconName
  /** Shown in place of the icon: the face of one that may have a namesake. */
  figure?: ReactElement
  /** False for an app that has to be connected first. */
  connected?: boolean
  appMention?: AppMention
  value?: string
}

export interface ActiveMention {
  /** Where the "@" stands. */
  start: number
  end: number
  query: string
}

const MAX_QUERY_LENGTH = 32
/** Chinese has no blanks between words. */
const MENTION_AT_END = /(?:^|[\s\p{Script=Han}，。！？、；：（“])@([^\s@]{0,32})$/u

/** The mention that is being typed, which is always the last thing in the text. */
export function detectActiveMention(text: string): ActiveMention | null {
  // Only the end is looked at: this runs with every letter of a long message.
  const query = MENTION_AT_END.exec(text.slice(-MAX_QUERY_LENGTH - 2))?.[1]
  if (query === undefined) return null
  return { start: text.length - query.length - 1, end: text.length, query }
}

export function stripActiveMention(text: string, mention: ActiveMention | null): string {
  if (!mention) return text
  const before = text.slice(0, mention.start)
  const after = text.slice(mention.end)
  if (before.endsWith(' ') && after.startsWith(' ')) return before + after.slice(1)
  return (before + after).trimStart()
}

/** Chosen in the middle of a sentence, a name is one of its words. Otherwise the text is left without it. */
export function insertMention(text: string, mentionText: string): string {
  const active = detectActiveMention(text)
  return active && hasTextBeforeMention(text)
    ? `${text.slice(0, active.start)}${mentionText} `
    : stripActiveMention(text, active)
}

export const hasTextBeforeMention = (text: string): boolean =>
  text.slice(0, detectActiveMention(text)?.start ?? 0).trim() !== ''

/** Best first: the start of the name, then any part of it, then what describes it. */
export function filterMentionCandidates(
  candidates: readonly MentionCandidate[],
  query: string,
): readonly MentionCandidate[] {
  return rankMatches(candidates, query, ({ label, subtitle = '', keywords = [] }) => [
    label,
    `${subtitle}\n${keywords.join(' ')}`,
  ])
}

/** Chinese goes on right after a name, where other languages end it with a blank. */
export const startsWithCandidateName = (candidates: readonly MentionCandidate[], query: string): boolean =>
  candidates.some(({ label }) => label && startsWithWords(query.toLowerCase(), label.toLowerCase()))

export interface MentionGroup {
  category: MentionCategory
  items: readonly MentionCandidate[]
}

const CATEGORIES: readonly MentionCategory[] = ['app', 'bot', 'skill', 'file']
const MAX_PER_CATEGORY = 4

export function groupMentionCandidates(candidates: readonly MentionCandidate[]): MentionGroup[] {
  return CATEGORIES.map(category => ({
    category,
    items: candidates.filter(each => each.category === category).slice(0, MAX_PER_CATEGORY),
  })).filter(({ items }) => items.length > 0)
}
