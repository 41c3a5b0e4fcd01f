// Every script by the words that call it.
import type { Script } from './script.ts'
import { asking } from './scripts/asking.ts'
import { cards } from './scripts/cards.ts'
import { talking } from './scripts/talking.ts'
import { trouble } from './scripts/trouble.ts'
import { working } from './scripts/working.ts'

export const scripts: readonly Script[] = [...talking, ...working, ...asking, ...cards, ...trouble]

/** The first of `talking` answers what nothing else does. */
export function scriptFor(text: string): Script {
  const asked = text.toLowerCase().replaceAll('’', "'")
  let best = talking[0]!
  let length = 0
  for (const script of scripts) {
    for (const words of script.words) {
      if (words.length > length && asked.includes(words)) {
        best = script
        length = words.length
      }
    }
  }
  return best
}
