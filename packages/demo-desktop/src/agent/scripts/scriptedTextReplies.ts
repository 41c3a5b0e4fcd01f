// Scripts that reply with text: short, long, slow, and with every kind of Markdown block.
import { longSampleReply, replyWithEveryMarkdownBlock } from '../../samples/replies.ts'
import type { ScriptedReply } from '../scriptedReply.ts'
import { quotableStart, sendAssistantFallbackReply } from './sendAssistantFallbackReply.ts'

/**
 * These entries answer with text alone, whether a fixed sample or sentences put together from the
 * prompt and the chat's settings. The first entry has no triggers and answers messages that match
 * no script; in projects of the kind 'group' it leaves the reply to sendAssistantFallbackReply.
 * The others stream a sample, list the model settings, or show a check before the answer.
 */
export const scriptedTextReplies: readonly ScriptedReply[] = [
  {
    triggers: [],
    description: 'a short reply that quotes your message',
    async run(turn) {
      // Projects of this kind belong to a Tarnbot or a hub.
      if (turn.dependencies.workspace.findProject(turn.thread.projectId)?.kind === 'group')
        return sendAssistantFallbackReply(turn)
      const { text, attachments } = turn.prompt
      // Sizes are rounded up to whole kilobytes: 1 byte and 1024 bytes both show as 1 KB, and 1025
      // bytes as 2 KB.
      const files = attachments.map(
        ({ name, sizeBytes }) => `\`${name}\` (${Math.ceil(sizeBytes / 1024)} KB)`,
      )
      await turn.wait(500)
      // Ends with a space because the next call continues the same sentence flow.
      if (files.length) await turn.streamMessage(`I have ${files.join(', ')} in front of me. `)
      const subject = quotableStart(text)
      if (turn.thread.interactionMode === 'plan') {
        await turn.streamMessage(
          `Here is how I would go about “${subject}”:\n\n1. Read the code it affects.\n2. Make the change in one place and add a test.\n3. Show you the changes before I commit anything.\n\nTurn off plan mode and I'll start.`,
        )
        return
      }
      // With an empty prompt, such as one that has only attachments, subject is empty and the &&
      // leaves out the quote.
      await turn.streamMessage(
        `${subject && `You said: “${subject}”. `}This is a demo, so I follow a script. Type **everything**, **run the tests**, **ask me a question** or **fix the lamp** to see what I can do.`,
      )
    },
  },
  {
    triggers: ['everything', 'markdown', '所有格式'],
    description: 'a reply with every kind of formatting, from tables to diagrams',
    run: turn => turn.streamMessage(replyWithEveryMarkdownBlock, 0.4),
  },
  {
    triggers: ['long story', 'long reply', '长回复'],
    description: 'a very long reply',
    run: turn => turn.streamMessage(longSampleReply, 0.25),
  },
  {
    triggers: ['slowly', 'slow reply', '慢慢'],
    description: 'a reply that arrives slowly',
    // Takes the first three paragraphs, which are separated by blank lines. The second argument is
    // 14 here and 0.25 for the full text above.
    run: turn => turn.streamMessage(longSampleReply.split('\n\n').slice(0, 3).join('\n\n'), 14),
  },
  {
    triggers: ['which model', '哪个模型'],
    description: 'says which model, account, effort and access the chat uses',
    async run(turn) {
      const { modelSelection, runtimeMode } = turn
      const { interactionMode } = turn.thread
      // Options may be missing altogether; the empty object then leads to an empty list, which is
      // shown as “none”.
      const options = Object.entries(modelSelection.options ?? {}).map(([key, value]) => `${key} ${value}`)
      await turn.streamMessage(
        `This chat uses **${modelSelection.model}** (account: ${modelSelection.instanceId ?? modelSelection.provider}). Options: ${
          options.join(', ') || 'none'
        }. Access: ${runtimeMode}. Mode: ${interactionMode}.`,
      )
    },
  },
  {
    triggers: ['double check', 'safety', '安全检查'],
    description: 'the model holds its answer back until it has been checked',
    async run(turn) {
      turn.addThreadActivity('model.safety-buffering.updated', 'Checking the answer', {
        active: true,
        state: 'active',
      })
      await turn.wait(3000)
      // Sends the same activity type again, now with active set to false, to end the check that
      // the first call began.
      turn.addThreadActivity('model.safety-buffering.updated', 'Answer checked', {
        active: false,
        state: 'cleared',
      })
      await turn.streamMessage('I’ve checked: the lamp may only be cleaned while it’s off.')
    },
  },
]
