// Parses timelines: periods, their events, and the sections that contain them.
import { KivaError } from '../../contract/diagramError.ts'
import { cleanDiagramTexts, type DiagramTexts, readDiagramText } from '../../reading/diagramTexts.ts'
import {
  lexStatements,
  type StatementTokenKind,
  type StatementTokenPattern,
  textPattern,
} from '../../reading/lexStatements.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'

export interface TimelinePeriod {
  text: string
  events: string[]
  /** Name and index of the section that contains the period. Before the first section, they are empty and -1. */
  section: string
  sectionIndex: number
}

export interface TimelineModel extends DiagramTexts {
  type: 'timeline'
  direction: 'LR' | 'TD'
  /** Several sections may have the same name. */
  sections: string[]
  periods: TimelinePeriod[]
}

/** "STRAY" is a colon without an event. Error messages call it "INVALID". */
type TimelineToken = 'timeline' | 'timeline_lr' | 'timeline_td' | 'section' | 'period' | 'event' | 'STRAY'

const KEYWORD_PATTERNS: readonly StatementTokenPattern<TimelineToken | 'title'>[] = [
  [/timeline[ \t]+lr(?!\w)/iy, 'timeline_lr'],
  [/timeline[ \t]+td(?!\w)/iy, 'timeline_td'],
  [/timeline(?!\w)/iy, 'timeline'],
  [/title[^\S\r\n][^\n]*/iy, 'title'],
]
const OTHER_PATTERNS: readonly StatementTokenPattern<TimelineToken>[] = [
  [/section\s[^\n]+/iy, 'section'],
  // An event ends where the next one on the same line starts.
  [/:\s(?!:\s)[^\n]+?(?=\n|:\s|$)/y, 'event'],
  [/:/y, 'STRAY'],
  // A period can be a time, such as "10:30".
  [new RegExp(`.${textPattern(':\\n', '(?<=\\d):(?=\\d)')}`, 'isy'), 'period'],
]

const EXPECTED_HEADER = "'timeline', 'timeline_lr', 'timeline_td'"
const EXPECTED_STATEMENT =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'period', 'event'"

export function parseTimeline(text: string, title?: string): TimelineModel {
  const cursor = new TokenCursor<TimelineToken | StatementTokenKind>(
    'timeline',
    text,
    lexStatements(text, KEYWORD_PATTERNS, OTHER_PATTERNS),
    {
      nameOf: kind => (kind === 'STRAY' && 'INVALID') || (kind === '$end' && '1') || kind,
    },
  )
  const texts: DiagramTexts = {}
  const sections: string[] = []
  const periods: TimelinePeriod[] = []
  const direction = cursor.kind === 'timeline_td' ? 'TD' : 'LR'
  if (!cursor.accept('timeline') && !cursor.accept('timeline_lr'))
    cursor.expect('timeline_td', EXPECTED_HEADER)
  while (!cursor.accept('EOF')) {
    const { kind } = cursor
    if (kind === 'section') sections.push(cursor.take().slice('section '.length))
    else if (kind === 'period')
      periods.push({
        text: cursor.take(),
        events: [],
        section: sections.at(-1) ?? '',
        sectionIndex: sections.length - 1,
      })
    else if (kind === 'event') {
      const period = periods.at(-1)
      if (!period)
        throw new KivaError('An event needs a time period before it.', 'semantic', { type: 'timeline' })
      period.events.push(cursor.take().slice(2))
    } else if (!cursor.accept('NEWLINE') && !readDiagramText(cursor, texts)) cursor.fail(EXPECTED_STATEMENT)
  }
  return { type: 'timeline', direction, ...cleanDiagramTexts(texts, title), sections, periods }
}
