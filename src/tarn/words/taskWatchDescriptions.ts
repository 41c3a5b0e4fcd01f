// Texts for watches: what a watch monitors, and which changes trigger it. Callers pass the language in which the text
// is shown.
import type {
  AutomationPredicate,
  PredicateValue,
  TaskWatch,
  WatchSource,
  WatchStateRule,
} from '@tarn/shared/automations/task'
import type { Language, PerLanguage } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'

/** Undefined for a source that this version doesn't know. */
export function formatWatchSourceHuman(source: WatchSource, language: Language = 'en'): string | undefined {
  switch (source.type) {
    case 'folder': {
      const name = folderDisplayName(source.path)
      return { en: `Folder "${name}"`, zh: `文件夹「${name}」` }[language]
    }
    case 'web': {
      const host = siteNameOfUrl(source.url)?.replace(/:\d+$/, '') ?? source.url
      return `${{ en: 'Web', zh: '网页' }[language]} ${host}`
    }
    case 'github': {
      // Without a pull request number, the source is the repository as a whole.
      const pullRequest = source.pullRequest ? ` #${source.pullRequest}` : ''
      return `${{ en: 'GitHub', zh: '代码库' }[language]} ${source.repository}${pullRequest}`
    }
    case 'tarn':
      return { en: 'Tarn conversation', zh: 'Tarn 对话进展' }[language]
    case 'mcp-tool': {
      // Connector "mail" with tool "list_new-items" gives "mail · list new items".
      const tool = `${source.connectorId} · ${separateWords(source.tool)}`
      // Trimming makes a blank description count as none, which avoids an empty text before the
      // brackets.
      const description = source.description?.trim()
      // An agent may have written the description, so the tool is always named as well.
      return description ? `${description} (${tool})` : tool
    }
    default:
      return undefined
  }
}

/**
 * A run of underscores and hyphens becomes one space. Tool names and field names both pass through
 * here.
 */
const separateWords = (name: string) => name.replace(/[_-]+/g, ' ').trim()

/**
 * "/data/reports/" splits into "", "data", "reports" and "", and the last part that isn't empty is
 * "reports". "/" has no such part, so the path itself is returned. Both kinds of slashes separate
 * folders.
 */
function folderDisplayName(path: string): string {
  return path.split(/[/\\]/).findLast(Boolean) ?? path
}

/**
 * Keys must be lowercase and are compared with separators still in place: "inStock" finds
 * "instock", but "in_stock" doesn't and is turned into words by fieldLabel.
 */
const FIELD_LABELS: ReadonlyMap<string, PerLanguage> = new Map([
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

function fieldLabel(field: string, language: Language): string {
  // Without a dot, lastIndexOf returns -1, so the slice starts at 0 and keeps the whole name.
  const last = field.slice(field.lastIndexOf('.') + 1)
  const label = FIELD_LABELS.get(last.toLowerCase())
  if (label) return label[language]
  // The space goes between a lowercase letter or digit and a capital, so "unreadCount" becomes
  // "unread Count" and, in English, "Unread Count".
  const readableName = separateWords(last.replace(/([a-z\d])([A-Z])/g, '$1 $2'))
  // A field that ends in a dot or has only separators after it leaves nothing readable, so the
  // full field is shown.
  if (!readableName) return field
  return { en: readableName[0]!.toUpperCase() + readableName.slice(1), zh: readableName }[language]
}

function formatConditionValue(value: AutomationPredicate['value'], language: Language): string {
  if (value === undefined) return ''
  // typeof null is also "object", so null must be excluded here. It would otherwise reach map and
  // throw.
  if (typeof value === 'object' && value !== null)
    return value.map(item => formatSingleValue(item, language)).join({ en: ', ', zh: '、' }[language])
  return formatSingleValue(value, language)
}

/**
 * The comparisons are strict, so 0 is shown as "0" and not as "No". Strings are inserted as they
 * are, without translation.
 */
function formatSingleValue(value: PredicateValue, language: Language): string {
  if (value === null) return { en: 'empty', zh: '空' }[language]
  if (value === true) return { en: 'Yes', zh: '是' }[language]
  if (value === false) return { en: 'No', zh: '否' }[language]
  return String(value)
}

/** Undefined for a condition that this version doesn't know. */
export function formatPredicateHuman(
  predicate: AutomationPredicate,
  language: Language = 'en',
): string | undefined {
  const label = fieldLabel(predicate.field, language)
  // Computed before the operator is known. Conditions such as exists may have no value, which
  // gives an empty text that their case doesn't use.
  const value = formatConditionValue(predicate.value, language)
  switch (predicate.op) {
    case 'eq':
      return { en: `${label} is ${value}`, zh: `${label}为「${value}」` }[language]
    case 'ne':
      return { en: `${label} is not ${value}`, zh: `${label}不是「${value}」` }[language]
    case 'in':
      return { en: `${label} in ${value}`, zh: `${label}属于：${value}` }[language]
    case 'not_in':
      return { en: `Exclude ${label}: ${value}`, zh: `排除${label}：${value}` }[language]
    case 'contains':
      return { en: `${label} contains "${value}"`, zh: `${label}包含「${value}」` }[language]
    case 'gt':
      return { en: `${label} above ${value}`, zh: `${label}大于 ${value}` }[language]
    case 'gte':
      return { en: `${label} at least ${value}`, zh: `${label}不小于 ${value}` }[language]
    case 'lt':
      return { en: `${label} below ${value}`, zh: `${label}小于 ${value}` }[language]
    case 'lte':
      return { en: `${label} at most ${value}`, zh: `${label}不超过 ${value}` }[language]
    case 'exists':
      // Only an explicit false reverses the condition. A missing value means that the field must
      // exist.
      if (predicate.value === false) return { en: `Missing ${label}`, zh: `缺少${label}` }[language]
      return { en: `Has ${label}`, zh: `包含${label}` }[language]
    case 'matches':
      // The rule itself is left out of the text, so two different patterns for a field read the
      // same.
      return { en: `${label} matches rule`, zh: `${label}符合特定规则` }[language]
  }
}

/** Null without a rule, undefined for a rule that this version doesn't know. */
export function formatWatchStateHuman(
  rule: WatchStateRule | null | undefined,
  language: Language = 'en',
): string | null | undefined {
  // Null says that there is nothing to describe, which callers can tell apart from an unknown
  // rule.
  if (!rule) return null
  switch (rule.op) {
    case 'new_items':
      return { en: 'When new items arrive', zh: '有新内容时' }[language]
    case 'diff':
      return { en: 'When watched details change', zh: '关注内容有变化时' }[language]
    case 'crossed':
      return { en: 'When threshold is crossed', zh: '数值越过设定线时' }[language]
    case 'transition':
      // The status is inserted as the rule has it, also in Chinese.
      return { en: `When status becomes "${rule.to}"`, zh: `状态变为「${rule.to}」时` }[language]
    case 'stale':
      return { en: `When unchanged for over ${rule.olderThan}`, zh: `超过 ${rule.olderThan} 未更新时` }[
        language
      ]
    case 'latest':
      return { en: 'Check latest update', zh: '每次检查最新内容' }[language]
  }
}

/**
 * Joins the sources with " + " and adds at most one note about filtering, for example "Watches
 * Tarn conversation · Smart filter". The conditions themselves aren't listed.
 */
export function summarizeAutomationWatchHuman(
  watch: Pick<TaskWatch, 'sources' | 'eventFilter'> | null | undefined,
  language: Language = 'en',
): string | null {
  if (!watch) return null
  const sources = watch.sources.map(source => formatWatchSourceHuman(source, language) ?? '').join(' + ')
  const summary = `${{ en: 'Watches', zh: '关注' }[language]} ${sources}`
  // Must come before the check of the filter list, because a watch can have both and only the
  // smart filter is then mentioned.
  if (watch.eventFilter?.classify) return `${summary} · ${{ en: 'Smart filter', zh: '智能筛选' }[language]}`
  // An empty list filters nothing, so it gets no note.
  if (watch.eventFilter?.filter?.length)
    return `${summary} · ${{ en: 'Filtered', zh: '按条件筛选' }[language]}`
  return summary
}
