// What a chat asks beside its messages: slash commands, visuals, recaps, compaction, delivery.

import type { Agents } from '../agent/agents.ts'
import { visuals } from '../samples/visuals.ts'
import type { Area } from '../service/area.ts'
import { text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'

const slashCommands = [
  { name: 'review', description: 'Review the changes on this branch', argumentHint: '[what to look at]' },
  { name: 'init', description: 'Describe how this project works' },
  { name: 'explain', description: 'Explain a file or a function', argumentHint: '<path>' },
]

export function conversationsArea(workspace: Workspace, agents: Agents): Area {
  return {
    requests: {
      'provider.listCommands': () => ({ commands: slashCommands }),
      'provider.compactThread'(payload) {
        const kept = workspace.thread(text(payload, 'threadId'))
        if (!kept) throw new Refusal('This chat is no longer there.', { code: 'NOT_FOUND' })
        agents.compact(kept)
      },
      'orchestration.getInlineVisual'(payload) {
        const visual = visuals.get(text(payload, 'visualId'))
        return visual ? { html: visual } : {}
      },
      'orchestration.listProviderDeliveryBlockers': payload =>
        agents.undelivered(text(payload, 'threadId')).map(state => ({ state })),
      'server.generateThreadRecap'(payload) {
        const material = text(payload, 'newMaterial')
        const last =
          material
            .split('\n')
            .filter(line => line.trim())
            .at(-1) ?? ''
        // A recap is plain words: whoever said them and how they were marked is left out.
        const words = last.replace(/^\w+: /, '').replace(/[*`]/g, '')
        return { recap: `The latest: ${words.trim().slice(0, 200)}` }
      },
    },
  }
}
