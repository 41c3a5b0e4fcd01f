// Numbers, dates and times as the current language writes them. Call these once, where a module begins:
// making a formatter takes longer than using it a hundred times.
import { formatLocale } from './language'

function madeOnce<Value, Formatter extends { format(value: Value): string }>(
  make: (locale: string) => Formatter,
  place: () => string,
): (value: Value) => string {
  const made = new Map<string, Formatter>()
  return value => {
    const key = place()
    const formatter = made.get(key) ?? make(formatLocale())
    made.set(key, formatter)
    return formatter.format(value)
  }
}

export const numberFormat = (options?: Intl.NumberFormatOptions): ((value: number) => string) =>
  madeOnce(locale => new Intl.NumberFormat(locale, options), formatLocale)

/** What a time is written for. Whoever keeps what was written keeps it under this, since phones travel. */
export const writtenFor = () => `${formatLocale()} ${new Date().getTimezoneOffset()}`

export const dateFormat = (options: Intl.DateTimeFormatOptions): ((time: number) => string) =>
  madeOnce(locale => new Intl.DateTimeFormat(locale, options), writtenFor)
