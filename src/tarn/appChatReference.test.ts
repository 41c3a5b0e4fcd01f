/*
 * Checks how a connected app becomes a mention with `chatApp`, and what `appMentionFields` lets
 * through to the computer.
 */
import { expect, test } from 'vitest'
import { appMentionFields, chatApp, type MentionableApp } from './appChatReference'

/**
 * A connector that can be mentioned as it is, so each case overrides just what it tests. `ref` is
 * replaced as a whole.
 */
const connector = (more: Partial<MentionableApp> = {}): MentionableApp => ({
  name: 'Mail',
  state: 'connected',
  serverName: 'mail_2',
  ref: { kind: 'connector', presetId: null, connectorId: 'c' },
  ...more,
})

test('a connector is mentioned by its server, and an app by its own name on the apps server', () => {
  // The line break and "<" are one run and become one space; the space left by ">" is trimmed.
  expect(chatApp(connector({ name: ' My\n<Mail> ' }))).toEqual({
    label: 'My Mail',
    mention: { name: 'My Mail', path: 'connector://mail_2' },
  })
  const app = connector({ ref: { kind: 'app', connectionId: 'a', slug: 'GMAIL' } })
  const mention = { name: 'GMAIL', path: 'connector://tarn_apps' }
  expect(chatApp(app)?.mention).toEqual({ ...mention, label: 'Mail' })
  // The label stays on the phone: only `name` and `path` are sent.
  expect(appMentionFields(chatApp(app)?.mention)).toEqual({ mentions: [mention] })
})

// In order: not connected, no name left after cleaning, two unusable server names, a slug one
// character over the limit of 100, and a kind that has no mention.
test.each<Partial<MentionableApp>>([
  { state: 'available' },
  { name: '<>\n' },
  { serverName: '2mail' },
  { serverName: 'my-mail' },
  { ref: { kind: 'app', connectionId: 'a', slug: 'x'.repeat(101) } },
  { ref: { kind: 'service', pluginId: 'p' } },
])('%o cannot be mentioned', more => {
  expect(chatApp(connector(more))).toBeNull()
})

test('an invalid mention is never sent', () => {
  const mention = { name: 'Mail', path: 'connector://mail' }
  expect(appMentionFields({ ...mention, more: 1 })).toEqual({ mentions: [mention] })
  for (const wrong of [
    { name: ' ' },
    { name: 'x'.repeat(101) },
    { path: 'mail' },
    { path: 'connector://Mail' },
  ]) {
    expect(appMentionFields({ ...mention, ...wrong })).toEqual({})
  }
})
