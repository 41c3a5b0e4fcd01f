// Replies in words: short, long, slow, and one with everything that a reply can hold.
import { everything, longStory } from '../../samples/replies.ts'
import type { Script } from '../script.ts'
import { companionReply } from './companion.ts'

/**
 * Answers given in words, with an entry without any words of its own at the top. That one quotes
 * the user's message, describes a plan when the chat is in plan mode, and hands over to
 * companionReply in projects of the kind 'group'. The remaining entries say a prepared text,
 * report the chat's settings, or hold the answer back for a moment.
 */
export const talking: readonly Script[] = [
  {
    words: [],
    shows: 'a short reply that quotes your message',
    async run(turn) {
      if (turn.place.workspace.project(turn.thread.projectId)?.kind === 'group') return companionReply(turn)
      const { text, attachments } = turn.prompt
      // Rounding up keeps a small file from showing as 0 KB: 300 bytes become 1 KB. Only an empty
      // file shows 0.
      const files = attachments.map(
        ({ name, sizeBytes }) => `\`${name}\` (${Math.ceil(sizeBytes / 1024)} KB)`,
      )
      await turn.wait(500)
      if (files.length) await turn.say(`I have ${files.join(', ')} in front of me. `)
      // split returns at least one element even for an empty text, so the first line always
      // exists. It's cut after 80 UTF-16 units, and a message of nothing but spaces gives an empty
      // subject.
      const subject = text.trim().split('\n')[0]!.slice(0, 80)
      if (turn.thread.interactionMode === 'plan') {
        await turn.say(
          `Here is how I would go about “${subject}”:\n\n1. Read the code it affects.\n2. Make the change in one place and add a test.\n3. Show you the changes before I commit anything.\n\nTurn off plan mode and I'll start.`,
        )
        return
      }
      await turn.say(
        `${subject && `You said: “${subject}”. `}This is a demo, so I follow a script. Type **everything**, **run the tests**, **ask me a question** or **fix the lamp** to see what I can do.`,
      )
    },
  },
  {
    words: ['everything', 'markdown', '所有格式'],
    shows: 'a reply with every kind of formatting, from tables to diagrams',
    run: turn => turn.say(everything, 0.4),
  },
  {
    words: ['long story', 'long reply', '长回复'],
    shows: 'a very long reply',
    run: turn => turn.say(longStory, 0.25),
  },
  {
    words: ['slowly', 'slow reply', '慢慢'],
    shows: 'a reply that arrives slowly',
    // If the story had fewer than three paragraphs, slice would simply return them all.
    run: turn => turn.say(longStory.split('\n\n').slice(0, 3).join('\n\n'), 14),
  },
  {
    words: ['which model', '哪个模型'],
    shows: 'says which model, account, effort and access the chat uses',
    async run(turn) {
      const { modelSelection, runtimeMode } = turn
      const { interactionMode } = turn.thread
      // An option effort with the value high becomes “effort high”, and several are joined with
      // commas below.
      const options = Object.entries(modelSelection.options ?? {}).map(([key, value]) => `${key} ${value}`)
      await turn.say(
        `This chat uses **${modelSelection.model}** (account: ${modelSelection.instanceId ?? modelSelection.provider}). Options: ${
          options.join(', ') || 'none'
        }. Access: ${runtimeMode}. Mode: ${interactionMode}.`,
      )
    },
  },
  {
    words: ['double check', 'safety', '安全检查'],
    shows: 'the model holds its answer back until it has been checked',
    async run(turn) {
      turn.activity('model.safety-buffering.updated', 'Checking the answer', {
        active: true,
        state: 'active',
      })
      await turn.wait(3000)
      // Must follow the first activity, since it reports the end of the state that the first one
      // set.
      turn.activity('model.safety-buffering.updated', 'Answer checked', { active: false, state: 'cleared' })
      await turn.say('I’ve checked: the lamp may only be cleaned while it’s off.')
    },
  },
]
