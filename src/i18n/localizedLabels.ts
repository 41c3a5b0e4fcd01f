// Texts that are identified by a name instead of their English text.
import type { Language, PerLanguage } from './language'

export interface LabelWithPhoneVariant extends PerLanguage {
  /** A shorter form for phones, where the full text doesn't fit. `why` is only a note for developers. */
  readonly phone?: PerLanguage & { readonly why: string }
}

/** Labels for how much effort a model puts into reasoning. The keys are the desktop's ids. */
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
} as const satisfies Record<string, LabelWithPhoneVariant>

/** The placeholder texts of the composer. */
export const COMPOSER_WORDS = {
  followUp: { en: 'Ask for follow-up changes', zh: '输入后续修改' },
  followUpAttachments: { en: 'Ask for follow-up changes or attach images', zh: '输入后续修改或附加图片' },
  askAnything: {
    en: 'Ask anything, @tag files/folders, or use / to show available commands',
    zh: '输入问题，@ 标记文件/文件夹，或输入 / 查看可用命令',
    phone: { en: 'Ask Tarn anything…', zh: '问问 Tarn…', why: 'The empty composer is one short line wide.' },
  },
} as const satisfies Record<string, LabelWithPhoneVariant>

/** The status of something that is finished. Don't use it for a button that closes a screen. */
export const DONE_LABEL = { en: 'Done', zh: '已完成' } as const satisfies LabelWithPhoneVariant

export const OPTIONAL_FIELD_LABEL = {
  en: '{label} (optional)',
  zh: '{label}（可选）',
} as const satisfies LabelWithPhoneVariant

/** The titles of Markdown callouts. */
export const ALERT_WORDS = {
  note: { en: 'Note', zh: '说明' },
  tip: { en: 'Tip', zh: '提示' },
  important: { en: 'Important', zh: '重要' },
  warning: { en: 'Warning', zh: '警告' },
  caution: { en: 'Caution', zh: '注意' },
} as const satisfies Record<string, LabelWithPhoneVariant>

export const DIAGRAM_WORDS = {
  expand: { en: 'Expand diagram', zh: '放大图表' },
} as const satisfies Record<string, LabelWithPhoneVariant>

/** Returns the label as phones show it: in its shorter form, if there is one. */
export function phoneWord(label: LabelWithPhoneVariant, language: Language): string {
  return (label.phone ?? label)[language]
}
