// Formats numbers, dates and times for the current language. Create each formatter once, at the top of a module,
// because creating it is slow.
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

/** Changes with the language and the time zone. Include it in the key when you cache formatted times. */
export const timeFormatCacheKey = () => `${formatLocale()} ${new Date().getTimezoneOffset()}`

export const createDateFormatter = (options: Intl.DateTimeFormatOptions): ((time: number) => string) =>
  createCachedFormatter(locale => new Intl.DateTimeFormat(locale, options), timeFormatCacheKey)
