// Parses dates with the format of a chart. Also accepts texts that only roughly follow the format, so callers have to
// format the result again and compare it with the text.
import { isSpaceChar } from '../../../reading/characters.ts'
import { MINUTE_MS, MONTH_NAMES } from './calendar.ts'
import { formatOrdinal } from './formatDate.ts'

interface ParsedDateFields {
  year?: number
  month?: number
  day?: number
  /** Set if the text contains an ordinal such as "3rd". In that case, `day` is used even if it is 0. */
  dayGiven?: true
  hours?: number
  minutes?: number
  seconds?: number
  milliseconds?: number
  /** Minutes to add to the parsed time to get UTC. */
  offset?: number
  afternoon?: boolean
  week?: number
}

interface TokenReader {
  /** Returns the first text at or after the position `from` that matches the token. */
  find(text: string, from: number): string | undefined
  /** Stores the text in `fields`. Returns false if the text is invalid. */
  store(matchedText: string, fields: ParsedDateFields): boolean | undefined
}

const FORMAT_PIECE = /\[[^[]*\]|[-_:/.,()\s]+|A|a|Q|YYYY|YY?|ww?|M{1,4}|Do|DD?|hh?|HH?|mm?|ss?|S{1,3}|z|ZZ?/g

type NumberField = 'year' | 'month' | 'day' | 'hours' | 'minutes' | 'seconds' | 'week' | 'milliseconds'

/** Parses a number, multiplies it by `factor`, and stores it in the field `name`. */
function numberReader(pattern: RegExp, name: NumberField, factor = 1): TokenReader {
  return {
    find: (text, from) => pattern.exec(text.slice(from))?.[0],
    store(digits, fields) {
      fields[name] = Number(digits) * factor
      return undefined
    },
  }
}

function wordReader(store: TokenReader['store']): TokenReader {
  return { find: findWord, store }
}

const WORD_LETTER = /[^-_:/,()\s\d]/g

/**
 * Returns the next word, including digits directly before it. Searches for a letter first and then goes back, so that
 * long numbers are only scanned once.
 */
function findWord(text: string, from: number): string | undefined {
  WORD_LETTER.lastIndex = from
  const letter = WORD_LETTER.exec(text)
  if (!letter) return undefined
  let start = letter.index
  while (start > from && /\d/.test(text[start - 1]!)) start--
  let end = letter.index
  while (end < text.length && !isSpaceChar(text.charCodeAt(end)) && !/[-_:/,()\d]/.test(text[end]!)) end++
  return text.slice(start, end)
}

const monthNameReader = (names: readonly string[]) =>
  wordReader((word, fields) => {
    fields.month = names.indexOf(word) + 1
    return fields.month > 0
  })

const amPmReader = (afternoon: string) =>
  wordReader((word, fields) => {
    fields.afternoon = word === afternoon
    return undefined
  })

const ONE_OR_TWO_DIGITS = /\d\d?/
const TWO_DIGITS = /\d\d/

const ORDINAL_DAY_READER = wordReader((word, fields) => {
  const number = /\d+/.exec(word)
  if (!number) return false
  fields.dayGiven = true
  fields.day = Number(number[0])
  for (let day = 1; day <= 31; day++) if (formatOrdinal(day) === word) fields.day = day
  return true
})

const UTC_OFFSET_READER: TokenReader = {
  find: (text, from) => /[+-]\d\d:?(?:\d\d)?|Z/.exec(text.slice(from))?.[0],
  store(offsetText, fields) {
    const [, sign, hours, minutes] = /([+-])(\d\d):?(\d\d)?/.exec(offsetText) ?? []
    const total = Number(hours ?? 0) * 60 + Number(minutes ?? 0)
    fields.offset = sign === '+' && total > 0 ? -total : total
    return undefined
  },
}

const READER_BY_TOKEN = new Map<string, TokenReader>([
  ['YYYY', numberReader(/\d{4}/, 'year')],
  [
    'YY',
    {
      find: (text, from) => TWO_DIGITS.exec(text.slice(from))?.[0],
      store(digits, fields) {
        fields.year = Number(digits) + (Number(digits) > 68 ? 1900 : 2000)
        return undefined
      },
    },
  ],
  ['Y', numberReader(/[+-]?\d+/, 'year')],
  ['M', numberReader(ONE_OR_TWO_DIGITS, 'month')],
  ['MM', numberReader(TWO_DIGITS, 'month')],
  ['MMM', monthNameReader(MONTH_NAMES.map(name => name.slice(0, 3)))],
  ['MMMM', monthNameReader(MONTH_NAMES)],
  ['D', numberReader(ONE_OR_TWO_DIGITS, 'day')],
  ['DD', numberReader(TWO_DIGITS, 'day')],
  ['Do', ORDINAL_DAY_READER],
  ...['H', 'HH', 'h', 'hh'].map(token => [token, numberReader(ONE_OR_TWO_DIGITS, 'hours')] as const),
  ...['m', 'mm'].map(token => [token, numberReader(ONE_OR_TWO_DIGITS, 'minutes')] as const),
  ...['s', 'ss'].map(token => [token, numberReader(ONE_OR_TWO_DIGITS, 'seconds')] as const),
  ['S', numberReader(/\d/, 'milliseconds', 100)],
  ['SS', numberReader(TWO_DIGITS, 'milliseconds', 10)],
  ['SSS', numberReader(/\d{3}/, 'milliseconds')],
  ['A', amPmReader('PM')],
  ['a', amPmReader('pm')],
  [
    'Q',
    {
      find: (text, from) => /\d/.exec(text.slice(from))?.[0],
      store(digit, fields) {
        fields.month = (Number(digit) - 1) * 3 + 1
        return undefined
      },
    },
  ],
  ['w', numberReader(ONE_OR_TWO_DIGITS, 'week')],
  ['ww', numberReader(TWO_DIGITS, 'week')],
  ['Z', UTC_OFFSET_READER],
  ['ZZ', UTC_OFFSET_READER],
])

/**
 * The parts of a format, in their order. A number is the length of literal text, such as the dots in "DD.MM.", which is
 * skipped without a comparison.
 */
type CompiledDateFormat = readonly (TokenReader | number)[]

/** The last format is cached, because a chart uses the same one for all its dates. */
let lastFormat: { format: string; compiled: CompiledDateFormat | undefined } | undefined

/** Returns undefined for formats that can't be used for parsing. */
export function compileParseFormat(format: string): CompiledDateFormat | undefined {
  if (lastFormat?.format !== format) lastFormat = { format, compiled: compileFormat(format) }
  return lastFormat.compiled
}

function compileFormat(format: string): CompiledDateFormat | undefined {
  const end = format.lastIndexOf(']') + 1
  // Outside of brackets, an "L" stands for the date format of a region, which isn't supported.
  if (/l/i.test(format.slice(0, end).replace(/\[[^\]]+\]/g, '') + format.slice(end))) return undefined
  const pieces = format.match(FORMAT_PIECE)
  return pieces?.map(
    piece => READER_BY_TOKEN.get(piece) ?? (piece[0] === '[' ? piece.length - 2 : piece.length),
  )
}

/**
 * Returns undefined if the text doesn't follow the format. Larger units that the text lacks, such as the year of
 * "12:30", come from `referenceDate`.
 */
export function parseDateWithFormat(text: string, format: string, referenceDate: Date): Date | undefined {
  if (format === 'x') return new Date(Number(text))
  if (format === 'X') return new Date(Number(text) * 1000)
  const compiled = compileParseFormat(format)
  if (!compiled) return undefined
  const fields: ParsedDateFields = {}
  let rest = text
  let position = 0
  for (const item of compiled) {
    if (typeof item === 'number') position += item
    else {
      const matchedText = item.find(rest, position)
      if (matchedText === undefined || item.store(matchedText, fields) === false) return undefined
      // Remove the text, so that `position` only has to count the literal text of the format.
      rest = rest.replace(matchedText, '')
    }
  }
  return createDate(fields, referenceDate)
}

function createDate(fields: ParsedDateFields, reference: Date): Date | undefined {
  const { year, month, dayGiven, afternoon, minutes = 0, seconds = 0, milliseconds = 0 } = fields
  let { hours = 0, day } = fields
  if (afternoon === true && hours < 12 && fields.hours !== undefined) hours += 12
  if (afternoon === false && hours === 12) hours = 0
  if (!day && !dayGiven) day = year || month ? 1 : reference.getDate()
  let monthIndex = month ? month - 1 : reference.getMonth()
  if (year && !month) monthIndex = 0
  const time = [monthIndex, day!, hours, minutes, seconds, milliseconds] as const
  const fullYear = year || reference.getFullYear()
  if (fields.offset !== undefined) return new Date(Date.UTC(fullYear, ...time) + fields.offset * MINUTE_MS)
  return fields.week ? undefined : new Date(fullYear, ...time)
}
