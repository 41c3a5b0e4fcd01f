// Apps, Tarnbots, skills and files that a message can name with "@".
import type { ReactElement } from 'react'
import { startsWithWords } from '@/i18n/names'
import type { AppMention } from '@/tarn/appChatReference'
import type { IconName } from '@/ui/icons/Icon'
import { rankMatches } from '../rankMatches'

export type MentionCategory = 'app' | 'bot' | 'skill' | 'file'

export interface MentionCandidate {
  /** Unique within the list. */
  id: string
  category: MentionCategory
  label: string
  subtitle?: string
  /** Additional search terms. They are never shown. */
  keywords?: readonly string[]
  icon?: IconName
  /** Shown instead of the icon: a Tarnbot's avatar, which distinguishes Tarnbots with the same name. */
  avatar?: ReactElement
  /** False for an app that has to be connected first. */
  connected?: boolean
  appMention?: AppMention
  /** Id of the Tarnbot, or name of the skill. For the screen's `onMention`. */
  value?: string
}

export interface ActiveMention {
  /** Position of the "@". */
  start: number
  end: number
  query: string
}

const MAX_QUERY_LENGTH = 32
/**
 * Matches "@" and a name at the end of the text. A space before "@" isn't needed after Chinese characters, because
 * Chinese has no spaces between words.
 */
const MENTION_AT_END = /(?:^|[\s\p{Script=Han}，。！？、；：（“])@([^\s@]{0,32})$/u

/** Finds the mention that is being typed. It is always at the end of the text. */
export function detectActiveMention(text: string): ActiveMention | null {
  // Check only the end of the text, because this runs on every keystroke, even in a long message.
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

/**
 * Replaces "@" and the query with the chosen name. At the start of a message, they are only removed, because the
 * mention is shown as a chip.
 */
export function replaceActiveMention(text: string, mentionText: string): string {
  const active = detectActiveMention(text)
  return active && hasTextBeforeActiveMention(text)
    ? `${text.slice(0, active.start)}${mentionText} `
    : stripActiveMention(text, active)
}

export const hasTextBeforeActiveMention = (text: string): boolean =>
  text.slice(0, detectActiveMention(text)?.start ?? 0).trim() !== ''

/**
 * Returns the candidates that match the query, best matches first: names that start with the query, then other matches
 * in names, then matches in subtitles and keywords.
 */
export function filterMentionCandidates(
  candidates: readonly MentionCandidate[],
  query: string,
): readonly MentionCandidate[] {
  return rankMatches(candidates, query, ({ label, subtitle = '', keywords = [] }) => [
    label,
    `${subtitle}\n${keywords.join(' ')}`,
  ])
}

/**
 * Whether the query starts with a complete name, so that the text after it belongs to the sentence. In Chinese, no
 * space is needed after the name.
 */
export const startsWithCandidateName = (candidates: readonly MentionCandidate[], query: string): boolean =>
  candidates.some(({ label }) => label && startsWithWords(query.toLowerCase(), label.toLowerCase()))

export interface MentionGroup {
  category: MentionCategory
  items: readonly MentionCandidate[]
}

const CATEGORY_ORDER: readonly MentionCategory[] = ['app', 'bot', 'skill', 'file']
const MAX_PER_CATEGORY = 4

export function groupMentionCandidates(candidates: readonly MentionCandidate[]): MentionGroup[] {
  return CATEGORY_ORDER.map(category => ({
    category,
    items: candidates.filter(each => each.category === category).slice(0, MAX_PER_CATEGORY),
  })).filter(({ items }) => items.length > 0)
}
