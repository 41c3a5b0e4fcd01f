// Formats dates with the format of a chart, such as "DD.MM.YYYY".
import {
  isoWeekNumber,
  isValidDate,
  MONTH_NAMES,
  padWithZeros,
  thursdayOfSameWeek,
  timezoneOffsetText,
  WEEKDAY_NAMES_FROM_SUNDAY,
} from './calendar.ts'

const DEFAULT_FORMAT = 'YYYY-MM-DDTHH:mm:ssZ'

/**
 * Tokens that are replaced in the first pass. Their results contain no letters or are in brackets, so the second pass
 * leaves them unchanged.
 */
const FIRST_PASS_TOKENS = /Q|wo|ww?|WW?|zzz|z|gggg|GGGG|Do|X|x|kk?/g
const SECOND_PASS_TOKENS = /YYYY|YY|M{1,4}|DD?|d{1,4}|HH?|hh?|a|A|mm?|ss?|ZZ?|SSS/g
const UNSUPPORTED_TOKENS = new Set(['gggg', 'wo', 'w', 'ww', 'z', 'zzz'])

/** Returns undefined if the format contains an unsupported token. */
export function formatDate(date: Date, format = ''): string | undefined {
  if (!isValidDate(date)) return 'Invalid Date'
  if (format === 'YYYY-MM-DD')
    return `${padWithZeros(date.getFullYear(), 4)}-${padWithZeros(date.getMonth() + 1, 2)}-${padWithZeros(date.getDate(), 2)}`
  let isSupported = true
  const afterFirstPass = replaceTokens(
    format || DEFAULT_FORMAT,
    FIRST_PASS_TOKENS,
    token => {
      if (UNSUPPORTED_TOKENS.has(token)) isSupported = false
      return formatFirstPassToken(date, token)
    },
    text => `[${text}]`,
  )
  return isSupported
    ? replaceTokens(
        afterFirstPass,
        SECOND_PASS_TOKENS,
        token => formatSecondPassToken(date, token),
        text => text,
      )
    : undefined
}

/**
 * Replaces the tokens of a format. Text in brackets is passed to `formatBracketed` instead. Nothing after the last "]"
 * is searched for brackets, because many unclosed "[" would make this slow.
 */
function replaceTokens(
  format: string,
  tokens: RegExp,
  formatToken: (token: string) => string,
  formatBracketed: (text: string) => string,
): string {
  const end = format.lastIndexOf(']') + 1
  const bracketsOrToken = new RegExp(`\\[([^\\]]+)\\]|${tokens.source}`, 'g')
  const head = format
    .slice(0, end)
    .replace(bracketsOrToken, (token, text?: string) =>
      text === undefined ? formatToken(token) : formatBracketed(text),
    )
  return head + format.slice(end).replace(tokens, formatToken)
}

export function formatOrdinal(day: number): string {
  const isTeen = day >= 11 && day <= 13
  return `${day}${(!isTeen && ['th', 'st', 'nd', 'rd'][day % 10]) || 'th'}`
}

function formatFirstPassToken(date: Date, token: string): string {
  const hour = date.getHours() || 24
  switch (token) {
    case 'Q':
      return String(Math.ceil((date.getMonth() + 1) / 3))
    case 'Do':
      return `[${formatOrdinal(date.getDate())}]`
    case 'GGGG':
      return String(thursdayOfSameWeek(date).getFullYear())
    case 'W':
      return String(isoWeekNumber(date))
    case 'WW':
      return padWithZeros(isoWeekNumber(date), 2)
    case 'k':
      return String(hour)
    case 'kk':
      return padWithZeros(hour, 2)
    case 'X':
      return String(Math.floor(date.getTime() / 1000))
    case 'x':
      return String(date.getTime())
    default:
      return token
  }
}

function formatSecondPassToken(date: Date, token: string): string {
  const month = MONTH_NAMES[date.getMonth()]!
  const weekday = WEEKDAY_NAMES_FROM_SUNDAY[date.getDay()]!
  switch (token) {
    case 'YYYY':
      return padWithZeros(date.getFullYear(), 4)
    case 'YY':
      return String(date.getFullYear()).slice(-2)
    case 'MMM':
      return month.slice(0, 3)
    case 'MMMM':
      return month
    case 'd':
      return String(date.getDay())
    case 'dd':
    case 'ddd':
      return weekday.slice(0, token.length)
    case 'dddd':
      return weekday
    case 'a':
      return date.getHours() < 12 ? 'am' : 'pm'
    case 'A':
      return date.getHours() < 12 ? 'AM' : 'PM'
    case 'Z':
      return timezoneOffsetText(date)
    case 'ZZ':
      return timezoneOffsetText(date).replace(':', '')
    default:
      // All other tokens are numbers, padded to the length of the token.
      return padWithZeros(numberForLetter(date, token[0]!), token.length)
  }
}

function numberForLetter(date: Date, letter: string): number {
  if (letter === 'M') return date.getMonth() + 1
  if (letter === 'D') return date.getDate()
  if (letter === 'H') return date.getHours()
  if (letter === 'h') return date.getHours() % 12 || 12
  if (letter === 'm') return date.getMinutes()
  return letter === 's' ? date.getSeconds() : date.getMilliseconds()
}
