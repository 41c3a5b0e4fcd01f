// A message as it is being written in one chat. Its text and files lie in the chat's draft, and everything else
// here, so that each chat keeps its own when the composer shows another one.

import type { AppSelection } from '@/features/apps/appChatSelection'
import {
  addAppToDraft,
  keepDraftApp,
  mentionHead,
  readDraftApp,
  takeApp,
} from '@/features/apps/appChatSelection'
import { isMentioned, mentioned } from '@/i18n/names'
import { hasMouse } from '@/platform/mouse'
import { type AppMention, type ChatApp, isSameApp, namedApp } from '@/tarn/appChatReference'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { Outgoing } from '@/tarn/outgoing/outgoing'
import type { UploadWay } from '@/tarn/outgoing/uploads'
import { heldList } from '@/tarn/sameItems'
import { flag, id, list, oneOf, optional, readJson, record, type Shape, text } from '@/tarn/shapes/shapes'
import { noteWriting } from '@/ui/activity/writing'
import type { Titled } from '@/ui/dialogs/dialogQueue'
import type { IconName } from '@/ui/icons/Icon'
import type { GoOn } from '@/ui/navigation/fromHere'
import { quickToEdit } from '@/ui/text/quickToDraw'
import { isInSentence, type MentionCandidate, type MentionCategory, withMention } from './mentions/mentions'
import type { SlashCommand } from './slash/slashCommands'

type HandOver = (text: string, attachments: readonly Attachment[], ...appMention: [AppMention?]) => unknown

/**
 * What the screen around the composer lends it. The functions are those of one chat: a message that had to wait for
 * its files leaves when the same screen may show another. `useStableCallback` would send it there.
 */
export interface ComposerHost {
  /** The link to the computer is open. */
  connected: boolean
  /** An error notice lies over the field. */
  blocked: boolean
  /** Takes one message over. A rejection means that it was not sent. */
  onSend: HandOver
  /** Opens the chat that a first message begins, for whoever is still where he pressed send. */
  onBegun?: () => void
  /** Takes one over that waits behind the running turn. */
  onQueue?: HandOver
  /** New messages wait behind the running turn. */
  queues?: boolean
  /** Messages may be handed over while the computer can't be reached. */
  sendsOffline?: boolean
  /** Without it files are not uploaded ahead. */
  uploads?: UploadWay
  /** Runs a command of the phone's own; false, at once, for one that the agent should get as text. */
  onSlashCommand?: (name: string, goOn: GoOn) => Promise<object> | boolean
  /**
   * Takes a chosen mention for itself, and says how it stands in a sentence, where one was begun; null for one that the
   * message shall carry.
   */
  onMention?: (mention: MentionCandidate, inSentence: boolean) => string | null
  /** All that the list of mentions offers here. */
  mentionCandidates?: readonly MentionCandidate[]
  /** Where a new chat will work: one draft serves all projects, and a message starts where send was pressed. */
  startsIn?: string
  /** All that the list of commands offers: the built-in ones unless given, and none for a chat that knows none. */
  slashCommands?: readonly SlashCommand[]
  /** Called with a press: how what is told of it later is titled. */
  aboutChat?: () => Titled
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

const keptChips: Shape<MentionChip[]> = list(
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

export interface CompositionState {
  readonly chips: readonly MentionChip[]
  /** A press of send waits for files. What is typed meanwhile belongs to the next message. */
  readonly waiting: boolean
  /** The mention list is open without anything typed. */
  readonly mentionsForced: boolean
  /** Where the mention or the command stands whose list the user closed. */
  readonly closedMention: number | null
  readonly closedSlash: number | null
  /** The row of the open list that the arrow keys went to. */
  readonly goneTo: string | null
  /** Replaced with every wish for the keyboard to come or to go; null when it may stay as it is. */
  readonly keyboard: { readonly wanted: boolean } | null
}

const nobody: ComposerHost = {
  connected: false,
  blocked: false,
  onSend: () => Promise.reject(new Error('No screen shows this chat')),
}

export class Composition {
  /** The screen that showed the chat last: what was begun in a chat ends there, whatever is shown meanwhile. */
  host = nobody
  readonly draftKey: string
  readonly outgoing: Outgoing
  private state: CompositionState = {
    chips: [],
    waiting: false,
    mentionsForced: false,
    closedMention: null,
    closedSlash: null,
    goneTo: null,
    keyboard: null,
  }
  /** The chips as they are kept with the draft. */
  private names = ''
  /** Also those whose names were taken out of the sentence: they may come back, as with a cut that is pasted. */
  private named: readonly MentionChip[] = []
  /** The app whose name the text begins with. It is stored with the draft. */
  private app: ChatApp | null = null
  private readonly listeners = new Listeners()
  /** Files that are still being picked or prepared. False when one that was shown can't come. */
  readonly attaching = new Set<Promise<boolean>>()

  constructor(draftKey: string, outgoing: Outgoing) {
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
  readonly now = (): CompositionState => {
    const names = this.outgoing.drafts.readMeaning(this.draftKey, '.names')
    if (names !== this.names) {
      this.names = names
      this.named = eachOnce(readJson(keptChips, names, 'names in a draft') ?? [])
    }
    if (this.named.length + this.state.chips.length > 0) {
      const meant = this.named.filter(({ label, written }) => !written || this.mentions(this.text, label))
      const chips = heldList(this.state.chips, meant)
      if (chips !== this.state.chips) this.state = { ...this.state, chips }
    }
    return this.state
  }

  change(change: Partial<CompositionState>): void {
    this.state = { ...this.now(), ...change }
    if (change.chips) {
      this.named = eachOnce(change.chips)
      this.names = this.named.length > 0 ? JSON.stringify(this.named) : ''
      this.outgoing.drafts.writeMeaning(this.draftKey, this.names, '.names')
    }
    this.listeners.tell()
  }

  /** Nothing else can be sent until the files are there. If the app dies meanwhile, the draft is all that is left. */
  async whileWaiting<Result>(work: Promise<Result>): Promise<Result> {
    this.outgoing.drafts.flushDrafts()
    this.change({ waiting: true })
    try {
      return await work
    } finally {
      this.change({ waiting: false })
    }
  }

  /** Empties the field, as the message with these words leaves it. Whoever `writesOn` keeps the keyboard. */
  clear(sent: string, writesOn: boolean): void {
    this.outgoing.drafts.sendDraft(this.draftKey, sent)
    this.keepApp(null)
    const keyboard = writesOn ? this.state.keyboard : afterSaying()
    this.change({ chips: [], mentionsForced: false, closedSlash: null, keyboard })
  }

  lend(host: ComposerHost): void {
    const isFirst = this.host === nobody
    this.host = host
    const app = isFirst ? readDraftApp(host.appTarget, this.text) : null
    if (!app) return
    this.app = app
    if (!this.hasChipOf(app.mention)) this.change({ chips: [...this.now().chips, namedApp(app)] })
  }

  // ---- Text

  get text(): string {
    return this.outgoing.drafts.readDraft(this.draftKey)
  }

  /** The text as the field follows it. */
  readonly source = {
    subscribe: (listener: () => void): Stop => this.outgoing.drafts.subscribe(listener),
    read: (): string => quickToEdit(this.text),
  }

  readonly type = (text: string): void => {
    noteWriting()
    this.write(text)
    const { mentionsForced, closedMention, closedSlash, goneTo } = this.state
    // Beside a mouse Enter would take a row of it, and whoever types on means to send.
    if (mentionsForced && hasMouse()) this.change({ mentionsForced: false })
    if (this.app && !this.isNamed(this.app)) this.keepApp(null)
    if (closedMention !== null || goneTo !== null) this.change({ closedMention: null, goneTo: null })
    // Escape is soon pressed, and whoever begins anew wants the list.
    if (closedSlash !== null && text.trim() === '/' && hasMouse()) this.change({ closedSlash: null })
  }

  write(text: string): void {
    this.outgoing.drafts.writeDraft(this.draftKey, text)
  }

  // ---- Files

  get attachments(): readonly Attachment[] {
    return this.outgoing.drafts.readDraftFiles(this.draftKey)
  }

  readonly changeAttachments = (change: (held: readonly Attachment[]) => readonly Attachment[]): void => {
    this.outgoing.drafts.writeDraftFiles(this.draftKey, change(this.attachments))
  }

  // ---- Mentions

  /** The app that the message calls, if any. */
  get mentionedApp(): ChatApp | null {
    if (this.app && this.isNamed(this.app)) return this.app
    const chip = this.now().chips.findLast(({ appMention }) => appMention)
    return chip?.appMention ? { label: chip.label, mention: chip.appMention } : null
  }

  keepApp(app: ChatApp | null): void {
    this.app = app
    keepDraftApp(this.host.appTarget, app)
  }

  readonly selectMention = (mention: MentionCandidate): void => {
    const taken = this.host.onMention?.(mention, isInSentence(this.text)) ?? null
    const words = taken ?? mentioned(mention.label)
    const text = withMention(this.text, words)
    if (taken !== null) {
      this.write(text)
      this.change({ mentionsForced: false, closedMention: null, keyboard: { wanted: true } })
      return
    }
    const { id, category, label, icon, appMention } = mention
    if (category === 'app' && appMention) this.keepApp({ label, mention: appMention })
    // One app at most goes with a message. A sentence that began with another one's name still does.
    const isReplaced = (chip: MentionChip) => chip.id !== id && Boolean(appMention && chip.appMention)
    const first = this.now().chips.find(isReplaced)
    const lost = first && !this.mentions(text, first.label) && mentioned(first.label)
    const written = text.endsWith(`${words} `)
    this.write(lost && written ? `${lost} ${text}` : text)
    const others = this.namedBut(chip => chip.id === id || isReplaced(chip))
    const longer = this.otherNames().filter(other => other !== label && other.startsWith(label))
    const chip = { id, category, label, ...(icon && { icon }), ...(appMention && { appMention }) }
    this.change({
      chips: [...others, { ...chip, ...(written && { written }), ...(longer.length > 0 && { longer }) }],
      mentionsForced: false,
      closedMention: null,
      keyboard: { wanted: true },
    })
  }

  readonly removeChip = (chip: MentionChip): void => {
    if (chip.appMention && this.app?.mention.path === chip.appMention.path) this.keepApp(null)
    this.change({ chips: this.namedBut(({ id }) => id === chip.id) })
  }

  /** An app that was chosen for this chat on the apps screens. */
  receiveApp(selection: AppSelection): void {
    if (!takeApp(selection)) return
    const head = this.app && mentionHead(this.app.label)
    const text = head && this.text.startsWith(head) ? this.text.slice(head.length) : this.text
    this.keepApp(selection.app)
    this.write(addAppToDraft(text, selection.app.label))
    const others = this.namedBut(({ appMention }) => appMention !== undefined)
    this.change({ chips: [...others, namedApp(selection.app)], keyboard: { wanted: true } })
  }

  /** Apps that are no longer connected can't be called. Where their name is all that was written, it goes, too. */
  loseApps(isGone: (app: AppMention) => boolean): void {
    for (const chip of this.now().chips) {
      if (!chip.appMention || !isGone(chip.appMention)) continue
      const isAll = this.text.trim() === mentioned(chip.label)
      this.removeChip(chip)
      if (isAll) this.write('')
    }
  }

  /** Whether a text names what is called so, and nothing else whose name only begins with it. */
  mentions(text: string, label: string): boolean {
    return isMentioned(text, label, this.otherNames())
  }

  private otherNames(): string[] {
    const offered = this.host.mentionCandidates ?? []
    return [...offered.map(({ label }) => label), ...this.named.flatMap(({ longer = [] }) => longer)]
  }

  private isNamed({ label, mention }: ChatApp): boolean {
    const isHead = this.text.startsWith(mentionHead(label)) && this.mentions(this.text, label)
    return isHead || this.hasChipOf(mention)
  }

  private hasChipOf(app: AppMention): boolean {
    return this.now().chips.some(({ appMention }) => isSameApp(appMention, app))
  }

  private namedBut(isGone: (chip: MentionChip) => boolean): MentionChip[] {
    this.now()
    return this.named.filter(chip => !isGone(chip))
  }
}

/** What was said shows first, and a phone's keyboard would cover it. Beside a mouse one types on. */
export const afterSaying = () => (hasMouse() ? null : { wanted: false })

/** Two drafts that became one may name the same. */
function eachOnce(chips: readonly MentionChip[]): readonly MentionChip[] {
  const placeOf = ({ id, appMention }: MentionChip) =>
    chips.findIndex(other => other.id === id || isSameApp(other.appMention, appMention))
  return chips.filter((chip, place) => placeOf(chip) === place)
}
