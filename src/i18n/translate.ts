// Looks up texts by their English sentence, chooses the singular or the plural, and fills {name} placeholders.
import { en } from './english'
import { getLanguage, notifyLanguageListeners, subscribeLanguage } from './language'

/**
 * An English sentence that the app itself says. Every text written where a TextKey is expected is found by
 * the test of the Chinese tables; texts that arrive as data are plain strings and go through `tMaybe`.
 */
export type TextKey = string & { readonly __saidByTheApp?: never }
export type TextVariables = Readonly<Record<string, string | number>>
type Table = ReadonlyMap<string, string>

const NOTHING: Table = new Map()
let chinese: Table | null = null
let loading: Promise<void> | null = null

/** English phones never pay for the Chinese table; a Chinese phone has it for its first frame. */
function getZh(): Table {
  if (chinese) return chinese
  try {
    chinese = (require('./zh/zh') as typeof import('./zh/zh')).zh
    return chinese
  } catch {
    preloadChineseCatalog().catch(() => {})
    return NOTHING
  }
}

export function preloadChineseCatalog(): Promise<void> {
  if (chinese) return Promise.resolve()
  loading ??= import('./zh/zh').then(module => {
    chinese = module.zh
    notifyLanguageListeners()
  })
  return loading
}

// The first to hear of a new language, so that the screens find their texts.
subscribeLanguage(() => {
  if (getLanguage() === 'zh') preloadChineseCatalog().catch(() => {})
})

export function t(text: TextKey, variables?: TextVariables): string {
  return translate(text, variables)
}

function translate(text: string, variables?: TextVariables): string {
  const isChinese = getLanguage() === 'zh'
  const found = (isChinese ? getZh().get(text) : undefined) ?? en.get(text) ?? text
  const chosen = found.includes('|') ? chooseForm(found, variables) : found
  if (!variables) return chosen
  return fill(isChinese ? withoutBlanks(chosen, variables) : chosen, variables)
}

function chooseForm(pair: string, variables?: TextVariables): string {
  const [singular = '', plural = ''] = pair.split('|')
  return own(variables, 'n') === 1 || (own(variables, 'n') === undefined && own(variables, 'count') === 1)
    ? singular
    : plural
}

function own(variables: TextVariables | undefined, name: string): string | number | undefined {
  return variables && Object.hasOwn(variables, name) ? variables[name] : undefined
}

function fill(text: string, variables: TextVariables): string {
  return text.replace(/\{(\w+)\}/g, (whole, name: string) => {
    const value = own(variables, name)
    return value === undefined ? whole : String(value)
  })
}

const BESIDE_A_PLACEHOLDER = /(?<=\p{Script=Han}) (?=\{(\w+)\})|(?<=\{(\w+)\}) (?=\p{Script=Han})/gu

/** Chinese texts leave a blank beside Latin letters and digits, never between two characters of their own. */
function withoutBlanks(text: string, variables: TextVariables): string {
  return text.replace(BESIDE_A_PLACEHOLDER, (blank, behind?: string, before?: string) => {
    const value = String(own(variables, behind ?? before ?? '') ?? '')
    const touches = behind === undefined ? /\p{Script=Han}$/u : /^\p{Script=Han}/u
    return touches.test(value) ? '' : blank
  })
}

/** For texts that arrive as data: translated when they are known, else shown as they are. */
export function tMaybe(text: string | TextKey): string {
  if (getLanguage() === 'en') return en.get(text) ?? text
  return getZh().has(text) ? translate(text) : text
}

/** One that the app itself says, in English or as it is shown now. */
export function isKnownText(text: string): boolean {
  return en.has(text) || getZh().has(text) || (getLanguage() === 'zh' && saidInChinese().has(text))
}

let chineseTexts: ReadonlySet<string> | null = null

/** Only failures are looked up here: most runs never need it. */
function saidInChinese(): ReadonlySet<string> {
  chineseTexts ??= chinese && new Set(chinese.values())
  return chineseTexts ?? new Set()
}
