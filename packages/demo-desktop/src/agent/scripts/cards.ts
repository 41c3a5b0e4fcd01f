// Things that an agent shows beside its words: pictures, visuals, requests for secrets, suggestions.
import { randomUUID } from 'node:crypto'
import { sunsetPicture } from '../../samples/pictures.ts'
import { calendarPlugin } from '../../samples/plugins.ts'
import type { Script } from '../script.ts'
import { changedPicture } from './changedPicture.ts'

/**
 * The longest word found in a message picks the script, so "failed picture" (14 characters) wins
 * over "picture" (7), although both match. The runs report what they show as activities and put
 * the spoken sentence last, except that the secret script also speaks while it waits.
 */
export const cards: readonly Script[] = [
  {
    words: ['draw', 'image', 'picture', '图片', '这张图', '画'],
    shows: 'creates a picture, or edits the one you attach',
    async run(turn) {
      const toolCallId = randomUUID()
      // Four hex digits of the call's id keep a second picture from overwriting the first, short
      // of a rare coincidence.
      const path = `${turn.cwd}/pictures/sunset-${toolCallId.slice(0, 4)}.png`
      // The same data goes into the started and the completed activity, so both carry one
      // toolCallId and can be recognised as one call.
      const data = { toolCallId, itemType: 'image_generation', aspectRatio: 1.5 }
      const shared = { itemType: 'image_generation', title: 'Generated an image' }
      turn.activity('tool.started', shared.title, { ...shared, status: 'inProgress', data })
      await turn.wait(3500)
      // Null means that the message asks for something new; then the sunset is written instead,
      // and the closing sentence follows the same choice.
      const changed = changedPicture(turn)
      // The file is written before the completed activity names its path, so whoever reads that
      // activity finds the picture there.
      turn.place.disk.write(path, changed ?? sunsetPicture())
      turn.activity('tool.completed', shared.title, {
        ...shared,
        status: 'completed',
        data: { ...data, kind: 'tarn.generated_image', path },
      })
      await turn.say(changed ? 'Here is your edited picture.' : 'Here is the harbour at sunset.')
    },
  },
  {
    words: ['failed picture', 'picture fails', '图片失败'],
    shows: 'a picture that fails to generate',
    async run(turn) {
      const data = { toolCallId: randomUUID(), itemType: 'image_generation' }
      const shared = { itemType: 'image_generation', title: 'Generated an image' }
      turn.activity('tool.started', shared.title, { ...shared, status: 'inProgress', data })
      await turn.wait(1500)
      // A failure is also reported as a completed tool, told apart by status and kind, and it
      // carries no path. The run itself ends normally, so the agent can still offer another try.
      turn.activity('tool.completed', shared.title, {
        ...shared,
        status: 'failed',
        data: { ...data, kind: 'tarn.image_generation.failure' },
      })
      await turn.say('I couldn’t create the picture. Should I try a simpler one?')
    },
  },
  {
    words: ['chart', 'visual', 'dashboard', '图表'],
    shows: 'a chart in the chat, a map that only the computer can show, and an app card',
    async run(turn) {
      turn.activity('tarn-visual.shown', 'Showed a chart', {
        visualId: 'tides-this-week',
        format: 'openui',
        title: 'Tides this week',
      })
      // Differs from the chart above in its format and in giving a height.
      turn.activity('tarn-visual.shown', 'Showed a page', {
        visualId: 'harbour-map',
        format: 'html',
        title: 'Map of the harbour',
        height: 420,
      })
      await turn.work({
        do: 'use',
        server: 'harbour',
        tool: 'showBerths',
        input: {},
        output: 'ui://harbour/berths?profile=mcp-app',
      })
      await turn.say('The week at a glance. The map is open on your computer.')
    },
  },
  {
    words: ['secret', 'api key', '密钥'],
    shows: 'asks for a password, which you enter on the computer',
    async run(turn) {
      // Shared by the request and its resolution, which is how the second activity refers to the
      // first.
      const requestId = randomUUID()
      turn.activity('secret.requested', 'Needs a secret', {
        requestId,
        label: 'Tide service password',
      })
      await turn.say('The tide service needs a password. Please enter it on your computer.')
      // The script reads no input: after 15 seconds it reports the secret as entered and goes on
      // by itself.
      await turn.wait(15_000)
      turn.activity('secret.resolved', 'Secret entered', { requestId })
      await turn.say('Thanks, I’m signed in to the tide service.')
    },
  },
  {
    words: ['plugin', 'suggest an app', '插件'],
    shows: 'suggests a plugin that would help',
    async run(turn) {
      // Suggestions are a list, here with one plugin, and have an id of their own for this run.
      turn.activity('plugin.suggested', 'Suggested a plugin', {
        suggestionId: randomUUID(),
        suggestions: [calendarPlugin],
      })
      await turn.say('If you connect your calendar, I can dim the lamp on party nights.')
    },
  },
]
