// Looks up texts by their English sentence, chooses the singular or the plural, and fills {name} placeholders.
import { chineseNow } from './chineseNow'
import { en } from './english'
import {
  getLanguage,
  type InEachLanguage,
  type Language,
  notifyLanguageListeners,
  subscribeLanguage,
} from './language'
import { hostName, nameInQuotes, shortName } from './names'

/**
 * An English sentence that the app itself says. Every text written where a TextKey is expected is found by
 * the test of the Chinese tables; texts that arrive as data are plain strings and go through `tMaybe`.
 */
export type TextKey = string & { readonly __saidByTheApp?: never }
export type TextVariables = Readonly<Record<string, string | number>>
export type TextTable = ReadonlyMap<string, string>

const NOTHING: TextTable = new Map()
let chinese: TextTable | null = null
let loading: Promise<void> | null = null

function getZh(): TextTable {
  chinese ??= chineseNow()
  if (!chinese) preloadChineseCatalog().catch(() => {})
  return chinese ?? NOTHING
}

/** Whoever reads in the current language then finds its texts. */
export const preloadTexts = (): Promise<void> => ways().preload()

export function preloadChineseCatalog(): Promise<void> {
  if (chinese) return Promise.resolve()
  loading ??= import('./zh/zh').then(module => {
    chinese = module.zh
    if (ways().table() !== chinese) return
    translators = newTranslators()
    notifyLanguageListeners()
  })
  // The computer may have been out of reach: whoever needs it next asks anew.
  loading.catch(() => {
    loading = null
  })
  return loading
}

interface Ways {
  /** What the app says in it, by the English sentence. */
  table(): TextTable
  preload(): Promise<void>
  /** The text as it stands around these values. */
  around(text: string, variables: TextVariables): string
}

const WAYS: InEachLanguage<Ways> = {
  en: { table: () => en, preload: async () => {}, around: text => text },
  zh: { table: getZh, preload: preloadChineseCatalog, around: withoutBlanks },
}

const ways = () => WAYS[getLanguage()]

// The first to hear of a new language, so that the screens find their texts.
subscribeLanguage(() => {
  ways()
    .preload()
    .catch(() => {})
})

/** `t('Open file')`, with its row in the table of each language; `t({ en: 'Open', zh: '打开' })` for a text whose
 * forms belong together. */
export function t(text: TextKey | InEachLanguage, variables?: TextVariables): string {
  return typeof text === 'string' ? translate(text, variables) : worded(text[getLanguage()], variables)
}

const newTranslators = (): InEachLanguage<typeof t> => ({
  en: (text, variables) => t(text, variables),
  zh: (text, variables) => t(text, variables),
})
let translators = newTranslators()

/** Another function after each change: a text that was looked up before it is looked up again. */
export const translatorNow = (): typeof t => translators[getLanguage()]

const isMissing = (language: Language) => WAYS[language].table() === NOTHING

/** Whoever turns back before a browser has the table of the other language has pages that say some things in it. */
let turnedBack = 0
let chosen = getLanguage()
subscribeLanguage(() => {
  if (chosen !== getLanguage() && isMissing(chosen)) turnedBack += 1
  chosen = getLanguage()
})

/** Another one once everything that is read anew is read in another language than before. */
export const editionOfTexts = (): string => `${isMissing(getLanguage()) ? 'en' : getLanguage()} ${turnedBack}`

const translate = (text: string, variables?: TextVariables) =>
  worded(ways().table().get(text) ?? en.get(text) ?? text, variables)

function worded(text: string, variables?: TextVariables): string {
  const chosen = chooseForm(text, variables)
  return variables ? fillPlaceholders(ways().around(chosen, variables), variables) : chosen
}

/** Of a text with a singular and a plural; any other stays as it is. */
export function chooseForm(text: string, variables?: TextVariables): string {
  if (!text.includes('|')) return text
  const [singular = '', plural = ''] = text.split('|')
  return own(variables, 'n') === 1 || (own(variables, 'n') === undefined && own(variables, 'count') === 1)
    ? singular
    : plural
}

function own(variables: TextVariables | undefined, name: string): string | number | undefined {
  return variables && Object.hasOwn(variables, name) ? variables[name] : undefined
}

/** Placeholders for what somebody else called a thing. They stay short and in one line, wherever the text goes. */
const NAMES: ReadonlySet<string> = new Set([
  ...['name', 'title', 'displayName', 'subject', 'skill', 'tool', 'model'],
  ...['project', 'branch', 'folder'],
])
const HOSTS: ReadonlySet<string> = new Set(['host', 'site'])
const LONGEST_NAME = 120

/** A placeholder without a value stays in the text. */
export function fillPlaceholders(text: string, variables: TextVariables): string {
  return text.replace(/\{(\w+)\}/g, (whole, key: string, at: number) => {
    const value = own(variables, key)
    if (value === undefined) return whole
    if (typeof value === 'string' && HOSTS.has(key)) return hostName(value)
    if (typeof value === 'number' || !NAMES.has(key)) return String(value)
    return (/["“「]/.test(text[at - 1] ?? '') ? nameInQuotes : shortName)(value, LONGEST_NAME)
  })
}

const BESIDE_A_PLACEHOLDER = /(?<=\p{Script=Han}) (?=\{(\w+)\})|(?<=\{(\w+)\}) (?=\p{Script=Han})/gu

/** With the marks that bring their own room, as "）" does. */
const ENDS_CHINESE = /[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]$/u
const BEGINS_CHINESE = /^[\p{Script=Han}\u3001-\u301f\uff01-\uff5e]/u

/** Chinese texts leave a blank beside Latin letters and digits, never between two characters of their own. */
function withoutBlanks(text: string, variables: TextVariables): string {
  return text.replace(BESIDE_A_PLACEHOLDER, (blank, behind?: string, before?: string) => {
    const value = String(own(variables, behind ?? before ?? '') ?? '')
    return (behind === undefined ? ENDS_CHINESE : BEGINS_CHINESE).test(value) ? '' : blank
  })
}

/** For texts that arrive as data: translated when they are known, else shown as they are. */
export function tMaybe(text: string | TextKey): string {
  return ways().table().has(text) ? translate(text) : text
}

/** One that the app itself says, in English or as it is shown now. */
export function isKnownText(text: string): boolean {
  return en.has(text) || getZh().has(text) || saidIn(ways().table()).has(text)
}

const shown = new WeakMap<TextTable, ReadonlySet<string>>()

/** Only failures are looked up here: most runs never need it. */
function saidIn(table: TextTable): ReadonlySet<string> {
  const known = shown.get(table) ?? new Set(table.values())
  shown.set(table, known)
  return known
}
