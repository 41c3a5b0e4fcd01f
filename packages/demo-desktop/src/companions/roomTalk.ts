// What Tarnbots say in a room. Whoever is asked for something that a script shows does that; otherwise they take up
// what was said, and hand it on to each other.
import type { Script } from '../agent/script.ts'
import { scriptFor } from '../agent/scripts.ts'

export interface Cue {
  text: string
  /** The Tarnbot that said it; null for the user. */
  sender: string | null
  /** Who could be asked next. */
  others: readonly string[]
  /** How many answers there were since the user spoke. */
  depth: number
  /** The user asked everyone at once, so that nobody needs to be brought in. */
  toAll: boolean
}

const DISCUSSION = /discuss|debate|each other|talk it over|讨论|商量/i

const opinions = [
  'I would begin with what we know for certain, and leave the rest for tomorrow.',
  'That matches my notes. One question is still open: who looks after it at night?',
  'I see it a little differently: the simple way has worked for a hundred years.',
  'Agreed, with one change: let us write it down first.',
  'Then we just need you to say when to start.',
]

export function roomTalk(cue: Cue): Script {
  const asked = scriptFor(cue.text)
  // A Tarnbot that quotes the user must not set off the same script again.
  if (cue.sender === null && asked.words.length > 0 && !DISCUSSION.test(cue.text)) return asked
  return { words: [], shows: '', run: turn => speak(cue, turn) }
}

async function speak(cue: Cue, turn: Parameters<Script['run']>[0]): Promise<void> {
  const { text, sender, others, depth, toAll } = cue
  await turn.wait(600)
  const subject = text.replace(/@\S+/g, '').trim().split('\n')[0]!.slice(0, 70)
  const files = turn.prompt.attachments.map(({ name }) => `\`${name}\``)
  const opening = files.length > 0 ? `I have ${files.join(', ')} in front of me. ` : ''
  const opinion = opinions[depth % opinions.length]!
  const goesOn = DISCUSSION.test(text) || (depth === 0 && !toAll)
  // Whoever spoke just now is asked back only when nobody else is there.
  const next = others.find(name => name !== sender) ?? others[0]
  const handed =
    goesOn && next ? ` @${next}, ${depth === 0 ? 'what do you think?' : 'shall we discuss that?'}` : ''
  const quoted = sender === null && subject ? `“${subject}”: ` : ''
  await turn.say(`${opening}${quoted}${opinion}${handed}`, 2)
}
