/*
 * Runs a phone against a demo desktop and follows a new chat from the local message to the
 * finished response. Each test gets a fresh desktop and a newly paired phone, and both are closed
 * afterwards.
 */
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { TestPhone } from '../connection/testing/testPhone'

let desktop: DemoDesktop
let phone: TestPhone

beforeEach(async () => {
  desktop = await startDemoDesktop()
  phone = new TestPhone()
  await phone.now.pair(await desktop.newPairingLink())
})

afterEach(async () => {
  phone.close()
  await desktop.close()
})

test('a new chat shows its message at once and the response as it streams', async () => {
  const { workspace } = phone
  const [project] = workspace.value().projects
  const id = 'new'
  const options = { threadId: id, messageId: 'first', chosenNow: () => ({}) }
  await workspace.value().startSession(project?.id ?? '', 'Hello there', options, [], async () => {})
  // These two checks come before `watch`, so they cover what the phone shows without following the
  // conversation.
  expect(workspace.status(id).busy).toBe(true)
  expect(workspace.turns(id).turns).toMatchObject([{ items: [{ type: 'user', text: 'Hello there' }] }])
  workspace.value().watch(id)
  await phone.untilWorkspace(() => !workspace.status(id).busy)
  const [turn, ...more] = workspace.turns(id).turns
  // A single turn must remain: the pending one is replaced, not kept beside the real one.
  expect(more).toEqual([])
  expect(turn?.items.map(({ type }) => type)).toEqual(['user', 'text'])
  expect(turn?.id.startsWith('pending:')).toBe(false)
  expect(await desktop.countMessages('Hello there')).toBe(1)
})
