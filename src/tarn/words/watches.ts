// What people read of a watch: what it looks at, and when that counts. In both languages at once, since a
// task's page asks for the one it is shown in.
import type {
  AutomationPredicate,
  PredicateValue,
  TaskWatch,
  WatchSource,
  WatchStateRule,
} from '@tarn/shared/automations/task'

type WatchLanguage = 'en' | 'zh'

/**
 * These three wrappers serve callers that hold a Chinese-or-not flag instead of a language code.
 */
export const formatTaskWatchSourceHuman = (source: WatchSource, isZh: boolean) =>
  formatWatchSourceHuman(source, isZh ? 'zh' : 'en')
export const formatTaskWatchPredicateHuman = (predicate: AutomationPredicate, isZh: boolean) =>
  formatPredicateHuman(predicate, isZh ? 'zh' : 'en')
export const summarizeTaskWatchHuman = (
  watch: Pick<TaskWatch, 'sources' | 'eventFilter'> | null | undefined,
  isZh: boolean,
) => summarizeAutomationWatchHuman(watch, isZh ? 'zh' : 'en')

/** Nothing for a source of a newer kind. */
export function formatWatchSourceHuman(
  source: WatchSource,
  language: WatchLanguage = 'en',
): string | undefined {
  const isZh = language === 'zh'
  switch (source.type) {
    case 'folder': {
      const name = folderDisplayName(source.path)
      return isZh ? `文件夹「${name}」` : `Folder "${name}"`
    }
    case 'web': {
      // The URL constructor throws on text it can't parse, so such text is shown as it stands.
      // Otherwise only the host name remains, without port or path.
      const host = URL.canParse(source.url) ? new URL(source.url).hostname : source.url
      return `${isZh ? '网页' : 'Web'} ${host}`
    }
    case 'github': {
      // The number is added only for a watch on a single pull request, as in " #12".
      const pullRequest = source.pullRequest ? ` #${source.pullRequest}` : ''
      return `${isZh ? '代码库' : 'GitHub'} ${source.repository}${pullRequest}`
    }
    case 'tarn':
      return isZh ? 'Tarn 对话进展' : 'Tarn conversation'
    case 'mcp-tool':
      // A description that is missing or blank gives way to the connector's id and the tool's
      // name, where "list_new-mail" reads "list new mail".
      return source.description?.trim() || `${source.connectorId} · ${spaced(source.tool)}`
    default:
      return undefined
  }
}

const spaced = (name: string) => name.replace(/[_-]+/g, ' ').trim()

/**
 * Takes the last part of the path that isn't empty, splitting at both kinds of slash, so
 * "/home/notes/" gives "notes" in spite of its final slash. A path of slashes alone has no such
 * part and is returned whole.
 */
function folderDisplayName(path: string): string {
  return path.split(/[/\\]/).findLast(Boolean) ?? path
}

/**
 * The keys must be in lower case, because fieldLabel lowers the name before it looks here:
 * "fromAddress" is found as "fromaddress". Several keys may share one label.
 */
const FIELDS: ReadonlyMap<string, Readonly<Record<WatchLanguage, string>>> = new Map([
  ['from', { en: 'Sender', zh: '发件人' }],
  ['fromaddress', { en: 'Sender', zh: '发件人' }],
  ['sender', { en: 'Sender', zh: '发送者' }],
  ['subject', { en: 'Subject', zh: '主题' }],
  ['title', { en: 'Title', zh: '标题' }],
  ['author', { en: 'Author', zh: '作者' }],
  ['name', { en: 'Name', zh: '名称' }],
  ['filename', { en: 'File name', zh: '文件名' }],
  ['content', { en: 'Content', zh: '正文' }],
  ['body', { en: 'Content', zh: '正文' }],
  ['text', { en: 'Text', zh: '内容' }],
  ['price', { en: 'Price', zh: '价格' }],
  ['status', { en: 'Status', zh: '状态' }],
  ['state', { en: 'Status', zh: '状态' }],
  ['channel', { en: 'Channel', zh: '频道' }],
  ['instock', { en: 'In stock', zh: '库存' }],
])

/**
 * Only the part after the last dot is named, so "message.subject" is labelled "Subject". Without a
 * dot, lastIndexOf returns -1 and the slice starts at 0, which keeps the whole name.
 */
function fieldLabel(field: string, language: WatchLanguage): string {
  const last = field.slice(field.lastIndexOf('.') + 1)
  const known = FIELDS.get(last.toLowerCase())
  if (known) return known[language]
  // Splits camel case before underscores and hyphens become spaces: "replyCount" turns into "reply
  // Count", and in English the label is then "Reply Count".
  const words = spaced(last.replace(/([a-z\d])([A-Z])/g, '$1 $2'))
  // Nothing is left if the last part is empty or made of separators alone. The full field name is
  // shown then, and the line below can rely on a first character.
  if (!words) return field
  return language === 'zh' ? words : words[0]!.toUpperCase() + words.slice(1)
}

/**
 * Turns a condition's value into words. A list is joined with the separator of the language, so
 * ["open", null] reads "open, empty" in English.
 */
function valueWords(value: AutomationPredicate['value'], language: WatchLanguage): string {
  if (value === undefined) return ''
  // typeof null is also "object", so null has to be excluded here to reach oneValue and be worded
  // as "empty".
  if (typeof value === 'object' && value !== null)
    return value.map(item => oneValue(item, language)).join(language === 'zh' ? '、' : ', ')
  return oneValue(value, language)
}

function oneValue(value: PredicateValue, language: WatchLanguage): string {
  if (value === null) return language === 'zh' ? '空' : 'empty'
  if (value === true) return language === 'zh' ? '是' : 'Yes'
  if (value === false) return language === 'zh' ? '否' : 'No'
  return String(value)
}

/** Nothing for a condition of a newer kind. */
export function formatPredicateHuman(
  predicate: AutomationPredicate,
  language: WatchLanguage = 'en',
): string | undefined {
  const isZh = language === 'zh'
  const label = fieldLabel(predicate.field, language)
  // Worded before the operator is known. A condition without a value gives an empty string here,
  // which the cases for "exists" and "matches" don't use.
  const value = valueWords(predicate.value, language)
  switch (predicate.op) {
    case 'eq':
      return isZh ? `${label}为「${value}」` : `${label} is ${value}`
    case 'ne':
      return isZh ? `${label}不是「${value}」` : `${label} is not ${value}`
    case 'in':
      return isZh ? `${label}属于：${value}` : `${label} in ${value}`
    case 'not_in':
      return isZh ? `排除${label}：${value}` : `Exclude ${label}: ${value}`
    case 'contains':
      return isZh ? `${label}包含「${value}」` : `${label} contains "${value}"`
    case 'gt':
      return isZh ? `${label}大于 ${value}` : `${label} above ${value}`
    case 'gte':
      return isZh ? `${label}不小于 ${value}` : `${label} at least ${value}`
    case 'lt':
      return isZh ? `${label}小于 ${value}` : `${label} below ${value}`
    case 'lte':
      return isZh ? `${label}不超过 ${value}` : `${label} at most ${value}`
    case 'exists':
      // Only an explicit false asks for the field to be absent. A missing value means the same as
      // true: the field has to be there.
      if (predicate.value === false) return isZh ? `缺少${label}` : `Missing ${label}`
      return isZh ? `包含${label}` : `Has ${label}`
    case 'matches':
      return isZh ? `${label}符合特定规则` : `${label} matches rule`
  }
}

/** Nothing for a rule of a newer kind. */
export function formatWatchStateHuman(
  rule: WatchStateRule | null | undefined,
  language: WatchLanguage = 'en',
): string | null | undefined {
  // No rule at all gives null, which callers can tell apart from the undefined of a rule whose
  // kind isn't listed below.
  if (!rule) return null
  const isZh = language === 'zh'
  switch (rule.op) {
    case 'new_items':
      return isZh ? '有新内容时' : 'When new items arrive'
    case 'diff':
      return isZh ? '关注内容有变化时' : 'When watched details change'
    case 'crossed':
      return isZh ? '数值越过设定线时' : 'When threshold is crossed'
    case 'transition':
      return isZh ? `状态变为「${rule.to}」时` : `When status becomes "${rule.to}"`
    case 'stale':
      // The age is inserted just as the rule states it, without conversion.
      return isZh ? `超过 ${rule.olderThan} 未更新时` : `When unchanged for over ${rule.olderThan}`
    case 'latest':
      return isZh ? '每次检查最新内容' : 'Check latest update'
  }
}

/**
 * Sums up a watch in one line, such as: Watches Folder "notes" + Tarn conversation · Filtered.
 * Without a watch it returns null.
 */
export function summarizeAutomationWatchHuman(
  watch: Pick<TaskWatch, 'sources' | 'eventFilter'> | null | undefined,
  language: WatchLanguage = 'en',
): string | null {
  if (!watch) return null
  const isZh = language === 'zh'
  const sources = watch.sources.map(source => formatWatchSourceHuman(source, language) ?? '').join(' + ')
  const summary = `${isZh ? '关注' : 'Watches'} ${sources}`
  // Classification is checked first, so a watch that has both it and conditions gets only this
  // ending.
  if (watch.eventFilter?.classify) return `${summary} · ${isZh ? '智能筛选' : 'Smart filter'}`
  // An empty list of conditions filters nothing and is treated like none.
  if (watch.eventFilter?.filter?.length) return `${summary} · ${isZh ? '按条件筛选' : 'Filtered'}`
  return summary
}
