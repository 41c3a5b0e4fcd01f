// What the user is writing, chat by chat and field by field: its text, its files and how it is meant, there again after
// a restart. Whoever shows a draft shows it as it is, whoever wrote it.
import { addressPart } from '@tarn/shared/addressPart'
import { type AppMention, namedApp } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { Listeners } from '../listeners'
import { joinedChoice } from '../models/startChoice'
import { anything, readJson } from '../shapes/shapes'
import type { Moved } from '../stores'
import { type Attachment, MAX_ATTACHMENTS, parseAttachment } from './attachments'
import { joinedFields, joinedRecords, joinedTexts, leftOf } from './joinedWords'
import type { StoredMessage } from './storedMessages'
import type { WholeStore } from './wholeStore'

/** The longest that typed text is at risk. */
export const DRAFT_SAVE_MS = 400

const PREFIX = 'tarn.mobile.draft.'
/** What is kept beside a text, under its key and one of these. */
const FILES = '.files'
/** How the words are meant, whom they name, and, by place, what the next new chat runs with and which accounts pay. */
const MEANINGS = ['.meaning', '.names', '.next', '.accounts'] as const
type MeaningKind = (typeof MEANINGS)[number]
/** For the next new chat. */
const NOTHING_CHOSEN = '{"":{}}'
const DAY = '.day'
const BESIDE = [FILES, ...MEANINGS, DAY]
const HOME = 'home'
const NO_FILES: readonly Attachment[] = []
/** From its last letter on: where a line or a sentence ends. */
const WHOLE = /^(.?\s*(\n|$)|[.!?…]\s|[。！？])/

/** Without a chat, the draft of the next new one. */
export function draftKey(fingerprint?: string | null, chatId?: string | null): string {
  // A name may end as the keys of what lies beside a text do.
  const name = addressPart(chatId || HOME).replaceAll('.', '%2E')
  return `${PREFIX}${addressPart(fingerprint || 'none')}.${name}`
}

export const FIELD = 'field:'

/** New to-dos wait in the outbox under this name, and are written in the field of that name. */
export const NEW_TODO = `${FIELD}todo`

/** Of a field that belongs to no chat. */
export function fieldKey(fingerprint: string | null | undefined, name: string): string {
  return draftKey(fingerprint, FIELD + name)
}

const isField = (key: string) => key.includes(`.${addressPart(FIELD)}`)

const joined = (key: string, here: string, before: string, now: string) =>
  (isField(key) ? joinedFields : joinedTexts)(here, before, now)

const DAY_MS = 24 * 60 * 60 * 1000
/** Fields are forgotten after as many days without a word, and the oldest when there are more. */
export const FIELD_DAYS = 90
export const MOST_FIELDS = 200

export interface Written {
  readonly text: string
  readonly attachments: readonly Attachment[]
  /** As `readMeaning` gives it. */
  readonly meanings?: Readonly<Partial<Record<MeaningKind, string>>>
  /** What a message calls, whose words come back. */
  readonly appMention?: AppMention
}

export class Drafts {
  private readonly texts = new Map<string, string>()
  private readonly files = new Map<string, readonly Attachment[]>()
  /** By the key under which each is stored. */
  private readonly meanings = new Map<string, string>()
  /** With what a draft began when something came back to it last: what follows comes after it. */
  private readonly returned = new Map<string, string>()
  private readonly saves = new Map<string, Stop>()
  private readonly listeners = new Listeners()
  private readonly store: WholeStore
  private readonly clock: Clock

  constructor(store: WholeStore, clock: Clock) {
    this.store = store
    this.clock = clock
    store.onOther(before => {
      for (const [key, text] of before) if (key.startsWith(PREFIX)) this.follow(key, text ?? '')
    })
    store.joinWith((key, { before, theirs, own }, moved) => {
      const isSent = before === null && own !== null && moved.length > 0
      if (!key.startsWith(PREFIX))
        return isSent ? (theirs ?? leftOfMessage(own, moved)) : joinedRecords(own, before, theirs)
      if (key.endsWith(FILES)) {
        const [here, known, now] = [own, before, theirs].map(parsedFiles)
        return storedFiles(joinedFiles(here!, known!, now!)) || null
      }
      return textKeyOf(key) === key ? joined(key, own ?? '', before ?? '', theirs ?? '') || null : own
    })
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  readDraft(key: string): string {
    const known = this.texts.get(key)
    if (known !== undefined) return known
    const text = this.read(key) ?? ''
    this.texts.set(key, text)
    return text
  }

  hasComposerText(key: string): boolean {
    return this.readDraft(key) !== ''
  }

  writeDraft(key: string, text: string): void {
    if (text === this.readDraft(key)) return
    this.texts.set(key, text)
    this.saveSoon(key)
    this.listeners.tell()
  }

  readDraftFiles(key: string): readonly Attachment[] {
    const known = this.files.get(key)
    if (known) return known
    const files = parsedFiles(this.read(key + FILES))
    this.files.set(key, files)
    return files
  }

  writeDraftFiles(key: string, attachments: readonly Attachment[]): void {
    const before = this.readDraftFiles(key)
    if (attachments === before) return
    this.files.set(key, attachments.length > 0 ? attachments : NO_FILES)
    const text = storedFiles(attachments)
    if (text !== storedFiles(before)) this.keep(key + FILES, text)
    this.keepBeside(key)
    this.listeners.tell()
  }

  /**
   * How the words are meant: choices such as the project of a new chat. They hold as long as the app runs, and are
   * stored as long as there are words.
   */
  readMeaning(key: string, kind: MeaningKind = '.meaning'): string {
    const known = this.meanings.get(key + kind)
    if (known !== undefined) return known
    const meaning = this.read(key + kind) ?? ''
    this.meanings.set(key + kind, meaning)
    return meaning
  }

  writeMeaning(key: string, meaning: string, kind: MeaningKind = '.meaning'): void {
    if (meaning === this.readMeaning(key, kind)) return
    this.meanings.set(key + kind, meaning)
    this.keepBeside(key)
    this.listeners.tell()
  }

  hasWords(key: string): boolean {
    return this.readDraft(key).trim() !== '' || this.readDraftFiles(key).length > 0
  }

  clearDraft(key: string): void {
    this.putInPlace(key, { text: '', attachments: NO_FILES })
  }

  /**
   * Empties the field for the message that is stored together with this. Of `words` it keeps what another window has not
   * sent meanwhile.
   */
  sendDraft(key: string, words: string): void {
    this.store.claim(key, words)
    this.store.claim(key + FILES, '')
    this.clearDraft(key)
  }

  /**
   * Takes all of it to another place. Two windows may do that at the same time, and one of them gets it: what was typed
   * has to be saved before.
   */
  take(key: string): Written {
    const meanings = Object.fromEntries(MEANINGS.map(kind => [kind, this.readMeaning(key, kind)]))
    const written = { text: this.readDraft(key), attachments: this.readDraftFiles(key), meanings }
    this.store.claim(key)
    this.forget(key)
    return written
  }

  /** With all that is kept beside it. */
  forget(key: string): void {
    this.clearDraft(key)
    for (const kind of MEANINGS) this.writeMeaning(key, '', kind)
  }

  /** What has arrived leaves its field. What was written since stays, with the sentence that it goes on with. */
  takeSent(key: string, sent: string, files: readonly Attachment[] = NO_FILES): void {
    const arrived = sent.trim()
    const now = this.readDraft(key).trimStart()
    // Other words may have come back before it.
    const at = `\n\n${now}`.indexOf(`\n\n${arrived}`)
    if (at < 0 || !WHOLE.test(now.slice(at + arrived.length - 1))) return
    this.putInPlace(key, {
      text: now.slice(0, at) + now.slice(at + arrived.length).trimStart(),
      attachments: this.readDraftFiles(key).filter(file => !isIn(files, file)),
    })
  }

  /** From another screen, after what stands there already. */
  addToDraft(key: string, text: string): void {
    this.writeDraft(key, paragraphs(this.readDraft(key), text))
    this.save(key)
  }

  /** Puts what comes back, or comes from another screen, before what is written since. */
  restoreToDraft(key: string, { text, attachments, meanings, appMention }: Written): void {
    const hasWords = this.hasWords(key)
    const now = this.readDraft(key).trim()
    const earlier = this.returned.get(key)
    const cameBefore = earlier !== undefined && `${now}\n\n`.startsWith(`${earlier}\n\n`) ? earlier : ''
    const since = now.slice(cameBefore.length)
    const returned = paragraphs(cameBefore, text)
    this.returned.set(key, returned)
    // Another window may have brought the same ones back.
    const files = [...attachments, ...this.readDraftFiles(key).filter(file => !isIn(attachments, file))]
    this.putInPlace(key, {
      text: paragraphs(returned, since),
      attachments: files.slice(0, MAX_ATTACHMENTS),
    })
    const called = appMention && [
      namedApp({ label: appMention.label ?? appMention.name, mention: appMention }),
    ]
    const back: Written['meanings'] = { ...(called && { '.names': JSON.stringify(called) }), ...meanings }
    for (const kind of MEANINGS) {
      const returned = back[kind]
      if (!returned) continue
      let here = this.readMeaning(key, kind)
      // Words for which nothing was chosen run as new chats start. What was chosen for none binds no others.
      if (kind === '.next') here = hasWords ? here || NOTHING_CHOSEN : ''
      this.writeMeaning(key, joinedMeanings(kind, here, returned), kind)
    }
  }

  /** Saves every text now. */
  flushDrafts(): void {
    for (const key of [...this.saves.keys()]) this.save(key)
  }

  /** Where something is written for this computer: the ids of chats, and null for the next new one. */
  chatsOf(fingerprint: string): (string | null)[] {
    const head = draftKey(fingerprint, ' ').slice(0, -'%20'.length)
    const keys = [...this.texts.keys(), ...this.files.keys(), ...this.store.keys()]
    const names = keys.flatMap(key => (key.startsWith(head) ? textKeyOf(key).slice(head.length) : []))
    return [...new Set(names)]
      .map(name => (name === HOME ? null : decodeURIComponent(name)))
      .filter(chat => this.hasWords(draftKey(fingerprint, chat)))
  }

  /** Those that nobody came back to, unless the words of a chat need them. */
  forgetOldFields(isNeeded: (name: string) => boolean): void {
    const today = this.today()
    const fields = this.store.keys().filter(key => isField(key) && textKeyOf(key) === key)
    const nameOf = (key: string) =>
      decodeURIComponent(key.slice(key.lastIndexOf('.') + 1)).slice(FIELD.length)
    const others = fields.filter(key => !isNeeded(nameOf(key)))
    const dated = others.map(key => ({ key, day: Number(this.read(key + DAY) ?? today) }))
    dated.sort((one, other) => other.day - one.day)
    const old = dated.filter(({ day }, place) => place >= MOST_FIELDS || today - day > FIELD_DAYS)
    this.store.together(() => {
      for (const { key } of old) this.clearDraft(key)
    })
  }

  /** The kept files that some draft still needs. */
  keptFiles(): string[] {
    const keys = this.store.keys().filter(key => key.startsWith(PREFIX) && key.endsWith(FILES))
    const drafts = keys.map(key => this.readDraftFiles(key.slice(0, -FILES.length)))
    return drafts.flat().flatMap(({ outboxFile }) => outboxFile ?? [])
  }

  /** Another window has written. What was written here since is not lost for it. */
  private follow(key: string, before: string): void {
    const now = this.read(key) ?? ''
    const draft = textKeyOf(key)
    if (MEANINGS.some(kind => key.endsWith(kind))) this.meanings.set(key, now)
    else if (key.endsWith(FILES)) {
      const held = this.files.get(draft)
      if (held) this.files.set(draft, joinedFiles(held, parsedFiles(before), parsedFiles(now)))
    } else if (this.texts.has(key)) {
      const text = joined(key, this.readDraft(key), before, now)
      this.texts.set(key, text)
      if (text !== now) this.saveSoon(key)
    }
    this.listeners.tell()
  }

  /** Not put off by further typing, or a long sentence would never be saved. */
  private saveSoon(key: string): void {
    if (this.saves.has(key)) return
    this.saves.set(
      key,
      this.clock.after(DRAFT_SAVE_MS, () => this.save(key)),
    )
  }

  private putInPlace(key: string, { text, attachments }: Written): void {
    this.store.together(() => {
      this.texts.set(key, text)
      this.save(key)
      this.writeDraftFiles(key, attachments)
    })
    this.listeners.tell()
  }

  private save(key: string): void {
    this.saves.get(key)?.()
    this.saves.delete(key)
    const text = this.readDraft(key)
    this.store.together(() => {
      this.keep(key, text.trim() ? text : '')
      this.keepBeside(key)
    })
  }

  private keepBeside(key: string): void {
    const hasWords = this.hasWords(key)
    const keep = (name: string, text: string) => {
      if ((this.read(name) ?? '') !== text) this.keep(name, text)
    }
    for (const kind of MEANINGS) keep(key + kind, hasWords ? this.readMeaning(key, kind) : '')
    if (isField(key)) keep(key + DAY, hasWords ? String(this.today()) : '')
  }

  private today(): number {
    return Math.floor(this.clock.now() / DAY_MS)
  }

  private read(key: string): string | null {
    try {
      return this.store.get(key)
    } catch {
      return null
    }
  }

  private keep(key: string, text: string): void {
    if (text) this.store.set(key, text)
    else this.store.remove(key)
  }
}

/** Of the text that it belongs to. */
function textKeyOf(key: string): string {
  const ending = BESIDE.find(each => key.endsWith(each)) ?? ''
  return key.slice(0, key.length - ending.length)
}

const paragraphs = (...texts: readonly string[]) =>
  texts
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n\n')

/** Each is a record of choices, or a list of names. */
function joinedMeanings(kind: MeaningKind, here: string, returned: string): string {
  const [own, back] = [here, returned].map(text => readJson(anything, text, 'meaning of a draft'))
  if (!own || !back) return here || returned
  if (kind === '.next') {
    // One chat will begin with the words of both, wherever each was to begin.
    for (const [place, choice] of Object.entries(back))
      Reflect.set(back, place, Object.values(own).reduce(joinedChoice, choice))
    return JSON.stringify(back)
  }
  return JSON.stringify(Array.isArray(own) && Array.isArray(back) ? [...back, ...own] : { ...own, ...back })
}

type Files = readonly Attachment[]

const isIn = (files: Files, { id }: Attachment) => files.some(each => each.id === id)

/** Null when another window has taken all of it. */
function leftOfMessage(stored: string, moved: readonly Moved[]): string | null {
  const message: StoredMessage = JSON.parse(stored)
  let { text, attachments } = message
  for (const { key, words, before, theirs } of moved) {
    if (key.endsWith(FILES)) {
      const [known, now] = [before, theirs].map(parsedFiles) as [Files, Files]
      attachments = attachments.filter(file => isIn(now, file) || !isIn(known, file))
    } else if (words && text.endsWith(words)) {
      const left = leftOf(words, before ?? '', theirs ?? '')
      text = left && text.slice(0, -words.length) + left
    }
  }
  return text || attachments.length > 0 ? JSON.stringify({ ...message, text, attachments }) : null
}

function joinedFiles(here: Files, before: Files, now: Files): Files {
  const added = here.filter(file => !isIn(before, file) && !isIn(now, file))
  const left = now.filter(file => isIn(here, file) || !isIn(before, file))
  const known = (file: Attachment) => {
    const held = here.find(({ id }) => id === file.id)
    return held ? { ...held, ...file, uri: held.uri, data: held.data } : file
  }
  return [...left.map(known), ...added]
}

function storedFiles(attachments: readonly Attachment[]): string {
  const rows = attachments.filter(({ pending }) => !pending)
  return rows.length > 0 ? JSON.stringify(rows) : ''
}

function parsedFiles(text: string | null): readonly Attachment[] {
  try {
    const rows: unknown = JSON.parse(text ?? '')
    return Array.isArray(rows) ? rows.flatMap(row => parseAttachment(row) ?? []) : NO_FILES
  } catch {
    return NO_FILES
  }
}
