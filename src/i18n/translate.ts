// Looks up texts by their English sentence, chooses the singular or the plural, and fills {name} placeholders.

import { en } from './englishTexts'
import {
  getLanguage,
  type Language,
  notifyLanguageListeners,
  type PerLanguage,
  subscribeToLanguage,
} from './language'
import { loadChineseTranslationsSync } from './loadChineseTranslationsSync'
import { formatHostForDisplay, shortenAndUnquoteName, shortenName } from './names'

/**
 * An English text of the app itself. A test checks that each one has a Chinese translation. It recognizes the type by
 * its property, which no text really has. For texts that arrive as data, use `tMaybe`.
 */
export type TextKey = string & { readonly __saidByTheApp?: never }
export type PlaceholderValues = Readonly<Record<string, string | number>>
export type TranslationTable = ReadonlyMap<string, string>

const NO_TRANSLATIONS: TranslationTable = new Map()
let chinese: TranslationTable | null = null
let loading: Promise<void> | null = null

/** Returns the Chinese texts. In browsers, the table is empty until they have been loaded, which this starts. */
function getZh(): TranslationTable {
  chinese ??= loadChineseTranslationsSync()
  if (!chinese) preloadChineseCatalog().catch(() => {})
  return chinese ?? NO_TRANSLATIONS
}

/** Resolves once the texts of the current language are loaded. */
export const preloadTranslations = (): Promise<void> => currentRules().preload()

export function preloadChineseCatalog(): Promise<void> {
  if (chinese) return Promise.resolve()
  loading ??= import('./zh/zh').then(module => {
    chinese = module.zh
    if (currentRules().table() !== chinese) return
    translators = newTranslators()
    notifyLanguageListeners()
  })
  // The computer may have been unreachable. Try again next time.
  loading.catch(() => {
    loading = null
  })
  return loading
}

interface LanguageRules {
  /** The texts in this language, by English text. */
  table(): TranslationTable
  preload(): Promise<void>
  /** Adjusts the text to the values of its placeholders, before they are filled in. */
  adjustToValues(text: string, variables: PlaceholderValues): string
}

const LANGUAGE_RULES: PerLanguage<LanguageRules> = {
  en: { table: () => en, preload: async () => {}, adjustToValues: text => text },
  zh: { table: getZh, preload: preloadChineseCatalog, adjustToValues: removeExtraSpaces },
}

const currentRules = () => LANGUAGE_RULES[getLanguage()]

// Start loading the texts of the new language at once. In browsers, the app stays in English until they have arrived.
subscribeToLanguage(() => {
  currentRules()
    .preload()
    .catch(() => {})
})

/**
 * `t('Open file')` looks up the translation in the tables. With `t({ en: 'Open', zh: '打开' })`, both texts are next to
 * each other in the code.
 */
export function t(text: TextKey | PerLanguage, variables?: PlaceholderValues): string {
  return typeof text === 'string' ? translate(text, variables) : formatText(text[getLanguage()], variables)
}

const newTranslators = (): PerLanguage<typeof t> => ({
  en: (text, variables) => t(text, variables),
  zh: (text, variables) => t(text, variables),
})
let translators = newTranslators()

/** Returns a new function after each change, so that components translate their texts again. */
export const getCurrentTranslator = (): typeof t => translators[getLanguage()]

const areTextsMissing = (language: Language) => LANGUAGE_RULES[language].table() === NO_TRANSLATIONS

/**
 * Counts how often the user has switched to another language and back before its texts were loaded. Parts of the open
 * pages may still be in that language, so they have to render again.
 */
let revertedSwitches = 0
let lastLanguage = getLanguage()
subscribeToLanguage(() => {
  if (lastLanguage !== getLanguage() && areTextsMissing(lastLanguage)) revertedSwitches += 1
  lastLanguage = getLanguage()
})

/** Changes whenever the whole app has to be rendered again in another language. */
export const languageRemountKey = (): string =>
  `${areTextsMissing(getLanguage()) ? 'en' : getLanguage()} ${revertedSwitches}`

const translate = (text: string, variables?: PlaceholderValues) =>
  formatText(currentRules().table().get(text) ?? en.get(text) ?? text, variables)

function formatText(text: string, variables?: PlaceholderValues): string {
  const chosen = choosePluralForm(text, variables)
  return variables ? fillPlaceholders(currentRules().adjustToValues(chosen, variables), variables) : chosen
}

/** Chooses the singular or plural of a text such as "{n} file|{n} files". Other texts stay the same. */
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

/** Placeholders for names that come from outside the app. These are always limited to one short line. */
const NAME_PLACEHOLDERS: ReadonlySet<string> = new Set([
  ...['name', 'title', 'displayName', 'subject', 'skill', 'tool', 'model'],
  ...['project', 'branch', 'folder'],
])
const HOST_PLACEHOLDERS: ReadonlySet<string> = new Set(['host', 'site'])
const MAX_NAME_LENGTH = 120

/** A placeholder without a value stays in the text. */
export function fillPlaceholders(template: string, placeholderValues: PlaceholderValues): string {
  return template.replace(/\{(\w+)\}/g, (placeholder, key: string, at: number) => {
    const value = ownValue(placeholderValues, key)
    if (value === undefined) return placeholder
    if (typeof value === 'string' && HOST_PLACEHOLDERS.has(key)) return formatHostForDisplay(value)
    if (typeof value === 'number' || !NAME_PLACEHOLDERS.has(key)) return String(value)
    return (/["“「]/.test(template[at - 1] ?? '') ? shortenAndUnquoteName : shortenName)(
      value,
      MAX_NAME_LENGTH,
    )
  })
}

const SPACE_NEXT_TO_PLACEHOLDER = /(?<=\p{Script=Han}) (?=\{(\w+)\})|(?<=\{(\w+)\}) (?=\p{Script=Han})/gu

/** These patterns also match Chinese punctuation, such as "）", which already contains a space. */
const ENDS_CHINESE = /[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]$/u
const BEGINS_CHINESE = /^[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]/u

/**
 * Removes the space between a placeholder and Chinese text if the placeholder's value is Chinese, too. Only Latin
 * letters and digits need this space.
 */
function removeExtraSpaces(text: string, variables: PlaceholderValues): string {
  return text.replace(SPACE_NEXT_TO_PLACEHOLDER, (blank, keyAfter?: string, keyBefore?: string) => {
    const value = String(ownValue(variables, keyAfter ?? keyBefore ?? '') ?? '')
    return (keyAfter === undefined ? ENDS_CHINESE : BEGINS_CHINESE).test(value) ? '' : blank
  })
}

/** Translates a text that arrives as data. Unknown texts stay the same. */
export function tMaybe(possiblyTranslatableText: string | TextKey): string {
  return currentRules().table().has(possiblyTranslatableText)
    ? translate(possiblyTranslatableText)
    : possiblyTranslatableText
}

/** Whether this is a text of the app itself, in English or in the current language. */
export function isKnownText(englishOrTranslatedText: string): boolean {
  return (
    en.has(englishOrTranslatedText) ||
    getZh().has(englishOrTranslatedText) ||
    translationsIn(currentRules().table()).has(englishOrTranslatedText)
  )
}

const translationCache = new WeakMap<TranslationTable, ReadonlySet<string>>()

/**
 * Returns all translations in a table. The set is created when it is first needed, because only failures are looked up
 * here.
 */
function translationsIn(table: TranslationTable): ReadonlySet<string> {
  const translations = translationCache.get(table) ?? new Set(table.values())
  translationCache.set(table, translations)
  return translations
}
