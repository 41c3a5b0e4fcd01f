// Measures how many frames it takes to render a sequence diagram. Only flowcharts are more common in replies, and the
// drawing must not delay the text that streams in after it.
import { measureRenderTime } from './measureRenderTime.ts'

const MESSAGES = 25
const PARTICIPANTS = 5
const MAX_FRAMES = 1
const DIAGRAM_COUNT = 30

function sequenceText(seed: number): string {
  const lines = ['sequenceDiagram', 'autonumber']
  const name = (at: number) => `P${at % PARTICIPANTS}`
  for (let at = 0; at < PARTICIPANTS; at++) lines.push(`participant ${name(at)} as Keeper ${at} of ${seed}`)
  for (let at = 0; at < MESSAGES; at++) {
    const arrow = at % 3 === 0 ? '-->>' : '->>'
    if (at % 12 === 0) lines.push(`alt Lamp ${at} is lit`)
    if (at % 12 === 6) lines.push('else It is dark', `Note over ${name(at)}: Look at lamp ${seed}`)
    lines.push(`${name(at)}${arrow}${name(at + 1 + ((at + seed) % 4))}: Read lamp ${at} of tower ${seed}`)
    if (at % 12 === 11 || at === MESSAGES - 1) lines.push('end')
  }
  return lines.join('\n')
}

export default function measureSequences(): Promise<boolean> {
  const texts = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => sequenceText(seed))
  return measureRenderTime(`${MESSAGES} messages between ${PARTICIPANTS} participants`, texts, MAX_FRAMES)
}
