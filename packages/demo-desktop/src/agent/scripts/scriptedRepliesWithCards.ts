// Scripts that show cards in the chat: pictures, charts, requests for secrets, and plugin suggestions.
import { randomUUID } from 'node:crypto'
import { sampleCalendarPlugin } from '../../samples/plugins.ts'
import { createSunsetPng } from '../../samples/sunsetPng.ts'
import type { ScriptedReply } from '../scriptedReply.ts'
import { editAttachedPicture, findPicturesForEdit } from './editAttachedPicture.ts'

export const scriptedRepliesWithCards: readonly ScriptedReply[] = [
  {
    triggers: ['draw', 'image', 'picture', '图片', '这张图', '画'],
    // "Create image" in the message field, and edits of a picture. A quote may precede the request.
    appMessagePattern:
      /^(?:Create an image|Edit this image|Edit the first image|画一张图|请修改这张图片|请结合第二张蒙版图).*?[:：]/m,
    description: 'creates a picture, or edits the PNG image that you attach',
    async run(turn) {
      // One picture of another type is enough to stop, before any activity is recorded. With no
      // pictures some() is false, and the script goes on to create one.
      if (findPicturesForEdit(turn.prompt).some(({ mimeType }) => mimeType !== 'image/png')) {
        await turn.streamMessage(
          'This is a demo, so I can only edit PNG images. I left your picture as it is.',
        )
        return
      }
      // The same id goes into the started and the completed activity, which ties them together.
      // Its first four characters also go into the file name, as in "sunset-3fa9.png", to tell
      // pictures apart.
      const toolCallId = randomUUID()
      const path = `${turn.cwd}/pictures/sunset-${toolCallId.slice(0, 4)}.png`
      const data = { toolCallId, itemType: 'image_generation', aspectRatio: 1.5 }
      const shared = { itemType: 'image_generation', title: 'Generated an image' }
      turn.addThreadActivity('tool.started', shared.title, { ...shared, status: 'inProgress', data })
      await turn.wait(3500)
      const editedPicture = editAttachedPicture(turn)
      // The file is written before the completed activity announces its path. Without an edited
      // picture to save, the sunset takes its place.
      turn.dependencies.disk.write(path, editedPicture ?? createSunsetPng())
      // Spreading data keeps the id and aspect ratio from the start; only kind and path are new.
      turn.addThreadActivity('tool.completed', shared.title, {
        ...shared,
        status: 'completed',
        data: { ...data, kind: 'tarn.generated_image', path },
      })
      await turn.streamMessage(
        editedPicture ? 'Here is your edited picture.' : 'Here is the harbour at sunset.',
      )
    },
  },
  {
    triggers: ['failed picture', 'picture fails', '图片失败'],
    description: 'a picture that fails to generate',
    async run(turn) {
      // Started and completed must share this one object, since a fresh id in the second activity
      // would leave the first without an end.
      const data = { toolCallId: randomUUID(), itemType: 'image_generation' }
      const shared = { itemType: 'image_generation', title: 'Generated an image' }
      turn.addThreadActivity('tool.started', shared.title, { ...shared, status: 'inProgress', data })
      await turn.wait(1500)
      // A failure is also recorded as 'tool.completed', and only the status and kind differ. There
      // is no path, and nothing is thrown, so the turn continues with a normal message.
      turn.addThreadActivity('tool.completed', shared.title, {
        ...shared,
        status: 'failed',
        data: { ...data, kind: 'tarn.image_generation.failure' },
      })
      await turn.streamMessage('I couldn’t create the picture. Should I try a simpler one?')
    },
  },
  {
    triggers: ['chart', 'visual', 'dashboard', '图表'],
    description: 'a chart in the chat, a map that only the computer can show, and an app card',
    async run(turn) {
      // The activity carries an id and a title but not the chart itself, so whatever displays it
      // must find the content by visualId. The format tells the two visuals apart, and only the
      // HTML page states a height.
      turn.addThreadActivity('tarn-visual.shown', 'Showed a chart', {
        visualId: 'tides-this-week',
        format: 'openui',
        title: 'Tides this week',
      })
      turn.addThreadActivity('tarn-visual.shown', 'Showed a page', {
        visualId: 'harbour-map',
        format: 'html',
        title: 'Map of the harbour',
        height: 420,
      })
      // The output is the address of a user interface resource instead of readable text.
      await turn.simulateToolCall({
        do: 'use',
        server: 'harbour',
        tool: 'showBerths',
        input: {},
        output: 'ui://harbour/berths?profile=mcp-app',
      })
      await turn.streamMessage('The week at a glance. The map is open on your computer.')
    },
  },
  {
    triggers: ['secret', 'api key', '密钥'],
    description: 'asks for a password, which you enter on the computer',
    async run(turn) {
      // Kept in a variable because the later 'secret.resolved' must name the same request;
      // otherwise the request would stay open.
      const requestId = randomUUID()
      turn.addThreadActivity('secret.requested', 'Needs a secret', {
        requestId,
        label: 'Tide service password',
      })
      await turn.streamMessage('The tide service needs a password. Please enter it on your computer.')
      // The request is marked as resolved after a fixed 15 s, whatever the user does meanwhile.
      // The script handles only the label and the id, and no password passes through it.
      await turn.wait(15_000)
      turn.addThreadActivity('secret.resolved', 'Secret entered', { requestId })
      await turn.streamMessage('Thanks, I’m signed in to the tide service.')
    },
  },
  {
    triggers: ['plugin', 'suggest an app', '插件'],
    description: 'suggests a plugin that would help',
    async run(turn) {
      // The suggestions are a list, here with one entry, and share a single suggestionId. The
      // script doesn't wait for the user to respond to them.
      turn.addThreadActivity('plugin.suggested', 'Suggested a plugin', {
        suggestionId: randomUUID(),
        suggestions: [sampleCalendarPlugin],
      })
      await turn.streamMessage('If you connect your calendar, I can dim the lamp on party nights.')
    },
  },
]
