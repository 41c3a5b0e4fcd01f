// Looks up texts by their English sentence, chooses the singular or the plural, and fills {name} placeholders.

import { en } from './english'
import {
  getLanguage,
  type Language,
  notifyLanguageListeners,
  type PerLanguage,
  subscribeLanguage,
} from './language'
import { loadChineseTranslationsSync } from './loadChineseTableSync'
import { readableHost, shortenAndUnquoteName, shortenName } from './names'

/**
 * An English sentence that the app itself says. Every text written where a TextKey is expected is found by
 * the test of the Chinese tables; texts that arrive as data are plain strings and go through `tMaybe`.
 */
export type TranslatableText = string & { readonly __saidByTheApp?: never }
export type PlaceholderValues = Readonly<Record<string, string | number>>
export type TranslationTable = ReadonlyMap<string, string>

const NOTHING: TranslationTable = new Map()
let chinese: TranslationTable | null = null
let loading: Promise<void> | null = null

function getZh(): TranslationTable {
  chinese ??= loadChineseTranslationsSync()
  if (!chinese) preloadChineseCatalog().catch(() => {})
  return chinese ?? NOTHING
}

/** Whoever reads in the current language then finds its texts. */
export const preloadTranslations = (): Promise<void> => currentRules().preload()

export function preloadChineseCatalog(): Promise<void> {
  if (chinese) return Promise.resolve()
  loading ??= import('./zh/zh').then(module => {
    chinese = module.zh
    if (currentRules().table() !== chinese) return
    translators = newTranslators()
    notifyLanguageListeners()
  })
  // The computer may have been out of reach: whoever needs it next asks anew.
  loading.catch(() => {
    loading = null
  })
  return loading
}

interface LanguageRules {
  /** What the app says in it, by the English sentence. */
  table(): TranslationTable
  preload(): Promise<void>
  /** The text as it stands around these values. */
  adjustToValues(text: string, variables: PlaceholderValues): string
}

const LANGUAGE_RULES: PerLanguage<LanguageRules> = {
  en: { table: () => en, preload: async () => {}, adjustToValues: text => text },
  zh: { table: getZh, preload: preloadChineseCatalog, adjustToValues: removeExtraSpaces },
}

const currentRules = () => LANGUAGE_RULES[getLanguage()]

// The first to hear of a new language, so that the screens find their texts.
subscribeLanguage(() => {
  currentRules()
    .preload()
    .catch(() => {})
})

/** `t('Open file')`, with its row in the table of each language; `t({ en: 'Open', zh: '打开' })` for a text whose
 * forms belong together. */
export function t(text: TranslatableText | PerLanguage, variables?: PlaceholderValues): string {
  return typeof text === 'string' ? translate(text, variables) : formatText(text[getLanguage()], variables)
}

const newTranslators = (): PerLanguage<typeof t> => ({
  en: (text, variables) => t(text, variables),
  zh: (text, variables) => t(text, variables),
})
let translators = newTranslators()

/** Another function after each change: a text that was looked up before it is looked up again. */
export const getCurrentTranslator = (): typeof t => translators[getLanguage()]

const areTextsMissing = (language: Language) => LANGUAGE_RULES[language].table() === NOTHING

/** Whoever turns back before a browser has the table of the other language has pages that say some things in it. */
let revertedSwitches = 0
let lastLanguage = getLanguage()
subscribeLanguage(() => {
  if (lastLanguage !== getLanguage() && areTextsMissing(lastLanguage)) revertedSwitches += 1
  lastLanguage = getLanguage()
})

/** Another one once everything that is read anew is read in another language than before. */
export const translationsVersion = (): string =>
  `${areTextsMissing(getLanguage()) ? 'en' : getLanguage()} ${revertedSwitches}`

const translate = (text: string, variables?: PlaceholderValues) =>
  formatText(currentRules().table().get(text) ?? en.get(text) ?? text, variables)

function formatText(text: string, variables?: PlaceholderValues): string {
  const chosen = choosePluralForm(text, variables)
  return variables ? fillPlaceholders(currentRules().adjustToValues(chosen, variables), variables) : chosen
}

/** Of a text with a singular and a plural; any other stays as it is. */
export function choosePluralForm(text: string, variables?: PlaceholderValues): string {
  if (!text.includes('|')) return text
  const [singular = '', plural = ''] = text.split('|')
  return ownValue(variables, 'n') === 1 ||
    (ownValue(variables, 'n') === undefined && ownValue(variables, 'count') === 1)
    ? singular
    : plural
}

function ownValue(variables: PlaceholderValues | undefined, name: string): string | number | undefined {
  return variables && Object.hasOwn(variables, name) ? variables[name] : undefined
}

/** Placeholders for what somebody else called a thing. They stay short and in one line, wherever the text goes. */
const NAME_PLACEHOLDERS: ReadonlySet<string> = new Set([
  ...['name', 'title', 'displayName', 'subject', 'skill', 'tool', 'model'],
  ...['project', 'branch', 'folder'],
])
const HOST_PLACEHOLDERS: ReadonlySet<string> = new Set(['host', 'site'])
const MAX_NAME_LENGTH = 120

/** A placeholder without a value stays in the text. */
export function fillPlaceholders(template: string, placeholderValues: PlaceholderValues): string {
  return template.replace(/\{(\w+)\}/g, (whole, key: string, at: number) => {
    const value = ownValue(placeholderValues, key)
    if (value === undefined) return whole
    if (typeof value === 'string' && HOST_PLACEHOLDERS.has(key)) return readableHost(value)
    if (typeof value === 'number' || !NAME_PLACEHOLDERS.has(key)) return String(value)
    return (/["“「]/.test(template[at - 1] ?? '') ? shortenAndUnquoteName : shortenName)(
      value,
      MAX_NAME_LENGTH,
    )
  })
}

const SPACE_NEXT_TO_PLACEHOLDER = /(?<=\p{Script=Han}) (?=\{(\w+)\})|(?<=\{(\w+)\}) (?=\p{Script=Han})/gu

/** With the marks that bring their own room, as "）" does. */
const ENDS_CHINESE = /[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]$/u
const BEGINS_CHINESE = /^[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]/u

/** Chinese texts leave a blank beside Latin letters and digits, never between two characters of their own. */
function removeExtraSpaces(text: string, variables: PlaceholderValues): string {
  return text.replace(SPACE_NEXT_TO_PLACEHOLDER, (blank, behind?: string, before?: string) => {
    const value = String(ownValue(variables, behind ?? before ?? '') ?? '')
    return (behind === undefined ? ENDS_CHINESE : BEGINS_CHINESE).test(value) ? '' : blank
  })
}

/** For texts that arrive as data: translated when they are known, else shown as they are. */
export function tMaybe(possiblyKnownText: string | TranslatableText): string {
  return currentRules().table().has(possiblyKnownText) ? translate(possiblyKnownText) : possiblyKnownText
}

/** One that the app itself says, in English or as it is shown now. */
export function isKnownText(text: string): boolean {
  return en.has(text) || getZh().has(text) || translationsIn(currentRules().table()).has(text)
}

const translationCache = new WeakMap<TranslationTable, ReadonlySet<string>>()

/** Only failures are looked up here: most runs never need it. */
function translationsIn(table: TranslationTable): ReadonlySet<string> {
  const known = translationCache.get(table) ?? new Set(table.values())
  translationCache.set(table, known)
  return known
}
