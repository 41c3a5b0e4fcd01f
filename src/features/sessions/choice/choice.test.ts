/*
 * Checks how the model, access and account for the next chat are stored, moved between projects
 * and combined with text that returns to a draft. Tests of the store write through
 * NextChatSettingsStore or the drafts beneath it, then read the serialized settings back, so they
 * see what was really stored. The rule behind many cases is that joined text gets the strictest
 * access involved: supervised is stricter than auto, and auto is stricter than full access. The
 * remaining tests cover the defaults stored for each computer, the access modes and the steps
 * before the camera is used.
 */
import { expect, test, vi } from 'vitest'
import { appKeyValueStore } from '@/platform/store'
import { createDraftOptionsFromMessage, strictestAccess } from '@/tarn/models/newChatSettings'
import { draftKey } from '@/tarn/outgoing/drafts'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { FINGERPRINT, OutgoingPhone, sampleAttachment } from '@/tarn/testing/outgoingPhone'
import { outgoingMessageManager } from '../outgoingMessages'
import { accessMode, accessSafetyPrompt, DEFAULT_ACCESS, permissionStep } from './agentAccessModes'
import { defaultModelsOf, deleteDefaultModels, updateDefaultModels } from './defaultModels'
import { NextChatSettingsStore, nextChatSettings } from './nextChatSettingsStore'

const named = { pick: { harness: 'codex', model: 'b', modelSettings: {} }, name: 'B' }

const AT_WORK = { harness: 'codex', model: 'a', providerAccountId: 'work' }

test("settings for a project's next chat apply once, to that project only, until newer defaults are set", () => {
  const { drafts } = outgoingMessageManager
  const chats = new NextChatSettingsStore(drafts, draftKey('desk'))
  // Reads the store again on each call, so every expectation sees the state after the latest
  // change. Settings for the next chat and accounts saved for a project are separate strings.
  const chat = (projectId: string, defaults = {}) =>
    nextChatSettings(
      projectId,
      { next: chats.readSerializedSettings(), accounts: chats.readSerializedAccounts() },
      defaults,
    )
  const prepare = (projectId: string) =>
    chats.updateSettings(projectId, { ...AT_WORK, runtimeMode: 'full-access' }, 10)

  // “home” is saved for the project, while “work” comes with the prepared settings. “work” wins as
  // long as those settings exist, and “home” is back after clearSettings.
  chats.setAccount('harbour', 'codex', 'home')
  prepare('harbour')
  expect(chat('harbour')).toMatchObject({ model: { pick: { model: 'a' } }, access: 'full-access' })
  expect(chat('harbour').accounts.get('codex')).toBe('work')
  expect(chat('elsewhere')).toEqual({ accounts: new Map() })
  // The settings were prepared at time 10, so a default set at 11 is newer and wins. accessAt
  // counts for the access and modelAt for the model.
  expect(chat('harbour', { accessAt: 11 })).not.toHaveProperty('access')
  expect(chat('harbour', { modelAt: 11 })).not.toHaveProperty('model')

  chats.clearSettings('harbour')
  expect(chat('harbour')).toEqual({ accounts: new Map([['codex', 'home']]) })

  prepare('harbour')
  // The user may pick the project that is already selected.
  chats.moveSettings('harbour', 'harbour')
  // The prepared account is part of the settings, so “work” moves along with the access and
  // nothing prepared stays behind.
  chats.moveSettings('harbour', 'elsewhere')
  expect([chat('harbour').access, chat('elsewhere').access]).toEqual([undefined, 'full-access'])
  expect(chat('elsewhere').accounts.get('codex')).toBe('work')

  // An account that is chosen on the home screen is saved for all new chats of the project.
  chats.updateSettings('elsewhere', { harness: 'codex', model: 'a' })
  chats.setAccount('elsewhere', 'codex', 'private')
  // This time the account was saved with setAccount, so it stays with its project: “elsewhere”
  // keeps “private”, and “harbour” still has its own “home”.
  chats.moveSettings('elsewhere', 'harbour')
  const accountIds = ['harbour', 'elsewhere'].map(projectId => chat(projectId).accounts.get('codex'))
  expect(accountIds).toEqual(['home', 'private'])
})

test('text keeps the default access if it moves to a project for which another access was prepared', () => {
  const { drafts } = outgoingMessageManager
  const key = draftKey('studio')
  const chats = new NextChatSettingsStore(drafts, key)
  const accessIn = (projectId: string) =>
    nextChatSettings(projectId, { next: chats.readSerializedSettings(), accounts: '' }, {}).access
  chats.updateSettings('harbour', { runtimeMode: 'full-access' })
  // Nothing was prepared for “elsewhere”. This move and the one below are the same call, so only
  // the draft's text decides whether the full access of “harbour” survives.
  chats.moveSettings('elsewhere', 'harbour')
  expect(accessIn('harbour'), 'without text').toBe('full-access')
  drafts.writeDraft(key, 'Put it out')
  chats.moveSettings('elsewhere', 'harbour')
  // Undefined means that no access is prepared, so the default applies to the text.
  expect(accessIn('harbour')).toBeUndefined()
})

test('a message that returns to the draft restores its settings unless the defaults are newer, and sending it clears them', async () => {
  const phone = new OutgoingPhone()
  // While the phone is offline, the message stays unsent, so cancelOutgoing can still return it to
  // the draft.
  phone.online = false
  // The default must be full access here. A stricter one would lower the access of the returning
  // message and hide what this test is about.
  phone.defaultAccess = { runtimeMode: 'full-access' }
  const { drafts, outbox } = phone.outgoing
  const chats = new NextChatSettingsStore(drafts, draftKey(FINGERPRINT))
  // Submits a message with its own copy of the settings, then clears those of the next chat. A
  // chat without a project has the project id null in the message but an empty string in the
  // store.
  const say = (text: string) => {
    const start = { projectId: null, choice: { ...AT_WORK, runtimeMode: 'full-access' } }
    const submission = outbox.submitMessage({ id: text, conversationId: text, text, start })
    chats.clearSettings('')
    return submission
  }
  const chat = (accessAt = 0) =>
    nextChatSettings(
      '',
      { next: chats.readSerializedSettings(), accounts: chats.readSerializedAccounts() },
      { accessAt },
    )

  chats.updateSettings('', { harness: 'codex', model: 'b' }, phone.clock.now())
  await say('first')
  // If the message is submitted at time T, this default is from T + 1 and the change of the
  // interaction mode below from T + 2. The default still wins over the access, so changing another
  // setting must not make the access look newer.
  const newerDefaultAt = phone.clock.now() + 1
  await phone.clock.advance(2)
  outbox.updateNewChatSettings('first', { interactionMode: 'plan' })
  outbox.cancelOutgoing('first')
  expect([chat().access, chat(newerDefaultAt).access]).toEqual(['full-access', undefined])
  await say('again')
  expect(chat()).toEqual({ accounts: new Map() })
})

// Columns: default access, text in the draft, access prepared for it, access of the returning
// message, result. The result is the strictest of the accesses given. In the second row, the draft
// and the message both have full access, but the supervised default still limits them. The row
// with an empty draft and a supervised default shows that this limit doesn't depend on text in the
// draft.
test.each([
  ['supervised', 'half a sentence', 'supervised', 'full-access', 'supervised'],
  ['supervised', 'half a sentence', 'full-access', 'full-access', 'supervised'],
  ['full-access', 'half a sentence', 'full-access', 'full-access', 'full-access'],
  ['supervised', 'half a sentence', undefined, 'full-access', 'supervised'],
  ['supervised', 'half a sentence', undefined, 'auto', 'supervised'],
  ['full-access', 'half a sentence', undefined, 'auto', 'auto'],
  ['full-access', 'half a sentence', undefined, 'supervised', 'supervised'],
  ['supervised', '', 'full-access', 'full-access', 'supervised'],
  ['full-access', '', undefined, 'full-access', 'full-access'],
])(
  'with default access %s, draft “%s” and access %s, a returned message with access %s results in access %s',
  async (runtimeMode, draftText, currentAccess, returnedAccess, expected) => {
    const phone = new OutgoingPhone()
    phone.online = false
    phone.defaultAccess = { runtimeMode }
    const { drafts, outbox } = phone.outgoing
    const key = draftKey(FINGERPRINT)
    const chats = new NextChatSettingsStore(drafts, key)
    const start = { projectId: null, choice: { runtimeMode: 'auto' } }
    await outbox.submitMessage({ id: 'first', conversationId: 'new', text: 'Light it', start })
    if (currentAccess) chats.updateSettings('', { runtimeMode: currentAccess }, phone.clock.now())
    drafts.writeDraft(key, draftText)
    // Replaces the “auto” with which the message was submitted, so the result must come from the
    // changed settings.
    outbox.updateNewChatSettings('first', { runtimeMode: returnedAccess })
    outbox.cancelOutgoing('first')
    expect(nextChatSettings('', { next: chats.readSerializedSettings(), accounts: '' }, {}).access).toBe(
      expected,
    )
  },
)

// Columns: project of the draft's text, stored settings by project id, resulting access for
// “lamp”. What counts is the access of the project that the text was written for. In the second
// row, “lamp” has supervised, but the text belongs to “other”, so its auto is the limit. Without
// an entry for the text's project, the full default applies. Text without a project finds its
// settings under the empty key, not under “no-project”.
test.each([
  ['other', '{"other":{"runtimeMode":"auto"}}', 'auto'],
  ['other', '{"other":{"runtimeMode":"auto"},"lamp":{"runtimeMode":"supervised"}}', 'auto'],
  ['other', '{"lamp":{"runtimeMode":"auto"}}', 'full-access'],
  ['no-project', '{"lamp":{"runtimeMode":"auto"}}', 'full-access'],
  ['no-project', '{"":{"runtimeMode":"auto"}}', 'auto'],
])(
  'a message with full access joins text for the project “%s”, next to the settings %s: the result is %s',
  (projectId, next, expected) => {
    const phone = new OutgoingPhone()
    phone.defaultAccess = { runtimeMode: 'full-access' }
    const { drafts } = phone.outgoing
    const key = draftKey(FINGERPRINT)
    drafts.writeDraft(key, 'Half a sentence')
    drafts.writeSerializedDraftOptions(key, JSON.stringify({ projectId }))
    drafts.writeSerializedDraftOptions(key, next, '.next')
    const meanings = { '.meaning': '{"projectId":"lamp"}', '.next': '{"lamp":{"runtimeMode":"full-access"}}' }
    drafts.restoreToDraft(key, { text: 'Light it', attachments: [], meanings })
    expect(JSON.parse(drafts.readSerializedDraftOptions(key, '.next')).lamp.runtimeMode).toBe(expected)
  },
)

// In each row, the expected access is the stricter one of the first two columns. As it is never
// above the default, emptying the draft has no reason to change it.
test.each([
  ['auto', 'full-access', 'auto'],
  ['full-access', 'full-access', 'full-access'],
  ['full-access', 'supervised', 'supervised'],
])(
  'with default access %s, a returned message with access %s gets access %s, and so does the text that replaces it',
  (defaultAccess, returnedAccess, expected) => {
    const phone = new OutgoingPhone()
    phone.defaultAccess = { runtimeMode: defaultAccess }
    const { drafts } = phone.outgoing
    const key = draftKey(FINGERPRINT)
    const settings = { ...AT_WORK, runtimeMode: expected }
    const start = { projectId: 'lamp', choice: { ...AT_WORK, runtimeMode: returnedAccess } }
    const nextChat = () => JSON.parse(drafts.readSerializedDraftOptions(key, '.next')).lamp
    // Three ways in which a draft can become empty. Each must leave the model, account and access
    // in place for the next text.
    const empties = {
      'deletes the text': () => drafts.writeDraft(key, ''),
      'deletes the text before the file': () => {
        // The space stays in the draft, so the draft has no visible text but still a file until
        // the next line removes it.
        drafts.writeDraft(key, ' ')
        drafts.writeDraftFiles(key, [])
      },
      'learns that it has arrived': () => drafts.removeSent(key, 'Light it'),
    }
    for (const [name, empty] of Object.entries(empties)) {
      // Only the case that deletes a file needs one. It is recognized by the word “file” in its
      // name, so renaming the cases can change what they test.
      const attachments = name.includes('file') ? [sampleAttachment('lamp')] : []
      const options = createDraftOptionsFromMessage({ start, createdAt: 1 })
      drafts.restoreToDraft(key, { text: 'Light it', attachments, ...options })
      expect(nextChat()).toMatchObject(settings)
      empty()
      drafts.writeDraft(key, 'Something else')
      expect(nextChat(), name).toMatchObject(settings)
      drafts.deleteDraft(key)
    }
  },
)

test('an access above the default lasts until the draft is emptied, even if the app restarts before', () => {
  const phone = new OutgoingPhone()
  phone.defaultAccess = { runtimeMode: 'supervised' }
  const key = draftKey(FINGERPRINT)
  const next = () => {
    // Creates a new store on each call because phone.open() below stands for a restart. Only what
    // the drafts have kept can show up here.
    const settings = new NextChatSettingsStore(phone.outgoing.drafts, key).readSerializedSettings()
    const { access, model } = nextChatSettings('lamp', { next: settings, accounts: '' }, {})
    return [access, model?.pick.model]
  }
  // The user continues a chat with another account. First, the chat has no draft.
  const chats = new NextChatSettingsStore(phone.outgoing.drafts, key)
  chats.updateSettings('lamp', { ...AT_WORK, runtimeMode: 'full-access' })
  // Restoring nothing into a chat without a draft doesn't count as emptying it, so the full access
  // must remain although the default is supervised.
  phone.outgoing.drafts.restoreToDraft(key, { text: '', attachments: [] })
  expect(next()).toEqual(['full-access', 'a'])
  const attachments = [sampleAttachment('lamp')]
  phone.outgoing.drafts.restoreToDraft(key, { text: 'Light it', attachments })
  phone.open()
  // Only the file goes. The text is still there, so the draft isn't empty and keeps its access.
  phone.outgoing.drafts.writeDraftFiles(key, [])
  expect(next(), 'with text').toEqual(['full-access', 'a'])
  phone.outgoing.drafts.writeDraft(key, '')
  // The new text starts with the supervised default. Only the access is reset: the model “a”
  // stays.
  phone.outgoing.drafts.writeDraft(key, 'Something else')
  expect(next()).toEqual(['supervised', 'a'])
  // The default is now newer than the stored access. Emptying the draft again takes over this
  // default, even though it allows more than the access before.
  phone.defaultAccess = { runtimeMode: 'full-access', accessAt: Date.now() + 1 }
  phone.outgoing.drafts.flushDrafts()
  phone.outgoing.drafts.writeDraft(key, '')
  expect(next(), 'with a newer default').toEqual(['full-access', 'a'])
})

// The mode and the time of the result can come from different choices. In the second row,
// supervised comes from the added text at time 1, but the time 3 from the default. With the older
// time, that newer default would later replace the stricter access.
test.each([
  ['auto', 'full-access', 'supervised'],
  ['supervised', 'full-access', 'full-access'],
])(
  'text with access %s joins a draft with an earlier choice of %s and the newer default %s: the whole text is supervised',
  (added, draft, byDefault) => {
    const access = (runtimeMode: string, accessAt: number) => ({ runtimeMode, accessAt })
    expect(strictestAccess(access(added, 1), access(draft, 2), access(byDefault, 3))).toEqual(
      access('supervised', 3),
    )
  },
)

test('text that joins a draft gets no more permissions than the default that the user has chosen for its computer', () => {
  updateDefaultModels(defaultModelsOf('loft', 'phone'), before => ({ ...before, runtimeMode: 'auto' }))
  // A message can return after the phone has switched to another computer.
  updateDefaultModels(defaultModelsOf('desk', 'phone'), before => ({ ...before, runtimeMode: 'full-access' }))
  // Makes “desk” the current computer, whose default is full access. The draft below belongs to
  // “loft”, so the limit must be auto, the default of “loft”.
  bindPairingScope(JSON.stringify(['desk', 'phone']))
  const { drafts } = outgoingMessageManager
  const key = draftKey('loft')
  drafts.writeDraft(key, 'Half a sentence')
  const meanings = { '.next': '{"":{"runtimeMode":"full-access"}}' }
  drafts.restoreToDraft(key, { text: 'Light it', attachments: [], meanings })
  expect(JSON.parse(drafts.readSerializedDraftOptions(key, '.next'))).toMatchObject({
    '': { runtimeMode: 'auto' },
  })
})

test('the default model records when the user last changed it', () => {
  // Without fake timers, this only changes the date that the code sees, so modelAt can be compared
  // with an exact number.
  vi.setSystemTime(30)
  const defaults = defaultModelsOf('desk', 'phone')
  updateDefaultModels(defaults, before => ({ ...before, harness: 'codex', models: { codex: named } }))
  expect(defaults.get()).toMatchObject({ modelAt: 30 })
  vi.useRealTimers()
})

test('the defaults belong to the computer, also those that an earlier version stored for the pairing', () => {
  const stored = '{"harness":"codex","models":{},"runtimeMode":"auto"}'
  appKeyValueStore.set('defaultModel:first', stored)
  // The order matters: “first” has the old entry, while “second” has none and can only get these
  // defaults through the computer that both share.
  for (const pairing of ['first', 'second'])
    expect(defaultModelsOf('studio', pairing).get()).toMatchObject({ harness: 'codex', runtimeMode: 'auto' })
  // A browser window that still runs the earlier version keeps its defaults.
  expect(appKeyValueStore.get('defaultModel:first')).toBe(stored)
  // Must also remove the old entry of the pairing. Otherwise, the next read would bring the
  // deleted defaults back.
  deleteDefaultModels('studio', 'first')
  expect(defaultModelsOf('studio', 'first').get()).toMatchObject({ harness: null, runtimeMode: null })
  // Runs after the read above, so it also shows that reading missing defaults stores nothing.
  expect(appKeyValueStore.keys().filter(key => /first|second|studio/.test(key))).toEqual([])
})

// “toString” is among the unknown modes because every plain object inherits a property of that
// name. A lookup that accepts inherited properties would take it for a known mode.
test('an unknown access mode is shown as the most restrictive one, and only full access needs a confirmation', () => {
  expect(
    [undefined, 'auto-accept-edits', 'toString', 'full-access'].map(mode => accessMode(mode).id),
  ).toEqual(['supervised', 'supervised', 'supervised', 'full-access'])
  expect(DEFAULT_ACCESS).toBe('supervised')
  expect([accessSafetyPrompt('auto'), accessSafetyPrompt('full-access')?.destructive]).toEqual([null, true])
})

// Only a denied permission that can't be asked for again leads to the settings. An undetermined
// one is explained first, even if canAskAgain is false.
test.each([
  [{ granted: true, status: 'granted', canAskAgain: true }, 'go'],
  [{ granted: false, status: 'undetermined', canAskAgain: false }, 'explain'],
  [{ granted: false, status: 'denied', canAskAgain: true }, 'explain'],
  [{ granted: false, status: 'denied', canAskAgain: false }, 'settings'],
])('camera permission %j leads to "%s"', (status, step) => {
  expect(permissionStep(status)).toBe(step)
})
