// Words that are known by an identifier, not by their English text, in both languages.
import type { Language, PerLanguage } from './language'

export interface LocalizedText extends PerLanguage {
  /** The form for places where the full word does not fit on a phone. */
  readonly phone?: PerLanguage & { readonly why: string }
}

/** How hard a model thinks, by the desktop's name for it. */
export const EFFORT_WORDS = {
  auto: { en: 'Auto', zh: '自动' },
  none: { en: 'None', zh: '无' },
  minimal: { en: 'Minimal', zh: '最少' },
  low: { en: 'Low', zh: '低' },
  medium: {
    en: 'Medium',
    zh: '中等',
    phone: { en: 'Medium', zh: '中', why: 'Only one character fits under a stop of the effort slider.' },
  },
  high: { en: 'High', zh: '高' },
  xhigh: { en: 'Extra high', zh: '极高' },
  max: { en: 'Max', zh: '最大' },
  ultra: { en: 'Ultra', zh: '超高' },
  ultracode: { en: 'Ultracode', zh: '超深度思考' },
  ultrathink: { en: 'Ultrathink', zh: '超深度思考' },
} as const satisfies Record<string, LocalizedText>

/** What the empty composer says. */
export const COMPOSER_WORDS = {
  followUp: { en: 'Ask for follow-up changes', zh: '输入后续修改' },
  followUpAttachments: { en: 'Ask for follow-up changes or attach images', zh: '输入后续修改或附加图片' },
  askAnything: {
    en: 'Ask anything, @tag files/folders, or use / to show available commands',
    zh: '输入问题，@ 标记文件/文件夹，或输入 / 查看可用命令',
    phone: { en: 'Ask Tarn anything…', zh: '问问 Tarn…', why: 'The empty composer is one short line wide.' },
  },
} as const satisfies Record<string, LocalizedText>

/** How something stands, as against the button that ends a work. */
export const DONE_LABEL = { en: 'Done', zh: '已完成' } as const satisfies LocalizedText

/** Behind the name of a field that may stay empty. */
export const OPTIONAL_LABEL = {
  en: '{label} (optional)',
  zh: '{label}（可选）',
} as const satisfies LocalizedText

/** The titles of callouts in markdown. */
export const ALERT_WORDS = {
  note: { en: 'Note', zh: '说明' },
  tip: { en: 'Tip', zh: '提示' },
  important: { en: 'Important', zh: '重要' },
  warning: { en: 'Warning', zh: '警告' },
  caution: { en: 'Caution', zh: '注意' },
} as const satisfies Record<string, LocalizedText>

export const DIAGRAM_WORDS = {
  expand: { en: 'Expand diagram', zh: '放大图表' },
} as const satisfies Record<string, LocalizedText>

export function phoneWord(localizedText: LocalizedText, language: Language): string {
  return (localizedText.phone ?? localizedText)[language]
}
