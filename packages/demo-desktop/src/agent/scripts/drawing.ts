// Agents that answer with diagrams: a script for each family of them.
import { flows } from '../../samples/diagrams/flows.ts'
import type { Script } from '../script.ts'

export const drawing: readonly Script[] = [
  {
    words: ['diagram', 'flowchart', 'agent flow', '流程图'],
    shows: 'a flowchart with groups, one in lanes, an agent flow, and one that is broken',
    run: turn => turn.say(flows, 0.4),
  },
]
