// The composer's rules, without a screen.
import { beforeEach, describe, expect, test } from 'vitest'
import { chooseApp, selectionFor } from '@/features/apps/appChatSelection'
import { ownField } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import { quoteField } from '@/tarn/outgoing/besideDrafts'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { bindPairingScope } from '@/tarn/pairing/pairingScope'
import { settle } from '@/tarn/testing/manualClock'
import { FINGERPRINT, file, OutgoingPhone, uploadedAs } from '@/tarn/testing/outgoingPhone'
import { quoted, takenApart } from '@/tarn/words/quotes'
import { dismissActiveDialog, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { PRESS_WINDOW_MS, pressOnce } from '@/ui/forms/pressOnce'
import { attach, removeAttachment } from './attaching/attach'
import type { Picker } from './attaching/pick'
import { type ComposerHost, Composition } from './composition'
import type { MentionCandidate } from './mentions/mentions'
import { clearQuote, QUOTE_MAX_CHARS, quoteInto, readInbox, sayAbout } from './seams/composerInbox'
import { send } from './sendRoad'

let phone: OutgoingPhone
let composition: Composition
let handed: unknown[][]
let host: ComposerHost

const mail: MentionCandidate = {
  id: 'mail',
  category: 'app',
  label: 'Mail',
  appMention: { name: 'Mail', path: 'connector://mail' },
}
const care: MentionCandidate = { id: 'care', category: 'skill', label: 'Lens care' }
const told = () => {
  const title = getActiveDialog()?.title
  dismissActiveDialog()
  return title
}

beforeEach(() => {
  phone = new OutgoingPhone()
  composition = new Composition('draft', phone.outgoing)
  handed = []
  host = {
    connected: true,
    blocked: false,
    inboxKey: 'chat',
    onSend: async (...message) => void handed.push(message),
  }
  composition.lend(host)
})

test('a long quote ends in no half emoji', () => {
  quoteInto('long', `${'x'.repeat(QUOTE_MAX_CHARS - 1)}🐦 flies`)
  expect(readInbox('long').quote).toBe('x'.repeat(QUOTE_MAX_CHARS - 1))
})

test('a message names whom its chips mention, below what it quotes', async () => {
  quoteInto('chat', 'The lamp\nturns')
  composition.type('Ask @Lens care about @ma')
  composition.selectMention(mail)
  composition.selectMention(care)
  await send(composition)
  expect(handed).toEqual([['> The lamp\n> turns\n\nAsk @Lens care about @Mail', [], mail.appMention]])
  expect([composition.text, composition.now().chips, readInbox('chat').quote]).toEqual(['', [], null])
})

test('wishes about two things that wait in one draft are each told with their own', () => {
  sayAbout('[Document] “Lamp”', 'Shorter.', 'chat', 'draft')
  sayAbout('[Document] “Ships”', 'In French.', 'chat', 'draft')
  expect(readInbox('chat').quote).toBe('[Document] “Lamp”')
  expect(outgoing.drafts.readDraft('draft')).toBe('Shorter.\n\n[Document] “Ships”\nIn French.')
  clearQuote('chat')
})

const linear = {
  ...mail,
  id: 'linear',
  label: 'Linear',
  appMention: { name: 'Linear', path: 'app://linear' },
}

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
  // Another one was meant.
  [
    [
      ['@ma', mail],
      ['@lin', linear],
    ],
    '@Linear please',
  ],
] as const)(
  'names stay where they were written, also that of an app which another one replaced: %#',
  async (parts, sent) => {
    for (const [typed, mention] of parts) {
      composition.type(composition.text + typed)
      composition.selectMention(mention)
    }
    composition.type(`${composition.text}please`)
    await send(composition)
    expect(handed).toEqual([[sent, [], linear.appMention]])
  },
)

test('a name that is taken out of its sentence is meant no more, unless it comes back', async () => {
  composition.selectMention(care)
  composition.type('ask @ma')
  composition.selectMention(mail)
  composition.type('ask')
  expect([composition.now().chips.map(({ label }) => label), composition.mentionedApp]).toEqual([
    ['Lens care'],
    null,
  ])
  await send(composition)
  composition.type('ask @ma')
  composition.selectMention(mail)
  const whole = composition.text
  composition.type('@le')
  composition.selectMention(care)
  composition.type(`Please ${whole}`)
  await send(composition)
  expect(handed).toEqual([
    ['@“Lens care” ask', []],
    ['@“Lens care” Please ask @Mail', [], mail.appMention],
  ])
})

test('a wrong pick that was corrected by typing on calls nobody', async () => {
  composition.type('ask @ma')
  composition.selectMention(mail)
  composition.type('ask @Mailgun')
  await send(composition)
  composition.lend({ ...host, mentionCandidates: [mail, { ...care, label: 'Mail Merge' }] })
  composition.type('ask @ma')
  composition.selectMention(mail)
  composition.type('ask @Mail Merge')
  // The app was opened again, and knows no names yet.
  phone.outgoing.drafts.flushDrafts()
  composition = new Composition('draft', phone.outgoing)
  composition.lend(host)
  await send(composition)
  expect(handed).toEqual([
    ['ask @Mailgun', []],
    ['ask @Mail Merge', []],
  ])
})

describe('a message that is taken back before it left', () => {
  const appMention = { name: 'googledrive', path: 'connector://tarn_apps', label: 'Google Drive' }
  const drive: MentionCandidate = { id: 'drive', category: 'app', label: 'Google Drive', appMention }
  const apps = () => composition.now().chips.map(({ label }) => label)
  const takeBack = () => {
    const { outbox } = phone.outgoing
    outbox.cancelOutgoing(outbox.messages.own()[0]?.id ?? '')
  }

  const write = async (chat: string | null, start?: OutgoingMessage['start']) => {
    composition = new Composition(draftKey(FINGERPRINT, chat), phone.outgoing)
    const onSend: ComposerHost['onSend'] = (text, attachments, mention) =>
      phone.outgoing.outbox.submitMessage({
        conversationId: chat ?? 'begun',
        text,
        attachments,
        appMention: mention,
        ...(start && { start }),
      })
    composition.lend({ ...host, sendsOffline: true, onSend })
    composition.type('ask @dri')
    composition.selectMention(drive)
    await send(composition)
    expect([composition.text, composition.mentionedApp]).toEqual(['', null])
  }

  beforeEach(async () => {
    phone.online = false
    await write('chat')
  })

  test.each([false, true])('calls its app when it is sent again (began a chat: %s)', async begins => {
    if (begins) {
      takeBack()
      await write(null, { projectId: 'harbour', choice: {} })
    }
    takeBack()
    expect([composition.text, composition.mentionedApp?.mention]).toEqual(['ask @“Google Drive”', appMention])
  })

  test('leaves its app to what was written since', () => {
    composition.type('read @ma')
    composition.selectMention(mail)
    takeBack()
    expect([apps(), composition.mentionedApp?.label]).toEqual([['Google Drive', 'Mail'], 'Mail'])
    composition.type('read @Mail')
    expect([apps(), composition.mentionedApp?.label]).toEqual([['Mail'], 'Mail'])
  })

  test('names an app once that is named again', () => {
    composition.type('read @dri')
    composition.selectMention(drive)
    takeBack()
    expect(apps()).toEqual(['Google Drive'])
  })
})

test('an app that was disconnected is called no more, and its name goes with it where it is all that was written', () => {
  const bring = () => {
    chooseApp('chat', { label: 'Mail', mention: mail.appMention! })
    composition.receiveApp(selectionFor('chat')!)
  }
  bring()
  composition.loseApps(({ name }) => name === 'Linear')
  expect([composition.mentionedApp?.label, composition.text]).toEqual(['Mail', '@Mail '])
  composition.loseApps(({ name }) => name === 'Mail')
  expect([composition.mentionedApp, composition.text]).toEqual([null, ''])
  bring()
  composition.type(`${composition.text}news?`)
  composition.loseApps(() => true)
  expect([composition.mentionedApp, composition.text]).toEqual([null, '@Mail news?'])
})

test('an app that was chosen on its own screen is called wherever its words go', () => {
  composition = new Composition(draftKey(FINGERPRINT, 'chat'), phone.outgoing)
  chooseApp('chat', { label: 'Mail', mention: mail.appMention! })
  composition.receiveApp(selectionFor('chat')!)
  composition.type(`${composition.text}news?`)
  phone.outgoing.drafts.restoreToDraft(composition.draftKey, { text: 'Hello', attachments: [] })
  expect(composition.mentionedApp?.label).toBe('Mail')
  phone.outgoing.takeToNewChat(FINGERPRINT, 'chat')
  const next = new Composition(draftKey(FINGERPRINT), phone.outgoing)
  expect([next.text, next.mentionedApp?.label]).toEqual(['Hello\n\n@Mail news?', 'Mail'])
})

test.each([
  ['The lamp\n\nturns', 'Why?\n\n> really?'],
  ['The lamp', ''],
  ['', 'Why?'],
])('a message that quotes %j and says %j is shown as both', (quote, message) => {
  const both = quote && message ? { quote, message } : null
  expect(takenApart(quote ? quoted(quote, message) : message)).toEqual(both)
})

test('a quote that went with all that was written in a gone chat is not sent from there again', () => {
  quoteInto('gone', 'The lamp')
  outgoing.drafts.clearDraft(ownField(quoteField('gone')))
  expect(readInbox('gone').quote).toBeNull()
})

test('whom a message names is there again with its words, in another window too, and goes with them', async () => {
  composition.type('Ask')
  composition.selectMention(mail)
  composition.selectMention(care)
  phone.outgoing.drafts.flushDrafts()
  phone.open()
  composition = new Composition('draft', phone.outgoing)
  composition.lend(host)
  const other = new Composition('draft', phone.outgoing)
  expect(other.now().chips.map(({ label }) => label)).toEqual(['Mail', 'Lens care'])
  await send(composition)
  expect(handed).toEqual([['@Mail @“Lens care” Ask', [], mail.appMention]])
  expect([other.now().chips, phone.texts.size]).toEqual([[], 0])
})

test('a chip or a quote alone is no message', async () => {
  quoteInto('chat', 'The lamp')
  composition.selectMention(mail)
  await send(composition)
  expect(handed).toEqual([])
  clearQuote('chat')
})

test('a message that was not sent is taken apart again, before what was written since', async () => {
  let refuse = (_: Error) => {}
  composition.lend({
    ...host,
    onSend: () =>
      new Promise((_, reject) => {
        refuse = reject
      }),
  })
  quoteInto('chat', 'The lamp')
  composition.type('Light it')
  composition.selectMention(mail)
  const sending = send(composition)
  await settle()
  composition.type('and the other one')
  composition.selectMention(care)
  refuse(new Error('No.'))
  await sending
  expect(composition.text).toBe('Light it\n\nand the other one')
  expect(composition.now().chips).toMatchObject([{ label: 'Mail' }, { label: 'Lens care' }])
  expect([readInbox('chat').quote, told()]).toEqual(['The lamp', 'Message not sent'])
  clearQuote('chat')
})

test('a command of the phone runs and leaves files alone; any other text that begins like one is a message', async () => {
  const ran: string[] = []
  composition.lend({ ...host, onSlashCommand: name => name === 'plan' && ran.push(name) > 0 })
  composition.changeAttachments(() => [file('a')])
  for (const text of ['/PLAN', '/review', '/plan b']) {
    composition.type(text)
    await send(composition)
  }
  expect([ran, handed.map(([text]) => text)]).toEqual([['plan'], ['/review', '/plan b']])
})

test('what is written while a command runs stays', async () => {
  let ran = (_: object) => {}
  const onSlashCommand = () =>
    new Promise<object>(resolve => {
      ran = resolve
    })
  composition.lend({ ...host, onSlashCommand })
  composition.type('/compact')
  const sending = send(composition)
  composition.type('Next')
  ran({})
  await sending
  expect([composition.text, handed]).toEqual(['Next', []])
})

test('send waits for files that are prepared and uploaded, and a second press does not send twice', async () => {
  let prepared = () => {}
  let uploaded = () => {}
  const upload = () =>
    new Promise<ReturnType<typeof uploadedAs>>(resolve => {
      uploaded = () => resolve(uploadedAs('photo', 'photo'))
    })
  const uploads = { conversationId: 'chat', upload, cancel: async () => {} }
  composition.lend({ ...host, uploads, onBegun: () => {} })
  attach(
    composition,
    (_, onPicked) => {
      onPicked([file('photo', { pending: true })])
      return new Promise(resolve => {
        prepared = () => resolve([file('photo')])
      })
    },
    false,
  )
  const sending = send(composition)
  await send(composition)
  expect([told(), composition.now().keyboard]).toEqual(['Not sent yet', { wanted: false }])
  prepared()
  await settle()
  expect(handed).toEqual([])
  uploaded()
  await sending
  expect(handed).toMatchObject([['', [{ id: 'photo', uploaded: { id: 'on desk: photo' } }]]])
})

test.each([
  ['while a file travels', {}],
  ['when it has to stay', { connected: false }],
])('what was typed right before send is kept %s: the app may die', (_, more) => {
  const uploads = {
    conversationId: 'chat',
    upload: () => new Promise<never>(() => {}),
    cancel: async () => {},
  }
  composition.changeAttachments(() => [file('photo')])
  composition.lend({ ...host, uploads, ...more })
  composition.type('What is this?')
  void send(composition)
  dismissActiveDialog()
  expect([...phone.texts.values()]).toContain('What is this?')
})

test('a message whose picture turns out to be unreadable stays in its field', async () => {
  let fail = () => {}
  const picker: Picker = (_, onPicked) => {
    onPicked([file('photo', { pending: true })])
    return new Promise((_, reject) => {
      fail = () => reject(new Error('Not in the cloud'))
    })
  }
  attach(composition, picker, false)
  composition.type('What is this?')
  const sending = send(composition)
  fail()
  await sending
  expect([composition.text, composition.attachments, handed, told()]).toEqual([
    'What is this?',
    [],
    [],
    'Could not attach',
  ])
})

describe('a message that waits for its file', () => {
  let uploaded: () => void
  const waiting = (startsIn: string, into: string[]): ComposerHost => ({
    ...host,
    startsIn,
    onSend: async text => void into.push(`${startsIn}: ${text}`),
    uploads: {
      conversationId: startsIn,
      upload: () =>
        new Promise(resolve => {
          uploaded = () => resolve(uploadedAs('plan', 'plan'))
        }),
      cancel: async () => {},
    },
  })

  test('starts its chat in the project in which send was pressed', async () => {
    const started: string[] = []
    composition.lend(waiting('shop', started))
    composition.type('Build it')
    composition.changeAttachments(() => [file('plan')])
    const sending = send(composition)
    await settle()
    composition.lend(waiting('garden', started))
    uploaded()
    await sending
    expect(started).toEqual(['shop: Build it'])
  })

  test('leaves at once where it may wait on the phone: its file travels with it', async () => {
    const started: string[] = []
    composition.lend({ ...waiting('shop', started), sendsOffline: true })
    composition.type('Build it')
    composition.changeAttachments(() => [file('plan')])
    await send(composition)
    expect([started, composition.text]).toEqual([['shop: Build it'], ''])
  })

  test('leaves behind what was typed since', async () => {
    const started: string[] = []
    composition.lend(waiting('shop', started))
    composition.type('Build it')
    composition.changeAttachments(() => [file('plan')])
    const sending = send(composition)
    await settle()
    composition.type('Build it and then')
    phone.outgoing.drafts.flushDrafts()
    uploaded()
    await sending
    expect([started, composition.text]).toEqual([['shop: Build it'], 'and then'])
    expect(composition.now().keyboard).not.toEqual({ wanted: false })
    // The app may be killed right after.
    expect(phone.texts.get('draft')).toBe('and then')
  })

  test('never goes to another computer', async () => {
    const started: string[] = []
    composition.lend(waiting('', started))
    composition.type('Build it')
    composition.changeAttachments(() => [file('plan')])
    const sending = send(composition)
    await settle()
    bindPairingScope(JSON.stringify(['other desk', 'phone']))
    uploaded()
    await sending
    expect([started, composition.text, composition.now().waiting]).toEqual([[], 'Build it', false])
  })
})

test('a message carries eight files at most, and one taken away while it is prepared stays away', async () => {
  composition.changeAttachments(() => Array.from({ length: 6 }, (_, i) => file(`${i}`)))
  await attach(composition, async limit => Array.from({ length: limit + 3 }, (_, i) => file(`new ${i}`)))
  expect(composition.attachments.map(({ id }) => id).slice(5)).toEqual(['5', 'new 0', 'new 1'])
  await attach(composition, async () => [file('one more')])
  expect([composition.attachments.length, told()]).toEqual([8, 'Attachment limit'])

  composition.changeAttachments(() => [])
  await attach(composition, async (_, onPicked) => {
    const placeholder = file('slow', { pending: true })
    onPicked([placeholder])
    removeAttachment(composition, placeholder)
    return [file('slow')]
  })
  expect(composition.attachments).toEqual([])
  await attach(composition, async () => [file('film', { size: 26 * 1_048_576 })])
  expect([composition.attachments, told()]).toEqual([[], 'Could not attach'])
})

test('a button that acted on touch does not act again on release', () => {
  let now = 0
  let acts = 0
  const act = () => void acts++
  const guard = pressOnce(() => now)
  guard.pressIn(act)
  now = PRESS_WINDOW_MS
  guard.press(act)
  guard.press(act)
  expect(acts).toBe(2)
})
