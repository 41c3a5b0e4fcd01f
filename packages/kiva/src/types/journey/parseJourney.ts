// Reads the tasks of a journey: what is done, how well it goes, and who does it.

import { cleanDiagramTexts, type DiagramTexts, readDiagramText } from '../../reading/diagramTexts.ts'
import {
  lexStatements,
  type StatementTokenKind,
  type StatementTokenPattern,
} from '../../reading/lexStatements.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'

export interface JourneyTask {
  task: string
  /** Whatever number the text gives, NaN when it gives none. */
  score: number
  /** In written order. Repeats and empty names count. */
  people: string[]
  /** Empty before the first one. */
  section: string
}

export interface JourneyModel extends DiagramTexts {
  type: 'journey'
  /** In the order of their statements. A name may occur twice. */
  sections: string[]
  tasks: JourneyTask[]
}

/** "STRAY" is what messages call invalid. */
type JourneyToken = 'journey' | 'section' | 'taskName' | 'taskData' | ':' | 'STRAY'

const KEYWORD_PATTERNS: readonly StatementTokenPattern<JourneyToken | 'title'>[] = [
  [/journey(?!\w)/iy, 'journey'],
  [/title[^\S\r\n][^#;\n]+/iy, 'title'],
]
const OTHER_PATTERNS: readonly StatementTokenPattern<JourneyToken>[] = [
  [/section\s[^#:;\n]+/iy, 'section'],
  [/:[^#;\n]+/y, 'taskData'],
  [/:/y, ':'],
  [/;/y, 'STRAY'],
  [/.[^#:;\n]*/sy, 'taskName'],
]

const EXPECTED_STATEMENT =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'taskName'"

export function parseJourney(text: string, title?: string): JourneyModel {
  const cursor = new TokenCursor<JourneyToken | StatementTokenKind>(
    'journey',
    text,
    lexStatements(text, KEYWORD_PATTERNS, OTHER_PATTERNS),
    {
      nameOf: kind => (kind === 'STRAY' && 'INVALID') || (kind === '$end' && '1') || kind,
    },
  )
  const texts: DiagramTexts = {}
  const sections: string[] = []
  const tasks: JourneyTask[] = []
  cursor.expect('journey')
  while (!cursor.accept('EOF')) {
    const { kind } = cursor
    if (kind === 'section') sections.push(cursor.take().slice('section '.length))
    else if (kind === 'taskName') {
      const task = cursor.take()
      const [score, people] = cursor.expect('taskData').slice(1).split(':')
      tasks.push({
        task,
        score: Number(score),
        people: people?.split(',').map(name => name.trim()) ?? [],
        section: sections.at(-1) ?? '',
      })
    } else if (!cursor.accept('NEWLINE') && !readDiagramText(cursor, texts)) cursor.fail(EXPECTED_STATEMENT)
  }
  return { type: 'journey', ...cleanDiagramTexts(texts, title), sections, tasks }
}

/** Everyone who takes part, in the order of their colours. */
export function journeyActors(tasks: readonly JourneyTask[]): string[] {
  return [...new Set(tasks.flatMap(({ people }) => people))].filter(Boolean).sort()
}
