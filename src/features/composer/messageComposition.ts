// The message that is being written in one chat. The chat's draft stores its text and files. Other state, such as the
// selected suggestion, is kept here.

import type { AppSelection } from '@/features/apps/appChatSelection'
import {
  addAppToDraft,
  appMentionPrefix,
  keepDraftApp,
  readDraftApp,
  takeApp,
} from '@/features/apps/appChatSelection'
import { formatMention, isNameMentioned } from '@/i18n/names'
import { hasMouse } from '@/platform/mouse'
import { type AppMention, type ChatApp, createAppChip, isSameApp } from '@/tarn/appChatReference'
import type { Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import type { AttachmentUploader } from '@/tarn/outgoing/uploads'
import { sameList } from '@/tarn/reuseUnchangedItems'
import {
  flag,
  id,
  list,
  oneOf,
  optional,
  readJson,
  record,
  type ShapeValidator,
  text,
} from '@/tarn/shapes/shapes'
import { recordKeystroke } from '@/ui/activity/recentKeystroke'
import type { FormatTitle } from '@/ui/dialogs/dialogQueue'
import type { IconName } from '@/ui/icons/Icon'
import type { NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'
import { insertBreaksInLongWords } from '@/ui/text/fastTextRendering'
import {
  hasTextBeforeActiveMention,
  type MentionCandidate,
  type MentionCategory,
  replaceActiveMention,
} from './mentions/mentions'
import type { SlashCommand } from './slash/slashCommands'

type MessageHandler = (
  text: string,
  attachments: readonly Attachment[],
  ...appMention: [AppMention?]
) => unknown

/**
 * Functions and settings from the surrounding screen. Don't wrap the callbacks in `useStableCallback`: a message that
 * waits for its files could then be sent to the wrong chat.
 */
export interface ComposerOptions {
  connected: boolean
  /** An error notice covers the text field, so nothing can be sent. */
  blocked: boolean
  /** Submits a message. Rejects if the message wasn't sent. */
  onSend: MessageHandler
  /**
   * Opens the new chat after its first message was submitted, unless the user has left the page since pressing send.
   */
  onChatStarted?: () => void
  /** Queues a message until the running turn ends. */
  onQueue?: MessageHandler
  /** New messages are queued until the running turn ends. */
  queues?: boolean
  /** Messages can be submitted while the computer is unreachable. They wait on the phone. */
  sendsOffline?: boolean
  /** If missing, attachments aren't uploaded before the message is sent. */
  uploads?: AttachmentUploader
  /**
   * Runs a command that the phone implements. Returns `false`, not a promise, if the agent should receive the command
   * as text.
   */
  onSlashCommand?: (name: string, ifStillHere: NavigateIfStillOnPage) => Promise<object> | boolean
  /**
   * Called when the user chooses a mention. A returned text is inserted into the message, and null adds the mention as
   * usual. `inSentence` is true if there is text before the mention.
   */
  onMention?: (mention: MentionCandidate, inSentence: boolean) => string | null
  mentionCandidates?: readonly MentionCandidate[]
  /**
   * Identifies where a new chat will run. If the user selects another project while the message waits for its files,
   * the chat still starts in the first one.
   */
  newChatTarget?: string
  /** Commands to suggest. Default: the built-in commands. Pass an empty list for a chat without commands. */
  slashCommands?: readonly SlashCommand[]
  /**
   * Called when the user starts an action. Returns a function that adds the chat's name to the titles of dialogs about
   * that action.
   */
  trackTitle?: () => FormatTitle
  /** Conversation id. Other screens use it to reach this composer. */
  inboxKey?: string
  /** Identifies the conversation on the apps screens, where the user can choose an app for the message. */
  appTarget?: string
}

export interface MentionChip {
  id: string
  category: MentionCategory
  label: string
  icon?: IconName
  appMention?: AppMention
  /** The name of the mention is part of the text. If the user deletes the name there, the mention no longer counts. */
  written?: boolean
  /**
   * Longer names that begin with this label, such as "Mail Merge" for "Mail". They are stored because the draft can
   * outlive the list of candidates.
   */
  longer?: readonly string[]
}

const storedChipsShape: ShapeValidator<MentionChip[]> = list(
  record({
    id,
    category: oneOf('app', 'bot', 'skill', 'file'),
    label: text,
    icon: optional(text as ShapeValidator<IconName>),
    appMention: optional(record({ name: text, path: text, label: optional(text) })),
    written: optional(flag),
    longer: optional(list(text)),
  }),
)

export interface MessageCompositionState {
  readonly chips: readonly MentionChip[]
  /**
   * The user pressed send, and the message waits for its files. Text typed in the meantime belongs to the next message.
   */
  readonly waitingForFiles: boolean
  /** The list of mentions was opened from the plus sheet, not by typing "@". */
  readonly mentionsOpenedFromMenu: boolean
  /** Position of the "@" whose suggestions the user closed. `dismissedCommandStart` is the same for a "/". */
  readonly dismissedMentionStart: number | null
  readonly dismissedCommandStart: number | null
  /** The suggestion that was selected with the arrow keys. */
  readonly selectedRowId: string | null
  /** Shows or hides the keyboard. Every request is a new object; null leaves the keyboard as it is. */
  readonly keyboardRequest: { readonly visible: boolean } | null
}

const defaultComposerOptions: ComposerOptions = {
  connected: false,
  blocked: false,
  onSend: () => Promise.reject(new Error('No screen shows this chat')),
}

export class MessageComposition {
  /**
   * Provided by the screen that showed this chat last. Actions that started in this chat continue to use it, even if
   * another chat is visible by then.
   */
  composerOptions = defaultComposerOptions
  readonly draftKey: string
  readonly outgoing: OutgoingMessageManager
  private state: MessageCompositionState = {
    chips: [],
    waitingForFiles: false,
    mentionsOpenedFromMenu: false,
    dismissedMentionStart: null,
    dismissedCommandStart: null,
    selectedRowId: null,
    keyboardRequest: null,
  }
  /** The chips as JSON, as they are stored with the draft. */
  private storedChips = ''
  /** Includes mentions whose names were deleted from the text, because the user may paste the names again. */
  private allChips: readonly MentionChip[] = []
  /**
   * The app that the user chose last. Stored with the draft. It counts only while the text begins with its name, or its
   * chip is shown.
   */
  private chosenApp: ChatApp | null = null
  private readonly listeners = new ListenerSet()
  /**
   * Files that are being picked or prepared. Each promise resolves to false if a file that was already shown couldn't
   * be attached.
   */
  readonly pendingPicks = new Set<Promise<boolean>>()
  /** Names of the phone's slash commands that the computer hasn't confirmed yet. */
  readonly runningCommands = new Set<string>()

  constructor(draftKey: string, outgoing: OutgoingMessageManager) {
    this.draftKey = draftKey
    this.outgoing = outgoing
  }

  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.outgoing.drafts.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Returns everything except the text and the files. */
  readonly getState = (): MessageCompositionState => {
    const names = this.outgoing.drafts.readSerializedDraftOptions(this.draftKey, '.names')
    if (names !== this.storedChips) {
      this.storedChips = names
      this.allChips = withoutDuplicates(readJson(storedChipsShape, names, 'names in a draft') ?? [])
    }
    if (this.allChips.length + this.state.chips.length > 0) {
      const mentionedChips = this.allChips.filter(
        ({ label, written }) => !written || this.isNameMentionedIn(this.text, label),
      )
      const chips = sameList(this.state.chips, mentionedChips)
      if (chips !== this.state.chips) this.state = { ...this.state, chips }
    }
    return this.state
  }

  setState(change: Partial<MessageCompositionState>): void {
    this.state = { ...this.getState(), ...change }
    if (change.chips) {
      this.allChips = withoutDuplicates(change.chips)
      this.storedChips = this.allChips.length > 0 ? JSON.stringify(this.allChips) : ''
      this.outgoing.drafts.writeSerializedDraftOptions(this.draftKey, this.storedChips, '.names')
    }
    this.listeners.notify()
  }

  /**
   * Prevents other messages from being sent until the files are ready. Saves the draft first, in case the app is closed
   * while waiting.
   */
  async waitForFiles<Result>(work: Promise<Result>): Promise<Result> {
    this.outgoing.drafts.flushDrafts()
    this.setState({ waitingForFiles: true })
    try {
      return await work
    } finally {
      this.setState({ waitingForFiles: false })
    }
  }

  /**
   * Call this when `sentText` is submitted. The composer then contains the next message, which is empty unless the user
   * has already started to write it.
   */
  startNextMessage(sentText: string, next: { text: string; chips: readonly MentionChip[] }): void {
    this.outgoing.drafts.clearSentDraft(this.draftKey, sentText)
    this.setText(next.text)
    this.setChosenApp(findApp(next.chips))
    this.setState({
      chips: next.chips,
      mentionsOpenedFromMenu: false,
      dismissedCommandStart: null,
      keyboardRequest: next.text ? this.state.keyboardRequest : createHideKeyboardRequest(),
    })
    // The app may be closed at any time. Save the text now, because the stored draft is empty.
    this.outgoing.drafts.flushDrafts()
  }

  setComposerOptions(composerOptions: ComposerOptions): void {
    const isFirst = this.composerOptions === defaultComposerOptions
    this.composerOptions = composerOptions
    const app = isFirst ? readDraftApp(composerOptions.appTarget, this.text) : null
    if (!app) return
    this.chosenApp = app
    if (!this.hasMentionChipFor(app.mention))
      this.setState({ chips: [...this.getState().chips, createAppChip(app)] })
  }

  // ---- Text

  get text(): string {
    return this.outgoing.drafts.readDraft(this.draftKey)
  }

  /** The text as the input field displays it. */
  readonly textSource = {
    subscribe: (listener: () => void): Stop => this.outgoing.drafts.subscribe(listener),
    read: (): string => insertBreaksInLongWords(this.text),
  }

  readonly setTypedText = (text: string): void => {
    recordKeystroke()
    this.setText(text)
    const { mentionsOpenedFromMenu, dismissedMentionStart, dismissedCommandStart, selectedRowId } = this.state
    // Close the list of mentions that was opened from the plus sheet. With a mouse, Enter would otherwise select a row
    // instead of sending the message.
    if (mentionsOpenedFromMenu && hasMouse()) this.setState({ mentionsOpenedFromMenu: false })
    if (this.chosenApp && !this.isAppMentioned(this.chosenApp)) this.setChosenApp(null)
    if (dismissedMentionStart !== null || selectedRowId !== null)
      this.setState({ dismissedMentionStart: null, selectedRowId: null })
    // The user may have closed the suggestions by pressing Escape by mistake. Show them again when a new command is
    // started.
    if (dismissedCommandStart !== null && text.trim() === '/' && hasMouse())
      this.setState({ dismissedCommandStart: null })
  }

  setText(text: string): void {
    this.outgoing.drafts.writeDraft(this.draftKey, text)
  }

  /** Moves the text and its mentions to the composer of another chat, which must be empty. */
  moveTextTo(target: MessageComposition): void {
    const { text, mentionedApp } = this
    const { chips } = this.getState()
    if (!text && chips.length === 0) return
    target.setText(text)
    target.setState({ chips })
    target.setChosenApp(mentionedApp)
    this.setText('')
    this.setState({ chips: [] })
    this.setChosenApp(null)
    // Mentions are stored immediately, so store the text now, too.
    this.outgoing.drafts.flushDrafts()
  }

  // ---- Files

  get attachments(): readonly Attachment[] {
    return this.outgoing.drafts.readDraftFiles(this.draftKey)
  }

  readonly updateAttachments = (update: (current: readonly Attachment[]) => readonly Attachment[]): void => {
    this.outgoing.drafts.writeDraftFiles(this.draftKey, update(this.attachments))
  }

  // ---- Mentions

  /** The app that the message calls, if any. */
  get mentionedApp(): ChatApp | null {
    if (this.chosenApp && this.isAppMentioned(this.chosenApp)) return this.chosenApp
    return findApp(this.getState().chips)
  }

  setChosenApp(app: ChatApp | null): void {
    this.chosenApp = app
    keepDraftApp(this.composerOptions.appTarget, app)
  }

  readonly selectMention = (mention: MentionCandidate): void => {
    const customText =
      this.composerOptions.onMention?.(mention, hasTextBeforeActiveMention(this.text)) ?? null
    const mentionText = customText ?? formatMention(mention.label)
    const text = replaceActiveMention(this.text, mentionText)
    if (customText !== null) {
      this.setText(text)
      this.setState({
        mentionsOpenedFromMenu: false,
        dismissedMentionStart: null,
        keyboardRequest: { visible: true },
      })
      return
    }
    const { id, category, label, icon, appMention } = mention
    if (category === 'app' && appMention) this.setChosenApp({ label, mention: appMention })
    // A message can call only one app, so the new app replaces the previous one. If the new app is mentioned within a
    // sentence, add the previous name at the start if it was only shown as a chip, because the sentence may be about
    // both apps. While a message waits for its files, its app stays, because the new app belongs to the next message.
    const { chips, waitingForFiles } = this.getState()
    const isReplaced = (chip: MentionChip) =>
      chip.id !== id && Boolean(appMention && chip.appMention) && !waitingForFiles
    const replacedChip = chips.find(isReplaced)
    const lostName =
      replacedChip && !this.isNameMentionedIn(text, replacedChip.label) && formatMention(replacedChip.label)
    const written = text.endsWith(`${mentionText} `)
    this.setText(lostName && written ? `${lostName} ${text}` : text)
    const otherChips = this.mentionChipsWithout(chip => isSameMention(chip, mention) || isReplaced(chip))
    const longer = this.mentionableNames().filter(other => other !== label && other.startsWith(label))
    const chip = { id, category, label, ...(icon && { icon }), ...(appMention && { appMention }) }
    this.setState({
      chips: [...otherChips, { ...chip, ...(written && { written }), ...(longer.length > 0 && { longer }) }],
      mentionsOpenedFromMenu: false,
      dismissedMentionStart: null,
      keyboardRequest: { visible: true },
    })
  }

  readonly removeChip = (chip: MentionChip): void => {
    if (chip.appMention && this.chosenApp?.mention.path === chip.appMention.path) this.setChosenApp(null)
    this.setState({ chips: this.mentionChipsWithout(({ id }) => id === chip.id) })
  }

  /** Adds an app that the user chose for this chat on the apps screens. */
  addSelectedApp(selection: AppSelection): void {
    if (!takeApp(selection)) return
    const previousMention = this.chosenApp && appMentionPrefix(this.chosenApp.label)
    const text =
      previousMention && this.text.startsWith(previousMention)
        ? this.text.slice(previousMention.length)
        : this.text
    this.setChosenApp(selection.app)
    this.setText(addAppToDraft(text, selection.app.label))
    const otherChips = this.mentionChipsWithout(({ appMention }) => appMention !== undefined)
    this.setState({
      chips: [...otherChips, createAppChip(selection.app)],
      keyboardRequest: { visible: true },
    })
  }

  /**
   * Removes apps that are no longer connected, because they can't be called. Also clears the text if it is only the
   * app's name.
   */
  removeDisconnectedApps(isDisconnected: (app: AppMention) => boolean): void {
    for (const chip of this.getState().chips) {
      if (!chip.appMention || !isDisconnected(chip.appMention)) continue
      const isWholeText = this.text.trim() === formatMention(chip.label)
      this.removeChip(chip)
      if (isWholeText) this.setText('')
    }
  }

  /** Whether the text mentions this name, and not just a longer name that begins with it. */
  isNameMentionedIn(text: string, name: string): boolean {
    return isNameMentioned(text, name, this.mentionableNames())
  }

  private mentionableNames(): string[] {
    const candidates = this.composerOptions.mentionCandidates ?? []
    return [...candidates.map(({ label }) => label), ...this.allChips.flatMap(({ longer = [] }) => longer)]
  }

  private isAppMentioned({ label, mention }: ChatApp): boolean {
    const startsText =
      this.text.startsWith(appMentionPrefix(label)) && this.isNameMentionedIn(this.text, label)
    return startsText || this.hasMentionChipFor(mention)
  }

  private hasMentionChipFor(app: AppMention): boolean {
    return this.getState().chips.some(({ appMention }) => isSameApp(appMention, app))
  }

  private mentionChipsWithout(isRemoved: (chip: MentionChip) => boolean): MentionChip[] {
    // Updates `allChips`, because the stored draft may have changed.
    this.getState()
    return this.allChips.filter(chip => !isRemoved(chip))
  }
}

/**
 * On phones, hide the keyboard so that it doesn't cover the sent message. With a mouse, leave the focus in the field,
 * because the user continues typing.
 */
export const createHideKeyboardRequest = () => (hasMouse() ? null : { visible: false })

/** Returns the app that a message with these mentions calls. */
export function findApp(chips: readonly MentionChip[]): ChatApp | null {
  const chip = chips.findLast(({ appMention }) => appMention)
  return chip?.appMention ? { label: chip.label, mention: chip.appMention } : null
}

/** Compares apps by their own fields, because the apps screen gives them other ids than the list of mentions. */
export const isSameMention = (one: MentionChip, other: MentionChip): boolean =>
  one.id === other.id || isSameApp(one.appMention, other.appMention)

/** Removes repeated mentions, because two merged drafts can contain the same one. */
const withoutDuplicates = (chips: readonly MentionChip[]): readonly MentionChip[] =>
  chips.filter((chip, index) => chips.findIndex(other => isSameMention(other, chip)) === index)
