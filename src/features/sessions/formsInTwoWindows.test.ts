// One form, open in two browser windows. Each window learns with a delay what is typed in the other.
import { beforeEach, expect, test } from 'vitest'
import { DRAFT_SAVE_MS, fieldDraftKey } from '@/tarn/outgoing/drafts'
import { settle } from '@/tarn/testing/manualClock'
import { FINGERPRINT, OutgoingPhone, SimulatedBrowser } from '@/tarn/testing/outgoingPhone'
import { EditableFormStore } from './editableFormStore'
import { EditableTextStore } from './editableTextStore'
import { createDraftStore } from './fieldDrafts'
import { versionedTextShape } from './formDrafts'
import { editsShape } from './useEditableForm'

type Settings = Record<'name' | 'goal', string>

const KNOWN: Settings = { name: 'Harbour', goal: 'Ships' }
const DOCUMENT = { text: 'Be kind.', hash: '1' }

let browser: SimulatedBrowser

/**
 * Each call builds a new phone on the one shared browser, so windows opened in the same test meet
 * through what that browser stores. `sent` records the changes that this window alone hands to the
 * computer.
 */
async function openWindow() {
  const phone = new OutgoingPhone(browser)
  const { drafts } = phone.outgoing
  const sent: Partial<Settings>[] = []
  const form = new EditableFormStore<Settings>({
    // `push` returns the new length, which is at least 1, so each send resolves to true.
    send: async changes => sent.push(changes) > 0,
    textFields: ['name', 'goal'],
    draft: createDraftStore(fieldDraftKey(FINGERPRINT, 'hub'), editsShape('name', 'goal'), drafts),
  })
  const document = new EditableTextStore({
    read: async () => DOCUMENT,
    write: async () => '2',
    draft: createDraftStore(fieldDraftKey(FINGERPRINT, 'text'), versionedTextShape, drafts),
  })
  form.subscribe(() => {})
  document.subscribe(() => {})
  form.setSavedValues(KNOWN)
  void document.read()
  await settle()
  // Lets the delay before drafts are stored pass. Nothing goes to the computer here; that takes
  // `form.save`.
  const save = async () => {
    await phone.clock.advance(DRAFT_SAVE_MS)
    await settle()
  }
  return { form, document, sent, save }
}

beforeEach(() => {
  browser = new SimulatedBrowser()
})

test("a window that only shows and reloads the form doesn't overwrite text that is typed in the other window", async () => {
  // The awaits run from left to right, so the second window opens after the first is ready.
  const [one, other] = [await openWindow(), await openWindow()]
  one.form.edit({ goal: 'Ships and lamps' })
  one.document.setText('Be kind. Be brief.')
  // Equal values in a new object, as a reload brings them. They must not count as an edit of this
  // window.
  other.form.setSavedValues({ ...KNOWN })
  await one.save()
  other.form.setSavedValues({ ...KNOWN })
  void other.document.read()
  await other.save()
  // The third window opens after the drafts were stored, so it shows what a reload would find.
  for (const { form, document } of [one, other, await openWindow()]) {
    expect(form.snapshot().touched).toEqual({ goal: 'Ships and lamps' })
    expect(document.snapshot().userVersion?.text).toBe('Be kind. Be brief.')
  }
  // The user hasn't edited anything in this window.
  await other.form.save({ all: false })
  // The window displays the other one's edit but must not send it as its own.
  expect(other.sent).toEqual([])
  await one.form.save()
  await settle()
  expect(other.form.snapshot().touched).toEqual({})
})

test('text typed in both windows at the same time is kept, in different fields and in the same one', async () => {
  const [one, other] = [await openWindow(), await openWindow()]
  one.form.edit({ name: 'Old harbour', goal: 'Ships and lamps' })
  other.form.edit({ goal: 'Ships at sea' })
  one.document.setText('Be kind. Be brief.')
  other.document.setText('Always: Be kind.')
  await Promise.all([one.save(), other.save()])
  await settle()
  for (const { form, document } of [one, other, await openWindow()]) {
    // Both goals grew from "Ships", so the shared beginning stands once and "at sea" follows as a
    // paragraph of its own. The name was edited in one window and is taken as it is.
    expect(form.snapshot().touched).toEqual({ name: 'Old harbour', goal: 'Ships and lamps\n\nat sea' })
    // The second text has no beginning in common with the first, so it follows whole. The hash
    // stays that of the version from which both began.
    expect(document.snapshot().userVersion).toEqual({
      text: 'Be kind. Be brief.\n\nAlways: Be kind.',
      hash: '1',
    })
  }
})
