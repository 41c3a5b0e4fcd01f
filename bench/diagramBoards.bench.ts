// Boards, trees and similar diagrams, with unusual texts that nobody writes by hand but an agent could send. A text
// that is twice as long may take at most 2.3 times as long.

import { parseIgnoringErrors } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

const SHORT = 20_000

const TEXTS: Record<string, readonly string[]> = {
  mindmap: [' a\n', '  [b]\n', ' ', '\n \n', '::icon(', '(', 'a (b) ', 'a (b', '"`', '%%'],
  kanban: [' a\n', 'a@{x: 1}\n', ' ', 'word', '@{"', '::icon('],
  ishikawa: [' a\n', ' ', '\n \n', '%%', 'word'],
  'wardley-beta': ['A -> B\n', 'A B ', ' ', "+'", '"', 'A -', 'accDescr {', '1'],
  'cynefin-beta': ['clear "a"\n', ' ', '"', 'clear --> complex\n', 'accDescr {'],
  eventmodeling: ['rf 1 ui A ', ' ', '{', '/*', 'title ', 'note 1 {\na\n}\n', '{\n', 'entity a.b\n'],
  'railroad-beta a =': ['optional(', 'terminal("a");a=', 'sequence(terminal("a"),', '/*', '"', 'title '],
  'railroad-ebnf-beta a =': ['b? c? ', 'b;a=', '(', 'b - [', 'b ? ', '(*', 'accDescr {', "'\\"],
  'railroad-abnf-beta a =': ['2*3b ', 'b;  \na=', '[', '1', '"', '%x1-'],
  'railroad-peg-beta a <-': ['!b+ ', 'b;a<-', '!(', '#', '. '],
  'treeView-beta': [' a\n', ' ', 'a :::', '├── a\n', '"', 'a    '],
}

for (const [header, pieces] of Object.entries(TEXTS)) {
  const start = header.startsWith('railroad') ? header : `${header}\nr\n`
  const texts = (length: number) => pieces.map(piece => `${start}${piece.repeat(length / piece.length)}`)
  const [short, long] = [texts(SHORT), texts(2 * SHORT)]
  compareSpeed(
    `reading ${header}: 40,000 characters against twice 20,000`,
    () => {
      for (let i = 0; i < 2; i++) short.forEach(parseIgnoringErrors)
    },
    () => long.forEach(parseIgnoringErrors),
    { maxRatio: 1.15 },
  )
}
