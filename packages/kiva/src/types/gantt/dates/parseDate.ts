// Reads dates in the format of a chart. It is loose: whoever asks writes the date again and compares.
import { isSpaceChar } from '../../../reading/characters.ts'
import { MINUTE_MS, MONTH_NAMES } from './calendar.ts'
import { formatOrdinal } from './formatDate.ts'

interface ParsedDateFields {
  year?: number
  month?: number
  day?: number
  /** The day counts even when it is 0. */
  dayGiven?: true
  hours?: number
  minutes?: number
  seconds?: number
  milliseconds?: number
  /** Minutes from the time that was read to UTC. */
  offset?: number
  afternoon?: boolean
  week?: number
}

interface TokenReader {
  /** The first place at or behind `from` that looks like the token. */
  find(text: string, from: number): string | undefined
  /** False refuses what was found. */
  store(found: string, fields: ParsedDateFields): boolean | undefined
}

const FORMAT_PIECE = /\[[^[]*\]|[-_:/.,()\s]+|A|a|Q|YYYY|YY?|ww?|M{1,4}|Do|DD?|hh?|HH?|mm?|ss?|S{1,3}|z|ZZ?/g

type NumberField = 'year' | 'month' | 'day' | 'hours' | 'minutes' | 'seconds' | 'week' | 'milliseconds'

/** A number that some reader stores under its name, times `factor`. */
function numberReader(pattern: RegExp, name: NumberField, factor = 1): TokenReader {
  return {
    find: (text, from) => pattern.exec(text.slice(from))?.[0],
    store(found, fields) {
      fields[name] = Number(found) * factor
      return undefined
    },
  }
}

function wordReader(store: TokenReader['store']): TokenReader {
  return { find: findWord, store }
}

const WORD_LETTER = /[^-_:/,()\s\d]/g

/** Letters with the digits before them. Scanned from the letters on: digits alone are looked at once. */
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
  wordReader((found, fields) => {
    fields.month = names.indexOf(found) + 1
    return fields.month > 0
  })

const amPmReader = (afternoon: string) =>
  wordReader((found, fields) => {
    fields.afternoon = found === afternoon
    return undefined
  })

const ONE_OR_TWO_DIGITS = /\d\d?/
const TWO_DIGITS = /\d\d/

const ORDINAL_DAY_READER = wordReader((found, fields) => {
  const number = /\d+/.exec(found)
  if (!number) return false
  fields.dayGiven = true
  fields.day = Number(number[0])
  for (let day = 1; day <= 31; day++) if (formatOrdinal(day) === found) fields.day = day
  return true
})

const UTC_OFFSET_READER: TokenReader = {
  find: (text, from) => /[+-]\d\d:?(?:\d\d)?|Z/.exec(text.slice(from))?.[0],
  store(found, fields) {
    const [, sign, hours, minutes] = /([+-])(\d\d):?(\d\d)?/.exec(found) ?? []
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
      store(found, fields) {
        fields.year = Number(found) + (Number(found) > 68 ? 1900 : 2000)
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
      store(found, fields) {
        fields.month = (Number(found) - 1) * 3 + 1
        return undefined
      },
    },
  ],
  ['w', numberReader(ONE_OR_TWO_DIGITS, 'week')],
  ['ww', numberReader(TWO_DIGITS, 'week')],
  ['Z', UTC_OFFSET_READER],
  ['ZZ', UTC_OFFSET_READER],
])

/** Literals are told by their length alone. */
type CompiledFormat = readonly (TokenReader | number)[]

/** A chart reads all its dates with one format. */
let lastFormat: { format: string; compiled: CompiledFormat | undefined } | undefined

/** Nothing for formats that can only be written. */
export function compileParseFormat(format: string): CompiledFormat | undefined {
  if (lastFormat?.format !== format) lastFormat = { format, compiled: compileFormat(format) }
  return lastFormat.compiled
}

function compileFormat(format: string): CompiledFormat | undefined {
  const end = format.lastIndexOf(']') + 1
  if (/l/i.test(format.slice(0, end).replace(/\[[^\]]+\]/g, '') + format.slice(end))) return undefined
  const pieces = format.match(FORMAT_PIECE)
  return pieces?.map(
    piece => READER_BY_TOKEN.get(piece) ?? (piece[0] === '[' ? piece.length - 2 : piece.length),
  )
}

/** Nothing when the text doesn't follow the format. What the format leaves open is taken from `reference`. */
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
      const found = item.find(rest, position)
      if (found === undefined || item.store(found, fields) === false) return undefined
      rest = rest.replace(found, '')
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
