// Parses user journeys. Each task has a name, a score and a list of people.
import { cleanDiagramTexts, type DiagramTexts, readDiagramText } from '../../reading/diagramTexts.ts'
import {
  lexStatements,
  type StatementTokenKind,
  type StatementTokenPattern,
  textPattern,
} from '../../reading/lexStatements.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'

export interface JourneyTask {
  /** Name of the task. */
  task: string
  /** Any number, or NaN if the text isn't a number. */
  score: number
  /** In the order of the text. May contain duplicates and empty names. */
  people: string[]
  /** Empty for tasks before the first section. */
  section: string
}

export interface JourneyModel extends DiagramTexts {
  type: 'journey'
  /** Names of the sections in the order of the text. A name may occur twice. */
  sections: string[]
  tasks: JourneyTask[]
}

/** In error messages, the token "STRAY" is named "INVALID". */
type JourneyToken = 'journey' | 'section' | 'taskName' | 'taskData' | ':' | 'STRAY'

/** At least one character of a title, the name of a section, or the data of a task. */
const TEXT = `(?=[^#;\\n]|#\\d)${textPattern(';\\n')}`
/** The score of a task after the colon, up to its people or the end of the line. "10:30" is a time. */
const SCORE = String.raw`(?!(?<=\d:)\d\d(?!\d))[^\S\n]*[+-]?\d+(?:\.\d+)?[^\S\n]*(?:[:#\n]|$)`

const KEYWORD_PATTERNS: readonly StatementTokenPattern<JourneyToken | 'title'>[] = [
  [/journey(?!\w)/iy, 'journey'],
  [new RegExp(`title[^\\S\\r\\n]${TEXT}`, 'iy'), 'title'],
]
const OTHER_PATTERNS: readonly StatementTokenPattern<JourneyToken>[] = [
  [new RegExp(`section\\s${TEXT}`, 'iy'), 'section'],
  [new RegExp(`:${TEXT}`, 'iy'), 'taskData'],
  [/:/y, ':'],
  [/;/y, 'STRAY'],
  // A name may contain colons before the one in front of the score.
  [new RegExp(`.${textPattern(':;\\n', `:(?!${SCORE})`)}(?=:${SCORE})`, 'isy'), 'taskName'],
  [new RegExp(`.${textPattern(':;\\n')}`, 'isy'), 'taskName'],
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
        // "#1" after the score is a comment, although it would be part of a name.
        score: Number(score!.replace(/#.*/, '')),
        people: people?.split(',').map(name => name.trim()) ?? [],
        section: sections.at(-1) ?? '',
      })
    } else if (!cursor.accept('NEWLINE') && !readDiagramText(cursor, texts)) cursor.fail(EXPECTED_STATEMENT)
  }
  return { type: 'journey', ...cleanDiagramTexts(texts, title), sections, tasks }
}

/** Returns the names of all people, in the order of their colors. */
export function journeyActors(tasks: readonly JourneyTask[]): string[] {
  return [...new Set(tasks.flatMap(({ people }) => people))].filter(Boolean).sort()
}
