// Numbers, dates and times as the current language writes them. Call these once, where a module begins:
// making a formatter takes longer than using it a hundred times.
import { formatLocale } from './language'

function createCachedFormatter<Value, Formatter extends { format(value: Value): string }>(
  createFormatter: (locale: string) => Formatter,
  getKey: () => string,
): (value: Value) => string {
  const formatters = new Map<string, Formatter>()
  return value => {
    const key = getKey()
    const formatter = formatters.get(key) ?? createFormatter(formatLocale())
    formatters.set(key, formatter)
    return formatter.format(value)
  }
}

export const createNumberFormatter = (options?: Intl.NumberFormatOptions): ((value: number) => string) =>
  createCachedFormatter(locale => new Intl.NumberFormat(locale, options), formatLocale)

/** What a time is written for. Whoever keeps what was written keeps it under this, since phones travel. */
export const timeFormatCacheKey = () => `${formatLocale()} ${new Date().getTimezoneOffset()}`

export const createDateFormatter = (options: Intl.DateTimeFormatOptions): ((time: number) => string) =>
  createCachedFormatter(locale => new Intl.DateTimeFormat(locale, options), timeFormatCacheKey)
