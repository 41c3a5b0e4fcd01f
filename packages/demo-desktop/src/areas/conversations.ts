// Requests for slash commands, visuals, recaps, compaction and delivery problems of a chat. Phones send messages and
// change chats through `threadCommands.ts`.

import type { AgentRunner } from '../agent/agentRunner.ts'
import { sampleChartsAndPagesById } from '../samples/visuals.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import { removeMarkdown } from '../workspace/removeMarkdown.ts'

/**
 * Answers a chat's smaller requests: a fixed command list, compaction, visuals, delivery problems
 * and a one-line recap. Chats to compact are looked up in the workspace, and compaction and
 * delivery problems are left to the agent runner, so the handlers keep no state of their own.
 */
const slashCommands = [
  { name: 'review', description: 'Review the changes on this branch', argumentHint: '[what to look at]' },
  { name: 'init', description: 'Describe how this project works' },
  { name: 'explain', description: 'Explain a file or a function', argumentHint: '<path>' },
]

export function conversationEndpoints(workspace: DesktopWorkspace, agents: AgentRunner): ApiEndpoints {
  return {
    requests: {
      'provider.listCommands': () => ({ commands: slashCommands }),
      'provider.compactThread'(payload) {
        const threadStore = workspace.findThreadStore(readTextField(payload, 'threadId'))
        if (!threadStore) throw new RequestError('This chat is no longer there.', { code: 'NOT_FOUND' })
        agents.compactThread(threadStore)
      },
      'orchestration.getInlineVisual'(payload) {
        const visual = sampleChartsAndPagesById.get(readTextField(payload, 'visualId'))
        // An unknown ID gives an empty object, not an error as for a missing chat.
        return visual ? { html: visual } : {}
      },
      'orchestration.listProviderDeliveryBlockers': payload =>
        agents.findDeliveryProblems(readTextField(payload, 'threadId')).map(state => ({ state })),
      'server.generateThreadRecap'(payload) {
        // The recap uses the last line that isn't blank: `user: Hi` followed by `assistant: Fixed
        // it` gives "The latest: Fixed it".
        const material = readTextField(payload, 'newMaterial')
        const last =
          material
            .split('\n')
            .filter(line => line.trim())
            .at(-1) ?? ''
        // A recap is plain text, without the speaker's name.
        const message = removeMarkdown(last.replace(/^\w+: /, ''))
        // Spreading splits the text by code point, so the cut at 200 can't halve a surrogate pair.
        return { recap: `The latest: ${[...message.trim()].slice(0, 200).join('')}` }
      },
    },
  }
}
