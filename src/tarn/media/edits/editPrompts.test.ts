/*
 * Sends each kind of edit through the same steps as a table row: choose the mode, build the
 * request, then derive the displayed text and the agent's instruction from that request. A row
 * holds the fields that the request must contain and a pattern for the English instruction.
 */
import { expect, test } from 'vitest'
import {
  buildChatImageEditInstruction,
  buildEditPromptPayload,
  formatPromptForDisplay,
  type ImageEditAction,
  imageEditModeFor,
} from './editPrompts'

const ACTIONS: [wish: ImageEditAction, isPainted: boolean, sent: object, asked: RegExp][] = [
  [
    { kind: 'prompt', prompt: ' paint it blue ' },
    false,
    { prompt: 'paint it blue' },
    /^Edit this image: paint it blue$/,
  ],
  [
    { kind: 'prompt', prompt: 'blue' },
    true,
    { prompt: 'blue', maskImage: 'mask' },
    /second image as the region mask .*: blue$/,
  ],
  [{ kind: 'resize', aspectRatio: '16:9' }, true, { aspectRatio: '16:9' }, /^Resize this image to 16:9 /],
  [
    { kind: 'remove-bg' },
    false,
    { background: 'transparent', outputFormat: 'png' },
    /^Remove the background /,
  ],
]

test.each(ACTIONS)(
  'the media service and an agent get equivalent requests for %o',
  (action, isPainted, expectedPayload, expectedInstruction) => {
    // The resize row is painted, yet its mode is 'resize', so no mask goes into its request.
    const mode = imageEditModeFor(action, isPainted)
    const request = buildEditPromptPayload(action, { ...(mode === 'mask' && { maskImage: 'mask' }) })
    expect(request).toMatchObject(expectedPayload)
    // Resizing and removing a background need a prompt too, although the user types none.
    expect(request.prompt).not.toBe('')
    expect(formatPromptForDisplay(request.prompt)).toMatch(/blue$|^Resized to 16:9$|^Background removed$/)
    expect(buildChatImageEditInstruction(request, 'en')).toMatch(expectedInstruction)
    expect(buildChatImageEditInstruction(request, 'zh')).toMatch(/^请/)
  },
)
