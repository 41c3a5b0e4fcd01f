// Parses radar charts. Axes, curves and options may be in any order.

import { createNumberScanner } from '../../reading/createNumberScanner.ts'
import { HIDDEN_TOKENS, readStatements, skipLineBreaks } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken,
  keywordToken,
  NEWLINE,
  STRING,
  unquoteString,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, type TokenEndFinder, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { buildRadarModel, type ParsedRadarCurve, type RadarModel, type RadarOptions } from './radarModel.ts'

/**
 * Hyphens are only allowed inside a name: "b-2" is one name, but of "a-" only the "a" matches.
 */
const ID: TokenDef = { name: 'ID', pattern: /\w(?:[-\w]*\w)?/ }
/** Matches the rest of a longer word, such as the "s" of "circles". Such a word is a name, not the keyword "circle". */
const REST_OF_WORD = /[-\w]*\w/

/** The keyword of an option. A longer word that starts with the keyword is a name. */
const optionToken = (word: string): TokenDef => ({ name: word, pattern: word, longer: [ID] })

/**
 * Creates the token for the value of an option, which is one of two words. As part of a longer word, the value is only
 * recognized directly after its option (`optionKind`).
 */
function valueToken(name: string, words: readonly [string, string], optionKind: number): TokenDef {
  // The sticky flag makes the test apply exactly at `lastIndex`. The expression keeps that
  // position between calls, so it has to be set before each test.
  const restOfWord = new RegExp(REST_OF_WORD.source, 'y')
  // In "graticule circles", the value ends after "circle" and the "s" is left over. In "axis
  // circles", the result is -1, so that the whole word can become a name. The single word "circle"
  // is a value in both places.
  const match: TokenEndFinder = (text, position, previous) => {
    const word = words.find(each => text.startsWith(each, position))
    if (word === undefined) return -1
    restOfWord.lastIndex = position + word.length
    return previous === optionKind || !restOfWord.test(text) ? position + word.length : -1
  }
  // The possible first characters of the value, such as "cp" for "circle" and "polygon".
  return { name, match, first: words[0][0]! + words[1][0]! }
}

/**
 * Token kinds are positions in `RADAR_TOKENS`, so these two lines must match the order of its
 * first 17 entries. Inserting or moving an entry there shifts the numbers. The kinds of later
 * tokens are looked up by name in `parseRadar`.
 */
const [RADAR_COLON, RADAR, SHOW_LEGEND, GRATICULE, CURVE, TICKS, AXIS, MAX, MIN] = [0, 1, 2, 3, 4, 5, 6, 7, 8]
const [COLON, COMMA, OPEN_LABEL, CLOSE_LABEL, OPEN, CLOSE, SHAPE, BOOLEAN] = [9, 10, 11, 12, 13, 14, 15, 16]

const RADAR_TOKENS: readonly TokenDef[] = [
  { name: 'radar-beta:', pattern: 'radar-beta:' },
  { ...keywordToken('radar-beta'), longer: [ID] },
  ...['showLegend', 'graticule', 'curve', 'ticks', 'axis', 'max', 'min'].map(optionToken),
  ...[':', ',', '[', ']', '{', '}'].map((sign): TokenDef => ({ name: sign, pattern: sign })),
  valueToken('GRATICULE', ['circle', 'polygon'], GRATICULE),
  valueToken('BOOLEAN', ['true', 'false'], SHOW_LEGEND),
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(REST_OF_WORD),
  { name: 'NUMBER', scanner: () => createNumberScanner({ zeroBeforePoint: true }), first: '0123456789' },
  STRING,
  ID,
  NEWLINE,
  ...HIDDEN_TOKENS,
]

/**
 * Collects axes, curves and options first and combines them only at the end, in `buildRadarModel`.
 * That is why a curve can refer to an axis that is declared after it.
 */
export function parseRadar(text: string, frontMatterTitle?: string): RadarModel {
  const parser = new TokenParser(tokenize(text, RADAR_TOKENS, 'radar'), RADAR_TOKENS, 'radar')
  const [numberKind, stringKind, idKind] = ['NUMBER', 'STRING', 'ID'].map(name => parser.kindOf(name)) as [
    number,
    number,
    number,
  ]
  const axes: RadarModel['axes'] = []
  const curves: ParsedRadarCurve[] = []
  // Contains only what the text sets, so that the defaults in `buildRadarModel` apply to the rest.
  // If an option is repeated, the last value wins.
  const options: Partial<RadarOptions> = {}

  // Without a label in brackets, the name is also the label.
  const readNameAndLabel = () => {
    const name = parser.expect(idKind)
    if (!parser.accept(OPEN_LABEL)) return { name, label: name }
    const label = unquoteString(parser.expect(stringKind))
    parser.expect(CLOSE_LABEL)
    return { name, label }
  }
  // Reads the values between braces. Line breaks are accepted after the opening brace, after a
  // comma and before the closing brace, but not between an axis name and its value or before a
  // comma.
  const readEntries = () => {
    const entries: ParsedRadarCurve['entries'] = []
    parser.expect(OPEN)
    skipLineBreaks(parser)
    // The first entry decides for the whole list whether axis names are required. So "{1, a: 2}"
    // fails at "a", where a number is expected. The line breaks have to be skipped before this
    // check.
    const hasAxisNames = parser.kind === idKind
    if (!hasAxisNames && parser.kind !== numberKind) parser.fail('a number or an axis name')
    do {
      skipLineBreaks(parser)
      const axis = hasAxisNames ? { axis: parser.expect(idKind) } : {}
      if (hasAxisNames) parser.accept(COLON)
      entries.push({ ...axis, value: Number(parser.expect(numberKind)) })
    } while (parser.accept(COMMA))
    skipLineBreaks(parser)
    parser.expect(CLOSE)
    return entries
  }
  // Returns false without taking a token if there is no option, so the caller can decide whether
  // that is an error. The kind is stored first because `parser.kind` changes as soon as the
  // keyword is taken.
  const readOption = () => {
    const { kind } = parser
    if (kind === SHOW_LEGEND || kind === GRATICULE) parser.take()
    if (kind === SHOW_LEGEND) options.showLegend = parser.expect(BOOLEAN) === 'true'
    else if (kind === GRATICULE) options.graticule = parser.expect(SHAPE) as RadarOptions['graticule']
    else if (kind === TICKS || kind === MAX || kind === MIN) {
      // The text of the token is also the name of the property.
      const name = parser.take() as 'ticks' | 'max' | 'min'
      options[name] = Number(parser.expect(numberKind))
    } else return false
    return true
  }
  // One keyword can introduce several axes or curves, separated by commas. False means that no
  // statement begins here.
  const readStatement = () => {
    if (parser.accept(AXIS)) {
      do axes.push(readNameAndLabel())
      while (parser.accept(COMMA))
    } else if (parser.accept(CURVE)) {
      do curves.push({ ...readNameAndLabel(), entries: readEntries() })
      while (parser.accept(COMMA))
    } else {
      if (!readOption()) return false
      // After a comma, only another option may follow: "ticks 4, axis a" is an error, although
      // "ticks 4 axis a" is not.
      while (parser.accept(COMMA)) if (!readOption()) parser.fail('an option')
    }
    return 'open'
  }

  skipLineBreaks(parser)
  // "radar-beta:" is a token of its own. Otherwise, the colon is optional and may be separated
  // from the keyword.
  if (!parser.accept(RADAR_COLON)) {
    parser.expect(RADAR)
    parser.accept(COLON)
  }
  const expected = 'an axis, a curve, an option, a title, or a line break'
  const texts = readStatements(parser, readStatement, expected, frontMatterTitle)
  return buildRadarModel(texts, axes, curves, options)
}
