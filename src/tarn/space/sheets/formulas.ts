// What the formulas of a sheet come to. There are no error values: what can't be computed has no value, and the sheet
// then shows the formula itself.

export const MAX_SHEET_ROWS = 500
export const MAX_SHEET_COLUMNS = 60

/** A cell as the desktop stores it. Nothing in it is sure. */
interface SheetCell {
  r?: unknown
  c?: unknown
  /** What stands in it; absent or null when a formula does. */
  v?: unknown
  f?: unknown
}

export type SheetEvaluator = (row: number, column: number) => number | null

/** How often formulas may look at cells, all together: thousands of totals over a whole sheet would take minutes. */
const MOST_LOOKS = 5_000_000
/** Parentheses within each other. A formula is read by functions that call each other. */
const MOST_NESTED = 60

const REFERENCE = /\$?([A-Za-z]{1,3})\$?([1-9]\d*)/y
const WHOLE_REFERENCE = /^\$?([A-Za-z]{1,3})\$?([1-9]\d*)$/
const MENTIONED = /\$?[A-Za-z]{1,3}\$?[1-9]\d*(?:\s*:\s*\$?[A-Za-z]{1,3}\$?[1-9]\d*)?/g
const NUMBER = /\d+\.?\d*|\.\d+/y
const FUNCTION = /([A-Za-z]+)\s*\(/y
const NUMBER_TEXT = /^-?(?:\d+\.?\d*|\.\d+)$/

export interface Place {
  row: number
  column: number
}

/** Outside the grid no cell has a place. */
export function placeOf(cell: SheetCell): Place | null {
  return inGrid(Math.trunc(numberOr(cell.r, -1)), Math.trunc(numberOr(cell.c, -1)))
}

export function parseA1Ref(text: string): Place | null {
  const [, letters, row] = WHOLE_REFERENCE.exec(text.trim()) ?? []
  return letters === undefined ? null : inGrid(Number(row) - 1, columnOf(letters))
}

/** 1 is "A", 27 is "AA". */
export function columnLetters(number: number): string {
  let letters = ''
  for (let left = number; left > 0; left = Math.floor((left - 1) / 26))
    letters = String.fromCharCode(65 + ((left - 1) % 26)) + letters
  return letters
}

export function formulaOf(cell: SheetCell): string | null {
  if (typeof cell.f !== 'string') return null
  const formula = cell.f.trim()
  return formula.startsWith('=') ? formula.slice(1) : null
}

/** What formulas show: without the dust that binary fractions leave. */
export function formatEvaluatedNumber(value: number): string {
  if (!Number.isFinite(value)) return ''
  const scaled = value * 1e9
  return String((Number.isFinite(scaled) ? Math.round(scaled) / 1e9 : value) || 0)
}

/** At a depth of none; an empty last argument is none. */
export function splitFormulaArgs(text: string): string[] {
  const found: string[] = []
  let depth = 0
  let from = 0
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (char === '(') depth++
    else if (char === ')') depth = Math.max(0, depth - 1)
    else if (char === ',' && depth === 0) {
      found.push(text.slice(from, at).trim())
      from = at + 1
    }
  }
  const last = text.slice(from).trim()
  return last ? [...found, last] : found
}

/** NaN stands for "no value" while formulas are computed: whatever it enters has none either. */
const NONE = Number.NaN

interface Area {
  top: number
  left: number
  bottom: number
  right: number
}

/** What an area comes to whose cells all have their values. */
interface Total {
  bottom: number
  numbers: Numbers
}

/** How far a cell is. A formula that has begun and is met again needs itself. */
const BEGUN = 1
const DONE = 2
/** Its formula isn't understood here. A total without it would be a wrong number. */
const UNREAD = 3

/** A formula that waits until the formulas it mentions have their values. */
interface Waiting {
  at: number
  formula: string
  areas: readonly Area[]
  area: number
  /** The next cell of that area to look at, counted row by row. */
  next: number
}

/**
 * Computes a cell when it is asked for, and once. Formulas that wait for others stand in a list, not on the engine's
 * stack: a chain of references may lead through every cell of the grid.
 */
export function createSheetEvaluator(cells: readonly SheetCell[]): SheetEvaluator {
  const table: (SheetCell | undefined)[] = Array(MAX_SHEET_ROWS * MAX_SHEET_COLUMNS).fill(undefined)
  for (const cell of cells) {
    const place = placeOf(cell)
    if (place) table[place.row * MAX_SHEET_COLUMNS + place.column] = cell
  }
  // What is still being computed has no value for those that it needs itself.
  const values = new Float64Array(table.length).fill(NONE)
  const states = new Uint8Array(table.length)
  /** The longest area of each corner and width: another one that is as long, or longer, goes on from there. */
  const totals = new Map<number, Total>()
  let looks = 0

  /** The formula that has to be computed before the cell has a value. */
  function pendingFormula(at: number): string | null {
    if (states[at]) return null
    const cell = table[at]
    const formula = cell && (cell.v ?? null) === null ? formulaOf(cell) : null
    if (formula === null) {
      states[at] = DONE
      if (cell) values[at] = plainNumber(cell.v)
    }
    return formula
  }

  function settle(start: number): void {
    const waiting: Waiting[] = []
    const begin = (at: number, formula: string) => {
      states[at] = BEGUN
      waiting.push({ at, formula, areas: areasIn(formula), area: 0, next: 0 })
    }
    const first = pendingFormula(start)
    if (first !== null) begin(start, first)
    for (let top = waiting.at(-1); top; top = waiting.at(-1)) {
      if (nextPending(top, begin)) continue
      waiting.pop()
      isUnread = looks > MOST_LOOKS
      const value = isUnread ? NONE : new Formula(top.formula, sheet).value()
      if (Number.isFinite(value) && !isUnread) values[top.at] = value
      // "=B2-C2" is B2 where nobody has filled C2. Only what comes to nothing then may be missing from a total.
      else if (!isUnread && new Formula(top.formula, filled).value()) giveUp()
      states[top.at] = isUnread ? UNREAD : DONE
    }
  }

  /** Begins the next formula that this one needs. */
  function nextPending(formula: Waiting, begin: (at: number, formula: string) => void): boolean {
    for (; formula.area < formula.areas.length; formula.area++, formula.next = 0) {
      const area = formula.areas[formula.area] as Area
      const { top, left, bottom, right } = area
      const width = right - left + 1
      const size = (bottom - top + 1) * width
      const known = totals.get(beginningOf(area))
      if (known) formula.next = Math.max(formula.next, (known.bottom - top + 1) * width)
      while (formula.next < size && looks <= MOST_LOOKS) {
        const place = formula.next++
        const at = (top + Math.floor(place / width)) * MAX_SHEET_COLUMNS + left + (place % width)
        looks++
        const needed = pendingFormula(at)
        if (needed === null) continue
        begin(at, needed)
        return true
      }
    }
    return false
  }

  /** True of the formula that is being computed: it can't be understood, or a cell that it needs can't. */
  let isUnread = false
  const giveUp = () => {
    isUnread = true
    return NONE
  }
  const read = (at: number) => (states[at] === UNREAD ? giveUp() : (values[at] as number))
  const sheet: Sheet = { read, numbersIn, giveUp, blank: NONE }
  const filled: Sheet = { ...sheet, read: at => read(at) || 0, blank: 0 }

  function numbersIn(area: Area): Numbers {
    const { top, left, bottom, right } = area
    const known = totals.get(beginningOf(area))
    const before = known && known.bottom <= bottom ? known : { bottom: top - 1, numbers: new Numbers() }
    if (before.bottom === bottom) return before.numbers
    looks += (bottom - before.bottom) * (right - left + 1)
    const numbers = new Numbers()
    if (looks > MOST_LOOKS) giveUp()
    if (isUnread) return numbers
    numbers.join(before.numbers)
    let isDone = true
    for (let row = before.bottom + 1; row <= bottom; row++)
      for (let column = left; column <= right; column++) {
        const at = row * MAX_SHEET_COLUMNS + column
        isDone &&= states[at] === DONE
        numbers.add(read(at))
      }
    if (isDone && !(known && known.bottom > bottom)) totals.set(beginningOf(area), { bottom, numbers })
    return numbers
  }

  return (row, column) => {
    if (!inGrid(row, column)) return null
    const at = row * MAX_SHEET_COLUMNS + column
    settle(at)
    const value = read(at)
    return Number.isNaN(value) ? null : value
  }
}

/** What a formula may ask of its sheet. */
interface Sheet {
  read: (at: number) => number
  numbersIn: (area: Area) => Numbers
  /** For what isn't understood: the whole formula has no value then. */
  giveUp: () => number
  /** What a function comes to that is given no number. */
  blank: number
}

/** Reads a formula and computes it in one go, from cells whose values are known. */
class Formula {
  private at = 0
  private readonly text: string
  private readonly sheet: Sheet
  private readonly depth: number

  constructor(text: string, sheet: Sheet, depth = 0) {
    this.text = text
    this.sheet = sheet
    this.depth = depth
  }

  value(): number {
    if (this.depth > MOST_NESTED) return this.sheet.giveUp()
    const value = this.expression()
    this.skipBlanks()
    return this.at === this.text.length ? value : this.sheet.giveUp()
  }

  private expression(): number {
    let sum = this.term()
    for (;;) {
      if (this.take('+')) sum += this.term()
      else if (this.take('-')) sum -= this.term()
      else return sum
    }
  }

  private term(): number {
    let product = this.factor()
    for (;;) {
      if (this.take('*')) product *= this.factor()
      else if (this.take('/')) {
        const divisor = this.factor()
        product = divisor === 0 ? NONE : product / divisor
      } else return product
    }
  }

  private factor(): number {
    let sign = 1
    for (;;) {
      if (this.take('-')) sign = -sign
      else if (!this.take('+')) break
    }
    return sign * this.operand()
  }

  private operand(): number {
    if (this.take('(')) return this.inner(within => within.value())
    const [digits] = this.match(NUMBER) ?? []
    if (digits !== undefined) return Number(digits)
    const [, name] = this.match(FUNCTION) ?? []
    if (name !== undefined)
      return this.inner((_, text) => this.call(name.toUpperCase(), splitFormulaArgs(text)))
    const [, letters = '', row] = this.match(REFERENCE) ?? []
    const place = letters && inGrid(Number(row) - 1, columnOf(letters))
    return place ? this.sheet.read(place.row * MAX_SHEET_COLUMNS + place.column) : this.sheet.giveUp()
  }

  /** What stands up to the parenthesis that closes the one just read. */
  private inner(compute: (within: Formula, text: string) => number): number {
    const from = this.at
    for (let open = 1; this.at < this.text.length; ) {
      const char = this.text[this.at++]
      if (char === '(') open++
      else if (char === ')' && --open === 0) {
        const text = this.text.slice(from, this.at - 1)
        return compute(new Formula(text, this.sheet, this.depth + 1), text)
      }
    }
    return this.sheet.giveUp()
  }

  private call(name: string, args: readonly string[]): number {
    const compute = FUNCTIONS.get(name)
    if (!compute || this.depth > MOST_NESTED) return this.sheet.giveUp()
    const given = new Numbers()
    for (const arg of args) {
      const sides = arg.split(':')
      if (sides.length !== 2) {
        if (arg) given.add(new Formula(arg, this.sheet, this.depth + 1).value())
        continue
      }
      const area = areaBetween(sides[0] as string, sides[1] as string)
      if (!area) return this.sheet.giveUp()
      given.join(this.sheet.numbersIn(area))
    }
    return given.count === 0 ? this.sheet.blank : compute(given)
  }

  private take(char: string): boolean {
    this.skipBlanks()
    if (this.text[this.at] !== char) return false
    this.at++
    return true
  }

  private match(pattern: RegExp): RegExpExecArray | null {
    this.skipBlanks()
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)
    if (found) this.at = pattern.lastIndex
    return found
  }

  private skipBlanks(): void {
    while (this.at < this.text.length && (this.text[this.at] as string).trim() === '') this.at++
  }
}

class Numbers {
  count = 0
  sum = 0
  least = Number.POSITIVE_INFINITY
  most = Number.NEGATIVE_INFINITY

  add(value: number): void {
    if (Number.isNaN(value)) return
    this.count++
    this.sum += value
    if (value < this.least) this.least = value
    if (value > this.most) this.most = value
  }

  join({ count, sum, least, most }: Numbers): void {
    this.count += count
    this.sum += sum
    this.least = Math.min(this.least, least)
    this.most = Math.max(this.most, most)
  }
}

const average = ({ sum, count }: Numbers) => sum / count
const FUNCTIONS = new Map<string, (given: Numbers) => number>([
  ['SUM', given => given.sum],
  ['AVERAGE', average],
  ['AVG', average],
  ['COUNT', given => given.count],
  ['MIN', given => given.least],
  ['MAX', given => given.most],
])

/** Commas are dropped wherever they stand; none is a decimal point. */
function plainNumber(value: unknown): number {
  if (typeof value === 'number') return value
  if (typeof value !== 'string') return NONE
  const digits = value.trim().replaceAll(',', '')
  return NUMBER_TEXT.test(digits) ? Number(digits) : NONE
}

function areasIn(formula: string): Area[] {
  return (formula.match(MENTIONED) ?? []).flatMap(mentioned => {
    const [from = '', to = from] = mentioned.split(':')
    return areaBetween(from, to) ?? []
  })
}

function areaBetween(one: string, other: string): Area | null {
  const a = parseA1Ref(one)
  const b = parseA1Ref(other)
  if (!a || !b) return null
  return {
    top: Math.min(a.row, b.row),
    left: Math.min(a.column, b.column),
    bottom: Math.max(a.row, b.row),
    right: Math.max(a.column, b.column),
  }
}

const beginningOf = ({ top, left, right }: Area) =>
  (top * MAX_SHEET_COLUMNS + left) * MAX_SHEET_COLUMNS + right

function columnOf(letters: string): number {
  let column = 0
  for (const letter of letters.toUpperCase()) column = column * 26 + letter.charCodeAt(0) - 64
  return column - 1
}

function inGrid(row: number, column: number): Place | null {
  return row >= 0 && row < MAX_SHEET_ROWS && column >= 0 && column < MAX_SHEET_COLUMNS
    ? { row, column }
    : null
}

function numberOr(value: unknown, instead: number): number {
  return typeof value === 'number' ? value : instead
}
