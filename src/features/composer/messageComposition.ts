// A message as it is being written in one chat. Its text and files lie in the chat's draft, and everything else
// here, so that each chat keeps its own when the composer shows another one.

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
import { Listeners } from '@/tarn/listeners'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { OutgoingContent } from '@/tarn/outgoing/outgoingContent'
import type { AttachmentUploader } from '@/tarn/outgoing/uploads'
import { sameList } from '@/tarn/sameItems'
import { flag, id, list, oneOf, optional, readJson, record, type Shape, text } from '@/tarn/shapes/shapes'
import { recordKeystroke } from '@/ui/activity/recentKeystroke'
import type { FormatTitle } from '@/ui/dialogs/dialogQueue'
import type { IconName } from '@/ui/icons/Icon'
import type { NavigateIfStillOnPage } from '@/ui/navigation/guardNavigation'
import { breakLongWordsForEditing } from '@/ui/text/optimizeText'
import {
  hasTextBeforeMention,
  insertMention,
  type MentionCandidate,
  type MentionCategory,
} from './mentions/mentions'
import type { SlashCommand } from './slash/slashCommands'

type MessageHandler = (
  text: string,
  attachments: readonly Attachment[],
  ...appMention: [AppMention?]
) => unknown

/**
 * What the screen around the composer lends it. The functions are those of one chat: a message that had to wait for
 * its files leaves when the same screen may show another. `useStableCallback` would send it there.
 */
export interface ComposerHostScreen {
  /** The link to the computer is open. */
  connected: boolean
  /** An error notice lies over the field. */
  blocked: boolean
  /** Takes one message over. A rejection means that it was not sent. */
  onSend: MessageHandler
  /** Opens the chat that a first message begins, for whoever is still where he pressed send. */
  onChatStarted?: () => void
  /** Takes one over that waits behind the running turn. */
  onQueue?: MessageHandler
  /** New messages wait behind the running turn. */
  queues?: boolean
  /** Messages may be handed over while the computer can't be reached. */
  sendsOffline?: boolean
  /** Without it files are not uploaded ahead. */
  uploads?: AttachmentUploader
  /** Runs a command of the phone's own; false, at once, for one that the agent should get as text. */
  onSlashCommand?: (name: string, ifStillHere: NavigateIfStillOnPage) => Promise<object> | boolean
  /**
   * Takes a chosen mention for itself, and says how it stands in a sentence, where one was begun; null for one that the
   * message shall carry.
   */
  onMention?: (mention: MentionCandidate, inSentence: boolean) => string | null
  /** All that the list of mentions offers here. */
  mentionCandidates?: readonly MentionCandidate[]
  /** Where a new chat will work: one draft serves all projects, and a message starts where send was pressed. */
  newChatTarget?: string
  /** All that the list of commands offers: the built-in ones unless given, and none for a chat that knows none. */
  slashCommands?: readonly SlashCommand[]
  /** Called with a press: how what is told of it later is titled. */
  trackTitle?: () => FormatTitle
  /** The conversation's id, under which other screens reach its composer. */
  inboxKey?: string
  /** Under which an app chosen on the apps screens arrives. */
  appTarget?: string
}

export interface MentionChip {
  id: string
  category: MentionCategory
  label: string
  icon?: IconName
  appMention?: AppMention
  /** Its name is a word of the sentence: whoever takes it out there means it no more. */
  written?: boolean
  /** Names that go on where its own ends, as they were when it was chosen: a draft outlives the list of mentions. */
  longer?: readonly string[]
}

const storedChipsShape: Shape<MentionChip[]> = list(
  record({
    id,
    category: oneOf('app', 'bot', 'skill', 'file'),
    label: text,
    icon: optional(text as Shape<IconName>),
    appMention: optional(record({ name: text, path: text, label: optional(text) })),
    written: optional(flag),
    longer: optional(list(text)),
  }),
)

export interface MessageCompositionState {
  readonly chips: readonly MentionChip[]
  /** A press of send waits for files. What is typed meanwhile belongs to the next message. */
  readonly waitingForFiles: boolean
  /** The mention list is open without anything typed. */
  readonly mentionsOpenedFromMenu: boolean
  /** Where the mention or the command stands whose list the user closed. */
  readonly dismissedMentionStart: number | null
  readonly dismissedCommandStart: number | null
  /** The row of the open list that the arrow keys went to. */
  readonly selectedRowId: string | null
  /** Replaced with every wish for the keyboard to come or to go; null when it may stay as it is. */
  readonly keyboardRequest: { readonly visible: boolean } | null
}

const noHost: ComposerHostScreen = {
  connected: false,
  blocked: false,
  onSend: () => Promise.reject(new Error('No screen shows this chat')),
}

export class MessageComposition {
  /** The screen that showed the chat last: what was begun in a chat ends there, whatever is shown meanwhile. */
  host = noHost
  readonly draftKey: string
  readonly outgoing: OutgoingContent
  private state: MessageCompositionState = {
    chips: [],
    waitingForFiles: false,
    mentionsOpenedFromMenu: false,
    dismissedMentionStart: null,
    dismissedCommandStart: null,
    selectedRowId: null,
    keyboardRequest: null,
  }
  /** The chips as they are kept with the draft. */
  private storedChips = ''
  /** Also those whose names were taken out of the sentence: they may come back, as with a cut that is pasted. */
  private allChips: readonly MentionChip[] = []
  /** The app whose name the text begins with. It is stored with the draft. */
  private chosenApp: ChatApp | null = null
  private readonly listeners = new Listeners()
  /** Files that are still being picked or prepared. False when one that was shown can't come. */
  readonly pendingPicks = new Set<Promise<boolean>>()

  constructor(draftKey: string, outgoing: OutgoingContent) {
    this.draftKey = draftKey
    this.outgoing = outgoing
  }

  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.outgoing.drafts.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Everything but text and files. */
  readonly getState = (): MessageCompositionState => {
    const names = this.outgoing.drafts.readDraftOptions(this.draftKey, '.names')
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
      this.outgoing.drafts.writeDraftOptions(this.draftKey, this.storedChips, '.names')
    }
    this.listeners.notify()
  }

  /** Nothing else can be sent until the files are there. If the app dies meanwhile, the draft is all that is left. */
  async waitForFiles<Result>(work: Promise<Result>): Promise<Result> {
    this.outgoing.drafts.flushDrafts()
    this.setState({ waitingForFiles: true })
    try {
      return await work
    } finally {
      this.setState({ waitingForFiles: false })
    }
  }

  /** Empties the field, as the message with these words leaves it. Whoever `keepKeyboard` keeps the keyboard. */
  clearAfterSending(sentText: string, keepKeyboard: boolean): void {
    this.outgoing.drafts.clearSentDraft(this.draftKey, sentText)
    this.setChosenApp(null)
    const keyboard = keepKeyboard ? this.state.keyboardRequest : keyboardVisibilityAfterSending()
    this.setState({
      chips: [],
      mentionsOpenedFromMenu: false,
      dismissedCommandStart: null,
      keyboardRequest: keyboard,
    })
  }

  setHostScreen(host: ComposerHostScreen): void {
    const isFirst = this.host === noHost
    this.host = host
    const app = isFirst ? readDraftApp(host.appTarget, this.text) : null
    if (!app) return
    this.chosenApp = app
    if (!this.hasMentionChipFor(app.mention))
      this.setState({ chips: [...this.getState().chips, createAppChip(app)] })
  }

  // ---- Text

  get text(): string {
    return this.outgoing.drafts.readDraft(this.draftKey)
  }

  /** The text as the field follows it. */
  readonly textSource = {
    subscribe: (listener: () => void): Stop => this.outgoing.drafts.subscribe(listener),
    read: (): string => breakLongWordsForEditing(this.text),
  }

  readonly type = (text: string): void => {
    recordKeystroke()
    this.setText(text)
    const { mentionsOpenedFromMenu, dismissedMentionStart, dismissedCommandStart, selectedRowId } = this.state
    // Beside a mouse Enter would take a row of it, and whoever types on means to send.
    if (mentionsOpenedFromMenu && hasMouse()) this.setState({ mentionsOpenedFromMenu: false })
    if (this.chosenApp && !this.isAppMentioned(this.chosenApp)) this.setChosenApp(null)
    if (dismissedMentionStart !== null || selectedRowId !== null)
      this.setState({ dismissedMentionStart: null, selectedRowId: null })
    // Escape is soon pressed, and whoever begins anew wants the list.
    if (dismissedCommandStart !== null && text.trim() === '/' && hasMouse())
      this.setState({ dismissedCommandStart: null })
  }

  setText(text: string): void {
    this.outgoing.drafts.writeDraft(this.draftKey, text)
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
    const chip = this.getState().chips.findLast(({ appMention }) => appMention)
    return chip?.appMention ? { label: chip.label, mention: chip.appMention } : null
  }

  setChosenApp(app: ChatApp | null): void {
    this.chosenApp = app
    keepDraftApp(this.host.appTarget, app)
  }

  readonly selectMention = (mention: MentionCandidate): void => {
    const hostText = this.host.onMention?.(mention, hasTextBeforeMention(this.text)) ?? null
    const mentionText = hostText ?? formatMention(mention.label)
    const text = insertMention(this.text, mentionText)
    if (hostText !== null) {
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
    // One app at most goes with a message. A sentence that began with another one's name still does.
    const isReplaced = (chip: MentionChip) => chip.id !== id && Boolean(appMention && chip.appMention)
    const replacedChip = this.getState().chips.find(isReplaced)
    const lostName =
      replacedChip && !this.isNameMentionedIn(text, replacedChip.label) && formatMention(replacedChip.label)
    const written = text.endsWith(`${mentionText} `)
    this.setText(lostName && written ? `${lostName} ${text}` : text)
    const otherChips = this.mentionChipsWithout(chip => chip.id === id || isReplaced(chip))
    const longer = this.knownMentionNames().filter(other => other !== label && other.startsWith(label))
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

  /** An app that was chosen for this chat on the apps screens. */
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

  /** Apps that are no longer connected can't be called. Where their name is all that was written, it goes, too. */
  removeDisconnectedApps(isDisconnected: (app: AppMention) => boolean): void {
    for (const chip of this.getState().chips) {
      if (!chip.appMention || !isDisconnected(chip.appMention)) continue
      const isWholeText = this.text.trim() === formatMention(chip.label)
      this.removeChip(chip)
      if (isWholeText) this.setText('')
    }
  }

  /** Whether a text names what is called so, and nothing else whose name only begins with it. */
  isNameMentionedIn(text: string, label: string): boolean {
    return isNameMentioned(text, label, this.knownMentionNames())
  }

  private knownMentionNames(): string[] {
    const candidates = this.host.mentionCandidates ?? []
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
    this.getState()
    return this.allChips.filter(chip => !isRemoved(chip))
  }
}

/** What was said shows first, and a phone's keyboard would cover it. Beside a mouse one types on. */
export const keyboardVisibilityAfterSending = () => (hasMouse() ? null : { visible: false })

/** Two drafts that became one may name the same. */
function withoutDuplicates(chips: readonly MentionChip[]): readonly MentionChip[] {
  const firstIndexOf = ({ id, appMention }: MentionChip) =>
    chips.findIndex(other => other.id === id || isSameApp(other.appMention, appMention))
  return chips.filter((chip, index) => firstIndexOf(chip) === index)
}
