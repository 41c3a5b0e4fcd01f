// Stores what the user is writing, for each chat and each other text field: text, files and options. Drafts survive a
// restart. Other screens and browser windows can change a draft, so components must always show its current content.
import { addressPart } from '@tarn/shared/addressPart'
import { type AppMention, createAppChip } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { ListenerSet } from '../listeners'
import {
  type ChosenAccess,
  type NewChatSettings,
  NO_PROJECT_ID,
  strictestAccess,
} from '../models/newChatSettings'
import { anything, readJson } from '../shapes/shapes'
import type { RecordChangedByOtherWindow } from '../storageInterfaces'
import { recordOrEmpty } from '../tools/payloadValues'
import { type Attachment, parseAttachment } from './attachments'
import { mergeFieldTexts, mergeRecords, mergeTexts, removeAlreadySentText } from './mergeTexts'
import type { StoredMessage } from './storedMessages'
import type { TransactionalStore } from './transactionalStore'

/** Delay before typed text is saved. At most this much typing can be lost. */
export const DRAFT_SAVE_MS = 400

const KEY_PREFIX = 'tarn.mobile.draft.'
/**
 * The text of a draft is stored under the draft's key, and its files under the same key with this suffix. Other data
 * has one of the suffixes below.
 */
const FILES_SUFFIX = '.files'
/**
 * ".meaning": how the text is meant, for example whether it starts in plan mode. ".names": names that the text
 * mentions. ".next" and ".accounts": for each project, the settings of the next new chat and the accounts that pay for
 * it. Their keys are project ids, and an empty key stands for no project.
 */
const OPTIONS_KEY_SUFFIXES = ['.meaning', '.names', '.next', '.accounts'] as const
type OptionsKeySuffix = (typeof OPTIONS_KEY_SUFFIXES)[number]
const DAY_SUFFIX = '.day'
const ALL_SUFFIXES = [FILES_SUFFIX, ...OPTIONS_KEY_SUFFIXES, DAY_SUFFIX]
const NEW_CHAT_NAME = 'home'
const NO_FILES: readonly Attachment[] = []
/**
 * Checks that the sent text ends with a line or sentence of the draft. If "Hi." was sent, "Hi. And you?" matches, but
 * "Hi.txt" doesn't. The test starts at the last character that was sent.
 */
const TEXT_BOUNDARY = /^(.?\s*(\n|$)|[.!?…]\s|[。！？])/

/** Without a chat id, returns the key of the draft for the next new chat. */
export function draftKey(computerFingerprint?: string | null, chatId?: string | null): string {
  // Escape dots, because a name could end like one of the suffixes.
  const name = addressPart(chatId || NEW_CHAT_NAME).replaceAll('.', '%2E')
  return `${KEY_PREFIX}${addressPart(computerFingerprint || 'none')}.${name}`
}

/** Whether two keys belong to drafts for the same computer. */
export function isForSameComputer(draftKey: string, otherDraftKey: string): boolean {
  const [computer, otherComputer] = [draftKey, otherDraftKey].map(key => key.slice(0, key.lastIndexOf('.')))
  return computer === otherComputer
}

export const FIELD_DRAFT_PREFIX = 'field:'

/** The conversation id under which the outbox stores new to-dos. The text field for new to-dos has the same name. */
export const NEW_TODO_FIELD_ID = `${FIELD_DRAFT_PREFIX}todo`

/** Key of a text field that doesn't belong to a chat. */
export function fieldDraftKey(computerFingerprint: string | null | undefined, fieldName: string): string {
  return draftKey(computerFingerprint, FIELD_DRAFT_PREFIX + fieldName)
}

const isFieldKey = (key: string) => key.includes(`.${addressPart(FIELD_DRAFT_PREFIX)}`)

const mergeDrafts = (key: string, own: string, base: string, theirs: string) =>
  (isFieldKey(key) ? mergeFieldTexts : mergeTexts)(own, base, theirs)

const DAY_MS = 24 * 60 * 60 * 1000
/**
 * Drafts of text fields outside of chats are deleted if they haven't changed for this many days. If there are more than
 * `MAX_FIELD_DRAFTS`, the oldest are deleted.
 */
export const MAX_FIELD_DRAFT_AGE_DAYS = 90
export const MAX_FIELD_DRAFTS = 200

export interface DraftContent {
  readonly text: string
  readonly attachments: readonly Attachment[]
  /** The options of the draft, as `readSerializedDraftOptions` returns them. */
  readonly meanings?: Readonly<Partial<Record<OptionsKeySuffix, string>>>
  /** The app that the returned message mentions. */
  readonly appMention?: AppMention
}

export class ChatAndFieldDraftStore {
  private readonly texts = new Map<string, string>()
  private readonly files = new Map<string, readonly Attachment[]>()
  /** Options by storage key. */
  private readonly options = new Map<string, string>()
  /**
   * For each draft, the text of unsent messages that was put back at its beginning. The text of the next unsent message
   * is inserted after it.
   */
  private readonly returnedTexts = new Map<string, string>()
  private readonly scheduledSaves = new Map<string, Stop>()
  private readonly listeners = new ListenerSet()
  private readonly store: TransactionalStore
  private readonly clock: Clock
  private readonly defaultAccessOf: (computerFingerprint: string) => ChosenAccess

  /** `defaultAccessOf` returns the access of new chats on a computer if the user has chosen none for them. */
  constructor(
    store: TransactionalStore,
    clock: Clock,
    defaultAccessOf: ChatAndFieldDraftStore['defaultAccessOf'] = () => ({}),
  ) {
    this.store = store
    this.clock = clock
    this.defaultAccessOf = defaultAccessOf
    store.onOtherWindowChange(before => {
      for (const [key, text] of before)
        if (key.startsWith(KEY_PREFIX)) this.mergeOtherWindowChange(key, text ?? '')
    })
    store.setTextMerger((key, { before, theirs, own }, moved) => {
      // True if the text is a new message, and another window has changed the draft that its content comes from.
      const isNewMessage = before === null && own !== null && moved.length > 0
      if (!key.startsWith(KEY_PREFIX))
        return isNewMessage ? (theirs ?? unsentMessage(own, moved)) : mergeRecords(own, before, theirs)
      if (key.endsWith(FILES_SUFFIX)) {
        const [ownFiles, baseFiles, theirFiles] = [own, before, theirs].map(parseFiles)
        return serializeFiles(mergeFiles(ownFiles!, baseFiles!, theirFiles!)) || null
      }
      return baseKeyOf(key) === key ? mergeDrafts(key, own ?? '', before ?? '', theirs ?? '') || null : own
    })
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  readDraft(key: string): string {
    const cachedText = this.texts.get(key)
    if (cachedText !== undefined) return cachedText
    const text = this.readStoredText(key) ?? ''
    this.texts.set(key, text)
    return text
  }

  hasComposerText(key: string): boolean {
    return this.readDraft(key) !== ''
  }

  writeDraft(key: string, text: string): void {
    if (text === this.readDraft(key)) return
    this.texts.set(key, text)
    // Save an empty text at once, because the next text may get fewer permissions.
    if (text.trim()) this.scheduleSave(key)
    else this.flushDraftText(key)
    this.listeners.notify()
  }

  readDraftFiles(key: string): readonly Attachment[] {
    const cachedFiles = this.files.get(key)
    if (cachedFiles) return cachedFiles
    const files = parseFiles(this.readStoredText(key + FILES_SUFFIX))
    this.files.set(key, files)
    return files
  }

  writeDraftFiles(key: string, attachments: readonly Attachment[]): void {
    const before = this.readDraftFiles(key)
    if (attachments === before) return
    this.files.set(key, attachments.length > 0 ? attachments : NO_FILES)
    const text = serializeFiles(attachments)
    if (text !== serializeFiles(before)) this.writeStoredText(key + FILES_SUFFIX, text)
    this.saveDraftOptions(key)
    this.listeners.notify()
  }

  /**
   * Options of a draft, such as the project of a new chat. They apply as long as the app is running, and are stored as
   * long as the draft has content.
   */
  readSerializedDraftOptions(key: string, keySuffix: OptionsKeySuffix = '.meaning'): string {
    const cachedOptions = this.options.get(key + keySuffix)
    if (cachedOptions !== undefined) return cachedOptions
    const options = this.readStoredText(key + keySuffix) ?? ''
    this.options.set(key + keySuffix, options)
    return options
  }

  writeSerializedDraftOptions(
    key: string,
    serializedOptions: string,
    keySuffix: OptionsKeySuffix = '.meaning',
  ): void {
    if (serializedOptions === this.readSerializedDraftOptions(key, keySuffix)) return
    this.options.set(key + keySuffix, serializedOptions)
    this.saveDraftOptions(key)
    this.listeners.notify()
  }

  hasDraftContent(key: string): boolean {
    return this.readDraft(key).trim() !== '' || this.readDraftFiles(key).length > 0
  }

  clearDraft(key: string): void {
    this.replaceDraft(key, { text: '', attachments: NO_FILES })
  }

  /**
   * Clears the draft in the transaction that stores its message. If another window has just sent some of `text`, the
   * message contains only the rest.
   */
  clearSentDraft(key: string, text: string): void {
    this.store.abortIfChangedByOtherWindow(key, text)
    this.store.abortIfChangedByOtherWindow(key + FILES_SUFFIX, '')
    this.clearDraft(key)
  }

  /**
   * Removes the draft and returns its content. If two windows do this at the same time, only one of them succeeds.
   * Typed text must have been saved before.
   */
  removeAndReturnDraft(key: string): DraftContent {
    const meanings = Object.fromEntries(
      OPTIONS_KEY_SUFFIXES.map(keySuffix => [keySuffix, this.readSerializedDraftOptions(key, keySuffix)]),
    )
    const content = { text: this.readDraft(key), attachments: this.readDraftFiles(key), meanings }
    this.store.abortIfChangedByOtherWindow(key)
    this.deleteDraft(key)
    return content
  }

  /** Deletes the draft together with its options. */
  deleteDraft(key: string): void {
    this.clearDraft(key)
    for (const keySuffix of OPTIONS_KEY_SUFFIXES) this.writeSerializedDraftOptions(key, '', keySuffix)
  }

  /**
   * Once a message has arrived, removes its text from the draft. Text that was added later stays. If the user has
   * continued the last sentence, the whole text stays. Returns false if the draft didn't contain the message.
   */
  removeSent(key: string, sentText: string, sentFiles: readonly Attachment[] = NO_FILES): boolean {
    const arrived = sentText.trim()
    const currentText = this.readDraft(key).trimStart()
    const currentFiles = this.readDraftFiles(key)
    // Returned text may have been inserted before the sent text.
    const start = `\n\n${currentText}`.indexOf(`\n\n${arrived}`)
    if (start < 0 || !TEXT_BOUNDARY.test(currentText.slice(start + arrived.length - 1))) return false
    const attachments = currentFiles.filter(file => !includesFile(sentFiles, file))
    this.replaceDraft(key, {
      text: currentText.slice(0, start) + currentText.slice(start + arrived.length).trimStart(),
      attachments,
    })
    return arrived !== '' || attachments.length < currentFiles.length
  }

  /**
   * Turns off image mode if the draft is empty. Call this before another screen adds content to a draft. Otherwise, that
   * text would be sent as the description of an image.
   */
  turnOffUnusedImageMode(key: string): void {
    if (this.hasDraftContent(key)) return
    const { image, ...options } = this.readOptionsRecord(key, '.meaning')
    if (image !== undefined)
      this.writeSerializedDraftOptions(key, Object.keys(options).length > 0 ? JSON.stringify(options) : '')
  }

  /** Appends text from another screen to the draft. */
  appendToDraft(key: string, text: string): void {
    this.turnOffUnusedImageMode(key)
    this.writeDraft(key, joinParagraphs(this.readDraft(key), text))
    this.flushDraftText(key)
  }

  /**
   * Inserts the content of an unsent message, or content from another screen, before the text that the user has written
   * since. The draft may then have more files than a message can carry.
   */
  restoreToDraft(key: string, { text, attachments, meanings, appMention }: DraftContent): void {
    this.turnOffUnusedImageMode(key)
    const currentText = this.readDraft(key).trim()
    const earlier = this.returnedTexts.get(key)
    const returnedBefore =
      earlier !== undefined && `${currentText}\n\n`.startsWith(`${earlier}\n\n`) ? earlier : ''
    const writtenSince = currentText.slice(returnedBefore.length)
    const returned = joinParagraphs(returnedBefore, text)
    this.returnedTexts.set(key, returned)
    // Another window may have returned the same files.
    const files = [
      ...attachments,
      ...this.readDraftFiles(key).filter(file => !includesFile(attachments, file)),
    ]
    this.replaceDraft(key, {
      text: joinParagraphs(returned, writtenSince),
      attachments: files,
    })
    const mentionedApps = appMention && [
      createAppChip({ label: appMention.label ?? appMention.name, mention: appMention }),
    ]
    const returnedOptions: DraftContent['meanings'] = {
      ...(mentionedApps && { '.names': JSON.stringify(mentionedApps) }),
      ...meanings,
    }
    // Read the draft's access first, because the returned text may change the project.
    const draftAccess = this.readNextChatSettings(key).current
    for (const keySuffix of OPTIONS_KEY_SUFFIXES) {
      const returned = returnedOptions[keySuffix]
      if (!returned) continue
      const merged =
        keySuffix === '.next'
          ? changeAccess(returned, settings =>
              strictestAccess(settings, draftAccess, this.readDefaultAccess(key)),
            )
          : mergeOptions(this.readSerializedDraftOptions(key, keySuffix), returned)
      this.writeSerializedDraftOptions(key, merged, keySuffix)
    }
  }

  /**
   * Applies the plan mode and restricted access of a chat to the draft for new chats, because text of that chat was added
   * to it. The draft keeps its project and all other settings.
   */
  restrictNewChat(key: string, { interactionMode, runtimeMode }: NewChatSettings): void {
    if (interactionMode === 'plan')
      this.writeSerializedDraftOptions(
        key,
        JSON.stringify({ ...this.readOptionsRecord(key, '.meaning'), plan: true }),
      )
    const { next, projectId, current } = this.readNextChatSettings(key)
    const chatAccess = { runtimeMode, accessAt: this.clock.now() }
    const restricted = { ...current, ...strictestAccess(chatAccess, current, this.readDefaultAccess(key)) }
    this.writeSerializedDraftOptions(key, JSON.stringify({ ...next, [projectId]: restricted }), '.next')
  }

  /** The draft may belong to a computer with which the phone is no longer paired. */
  private readDefaultAccess(key: string): ChosenAccess {
    return this.defaultAccessOf(decodeURIComponent(key.slice(KEY_PREFIX.length, key.lastIndexOf('.'))))
  }

  /** Removes this git worktree from the draft for new chats, because it doesn't exist any more. */
  removeWorktree(key: string, path: string | undefined): void {
    const { copy, ...options } = this.readOptionsRecord(key, '.meaning')
    if (copy !== undefined && copy === path) this.writeSerializedDraftOptions(key, JSON.stringify(options))
  }

  private readOptionsRecord(key: string, keySuffix: OptionsKeySuffix) {
    return parseOptions(this.readSerializedDraftOptions(key, keySuffix))
  }

  /** Returns the settings in ".next", and which of them apply to the draft's own project. */
  private readNextChatSettings(key: string) {
    const { projectId: storedProjectId } = this.readOptionsRecord(key, '.meaning')
    const projectId = storedProjectId === NO_PROJECT_ID ? '' : String(storedProjectId ?? '')
    const next = this.readOptionsRecord(key, '.next')
    const current: NewChatSettings = recordOrEmpty(next[projectId])
    return { next, projectId, current }
  }

  /** Immediately saves all drafts with unsaved text. */
  flushDrafts(): void {
    for (const key of [...this.scheduledSaves.keys()]) this.flushDraftText(key)
  }

  /** Ids of the chats and fields that have a draft for this computer. Null stands for the next new chat. */
  chatAndFieldIdsWithDrafts(computerFingerprint: string): (string | null)[] {
    const head = draftKey(computerFingerprint, ' ').slice(0, -'%20'.length)
    const keys = [...this.texts.keys(), ...this.files.keys(), ...this.store.keys()]
    const names = keys.flatMap(key => (key.startsWith(head) ? baseKeyOf(key).slice(head.length) : []))
    return [...new Set(names)]
      .map(name => (name === NEW_CHAT_NAME ? null : decodeURIComponent(name)))
      .filter(chat => this.hasDraftContent(draftKey(computerFingerprint, chat)))
  }

  /** Deletes old drafts of text fields. Fields that `shouldKeepField` accepts stay, because they belong to a chat. */
  deleteExpiredFieldDrafts(shouldKeepField: (fieldName: string) => boolean): void {
    const today = this.daysSinceEpoch()
    const fields = this.store.keys().filter(key => isFieldKey(key) && baseKeyOf(key) === key)
    const nameOf = (key: string) =>
      decodeURIComponent(key.slice(key.lastIndexOf('.') + 1)).slice(FIELD_DRAFT_PREFIX.length)
    const deletableFields = fields.filter(key => !shouldKeepField(nameOf(key)))
    const dated = deletableFields.map(key => ({
      key,
      day: Number(this.readStoredText(key + DAY_SUFFIX) ?? today),
    }))
    dated.sort((one, other) => other.day - one.day)
    const old = dated.filter(
      ({ day }, index) => index >= MAX_FIELD_DRAFTS || today - day > MAX_FIELD_DRAFT_AGE_DAYS,
    )
    this.store.transaction(() => {
      for (const { key } of old) this.clearDraft(key)
    })
  }

  /** Names of the stored files that are still needed by a draft. */
  fileNamesInDrafts(): string[] {
    const keys = this.store.keys().filter(key => key.startsWith(KEY_PREFIX) && key.endsWith(FILES_SUFFIX))
    const drafts = keys.map(key => this.readDraftFiles(key.slice(0, -FILES_SUFFIX.length)))
    return drafts.flat().flatMap(({ outboxFile }) => outboxFile ?? [])
  }

  /** Called when another window has changed a draft. Merges the change with what was typed here in the meantime. */
  private mergeOtherWindowChange(storageKey: string, previousStoredText: string): void {
    const storedText = this.readStoredText(storageKey) ?? ''
    const baseKey = baseKeyOf(storageKey)
    if (OPTIONS_KEY_SUFFIXES.some(keySuffix => storageKey.endsWith(keySuffix))) {
      // The other window deletes the stored options when it sends the draft, but continues to use some of them.
      const isDraftEmpty = !this.readStoredText(baseKey) && !this.readStoredText(baseKey + FILES_SUFFIX)
      const previousOptions = this.options.get(storageKey) ?? previousStoredText
      this.options.set(
        storageKey,
        storedText || (isDraftEmpty ? optionsForNextText(storageKey, previousOptions) : ''),
      )
    } else if (storageKey.endsWith(FILES_SUFFIX)) {
      const cachedFiles = this.files.get(baseKey)
      if (cachedFiles)
        this.files.set(
          baseKey,
          mergeFiles(cachedFiles, parseFiles(previousStoredText), parseFiles(storedText)),
        )
    } else if (this.texts.has(storageKey)) {
      const text = mergeDrafts(storageKey, this.readDraft(storageKey), previousStoredText, storedText)
      this.texts.set(storageKey, text)
      if (text !== storedText) this.scheduleSave(storageKey)
    }
    this.listeners.notify()
  }

  /**
   * Saves the text after a delay. Further typing doesn't restart the timer, because a long text would then never be
   * saved.
   */
  private scheduleSave(key: string): void {
    if (this.scheduledSaves.has(key)) return
    this.scheduledSaves.set(
      key,
      this.clock.after(DRAFT_SAVE_MS, () => this.flushDraftText(key)),
    )
  }

  private replaceDraft(key: string, { text, attachments }: DraftContent): void {
    this.store.transaction(() => {
      this.texts.set(key, text)
      this.flushDraftText(key)
      this.writeDraftFiles(key, attachments)
    })
    this.listeners.notify()
  }

  private flushDraftText(key: string): void {
    this.scheduledSaves.get(key)?.()
    this.scheduledSaves.delete(key)
    const text = this.readDraft(key)
    this.store.transaction(() => {
      this.writeStoredText(key, text.trim() ? text : '')
      this.saveDraftOptions(key)
    })
  }

  private saveDraftOptions(key: string): void {
    const hasContent = this.hasDraftContent(key)
    if (!hasContent && this.readStoredText(`${key}.next`)) {
      // The user may have allowed more than the default only for the text that is now gone.
      const limit = (settings: NewChatSettings) => strictestAccess({}, settings, this.readDefaultAccess(key))
      this.options.set(`${key}.next`, changeAccess(this.readSerializedDraftOptions(key, '.next'), limit))
    }
    const writeIfChanged = (name: string, text: string) => {
      if ((this.readStoredText(name) ?? '') !== text) this.writeStoredText(name, text)
    }
    for (const keySuffix of OPTIONS_KEY_SUFFIXES)
      writeIfChanged(key + keySuffix, hasContent ? this.readSerializedDraftOptions(key, keySuffix) : '')
    if (isFieldKey(key)) writeIfChanged(key + DAY_SUFFIX, hasContent ? String(this.daysSinceEpoch()) : '')
  }

  private daysSinceEpoch(): number {
    return Math.floor(this.clock.now() / DAY_MS)
  }

  private readStoredText(key: string): string | null {
    try {
      return this.store.get(key)
    } catch {
      return null
    }
  }

  private writeStoredText(key: string, text: string): void {
    if (text) this.store.set(key, text)
    else this.store.remove(key)
  }
}

/** Removes the suffix from a storage key. */
function baseKeyOf(key: string): string {
  const ending = ALL_SUFFIXES.find(each => key.endsWith(each)) ?? ''
  return key.slice(0, key.length - ending.length)
}

const joinParagraphs = (...texts: readonly string[]) =>
  texts
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n\n')

const parseOptions = (options: string) => recordOrEmpty(readJson(anything, options, 'options of a draft'))

/** Changes the access in the settings of all projects. `next` has the format of ".next". */
function changeAccess(next: string, accessFor: (settings: NewChatSettings) => ChosenAccess): string {
  const changed = Object.entries(parseOptions(next)).map(([projectId, chosen]) => {
    const settings: NewChatSettings = recordOrEmpty(chosen)
    return [projectId, { ...settings, ...accessFor(settings) }]
  })
  return JSON.stringify(Object.fromEntries(changed))
}

/** Merges the options of two texts. They are JSON objects with choices, or lists of names. */
function mergeOptions(currentOptions: string, returnedOptions: string): string {
  const [currentValues, returnedValues] = [currentOptions, returnedOptions].map(text =>
    readJson(anything, text, 'meaning of a draft'),
  )
  if (!currentValues || !returnedValues) return currentOptions || returnedOptions
  if (Array.isArray(currentValues) && Array.isArray(returnedValues))
    return JSON.stringify([...returnedValues, ...currentValues])
  // `copy` is a git worktree of the project, so it can't be used in another project.
  const { projectId: currentProjectId } = recordOrEmpty(currentValues)
  const { projectId = currentProjectId } = recordOrEmpty(returnedValues)
  const hasOtherProject = projectId !== currentProjectId
  return JSON.stringify({ ...currentValues, ...(hasOtherProject && { copy: undefined }), ...returnedValues })
}

/**
 * Returns the options that still apply after a draft was sent: plan mode, and the accounts of new chats. The settings in
 * ".next" apply to one chat only, because they can allow its agent to act without asking.
 */
function optionsForNextText(storageKey: string, options: string): string {
  if (storageKey.endsWith('.accounts')) return options
  if (!storageKey.endsWith('.meaning')) return ''
  const { plan } = recordOrEmpty(readJson(anything, options, 'meaning of a draft'))
  return plan === true ? JSON.stringify({ plan }) : ''
}

type Files = readonly Attachment[]

const includesFile = (files: Files, { id }: Attachment) => files.some(each => each.id === id)

/**
 * What is left of a message after another window has already sent some of its text or files. Null if nothing is left.
 */
function unsentMessage(stored: string, moved: readonly RecordChangedByOtherWindow[]): string | null {
  const message: StoredMessage = JSON.parse(stored)
  let { text, attachments } = message
  for (const { key, movedText, before, theirs } of moved) {
    if (key.endsWith(FILES_SUFFIX)) {
      const [baseFiles, theirFiles] = [before, theirs].map(parseFiles) as [Files, Files]
      attachments = attachments.filter(
        file => includesFile(theirFiles, file) || !includesFile(baseFiles, file),
      )
    } else if (movedText && text.endsWith(movedText)) {
      const unsentText = removeAlreadySentText(movedText, before ?? '', theirs ?? '')
      text = unsentText && text.slice(0, -movedText.length) + unsentText
    }
  }
  return text || attachments.length > 0 ? JSON.stringify({ ...message, text, attachments }) : null
}

function mergeFiles(own: Files, base: Files, theirs: Files): Files {
  const added = own.filter(file => !includesFile(base, file) && !includesFile(theirs, file))
  const remainingFiles = theirs.filter(file => includesFile(own, file) || !includesFile(base, file))
  const withOwnContent = (file: Attachment) => {
    const ownFile = own.find(({ id }) => id === file.id)
    return ownFile ? { ...ownFile, ...file, uri: ownFile.uri, data: ownFile.data } : file
  }
  return [...remainingFiles.map(withOwnContent), ...added]
}

function serializeFiles(attachments: readonly Attachment[]): string {
  const rows = attachments.filter(({ pending }) => !pending)
  return rows.length > 0 ? JSON.stringify(rows) : ''
}

function parseFiles(text: string | null): readonly Attachment[] {
  try {
    const rows: unknown = JSON.parse(text ?? '')
    return Array.isArray(rows) ? rows.flatMap(row => parseAttachment(row) ?? []) : NO_FILES
  } catch {
    return NO_FILES
  }
}
