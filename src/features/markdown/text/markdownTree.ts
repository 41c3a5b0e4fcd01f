// The parsed form of what agents write: plain data, without functions and without cycles, because views
// compare what they draw.

export type MarkdownInline =
  /** `word` counts the words of the whole text before this one's first; only numbered trees have it. */
  | { type: 'text'; text: string; word?: number }
  | { type: 'code'; text: string }
  | { type: 'math'; tex: string }
  | { type: 'image'; src: string; alt: string }
  | { type: 'link'; href: string; children: MarkdownInline[] }
  | { type: 'strong' | 'em' | 'strike'; children: MarkdownInline[] }

export const MARKDOWN_ALERT_KINDS = ['note', 'tip', 'important', 'warning', 'caution'] as const
export type AlertKind = (typeof MARKDOWN_ALERT_KINDS)[number]

export type MarkdownBlock =
  | { type: 'paragraph'; inline: MarkdownInline[] }
  | { type: 'heading'; level: number; inline: MarkdownInline[] }
  /** `open` is there only while the fence has no closing line. */
  | { type: 'code'; lang: string; text: string; open?: true }
  | { type: 'math'; tex: string }
  | MarkdownList
  | { type: 'quote'; children: MarkdownBlock[]; alert?: AlertKind }
  /** The first row is the header. A row keeps the number of cells it was written with. */
  | { type: 'table'; rows: MarkdownInline[][][] }
  | { type: 'rule' }

export interface MarkdownList {
  type: 'list'
  ordered: boolean
  start: number
  items: MarkdownBlock[][]
  /** There when the list has a task: ticked, open, or null for an ordinary item. */
  checked?: (boolean | null)[]
}
