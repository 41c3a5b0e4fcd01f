// Reads the tasks of a journey: what is done, how well it goes, and who does it.
import { lexStatements, type StatementKind, type StatementPattern } from '../../reading/lexStatements.ts'
import { cleanTexts, type OwnTexts, readOwnText } from '../../reading/ownTexts.ts'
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

export interface JourneyModel extends OwnTexts {
  type: 'journey'
  /** In the order of their statements. A name may occur twice. */
  sections: string[]
  tasks: JourneyTask[]
}

/** "STRAY" is what messages call invalid. */
type JourneyToken = 'journey' | 'section' | 'taskName' | 'taskData' | ':' | 'STRAY'

const WORDS: readonly StatementPattern<JourneyToken | 'title'>[] = [
  [/journey(?!\w)/iy, 'journey'],
  [/title[^\S\r\n][^#;\n]+/iy, 'title'],
]
const OTHERS: readonly StatementPattern<JourneyToken>[] = [
  [/section\s[^#:;\n]+/iy, 'section'],
  [/:[^#;\n]+/y, 'taskData'],
  [/:/y, ':'],
  [/;/y, 'STRAY'],
  [/.[^#:;\n]*/sy, 'taskName'],
]

const STATEMENT =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'taskName'"

export function parseJourney(text: string, title?: string): JourneyModel {
  const cursor = new TokenCursor<JourneyToken | StatementKind>(
    'journey',
    text,
    lexStatements(text, WORDS, OTHERS),
    {
      nameOf: kind => (kind === 'STRAY' && 'INVALID') || (kind === '$end' && '1') || kind,
    },
  )
  const texts: OwnTexts = {}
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
    } else if (!cursor.accept('NEWLINE') && !readOwnText(cursor, texts)) cursor.fail(STATEMENT)
  }
  return { type: 'journey', ...cleanTexts(texts, title), sections, tasks }
}

/** Everyone who takes part, in the order of their colours. */
export function journeyActors(tasks: readonly JourneyTask[]): string[] {
  return [...new Set(tasks.flatMap(({ people }) => people))].filter(Boolean).sort()
}
