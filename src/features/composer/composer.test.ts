// Tests the composer's logic without rendering it.
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { chooseApp, selectionFor } from '@/features/apps/appChatSelection'
import { currentComputerFieldDraftKey } from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { attachmentStorage } from '@/platform/attachmentStorage'
import { type ClipboardPicture, clipboard } from '@/platform/clipboard'
import { connectionLostError, TarnRpcError } from '@/tarn/link/requestErrors'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { quoteDraftFieldName } from '@/tarn/outgoing/quotesAndAnswers'
import { bindPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { settle } from '@/tarn/testing/manualClock'
import { FINGERPRINT, OutgoingPhone, sampleAttachment, uploadedRef } from '@/tarn/testing/outgoingPhone'
import { quoted, separateQuoteFromMessage } from '@/tarn/words/prependQuote'
import { dismissActiveDialog, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { PRESS_WINDOW_MS, pressOnce } from '@/ui/forms/repeatedPressGuard'
import { addMessageWithQuote, clearQuote, QUOTE_MAX_CHARS, quoteInto, readInbox } from './api/composerInbox'
import { type AttachmentPicker, pasteImage } from './attaching/attachmentPickers'
import { attach, removeAttachment, startAttachmentUploads } from './attaching/composerAttachments'
import type { MentionCandidate } from './mentions/mentions'
import { type ComposerOptions, MessageComposition } from './messageComposition'
import { sendComposedMessage } from './sendComposedMessage'
import { chooseSlashCommand } from './suggestions'

/**
 * Made anew before each test. Some tests put another MessageComposition into composition to act as
 * a restarted app or another chat, so helpers must read the variable when they run and not keep an
 * earlier value.
 */
let phone: OutgoingPhone
let composition: MessageComposition
let sentMessages: unknown[][]
let composerOptions: ComposerOptions

const mail: MentionCandidate = {
  id: 'mail',
  category: 'app',
  label: 'Mail',
  appMention: { name: 'Mail', path: 'connector://mail' },
}
const calendar: MentionCandidate = {
  id: 'calendar',
  category: 'app',
  label: 'Calendar',
  appMention: { name: 'Calendar', path: 'connector://calendar' },
}
const care: MentionCandidate = { id: 'care', category: 'skill', label: 'Lens care' }
/**
 * The title is read before the dialog is dismissed, because afterwards it's no longer the active
 * one. Dismissing it keeps it out of later expectations. Returns undefined if no dialog is open.
 */
const takeDialogTitle = () => {
  const title = getActiveDialog()?.title
  dismissActiveDialog()
  return title
}

beforeEach(() => {
  phone = new OutgoingPhone()
  composition = new MessageComposition('draft', phone.outgoing)
  sentMessages = []
  composerOptions = {
    connected: true,
    blocked: false,
    inboxKey: 'chat',
    // Records the arguments just as they were passed: a message without an app is a list of two,
    // text and attachments, and the app is a third entry.
    onSend: async (...message) => void sentMessages.push(message),
  }
  composition.setComposerOptions(composerOptions)
})

test("a long quote isn't cut in the middle of an emoji", () => {
  // The emoji takes two UTF-16 units and the limit falls between them. A plain cut would keep half
  // of it, so the quote ends one unit below the limit.
  quoteInto('long', `${'x'.repeat(QUOTE_MAX_CHARS - 1)}🐦 flies`)
  expect(readInbox('long').quote).toBe('x'.repeat(QUOTE_MAX_CHARS - 1))
})

test('a message contains the names of its mention chips, below the quote', async () => {
  quoteInto('chat', 'The lamp\nturns')
  composition.setTypedText('Ask @Lens care about @ma')
  composition.selectMention(mail)
  composition.selectMention(care)
  await sendComposedMessage(composition)
  expect(sentMessages).toEqual([['> The lamp\n> turns\n\nAsk @Lens care about @Mail', [], mail.appMention]])
  expect([composition.text, composition.getState().chips, readInbox('chat').quote]).toEqual(['', [], null])
})

test('when two messages about different documents share a draft, the second one names its document in the text', () => {
  addMessageWithQuote('[Document] “Lamp”', 'Shorter.', 'chat', 'draft')
  // The inbox holds one quote, which the first message has taken. The second one therefore goes
  // into the draft together with its document's name, after a blank line.
  addMessageWithQuote('[Document] “Ships”', 'In French.', 'chat', 'draft')
  expect(readInbox('chat').quote).toBe('[Document] “Lamp”')
  expect(outgoingMessageManager.drafts.readDraft('draft')).toBe('Shorter.\n\n[Document] “Ships”\nIn French.')
  // Many tests use the inbox "chat", so a quote left behind here could end up in a later test's
  // message.
  clearQuote('chat')
})

const linear = {
  ...mail,
  id: 'linear',
  label: 'Linear',
  appMention: { name: 'Linear', path: 'app://linear' },
}

// Each part is what the user types, followed by the mention chosen for it. The second value is the
// text that should be sent after "please" has been added.
test.each([
  [
    [
      ['compare @ma', mail],
      ['with @lin', linear],
      ['and read @le', care],
    ],
    'compare @Mail with @Linear and read @“Lens care” please',
  ],
  [
    [
      ['@ma', mail],
      ['compare with @lin', linear],
    ],
    '@Mail compare with @Linear please',
  ],
  // The second app replaces the first one, because no other text was written in between.
  [
    [
      ['@ma', mail],
      ['@lin', linear],
    ],
    '@Linear please',
  ],
] as const)(
  'mentions stay where they were written, even if another app replaces the mentioned one: %#',
  async (parts, expectedText) => {
    for (const [typed, mention] of parts) {
      composition.setTypedText(composition.text + typed)
      composition.selectMention(mention)
    }
    composition.setTypedText(`${composition.text}please`)
    await sendComposedMessage(composition)
    // A message calls one app, and the app chosen last wins, so it's Linear in all three rows.
    // Lens care comes later in the first row, but it's a skill and doesn't take the app's place.
    expect(sentMessages).toEqual([[expectedText, [], linear.appMention]])
  },
)

test('deleting a name from its sentence removes the mention, until the name is written again', async () => {
  // Chosen while the field is empty, so it isn't tied to a sentence: its chip outlives the text
  // being rewritten to "ask", and its name is put in front when the message is sent.
  composition.selectMention(care)
  composition.setTypedText('ask @ma')
  composition.selectMention(mail)
  composition.setTypedText('ask')
  expect([composition.getState().chips.map(({ label }) => label), composition.mentionedApp]).toEqual([
    ['Lens care'],
    null,
  ])
  await sendComposedMessage(composition)
  composition.setTypedText('ask @ma')
  composition.selectMention(mail)
  const previousText = composition.text
  composition.setTypedText('@le')
  composition.selectMention(care)
  composition.setTypedText(`Please ${previousText}`)
  await sendComposedMessage(composition)
  expect(sentMessages).toEqual([
    ['@“Lens care” ask', []],
    ['@“Lens care” Please ask @Mail', [], mail.appMention],
  ])
})

test("a message doesn't call an app if the user continued its name to a different one", async () => {
  composition.setTypedText('ask @ma')
  composition.selectMention(mail)
  composition.setTypedText('ask @Mailgun')
  await sendComposedMessage(composition)
  composition.setComposerOptions({
    ...composerOptions,
    mentionCandidates: [mail, { ...care, label: 'Mail Merge' }],
  })
  composition.setTypedText('ask @ma')
  composition.selectMention(mail)
  composition.setTypedText('ask @Mail Merge')
  // After a restart, the list of mentions hasn't been loaded yet.
  phone.outgoing.drafts.flushDrafts()
  composition = new MessageComposition('draft', phone.outgoing)
  // These options have no mentionCandidates, so the knowledge that Mail is no longer meant has to
  // come from the saved draft.
  composition.setComposerOptions(composerOptions)
  await sendComposedMessage(composition)
  expect(sentMessages).toEqual([
    ['ask @Mailgun', []],
    ['ask @Mail Merge', []],
  ])
})

describe('a message that the user cancels before it is sent', () => {
  // The name differs from the label that the user sees. onSend passes on the mention and not its
  // chip, so the label travels inside the mention and the chip can return as "Google Drive".
  const appMention = { name: 'googledrive', path: 'connector://tarn_apps', label: 'Google Drive' }
  const drive: MentionCandidate = { id: 'drive', category: 'app', label: 'Google Drive', appMention }
  const apps = () => composition.getState().chips.map(({ label }) => label)
  // Cancels the first message in the outbox, so a test that writes a second one must cancel the
  // earlier one before. With an empty outbox the id is an empty string.
  const cancelMessage = () => {
    const { outbox } = phone.outgoing
    outbox.cancelOutgoing(outbox.messages.ofCurrentPairing()[0]?.id ?? '')
  }

  // Writes and sends one message that mentions Google Drive. A null chat uses the draft for new
  // chats, and the message then gets the conversation id "begun". The new composition stays in the
  // shared variable, which is where a cancelled message's text is expected to return.
  const write = async (chat: string | null, start?: OutgoingMessage['start']) => {
    composition = new MessageComposition(draftKey(FINGERPRINT, chat), phone.outgoing)
    const onSend: ComposerOptions['onSend'] = (text, attachments, mention) =>
      phone.outgoing.outbox.submitMessage({
        conversationId: chat ?? 'begun',
        text,
        attachments,
        appMention: mention,
        ...(start && { start }),
      })
    composition.setComposerOptions({ ...composerOptions, sendsOffline: true, onSend })
    composition.setTypedText('ask @dri')
    composition.selectMention(drive)
    await sendComposedMessage(composition)
    // The field is emptied as soon as the outbox has accepted the message, even though the phone
    // is offline.
    expect([composition.text, composition.mentionedApp]).toEqual(['', null])
  }

  beforeEach(async () => {
    // While the phone is offline the message stays in the outbox, where it can still be cancelled.
    phone.online = false
    await write('chat')
  })

  test.each([false, true])(
    'still calls its app when it is sent again (started a new chat: %s)',
    async begins => {
      // beforeEach has already put a message in the outbox. It must go first, or the cancelMessage
      // call below would pick it instead of the one that starts a chat.
      if (begins) {
        cancelMessage()
        await write(null, { projectId: 'harbour', choice: {} })
      }
      cancelMessage()
      expect([composition.text, composition.mentionedApp?.mention]).toEqual([
        'ask @“Google Drive”',
        appMention,
      ])
    },
  )

  test("doesn't replace the app of a message that was written in the meantime", () => {
    composition.setTypedText('read @ma')
    composition.selectMention(mail)
    cancelMessage()
    // Both names are in the text now and both have chips, but a message calls one app, and the one
    // chosen for the newer text keeps that place.
    expect([apps(), composition.mentionedApp?.label]).toEqual([['Google Drive', 'Mail'], 'Mail'])
    // Removes the returned sentence, and with it the name of Google Drive, so its chip has to go
    // while Mail stays.
    composition.setTypedText('read @Mail')
    expect([apps(), composition.mentionedApp?.label]).toEqual([['Mail'], 'Mail'])
  })

  test('shows an app only once if the new text mentions it, too', () => {
    composition.setTypedText('read @dri')
    composition.selectMention(drive)
    // The field and the returned text both name Google Drive, so their mentions have to merge into
    // one chip.
    cancelMessage()
    expect(apps()).toEqual(['Google Drive'])
  })
})

test('a disconnected app is no longer called, and its name is deleted if it was the whole text', () => {
  const bring = () => {
    chooseApp('chat', { label: 'Mail', mention: mail.appMention! })
    composition.addSelectedApp(selectionFor('chat')!)
  }
  bring()
  // The callback tells which apps are disconnected. Linear isn't mentioned, so nothing may change.
  composition.removeDisconnectedApps(({ name }) => name === 'Linear')
  expect([composition.mentionedApp?.label, composition.text]).toEqual(['Mail', '@Mail '])
  composition.removeDisconnectedApps(({ name }) => name === 'Mail')
  expect([composition.mentionedApp, composition.text]).toEqual([null, ''])
  bring()
  composition.setTypedText(`${composition.text}news?`)
  composition.removeDisconnectedApps(() => true)
  expect([composition.mentionedApp, composition.text]).toEqual([null, '@Mail news?'])
})

test('an app that was chosen on the apps screen stays with its text, also when the draft moves to a new chat', () => {
  // A real draft key is needed here, since the move below finds the draft by fingerprint and chat.
  composition = new MessageComposition(draftKey(FINGERPRINT, 'chat'), phone.outgoing)
  chooseApp('chat', { label: 'Mail', mention: mail.appMention! })
  composition.addSelectedApp(selectionFor('chat')!)
  composition.setTypedText(`${composition.text}news?`)
  phone.outgoing.drafts.restoreToDraft(composition.draftKey, { text: 'Hello', attachments: [] })
  expect(composition.mentionedApp?.label).toBe('Mail')
  phone.outgoing.moveQuoteAndDraftToNewChatDraft(FINGERPRINT, 'chat')
  const next = new MessageComposition(draftKey(FINGERPRINT), phone.outgoing)
  expect([next.text, next.mentionedApp?.label]).toEqual(['Hello\n\n@Mail news?', 'Mail'])
})

// The first row has an empty line inside the quote and a quoted line inside the message, so the
// split has to find where the leading quote really ends. In the last row "> a" is followed
// directly by text without a blank line, so it's part of the message and the result is null.
test.each([
  ['The lamp\n\nturns', 'Why?\n\n> really?'],
  ['The lamp', ''],
  ['', 'Why?'],
  ['', '> a\nWhy?'],
])('splits a message into the quote %j and the text %j, unless the quote is empty', (quote, message) => {
  const both = quote ? { quote, message } : null
  expect(separateQuoteFromMessage(quote ? quoted(quote, message) : message)).toEqual(both)
})

test("a quote that was moved out of a deleted chat isn't sent from that chat again", () => {
  quoteInto('gone', 'The lamp')
  // Clears the stored draft directly and not through clearQuote, so readInbox has to follow the
  // drafts and not a copy of its own.
  outgoingMessageManager.drafts.clearDraft(currentComputerFieldDraftKey(quoteDraftFieldName('gone')))
  expect(readInbox('gone').quote).toBeNull()
})

test('a quote that was sent is deleted from the phone immediately, in case the app is closed', async () => {
  const key = currentComputerFieldDraftKey(quoteDraftFieldName('chat'))
  const { drafts, store } = outgoingMessageManager
  quoteInto('chat', 'The lamp')
  // Puts the quote in the store first, since otherwise it could be absent there for the wrong
  // reason. There's no second flush after sending: the deletion has to be written by the send
  // itself.
  drafts.flushDrafts()
  expect(store.get(key)).toBe('The lamp')
  composition.setTypedText('Light it')
  await sendComposedMessage(composition)
  expect(store.get(key)).toBeNull()
})

test('mentions are restored with their draft, also in another window, and are cleared when the message is sent', async () => {
  composition.setTypedText('Ask')
  composition.selectMention(mail)
  composition.selectMention(care)
  // Saves the draft before the phone is opened again, because the two compositions below are built
  // from what was saved.
  phone.outgoing.drafts.flushDrafts()
  phone.open()
  composition = new MessageComposition('draft', phone.outgoing)
  composition.setComposerOptions(composerOptions)
  // Shares the draft but never sends anything itself. Its chips still have to disappear when the
  // first composition sends the message.
  const other = new MessageComposition('draft', phone.outgoing)
  expect(other.getState().chips.map(({ label }) => label)).toEqual(['Mail', 'Lens care'])
  await sendComposedMessage(composition)
  expect(sentMessages).toEqual([['@Mail @“Lens care” Ask', [], mail.appMention]])
  // No saved text may remain either, or the sent message would come back at the next start.
  expect([other.getState().chips, phone.texts.size]).toEqual([[], 0])
})

test("a mention or a quote without any text isn't sent", async () => {
  // Neither a quote nor a chip counts as content: without typed text or a file there's nothing to
  // send.
  quoteInto('chat', 'The lamp')
  composition.selectMention(mail)
  await sendComposedMessage(composition)
  expect(sentMessages).toEqual([])
  clearQuote('chat')
})

test.each([
  [null, 'Light it'],
  ['The door', '> The lamp\n\n@Mail Light it'],
])(
  'if sending fails, the text, mentions and quote are restored before anything written since (new quote: %s)',
  async (newQuote, text) => {
    // Does nothing until onSend has been called and has replaced it with the reject function of
    // its promise.
    let refuse = (_: Error) => {}
    composition.setComposerOptions({
      ...composerOptions,
      onSend: () =>
        new Promise((_, reject) => {
          refuse = reject
        }),
    })
    quoteInto('chat', 'The lamp')
    composition.setTypedText('Light it')
    composition.selectMention(mail)
    const sending = sendComposedMessage(composition)
    // Lets the send get as far as onSend. If refuse were called earlier, it would still be the
    // empty function, and waiting for the send would never end.
    await settle()
    if (newQuote) quoteInto('chat', newQuote)
    composition.setTypedText('and the other one')
    composition.selectMention(care)
    refuse(new Error('No.'))
    await sending
    expect(composition.text).toBe(`${text}\n\nand the other one`)
    expect(composition.getState().chips).toMatchObject([{ label: 'Mail' }, { label: 'Lens care' }])
    expect([readInbox('chat').quote, takeDialogTitle()]).toEqual([newQuote ?? 'The lamp', 'Message not sent'])
    clearQuote('chat')
  },
)

test('if a message in image mode fails, its text returns in image mode', async () => {
  const { drafts } = phone.outgoing
  const imageMode = '{"image":{"ratio":"1:1","choosing":false}}'
  composition.setComposerOptions({
    ...composerOptions,
    async onSend() {
      // The options are written while the message is being sent, so restoring its text after the
      // failure mustn't reset them.
      drafts.writeSerializedDraftOptions('draft', imageMode)
      throw new Error('No.')
    },
  })
  composition.setTypedText('A red lamp')
  await sendComposedMessage(composition)
  expect([composition.text, drafts.readSerializedDraftOptions('draft')]).toEqual(['A red lamp', imageMode])
  expect(takeDialogTitle()).toBe('Message not sent')
})

test('a command of the phone runs and keeps the attachments; any other text that starts with "/" is sent as a message', async () => {
  const ran: string[] = []
  composition.setComposerOptions({
    ...composerOptions,
    // Returns true for "plan" alone, which marks the command as handled; push returns the new
    // length, so the comparison holds. With false the text goes out as a message.
    onSlashCommand: name => name === 'plan' && ran.push(name) > 0,
  })
  composition.updateAttachments(() => [sampleAttachment('a')])
  for (const text of ['/PLAN', '/review', '/plan b']) {
    composition.setTypedText(text)
    await sendComposedMessage(composition)
  }
  // "/PLAN" arrives as "plan", so case doesn't matter. "/plan b" has more text after the name, so
  // it's sent and the command isn't run a second time.
  expect([ran, sentMessages.map(([text]) => text)]).toEqual([['plan'], ['/review', '/plan b']])
})

test('text that is typed while a command runs stays in the field', async () => {
  let ran = (_: object) => {}
  const onSlashCommand = () =>
    new Promise<object>(resolve => {
      ran = resolve
    })
  composition.setComposerOptions({ ...composerOptions, onSlashCommand })
  composition.setTypedText('/compact')
  const sending = sendComposedMessage(composition)
  // Nothing is awaited before this, so the command must have been called already, with ran set to
  // its resolve function. Otherwise ran({}) would do nothing and the test would hang.
  composition.setTypedText('Next')
  ran({})
  await sending
  // Finishing the command may clear only its own "/compact", not the text that has replaced it.
  expect([composition.text, sentMessages]).toEqual(['Next', []])
})

test('a command is started only once if the user taps again while it runs, and can be repeated later', async () => {
  // Gets one function for each started command, so its length is the number of starts, and calling
  // an entry makes that command fail.
  const runs: (() => void)[] = []
  const onSlashCommand = () => new Promise<object>((_, reject) => runs.push(() => reject(new Error('No.'))))
  composition.setComposerOptions({ ...composerOptions, onSlashCommand })
  composition.setTypedText('/compact')
  const running = sendComposedMessage(composition)
  void sendComposedMessage(composition)
  // Choosing the command from the suggestions is a second way to start it and has to respect the
  // one that is running, too.
  void chooseSlashCommand(composition, { id: 'c', name: 'compact', description: '', source: 'builtin' })
  await settle()
  expect([runs.length, composition.text, sentMessages]).toEqual([1, '/compact', []])
  runs[0]?.()
  await running
  expect(takeDialogTitle()).toBe('Couldn’t send')
  // The command failed and its text is still in the field. The block on a second start must be
  // lifted after a failure as well, so this press starts it again.
  void sendComposedMessage(composition)
  await settle()
  expect(runs).toHaveLength(2)
})

test("send waits until files are prepared and uploaded, and a second press doesn't send the message twice", async () => {
  let prepared = () => {}
  let uploaded = () => {}
  const upload = () =>
    new Promise<ReturnType<typeof uploadedRef>>(resolve => {
      uploaded = () => resolve(uploadedRef('photo', 'photo'))
    })
  const uploads = { conversationId: 'chat', upload, cancel: async () => {} }
  composition.setComposerOptions({ ...composerOptions, uploads, onChatStarted: () => {} })
  attach(
    composition,
    (_, onPicked) => {
      onPicked([sampleAttachment('photo', { pending: true })])
      return new Promise(resolve => {
        prepared = () => resolve([sampleAttachment('photo')])
      })
    },
    false,
  )
  const sending = sendComposedMessage(composition)
  // Can be awaited right away, because a second press doesn't wait for the files. The first one
  // stays pending until the photo is both prepared and uploaded.
  await sendComposedMessage(composition)
  expect([takeDialogTitle(), composition.getState().keyboardRequest]).toEqual([
    'Not sent yet',
    { visible: false },
  ])
  // Ends only the preparation. The upload starts after it, so the message still has to wait.
  prepared()
  await settle()
  expect(sentMessages).toEqual([])
  uploaded()
  await sending
  // The text is empty: a file alone is enough for a message. It's sent with the reference from the
  // upload and not just with the local picture.
  expect(sentMessages).toMatchObject([['', [{ id: 'photo', uploaded: { id: 'on desk: photo' } }]]])
})

test.each([
  ['while a file uploads', {}],
  ['when it cannot be sent', { connected: false }],
])('text that was typed just before pressing send is saved %s, in case the app is closed', (_, more) => {
  const uploads = {
    conversationId: 'chat',
    // Never settles, so in the first row the message waits for as long as the test runs.
    upload: () => new Promise<never>(() => {}),
    cancel: async () => {},
  }
  composition.updateAttachments(() => [sampleAttachment('photo')])
  composition.setComposerOptions({ ...composerOptions, uploads, ...more })
  composition.setTypedText('What is this?')
  // Not awaited, since the send may never finish. The text has to be in the phone's storage as
  // soon as the call returns, without a flush.
  void sendComposedMessage(composition)
  dismissActiveDialog()
  expect([...phone.texts.values()]).toContain('What is this?')
})

test('a new connection retries uploads that broke, but not files that the computer refused', async () => {
  const uploadedIds: string[] = []
  const upload = async ({ id }: { id: string }) => {
    uploadedIds.push(id)
    // The kind of error decides about a retry: a lost connection may work the next time, while a
    // refusal by the computer would only be repeated.
    throw id === 'broken' ? connectionLostError() : new TarnRpcError('film is too large.')
  }
  composition.setComposerOptions({
    ...composerOptions,
    uploads: { conversationId: 'chat', upload, cancel: async () => {} },
  })
  composition.updateAttachments(() => [sampleAttachment('broken'), sampleAttachment('film')])
  startAttachmentUploads(composition)
  await settle()
  startAttachmentUploads(composition, 'connection lost')
  await settle()
  // The first round tries both files. The second, which is told that the connection was lost,
  // tries only "broken" again.
  expect(uploadedIds).toEqual(['broken', 'film', 'broken'])
})

test("a message isn't sent if its picture can't be read", async () => {
  let fail = () => {}
  const picker: AttachmentPicker = (_, onPicked) => {
    onPicked([sampleAttachment('photo', { pending: true })])
    return new Promise((_, reject) => {
      fail = () => reject(new Error('Not in the cloud'))
    })
  }
  attach(composition, picker, false)
  composition.setTypedText('What is this?')
  const sending = sendComposedMessage(composition)
  // The text could be sent alone, but the user meant it to go with the picture. So the whole send
  // is given up: the text stays, the unreadable picture is removed and a dialog tells why.
  fail()
  await sending
  expect([composition.text, composition.attachments, sentMessages, takeDialogTitle()]).toEqual([
    'What is this?',
    [],
    [],
    'Could not attach',
  ])
})

test.each([
  ['is sent with the image', { dataUrl: 'data:image/png;base64,AAAA', width: 10, height: 10 }, null],
  ["isn't sent if there is no image", null, 'Could not attach'],
])('a message that is sent while an image is being pasted %s', async (_, picture, dialogTitle) => {
  // Lets the test decide when the clipboard answers, so that send is pressed while the image is
  // still being read.
  const reading = Promise.withResolvers<ClipboardPicture | null>()
  vi.spyOn(clipboard, 'readPicture').mockReturnValue(reading.promise)
  vi.spyOn(attachmentStorage, 'save').mockResolvedValue()
  vi.spyOn(attachmentStorage, 'uriOf').mockResolvedValue('file:pasted')
  vi.spyOn(attachmentStorage, 'sizeOf').mockResolvedValue(3)
  attach(composition, pasteImage)
  composition.setTypedText('What is this?')
  const sending = sendComposedMessage(composition)
  await settle()
  // Waiting has to begin with the paste itself, before it's known whether there is an image at
  // all.
  expect(sentMessages).toEqual([])
  reading.resolve(picture)
  await sending
  // Without a dialog the title is undefined, which is turned into null to match the table.
  expect(takeDialogTitle() ?? null).toBe(dialogTitle)
  expect(sentMessages).toMatchObject(picture ? [['What is this?', [{ name: 'Pasted image.png' }]]] : [])
  expect([composition.text, composition.attachments]).toEqual([picture ? '' : 'What is this?', []])
  // The spies sit on shared objects, so they're taken off again before the next row and the tests
  // that follow.
  vi.restoreAllMocks()
})

describe('a message that waits for its files', () => {
  // Set by each call of upload. A test has to let the send reach the upload, with settle(), before
  // it calls this.
  let uploaded: () => void
  // The target is written in front of each recorded text, as in "shop: Build it", so a test can
  // see which options were used for a message. The reference is for "plan", the id of the file
  // that these tests attach.
  const optionsWithPendingUpload = (target: string, sentTexts: string[]): ComposerOptions => ({
    ...composerOptions,
    newChatTarget: target,
    onSend: async text => void sentTexts.push(`${target}: ${text}`),
    uploads: {
      conversationId: target,
      upload: () =>
        new Promise(resolve => {
          uploaded = () => resolve(uploadedRef('plan', 'plan'))
        }),
      cancel: async () => {},
    },
  })

  test('starts its chat in the project that was selected when send was pressed', async () => {
    const started: string[] = []
    composition.setComposerOptions(optionsWithPendingUpload('shop', started))
    composition.setTypedText('Build it')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    const sending = sendComposedMessage(composition)
    await settle()
    // The user switches to another project while the file uploads. The recorded "shop: Build it"
    // shows that the send keeps the options it had when it was pressed.
    composition.setComposerOptions(optionsWithPendingUpload('garden', started))
    uploaded()
    await sending
    expect(started).toEqual(['shop: Build it'])
  })

  test('is sent immediately if it may be stored on the phone, because the file is uploaded later', async () => {
    const started: string[] = []
    composition.setComposerOptions({ ...optionsWithPendingUpload('shop', started), sendsOffline: true })
    composition.setTypedText('Build it')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    // Awaited without ever calling uploaded, so the test would hang if the send still waited for
    // the file.
    await sendComposedMessage(composition)
    expect([started, composition.text]).toEqual([['shop: Build it'], ''])
  })

  test('leaves text that was typed in the meantime in the field', async () => {
    const started: string[] = []
    composition.setComposerOptions(optionsWithPendingUpload('shop', started))
    composition.setTypedText('Build it')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    const sending = sendComposedMessage(composition)
    await settle()
    // The new text begins with the waiting message. Once that is sent, only its part is cut from
    // the front, along with the space: "Build it and then" leaves "and then".
    composition.setTypedText('Build it and then')
    // Saves the longer text, so that the last expectation can show that it was replaced without
    // another flush.
    phone.outgoing.drafts.flushDrafts()
    uploaded()
    await sending
    expect([started, composition.text]).toEqual([['shop: Build it'], 'and then'])
    // The user is still typing, so sending mustn't hide the keyboard.
    expect(composition.getState().keyboardRequest).not.toEqual({ visible: false })
    // The remaining text must be saved immediately, because the app may be closed at any time.
    expect(phone.texts.get('draft')).toBe('and then')
  })

  test.each([
    ['the same app', 'Ask @Mail', mail, ['Ask @Mail', mail.appMention], 'Mail'],
    ['another app', 'Ask @Mail', calendar, ['Ask @Mail', mail.appMention], 'Calendar'],
    ['another app than in the chip', '@Mail Look', calendar, ['@Mail Look', mail.appMention], 'Calendar'],
    ['the first app', 'Look at this', mail, ['Look at this'], 'Mail'],
    ['an app, without any text in the first message', '', mail, [''], 'Mail'],
  ])(
    'leaves the mention and the quote of the next message in the field: %s',
    async (_, text, app, sent, name) => {
      // Takes onSend from the shared options, so messages are recorded in full in sentMessages,
      // including their app.
      composition.setComposerOptions({
        ...optionsWithPendingUpload('shop', []),
        onSend: composerOptions.onSend,
      })
      const [beforeApp, afterApp] = text.split('@Mail')
      composition.setTypedText(text)
      if (afterApp !== undefined) {
        composition.setTypedText(`${beforeApp}@Ma`)
        composition.selectMention(mail)
        // Trimmed because choosing Mail has already left a space after the name.
        composition.setTypedText(composition.text + afterApp.trim())
      }
      composition.updateAttachments(() => [sampleAttachment('plan')])
      const sending = sendComposedMessage(composition)
      await settle()
      composition.setTypedText(`${composition.text} @`)
      composition.selectMention(app)
      composition.setTypedText(`${composition.text}any news?`)
      // Arrives after send was pressed, so it belongs to the next message and must not be put
      // above the first one.
      quoteInto('chat', 'The lamp')
      uploaded()
      await sending
      await sendComposedMessage(composition)
      // Skips the attachments, so that each entry is the text, followed by the app if there was
      // one.
      const [first, ...others] = sentMessages.map(([message, , ...mention]) => [message, ...mention])
      expect(first).toEqual(sent)
      expect(others).toEqual([[`> The lamp\n\n@${name} any news?`, app.appMention]])
    },
  )

  test("doesn't include a mention or a quote that the user removes in the meantime", async () => {
    const { onSend } = composerOptions
    composition.setComposerOptions({ ...optionsWithPendingUpload('shop', []), onSend })
    composition.setTypedText('Look')
    composition.selectMention(mail)
    composition.selectMention(care)
    quoteInto('chat', 'The lamp')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    const sending = sendComposedMessage(composition)
    await settle()
    // The first chip is Mail, which was chosen first. Removals count until the message really
    // leaves, whereas additions in the meantime belong to the next one.
    composition.removeChip(composition.getState().chips[0]!)
    clearQuote('chat')
    uploaded()
    await sending
    expect(sentMessages).toMatchObject([['@“Lens care” Look', [{ id: 'plan' }]]])
    // Two entries, the text and the attachments, show that no app was passed on.
    expect(sentMessages[0]).toHaveLength(2)
  })

  test('calls its app, and so does the next message, if the first one has it from the apps screen', async () => {
    const { onSend } = composerOptions
    composition.setComposerOptions({ ...optionsWithPendingUpload('shop', []), onSend })
    chooseApp('chat', { label: 'Mail', mention: mail.appMention! })
    composition.addSelectedApp(selectionFor('chat')!)
    composition.setTypedText('@Mail Look')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    const sending = sendComposedMessage(composition)
    await settle()
    composition.setTypedText('@Mail Look and ask @ma')
    composition.selectMention(mail)
    uploaded()
    await sending
    await sendComposedMessage(composition)
    expect(sentMessages).toMatchObject([
      ['@Mail Look', [{ id: 'plan' }], mail.appMention],
      ['and ask @Mail', [], mail.appMention],
    ])
  })

  test.each([
    ['is sent, and a command that was typed in the meantime stays in the field', '/plan', false],
    ["isn't sent if it was only a photo that the user has removed", 'Any news?', true],
  ])('%s', async (_, typed, isRemoved) => {
    const commands: string[] = []
    const photo = sampleAttachment('photo', { pending: true })
    let prepared = () => {}
    // Records any command that is started and reports it as handled, so an unwanted start would
    // show up in the list.
    const onSlashCommand = (name: string) => commands.push(name) > 0
    composition.setComposerOptions({ ...composerOptions, onSlashCommand })
    const picker: AttachmentPicker = (_, onPicked) => {
      onPicked([photo])
      return new Promise(resolve => {
        prepared = () => resolve([sampleAttachment('photo')])
      })
    }
    attach(composition, picker, false)
    // Pressed with an empty field, so the message consists of the photo alone.
    const sending = sendComposedMessage(composition)
    // Typed after the press, so it isn't part of the waiting message. When the wait ends, "/plan"
    // must be neither run as a command nor sent as text.
    composition.setTypedText(typed)
    // Takes away all that the message consisted of. The send then has to end without a message,
    // and mustn't use the newly typed text in its place.
    if (isRemoved) removeAttachment(composition, photo)
    prepared()
    await sending
    expect(sentMessages).toMatchObject(isRemoved ? [] : [['', [{ id: 'photo' }]]])
    expect([composition.text, commands]).toEqual([typed, []])
  })

  test.each([
    ['Look', '@Mail any news?'],
    ['', 'any news?'],
  ])(
    'moves the next message to the new chat together with its app (first message: %j)',
    async (text, next) => {
      const newChat = new MessageComposition('new chat', phone.outgoing)
      composition.setComposerOptions({
        ...optionsWithPendingUpload('shop', []),
        // The new chat takes over what is left in the field after the first message has been cut
        // off.
        onChatStarted: () => composition.moveTextTo(newChat),
      })
      composition.setTypedText(text)
      composition.updateAttachments(() => [sampleAttachment('plan')])
      const sending = sendComposedMessage(composition)
      await settle()
      composition.setTypedText(`${text} @`)
      composition.selectMention(mail)
      composition.setTypedText(`${composition.text}any news?`)
      uploaded()
      await sending
      expect([composition.text, composition.getState().chips, composition.mentionedApp]).toEqual([
        '',
        [],
        null,
      ])
      phone.open()
      // Reads the draft afresh, to show that the app was saved with the moved text and isn't only
      // held by newChat.
      const reopened = new MessageComposition('new chat', phone.outgoing)
      for (const { text, mentionedApp } of [newChat, reopened])
        expect([text, mentionedApp?.mention]).toEqual([next, mail.appMention])
    },
  )

  test('is never sent to another computer', async () => {
    const started: string[] = []
    composition.setComposerOptions(optionsWithPendingUpload('', started))
    composition.setTypedText('Build it')
    composition.updateAttachments(() => [sampleAttachment('plan')])
    const sending = sendComposedMessage(composition)
    await settle()
    // Switches to another computer while the upload is still running. The message was meant for
    // the first one, so it's given up when the upload ends: the text stays in the field, which no
    // longer waits.
    bindPairingScope(JSON.stringify(['other desk', 'phone']))
    uploaded()
    await sending
    expect([started, composition.text, composition.getState().waitingForFiles]).toEqual([
      [],
      'Build it',
      false,
    ])
  })
})

test("a message has at most eight files, and a file that is removed while it is being prepared isn't added again", async () => {
  composition.updateAttachments(() => Array.from({ length: 6 }, (_, i) => sampleAttachment(`${i}`)))
  // Six files are attached, so the limit passed to the picker is 2. It returns five anyway, and
  // only the first two may be added.
  await attach(composition, async limit =>
    Array.from({ length: limit + 3 }, (_, i) => sampleAttachment(`new ${i}`)),
  )
  expect(composition.attachments.map(({ id }) => id).slice(5)).toEqual(['5', 'new 0', 'new 1'])
  // With eight files there's no room at all, and the user is told so by a dialog.
  await attach(composition, async () => [sampleAttachment('one more')])
  expect([composition.attachments.length, takeDialogTitle()]).toEqual([8, 'Attachment limit'])

  composition.updateAttachments(() => [])
  await attach(composition, async (_, onPicked) => {
    const placeholder = sampleAttachment('slow', { pending: true })
    onPicked([placeholder])
    // Removed while the picker is still at work. The finished file comes back with the same id,
    // "slow", and has to be dropped.
    removeAttachment(composition, placeholder)
    return [sampleAttachment('slow')]
  })
  expect(composition.attachments).toEqual([])
  // 26 × 1,048,576 bytes is more than a file may have, so it's refused with a dialog and isn't
  // attached.
  await attach(composition, async () => [sampleAttachment('film', { size: 26 * 1_048_576 })])
  expect([composition.attachments, takeDialogTitle()]).toEqual([[], 'Could not attach'])
})

test("a button that acts on touch doesn't act again on release", () => {
  let now = 0
  let acts = 0
  const act = () => void acts++
  const guard = pressOnce(() => now)
  guard.pressIn(act)
  // Exactly at the end of the window, which still counts as the same touch. So the first press is
  // taken as the release and ignored; the second has no touch before it and acts, which makes two
  // in all.
  now = PRESS_WINDOW_MS
  guard.press(act)
  guard.press(act)
  expect(acts).toBe(2)
})
