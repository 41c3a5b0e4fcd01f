// The result of parsing an agent's Markdown. It must be plain data, because components compare it to decide whether to
// render again.

export type MarkdownInline =
  /**
   * `word` is the position of this node's first word among all words of the complete text. Only `numberWords` sets it.
   */
  | { type: 'text'; text: string; word?: number }
  | { type: 'code'; text: string }
  | { type: 'math'; tex: string }
  | { type: 'image'; src: string; alt: string }
  | { type: 'link'; href: string; children: MarkdownInline[] }
  | { type: 'strong' | 'em' | 'strike'; children: MarkdownInline[] }

export const MARKDOWN_ALERT_KINDS = ['note', 'tip', 'important', 'warning', 'caution'] as const
export type MarkdownAlertKind = (typeof MARKDOWN_ALERT_KINDS)[number]

export type MarkdownBlock =
  | { type: 'paragraph'; inline: MarkdownInline[] }
  | { type: 'heading'; level: number; inline: MarkdownInline[] }
  /** `open` is set only while the closing fence is missing. */
  | { type: 'code'; lang: string; text: string; open?: true }
  | { type: 'math'; tex: string }
  | MarkdownList
  | { type: 'quote'; children: MarkdownBlock[]; alert?: MarkdownAlertKind }
  /** The first row is the header. Rows may have different numbers of cells. */
  | { type: 'table'; rows: MarkdownInline[][][] }
  | { type: 'rule' }

export interface MarkdownList {
  type: 'list'
  ordered: boolean
  start: number
  items: MarkdownBlock[][]
  /** Whether each task is done; null for items that aren't tasks. Set only if the list contains a task. */
  checked?: (boolean | null)[]
}
