/*
 * Tests both directions of the browser stream's JSON protocol. Messages from the desktop are
 * decoded strictly: one missing or invalid field rejects the whole message. Input from a viewer is
 * treated more leniently, as many odd values are replaced or left out, and null is returned where
 * no usable input remains. The last tests cover the upload limit and the exact values that both
 * sides must agree on.
 */
import { expect, test } from 'vitest'
import {
  SERVER_BROWSER_STREAM_ACK,
  SERVER_BROWSER_UPLOAD_MAX_BYTES,
  serverBrowserModifiers,
} from './protocol.ts'
import { decodeServerBrowserServerMessage } from './serverMessages.ts'
import { decodeServerBrowserViewerInput } from './viewerInput.ts'

/**
 * `favicon` isn't a declared field of a tab. It is here to show that unknown fields inside a tab
 * survive decoding.
 */
const tab = { tabId: 't1', title: '', url: 'https://harbour.example', loading: false, favicon: 'kept' }

test.each<[whole: object]>([
  [{ type: 'tabs', tabs: [], selectedTabId: null }],
  [{ type: 'tabs', tabs: [tab], selectedTabId: 't1' }],
  [{ type: 'control', canOperate: true, controller: 'another-viewer', generation: 3 }],
  [{ type: 'dialogOpen', id: 'd', kind: 'prompt', message: '', defaultPrompt: '' }],
])("accepts the desktop's message %j", message => {
  // Unlike extra fields of a tab, an unknown field of the message itself, here `later`, is
  // dropped. The `dialogOpen` case also passes without the optional `tabId`.
  expect(decodeServerBrowserServerMessage(JSON.stringify({ ...message, later: 1 }))).toEqual(message)
})

test.each<[odd: string]>([
  ['{"type":"tabs"'],
  ['null'],
  ['[]'],
  ['{}'],
  ['{"type":"constructor"}'],
  [JSON.stringify({ type: 'tabs', tabs: [] })],
  [JSON.stringify({ type: 'tabs', tabs: [tab, { ...tab, loading: 'false' }], selectedTabId: null })],
  [JSON.stringify({ type: 'control', canOperate: true, controller: 'someone', generation: 3 })],
  [JSON.stringify({ type: 'control', canOperate: true, controller: 'you', generation: '3' })],
  [JSON.stringify({ type: 'dialogOpen', id: 'd', kind: 'prompt', message: '' })],
  ['{"type":"viewport","width":1e999,"height":1}'],
])('rejects %s as a message from the desktop', json => {
  // `constructor` must not be found as an inherited property, a missing `selectedTabId` isn't the
  // same as null, and `1e999` is valid JSON that parses to Infinity.
  expect(decodeServerBrowserServerMessage(json)).toBeNull()
})

test.each<[given: object, becomes: object]>([
  [
    {
      type: 'mouse',
      action: 'down',
      x: 3,
      y: 'far',
      button: 'back',
      buttons: -1,
      clickCount: 7,
      modifiers: 2.9,
    },
    { type: 'mouse', action: 'down', x: 3, y: 0, button: 'none', buttons: 0, clickCount: 3, modifiers: 2 },
  ],
  [
    { type: 'wheel', x: 1, y: 2, deltaX: 0.5, deltaY: -20_000, modifiers: 31 },
    { type: 'wheel', x: 1, y: 2, deltaX: 0.5, deltaY: -10_000, modifiers: 15 },
  ],
  [
    { type: 'key', action: 'up', key: '', keyCode: 300, text: 'nine long' },
    { type: 'key', action: 'up', key: '', code: '', modifiers: 0 },
  ],
  [
    { type: 'resize', width: 0.5, height: 2.4 },
    { type: 'resize', width: 1, height: 2 },
  ],
  [
    { type: 'dialogAnswer', id: 'd', accept: false, promptText: '' },
    { type: 'dialogAnswer', id: 'd', accept: false, promptText: '' },
  ],
  [{ type: 'reload', url: 'dropped' }, { type: 'reload' }],
])("the viewer's input %j becomes %j", (input, expected) => {
  // Numbers are brought into range: 7 clicks become 3, and modifiers 31 become 15, the sum of the
  // four known bits. An unknown button becomes `none`, while an unusable `keyCode` or `text` is
  // left out.
  expect(decodeServerBrowserViewerInput(JSON.stringify(input))).toEqual(expected)
})

// These cases are passed as objects, not as JSON text, so the decoder has to take both. A width of
// 0.4 is refused, whereas 0.5 above becomes 1.
test.each<[refused: object]>([
  [{ type: 'text', text: 'a'.repeat(10_001) }],
  [{ type: 'text', text: '' }],
  [{ type: 'history', delta: '1' }],
  [{ type: 'history', delta: 2 }],
  [{ type: 'resize', width: 0.4, height: 9 }],
  [{ type: 'key', action: 'press', key: 'a' }],
  [{ type: 'key', action: 'down', key: 'a', code: 'c'.repeat(65) }],
  [{ type: 'selectTab', tabId: '' }],
  [{ type: 'toString' }],
])('rejects %o as input from a viewer', refused => {
  expect(decodeServerBrowserViewerInput(refused)).toBeNull()
})

test('all uploaded files together have a size limit', () => {
  // Four base64 characters carry three bytes. `repeat` drops the fraction, which leaves 17,476,266
  // characters or just under 13,107,200 bytes, so two halves barely fit and the three bytes of
  // `AAAA` exceed the limit.
  const half = 'A'.repeat((SERVER_BROWSER_UPLOAD_MAX_BYTES / 2 / 3) * 4)
  const answer = (...data: string[]) =>
    decodeServerBrowserViewerInput({
      type: 'fileChooserAnswer',
      id: 'c',
      files: data.map(each => ({ name: 'chart.png', data: each })),
    })
  expect(answer(half, half)).not.toBeNull()
  expect(answer(half, half, 'AAAA')).toBeNull()
  // These 33 files add up to zero bytes, so something other than the total size must refuse them.
  expect(answer(...Array(33).fill(''))).toBeNull()
})

test('the acknowledgement and the modifiers have the values that desktops expect', () => {
  // Compares the text itself, because the desktop accepts only this exact string, without extra
  // spaces.
  expect(SERVER_BROWSER_STREAM_ACK).toBe(JSON.stringify(decodeServerBrowserViewerInput({ type: 'ack' })))
  // Ctrl is 2 and Shift is 8, which together make 10.
  expect(serverBrowserModifiers({ altKey: false, ctrlKey: true, metaKey: false, shiftKey: true })).toBe(10)
})
