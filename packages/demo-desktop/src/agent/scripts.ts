// Every script by the words that call it.
import type { Script } from './script.ts'
import { asking } from './scripts/asking.ts'
import { cards } from './scripts/cards.ts'
import { drawing } from './scripts/drawing.ts'
import { operating } from './scripts/operating.ts'
import { pages } from './scripts/pages.ts'
import { talking } from './scripts/talking.ts'
import { trouble } from './scripts/trouble.ts'
import { working } from './scripts/working.ts'

export const scripts: readonly Script[] = [
  ...talking,
  ...drawing,
  ...working,
  ...asking,
  ...cards,
  ...pages,
  ...operating,
  ...trouble,
]

// A word is found at the start of one: "hang" is not asked for by "change".
const calls = scripts.flatMap(script =>
  script.words.map(words => ({ script, length: words.length, found: new RegExp(`(?<![a-z0-9])${words}`) })),
)

/** The first of `talking` answers what nothing else does. */
export function scriptFor(text: string): Script {
  const asked = text.toLowerCase().replaceAll('’', "'")
  const found = calls.filter(call => call.found.test(asked))
  return found.sort((one, other) => other.length - one.length)[0]?.script ?? talking[0]!
}
