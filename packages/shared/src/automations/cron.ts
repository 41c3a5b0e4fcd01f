// Five-field cron expressions: minute, hour, day of the month, month, weekday.

export type CronFieldName = 'minute' | 'hour' | 'dayOfMonth' | 'month' | 'dayOfWeek'

export interface CronField {
  /** The allowed values in ascending order, never empty. Sunday is 0. */
  values: ReadonlySet<number>
  /** Whether one item of the field is a plain star, as in "*,5". */
  wildcard: boolean
}

export type ParsedCron = Readonly<Record<CronFieldName, CronField>>

export type CronProblem =
  { kind: 'too-long' } | { kind: 'fields' } | { kind: 'range' | 'step'; field: CronFieldName }

type CronParseResult =
  { ok: true; cron: ParsedCron; expression: string } | { ok: false; problem: CronProblem }

/** Maximum length of an expression, counted after repeated spaces have been removed. */
export const CRON_MAX_LENGTH = 120

export const CRON_FIELDS: Readonly<Record<CronFieldName, { min: number; max: number }>> = {
  minute: { min: 0, max: 59 },
  hour: { min: 0, max: 23 },
  dayOfMonth: { min: 1, max: 31 },
  month: { min: 1, max: 12 },
  // Sunday is both 0 and 7, so that "5-7" is a valid range, from Friday to Sunday.
  dayOfWeek: { min: 0, max: 7 },
}
const FIELD_NAMES = Object.keys(CRON_FIELDS) as CronFieldName[]

const WEEKDAY_NAMES = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
const DIGITS = /^\d+$/

export const foldCron = (cronWithAnySpacing: string): string => cronWithAnySpacing.trim().replace(/\s+/g, ' ')

export function readCron(cronExpression: string): CronParseResult {
  const expression = foldCron(cronExpression)
  if (expression.length > CRON_MAX_LENGTH) return { ok: false, problem: { kind: 'too-long' } }
  const fields = expression.split(' ')
  if (fields.length !== FIELD_NAMES.length) return { ok: false, problem: { kind: 'fields' } }
  const cron: Partial<Record<CronFieldName, CronField>> = {}
  for (const [index, field] of FIELD_NAMES.entries()) {
    const parsed = parseField(fields[index]!, field)
    if (typeof parsed === 'string') return { ok: false, problem: { kind: parsed, field } }
    cron[field] = parsed
  }
  return { ok: true, cron: cron as ParsedCron, expression }
}

function parseField(text: string, name: CronFieldName): CronField | 'range' | 'step' {
  const { min, max } = CRON_FIELDS[name]
  const allowed: number[] = []
  let wildcard = false
  for (const item of text.split(',')) {
    if (!item) return 'range'
    const [base = '', stepText, ...more] = item.split('/')
    const step = stepText === undefined ? 1 : DIGITS.test(stepText) ? Number(stepText) : 0
    if (more.length || step < 1) return 'step'
    if (item === '*') wildcard = true
    const bounds = base === '*' ? [min, max] : base.split('-').map(bound => parseCronValue(bound, name))
    const [low = Number.NaN, high = low] = bounds
    // `parseCronValue` returns NaN for invalid text. The comparisons are written so that NaN is rejected, too.
    if (bounds.length > 2 || !(low >= min && high <= max && low <= high)) return 'range'
    for (let value = low; value <= high; value += step) allowed.push(name === 'dayOfWeek' ? value % 7 : value)
  }
  return { values: new Set(allowed.sort((a, b) => a - b)), wildcard }
}

function parseCronValue(text: string, name: CronFieldName): number {
  if (DIGITS.test(text)) return Number(text)
  const day = name === 'dayOfWeek' ? WEEKDAY_NAMES.indexOf(text.toLowerCase()) : -1
  return day < 0 ? Number.NaN : day
}
