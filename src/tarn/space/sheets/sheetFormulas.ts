// Evaluates the formulas of a sheet. There are no error values: a formula that can't be computed has no value, and the
// sheet shows the formula itself.

export const MAX_SHEET_ROWS = 500
export const MAX_SHEET_COLUMNS = 60

/** A cell as the desktop stores it. Any field may be malformed. */
interface SheetCell {
  /** Row and column, counted from 0. */
  r?: unknown
  c?: unknown
  /** The value of the cell. If it is absent or null, the formula in `f` is evaluated. */
  v?: unknown
  f?: unknown
}

export type SheetCellEvaluator = (row: number, column: number) => number | null

/** Maximum number of cell reads for all formulas together. Thousands of totals over a full sheet would take minutes. */
const MAX_CELL_READS = 5_000_000
/**
 * Maximum depth of nested parentheses. Formulas are evaluated recursively, so a deeper one could overflow the stack.
 */
const MAX_NESTING = 60

const REFERENCE = /\$?([A-Za-z]{1,3})\$?([1-9]\d*)/y
const FULL_REFERENCE = /^\$?([A-Za-z]{1,3})\$?([1-9]\d*)$/
const REFERENCE_OR_RANGE = /\$?[A-Za-z]{1,3}\$?[1-9]\d*(?:\s*:\s*\$?[A-Za-z]{1,3}\$?[1-9]\d*)?/g
const NUMBER = /\d+\.?\d*|\.\d+/y
const FUNCTION = /([A-Za-z]+)\s*\(/y
const NUMBER_TEXT = /^-?(?:\d+\.?\d*|\.\d+)$/
/** Matches the currency sign at the start or end of a text, and the minus before it. */
const CURRENCY_SIGN = /^(-?)\s*[$€£¥￥₹₩]\s*|\s?[$€£¥￥₹₩]$/
/**
 * Matches an amount with a currency sign, such as "$1,200", "12,50€", "($5)" or "$3k", but not a label, such as
 * "2024($)" or "$50-100". The text must not contain spaces.
 */
const AMOUNT_TEXT = /^[(+−-]?(?:[$€£¥￥₹₩][(+−-]?[\d.,'’]*\d[kmb]?|[\d.,'’]*\d[kmb]?[$€£¥￥₹₩]\d*)\)?$/i
/** Doesn't match "12,50" and "1.200", which mean different numbers in different countries. */
const AMOUNT_NUMBER = /^-?(?:(?:\d{1,3}(?:,\d{2,3})*,\d{3}|\d+)(?:\.\d\d?)?|0?\.\d+)$/

export interface CellPosition {
  row: number
  column: number
}

/** Returns null for a cell outside the grid. */
export function cellPosition(cell: SheetCell): CellPosition | null {
  return positionInGrid(Math.trunc(numberOr(cell.r, -1)), Math.trunc(numberOr(cell.c, -1)))
}

export function parseA1Ref(cellReference: string): CellPosition | null {
  const [, letters, row] = FULL_REFERENCE.exec(cellReference.trim()) ?? []
  return letters === undefined ? null : positionInGrid(Number(row) - 1, columnIndex(letters))
}

/** Column 1 is "A", and column 27 is "AA". */
export function columnLetters(columnNumber: number): string {
  let letters = ''
  for (let remaining = columnNumber; remaining > 0; remaining = Math.floor((remaining - 1) / 26))
    letters = String.fromCharCode(65 + ((remaining - 1) % 26)) + letters
  return letters
}

export function cellFormula(cell: SheetCell): string | null {
  if (typeof cell.f !== 'string') return null
  const formula = cell.f.trim()
  return formula.startsWith('=') ? formula.slice(1) : null
}

/** Formats a result without the rounding errors of binary fractions, such as 0.30000000000000004. */
export function formatEvaluatedNumber(formulaResult: number): string {
  if (!Number.isFinite(formulaResult)) return ''
  const scaledValue = formulaResult * 1e9
  return String((Number.isFinite(scaledValue) ? Math.round(scaledValue) / 1e9 : formulaResult) || 0)
}

/** Splits at commas that aren't inside parentheses. An empty last argument is dropped. */
export function splitFormulaArgs(formulaArguments: string): string[] {
  const args: string[] = []
  let depth = 0
  let from = 0
  for (let at = 0; at < formulaArguments.length; at++) {
    const char = formulaArguments[at]
    if (char === '(') depth++
    else if (char === ')') depth = Math.max(0, depth - 1)
    else if (char === ',' && depth === 0) {
      args.push(formulaArguments.slice(from, at).trim())
      from = at + 1
    }
  }
  const last = formulaArguments.slice(from).trim()
  return last ? [...args, last] : args
}

/** NaN means "no value" during the evaluation. Every calculation that includes it has no value either. */
const NO_VALUE = Number.NaN

interface CellRange {
  top: number
  left: number
  bottom: number
  right: number
}

/** Statistics of a range whose cells have all been computed. `bottom` is its last row. */
interface RangeTotal {
  bottom: number
  stats: NumberStats
}

/** States of a cell. If a formula is reached again while it is still in progress, it depends on itself. */
const IN_PROGRESS = 1
const DONE = 2
/**
 * The formula, or the format of an amount, isn't supported. A total that includes this cell has no value, because a
 * total without the cell would be wrong.
 */
const UNSUPPORTED = 3

/** A formula that waits for the formulas it refers to. */
interface WaitingFormula {
  cellIndex: number
  formula: string
  ranges: readonly CellRange[]
  rangeIndex: number
  /** Index of the next cell to check in the current range, counted row by row. */
  nextCell: number
}

/**
 * Computes each cell once, when it is first requested. Waiting formulas are stored in a list instead of on the call
 * stack, because a chain of references may go through every cell of the grid.
 */
export function createSheetEvaluator(cells: readonly SheetCell[]): SheetCellEvaluator {
  const table: (SheetCell | undefined)[] = Array(MAX_SHEET_ROWS * MAX_SHEET_COLUMNS).fill(undefined)
  for (const cell of cells) {
    const position = cellPosition(cell)
    if (position) table[position.row * MAX_SHEET_COLUMNS + position.column] = cell
  }
  // A cell has no value until it is computed. A formula that depends on itself therefore reads no value.
  const values = new Float64Array(table.length).fill(NO_VALUE)
  const states = new Uint8Array(table.length)
  /**
   * Statistics of ranges, so that longer ranges can continue from shorter ones: the total of A1:A9 starts with that of
   * A1:A5. Only the longest range is stored for each start and width.
   */
  const totalByRange = new Map<number, RangeTotal>()
  let cellReads = 0

  /** Returns the formula that must be computed before the cell has a value, or null if there is none. */
  function pendingFormula(at: number): string | null {
    if (states[at]) return null
    const cell = table[at]
    const formula = cell && (cell.v ?? null) === null ? cellFormula(cell) : null
    if (formula === null) {
      if (cell) values[at] = parseCellNumber(cell.v)
      const isUnreadAmount =
        Number.isNaN(values[at]) && typeof cell?.v === 'string' && AMOUNT_TEXT.test(cell.v.replace(/\s/g, ''))
      states[at] = isUnreadAmount ? UNSUPPORTED : DONE
    }
    return formula
  }

  function computeCell(start: number): void {
    const waiting: WaitingFormula[] = []
    const startFormula = (at: number, formula: string) => {
      states[at] = IN_PROGRESS
      waiting.push({ cellIndex: at, formula, ranges: rangesIn(formula), rangeIndex: 0, nextCell: 0 })
    }
    const first = pendingFormula(start)
    if (first !== null) startFormula(start, first)
    for (let current = waiting.at(-1); current; current = waiting.at(-1)) {
      if (startNextDependency(current, startFormula)) continue
      waiting.pop()
      const textCell = repeatedText(current.formula)
      if (textCell) {
        // Totals leave out this text, as they leave out the original.
        table[current.cellIndex] = textCell
        states[current.cellIndex] = DONE
        continue
      }
      isUnsupported = cellReads > MAX_CELL_READS
      const value = isUnsupported ? NO_VALUE : new FormulaEvaluator(current.formula, source).evaluate()
      if (Number.isFinite(value) && !isUnsupported) values[current.cellIndex] = value
      // "=B2-C2" has no value if C2 is empty. Totals without this cell would be wrong, unless its result is 0 when
      // empty cells count as 0.
      else if (!isUnsupported && new FormulaEvaluator(current.formula, blanksAsZero).evaluate())
        markUnsupported()
      states[current.cellIndex] = isUnsupported ? UNSUPPORTED : DONE
    }
  }

  /** Starts the next formula that this one depends on. Returns false if there are none left. */
  function startNextDependency(
    formula: WaitingFormula,
    startFormula: (at: number, formula: string) => void,
  ): boolean {
    for (; formula.rangeIndex < formula.ranges.length; formula.rangeIndex++, formula.nextCell = 0) {
      const range = formula.ranges[formula.rangeIndex] as CellRange
      const { top, left, bottom, right } = range
      const width = right - left + 1
      const size = (bottom - top + 1) * width
      const knownTotal = totalByRange.get(rangeKey(range))
      if (knownTotal) formula.nextCell = Math.max(formula.nextCell, (knownTotal.bottom - top + 1) * width)
      while (formula.nextCell < size && cellReads <= MAX_CELL_READS) {
        const offset = formula.nextCell++
        const at = (top + Math.floor(offset / width)) * MAX_SHEET_COLUMNS + left + (offset % width)
        cellReads++
        const needed = pendingFormula(at)
        if (needed === null) continue
        startFormula(at, needed)
        return true
      }
    }
    return false
  }

  /** True if the current formula isn't supported, or if it depends on an unsupported cell. */
  let isUnsupported = false
  const markUnsupported = () => {
    isUnsupported = true
    return NO_VALUE
  }
  const readCell = (at: number) => (states[at] === UNSUPPORTED ? markUnsupported() : (values[at] as number))
  const source: FormulaSource = { readCell, statsOfRange, markUnsupported, emptyResult: NO_VALUE }
  /** True for a text that stands for a number, such as "10%". Texts such as "-" and "n/a" count as empty cells. */
  const hasUnreadNumber = (at: number) =>
    states[at] === DONE && Number.isNaN(values[at]) && /\d|^true$/i.test(String(table[at]?.v ?? ''))
  /** Returns the cell that the formula repeats, as "=A1" does, if that cell contains such a text. */
  const repeatedText = (formula: string) => {
    const position = parseA1Ref(formula)
    const at = position ? position.row * MAX_SHEET_COLUMNS + position.column : -1
    return hasUnreadNumber(at) ? table[at] : undefined
  }
  const blanksAsZero: FormulaSource = {
    ...source,
    // Totals without a formula that calculates with "10%" would be wrong.
    readCell: at => (hasUnreadNumber(at) ? markUnsupported() : readCell(at) || 0),
    emptyResult: 0,
  }

  function statsOfRange(range: CellRange): NumberStats {
    const { top, left, bottom, right } = range
    const knownTotal = totalByRange.get(rangeKey(range))
    const previous =
      knownTotal && knownTotal.bottom <= bottom ? knownTotal : { bottom: top - 1, stats: new NumberStats() }
    if (previous.bottom === bottom) return previous.stats
    cellReads += (bottom - previous.bottom) * (right - left + 1)
    const stats = new NumberStats()
    if (cellReads > MAX_CELL_READS) markUnsupported()
    if (isUnsupported) return stats
    stats.merge(previous.stats)
    let isComplete = true
    for (let row = previous.bottom + 1; row <= bottom; row++)
      for (let column = left; column <= right; column++) {
        const at = row * MAX_SHEET_COLUMNS + column
        isComplete &&= states[at] === DONE
        stats.add(readCell(at))
      }
    if (isComplete && !(knownTotal && knownTotal.bottom > bottom))
      totalByRange.set(rangeKey(range), { bottom, stats })
    return stats
  }

  return (row, column) => {
    if (!positionInGrid(row, column)) return null
    const at = row * MAX_SHEET_COLUMNS + column
    computeCell(at)
    const value = readCell(at)
    return Number.isNaN(value) ? null : value
  }
}

/** The values that a formula can read from its sheet. */
interface FormulaSource {
  readCell: (at: number) => number
  statsOfRange: (range: CellRange) => NumberStats
  /** Call this for anything that isn't supported. The entire formula has no value then. */
  markUnsupported: () => number
  /** Result of a function whose arguments contain no numbers. */
  emptyResult: number
}

/** Parses and evaluates a formula in one pass. All cells that it refers to must have been computed before. */
class FormulaEvaluator {
  private position = 0
  private readonly text: string
  private readonly source: FormulaSource
  private readonly depth: number

  constructor(text: string, source: FormulaSource, depth = 0) {
    this.text = text
    this.source = source
    this.depth = depth
  }

  evaluate(): number {
    if (this.depth > MAX_NESTING) return this.source.markUnsupported()
    const value = this.evaluateSum()
    this.skipBlanks()
    return this.position === this.text.length ? value : this.source.markUnsupported()
  }

  private evaluateSum(): number {
    let sum = this.evaluateProduct()
    for (;;) {
      if (this.consume('+')) sum += this.evaluateProduct()
      else if (this.consume('-')) sum -= this.evaluateProduct()
      else return sum
    }
  }

  private evaluateProduct(): number {
    let product = this.evaluateSigned()
    for (;;) {
      if (this.consume('*')) product *= this.evaluateSigned()
      else if (this.consume('/')) {
        const divisor = this.evaluateSigned()
        product = divisor === 0 ? NO_VALUE : product / divisor
      } else return product
    }
  }

  private evaluateSigned(): number {
    let sign = 1
    for (;;) {
      if (this.consume('-')) sign = -sign
      else if (!this.consume('+')) break
    }
    return sign * this.evaluateOperand()
  }

  private evaluateOperand(): number {
    if (this.consume('(')) return this.evaluateParentheses(content => content.evaluate())
    const [digits] = this.consumeMatch(NUMBER) ?? []
    if (digits !== undefined) return Number(digits)
    const [, name] = this.consumeMatch(FUNCTION) ?? []
    if (name !== undefined)
      return this.evaluateParentheses((_, text) =>
        this.callFunction(name.toUpperCase(), splitFormulaArgs(text)),
      )
    const [, letters = '', row] = this.consumeMatch(REFERENCE) ?? []
    const cell = letters && positionInGrid(Number(row) - 1, columnIndex(letters))
    return cell
      ? this.source.readCell(cell.row * MAX_SHEET_COLUMNS + cell.column)
      : this.source.markUnsupported()
  }

  /** Evaluates the text between the opening parenthesis that was just read and its closing parenthesis. */
  private evaluateParentheses(compute: (content: FormulaEvaluator, text: string) => number): number {
    const from = this.position
    for (let open = 1; this.position < this.text.length; ) {
      const char = this.text[this.position++]
      if (char === '(') open++
      else if (char === ')' && --open === 0) {
        const text = this.text.slice(from, this.position - 1)
        return compute(new FormulaEvaluator(text, this.source, this.depth + 1), text)
      }
    }
    return this.source.markUnsupported()
  }

  private callFunction(name: string, args: readonly string[]): number {
    const compute = FUNCTIONS.get(name)
    if (!compute || this.depth > MAX_NESTING) return this.source.markUnsupported()
    const stats = new NumberStats()
    for (const arg of args) {
      // Functions leave out cells with text, so a single cell is read as a range, too.
      const rangeEnds = parseA1Ref(arg) ? [arg, arg] : arg.split(':')
      if (rangeEnds.length !== 2) {
        if (arg) stats.add(new FormulaEvaluator(arg, this.source, this.depth + 1).evaluate())
        continue
      }
      const range = rangeBetween(rangeEnds[0] as string, rangeEnds[1] as string)
      if (!range) return this.source.markUnsupported()
      stats.merge(this.source.statsOfRange(range))
    }
    return stats.count === 0 ? this.source.emptyResult : compute(stats)
  }

  private consume(char: string): boolean {
    this.skipBlanks()
    if (this.text[this.position] !== char) return false
    this.position++
    return true
  }

  private consumeMatch(pattern: RegExp): RegExpExecArray | null {
    this.skipBlanks()
    pattern.lastIndex = this.position
    const match = pattern.exec(this.text)
    if (match) this.position = pattern.lastIndex
    return match
  }

  private skipBlanks(): void {
    while (this.position < this.text.length && (this.text[this.position] as string).trim() === '')
      this.position++
  }
}

class NumberStats {
  count = 0
  sum = 0
  min = Number.POSITIVE_INFINITY
  max = Number.NEGATIVE_INFINITY

  add(value: number): void {
    if (Number.isNaN(value)) return
    this.count++
    this.sum += value
    if (value < this.min) this.min = value
    if (value > this.max) this.max = value
  }

  merge({ count, sum, min, max }: NumberStats): void {
    this.count += count
    this.sum += sum
    this.min = Math.min(this.min, min)
    this.max = Math.max(this.max, max)
  }
}

const average = ({ sum, count }: NumberStats) => sum / count
const FUNCTIONS = new Map<string, (stats: NumberStats) => number>([
  ['SUM', stats => stats.sum],
  ['AVERAGE', average],
  ['AVG', average],
  ['COUNT', stats => stats.count],
  ['MIN', stats => stats.min],
  ['MAX', stats => stats.max],
])

/**
 * Reads the number in a cell. Without a currency sign, all commas are removed, as in "1,200". Amounts with a currency sign
 * count as numbers, because totals would otherwise leave them out.
 */
function parseCellNumber(value: unknown): number {
  if (typeof value === 'number') return value
  if (typeof value !== 'string') return NO_VALUE
  const text = value.trim()
  const amount = text.replace(CURRENCY_SIGN, '$1')
  const digits = (AMOUNT_NUMBER.test(amount) ? amount : text).replaceAll(',', '')
  return NUMBER_TEXT.test(digits) ? Number(digits) : NO_VALUE
}

function rangesIn(formula: string): CellRange[] {
  return (formula.match(REFERENCE_OR_RANGE) ?? []).flatMap(reference => {
    const [from = '', to = from] = reference.split(':')
    return rangeBetween(from, to) ?? []
  })
}

function rangeBetween(one: string, other: string): CellRange | null {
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

const rangeKey = ({ top, left, right }: CellRange) =>
  (top * MAX_SHEET_COLUMNS + left) * MAX_SHEET_COLUMNS + right

function columnIndex(letters: string): number {
  let column = 0
  for (const letter of letters.toUpperCase()) column = column * 26 + letter.charCodeAt(0) - 64
  return column - 1
}

function positionInGrid(row: number, column: number): CellPosition | null {
  return row >= 0 && row < MAX_SHEET_ROWS && column >= 0 && column < MAX_SHEET_COLUMNS
    ? { row, column }
    : null
}

function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' ? value : fallback
}
