// Parses the statements of a chart.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { tokenizeXyChart, type XyChartToken } from './lexXyChart.ts'
import { type LabeledChartValue, XyChartModel } from './xyChartModel.ts'

/**
 * A quoted string (`STR`) isn't in this set, because `readText` returns it whole instead of
 * joining it with its neighbors.
 */
const TEXT_TOKENS = new Set<XyChartToken>([
  ...(['ALPHA', 'NUM', 'AMP', 'PLUS', 'EQUALS', 'MULT', 'DOT', 'BRKT', 'MINUS', 'UNDERSCORE'] as const),
])

const EXPECTED_STATEMENT =
  "'title', 'X_AXIS', 'Y_AXIS', 'LINE', 'BAR', 'acc_title', 'acc_descr', 'acc_descr_multiline_value'"

export function parseXyChart(text: string, frontMatterTitle?: string): XyChartModel {
  const tokens = new TokenCursor<XyChartToken>('xychart', text, tokenizeXyChart(text))
  const model = new XyChartModel(frontMatterTitle)
  skipSeparators(tokens)
  // An orientation is only accepted directly after the keyword. On a line of its own it reaches
  // `readStatement`, which rejects it.
  while (tokens.accept('XYCHART')) {
    if (tokens.kind === 'CHART_ORIENTATION') model.setOrientation(tokens.take())
    skipSeparators(tokens)
  }
  while (tokens.kind !== '$end') {
    // Statements change the model in the order of the text, so a plot above the `x-axis` line is
    // paired with the axis as it is at that moment.
    readStatement(tokens, model)
    skipSeparators(tokens)
  }
  return model
}

type Cursor = TokenCursor<XyChartToken>

function skipSeparators(tokens: Cursor): void {
  // `EOF` is skipped like a line break. The loop over the statements stops at `$end` instead.
  while (tokens.accept('NEWLINE') || tokens.accept('SEMI') || tokens.accept('EOF'));
}

function readStatement(tokens: Cursor, model: XyChartModel): void {
  const { kind } = tokens
  if (kind === 'title') {
    tokens.take()
    model.setDiagramTitle(readText(tokens).trim())
  } else if (kind === 'acc_title') {
    tokens.take()
    model.setAccTitle(tokens.expect('acc_title_value').trim())
  } else if (kind === 'acc_descr') {
    tokens.take()
    model.setAccDescription(tokens.expect('acc_descr_value').trim())
  } else if (kind === 'acc_descr_multiline_value') model.setAccDescription(tokens.take().trim())
  else if (kind === 'X_AXIS' || kind === 'Y_AXIS') readAxis(tokens, model, kind === 'X_AXIS')
  else if (kind === 'LINE' || kind === 'BAR') readPlot(tokens, model, kind === 'LINE')
  else tokens.fail(EXPECTED_STATEMENT)
}

const isAtText = ({ kind }: Cursor) => kind === 'STR' || TEXT_TOKENS.has(kind)

/** Reads a string, or a sequence of words and symbols. Any white space between them becomes a single space. */
function readText(tokens: Cursor): string {
  if (!isAtText(tokens)) tokens.fail("'STR', 'ALPHA', 'NUM'")
  if (tokens.kind === 'STR') return tokens.take()
  let text = ''
  let end = tokens.tokenStart
  while (TEXT_TOKENS.has(tokens.kind)) {
    // A gap in the source becomes one space, and tokens that touch are joined: `R&D 2024` stays as
    // it is, although `R`, `&` and `D` are separate tokens.
    if (tokens.tokenStart > end) text += ' '
    // Has to be calculated before `take()`, which moves on to the next token.
    end = tokens.tokenStart + tokens.tokenText.length
    text += tokens.take()
  }
  return text
}

/** Reads items that are separated by commas, including the brackets around them. */
function readList<T>(tokens: Cursor, readItem: () => T): T[] {
  tokens.expect('SQUARE_BRACES_START')
  const items: T[] = []
  // At least one item is required, so `[]` fails in `readItem`, as does a comma right before the
  // closing bracket.
  do items.push(readItem())
  while (tokens.accept('COMMA'))
  tokens.expect('SQUARE_BRACES_END')
  return items
}

function readAxis(tokens: Cursor, model: XyChartModel, isX: boolean): void {
  tokens.take()
  const title = isAtText(tokens) ? readText(tokens) : undefined
  if (isX && tokens.kind === 'SQUARE_BRACES_START')
    model.setXAxisBand(readList(tokens, () => readText(tokens)))
  else if (title === undefined || tokens.kind === 'NUMBER_WITH_DECIMAL') {
    // An axis needs a title, a range or both. Without a title, anything but a number fails here,
    // including brackets after `y-axis`.
    const min = Number(tokens.expect('NUMBER_WITH_DECIMAL'))
    tokens.expect('ARROW_DELIMITER')
    const max = Number(tokens.expect('NUMBER_WITH_DECIMAL'))
    if (isX) model.setXAxisRangeData(min, max)
    else model.setYAxisRangeData(min, max)
  }
  // An axis statement without a title clears the title of an earlier statement.
  if (isX) model.setXAxisTitle(title ?? '')
  else model.setYAxisTitle(title ?? '')
}

function readPlot(tokens: Cursor, model: XyChartModel, isLine: boolean): void {
  tokens.take()
  const title = tokens.kind === 'SQUARE_BRACES_START' ? '' : readText(tokens)
  const points = readList(tokens, (): LabeledChartValue => {
    const value = Number(tokens.expect('NUMBER_WITH_DECIMAL'))
    // The label belongs to the number before it, so it has to be read before the comma.
    return { value, label: tokens.kind === 'STR' ? tokens.take() : '' }
  })
  if (isLine) model.setLineData(title, points)
  else model.setBarData(title, points)
}
