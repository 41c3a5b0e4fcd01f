// Reads periods, the events of each, and the sections that they belong to.
import { KivaError } from '../../contract/error.ts'
import { lexStatements, type StatementKind, type StatementPattern } from '../../reading/lexStatements.ts'
import { cleanTexts, type OwnTexts, readOwnText } from '../../reading/ownTexts.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'

export interface TimelinePeriod {
  text: string
  events: string[]
  /** The name of its section, empty before the first one, and its place, -1 there. */
  section: string
  sectionIndex: number
}

export interface TimelineModel extends OwnTexts {
  type: 'timeline'
  direction: 'LR' | 'TD'
  /** A name may occur twice, as two sections. */
  sections: string[]
  periods: TimelinePeriod[]
}

/** "STRAY" is what messages call invalid: a colon without an event. */
type TimelineToken = 'timeline' | 'timeline_lr' | 'timeline_td' | 'section' | 'period' | 'event' | 'STRAY'

const WORDS: readonly StatementPattern<TimelineToken | 'title'>[] = [
  [/timeline[ \t]+lr(?!\w)/iy, 'timeline_lr'],
  [/timeline[ \t]+td(?!\w)/iy, 'timeline_td'],
  [/timeline(?!\w)/iy, 'timeline'],
  [/title[^\S\r\n][^\n]*/iy, 'title'],
]
const OTHERS: readonly StatementPattern<TimelineToken>[] = [
  [/section\s[^:\n]+/iy, 'section'],
  // Up to the next event of the line.
  [/:\s(?!:\s)[^\n]+?(?=\n|:\s|$)/y, 'event'],
  [/:/y, 'STRAY'],
  [/.[^#:\n]*/sy, 'period'],
]

const HEADER = "'timeline', 'timeline_lr', 'timeline_td'"
const STATEMENT =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'period', 'event'"

export function parseTimeline(text: string, title?: string): TimelineModel {
  const cursor = new TokenCursor<TimelineToken | StatementKind>(
    'timeline',
    text,
    lexStatements(text, WORDS, OTHERS),
    {
      nameOf: kind => (kind === 'STRAY' && 'INVALID') || (kind === '$end' && '1') || kind,
    },
  )
  const texts: OwnTexts = {}
  const sections: string[] = []
  const periods: TimelinePeriod[] = []
  const direction = cursor.kind === 'timeline_td' ? 'TD' : 'LR'
  if (!cursor.accept('timeline') && !cursor.accept('timeline_lr')) cursor.expect('timeline_td', HEADER)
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
    } else if (!cursor.accept('NEWLINE') && !readOwnText(cursor, texts)) cursor.fail(STATEMENT)
  }
  return { type: 'timeline', direction, ...cleanTexts(texts, title), sections, periods }
}
