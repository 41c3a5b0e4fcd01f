// What each chat runs with: its agent and model, how much it may do without asking, whose account pays, and whether it
// plans first. Whatever shows, sends or changes that asks here. The newest word counts, whoever said it:
// - what the computer tells of the chat now;
// - over it what was chosen on this phone, until the computer has taken or refused it, or tells something newer;
// - over both a choice for less (fewer rights, planning first) that the computer may not know, also once the app has
//   ended, unless the phone is just asking for another: every message carries it, and it is brought there as soon as
//   there is a way. Nobody can tell whether more was allowed there before it or after it: less counts.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { harnessOf, permissionLevelOf, type RuntimeMode, runtimeModeOf } from '../agentProviders'
import type { Stop } from '../clock'
import type { ComputerStore } from '../computerStore'
import type { EmptyResponse } from '../link/checkedLink'
import { deliveryStatus } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import { modelSettingsFromOptions } from '../models/modelSelector'
import { type OptimisticUpdate, OptimisticUpdates } from '../optimisticUpdates'
import { entries, oneOf, optional, record, type ShapeValue } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import type { Computer, SettingChangeRequest } from './computer'
import type { AgentRunSettings, DesktopCommand } from './desktopCommands'
import { type CheckedSendOptions, checkThenSend } from './expectUnchanged'
import { modelName } from './rows'

/** As screens show it. */
export interface ChatSettings {
  harness: string
  model: string
  modelName: string
  modelSettings: Record<string, string>
  /** By agent: whoever is chosen again goes on with the account that he had here. */
  accounts: ReadonlyMap<string, string | undefined>
  runtimeMode: RuntimeMode
  plansFirst: boolean
}

const restrictionsShape = record({
  runtimeMode: optional(oneOf('approval-required', 'auto')),
  interactionMode: optional(oneOf('plan')),
})
type Restrictions = ShapeValue<typeof restrictionsShape>
const STORAGE_NAME = 'choices for less'
const storedRestrictions = entries(restrictionsShape)

const stricterMode = (one: string, other: string | undefined) =>
  other !== undefined && permissionLevelOf(other) < permissionLevelOf(one) ? other : one
const isAtMost = (mode: string, allowed = 'auto') =>
  mode !== 'full-access' && permissionLevelOf(mode) <= permissionLevelOf(allowed)

/** Where nobody can tell which word is newer. */
export const pickStricterSettings = (
  settings: AgentRunSettings,
  { runtimeMode, interactionMode }: Partial<Pick<Thread, 'runtimeMode' | 'interactionMode'>>,
): AgentRunSettings => ({
  ...settings,
  runtimeMode: stricterMode(settings.runtimeMode, runtimeMode),
  ...(interactionMode === 'plan' && { interactionMode }),
})

/** Nothing is lost by it: whatever leaves this phone goes by what was chosen. */
export class SettingNotSyncedError extends UserFacingError {
  override name = 'ChosenHere'
  override readonly title = 'Not updated on your computer yet'

  constructor() {
    super(
      t(
        'Messages you send from this phone already use the new setting. Your computer will switch to it when it’s back online. Anything already running keeps the old setting.',
      ),
    )
  }
}

export class ChatRunSettings {
  private readonly updates = new OptimisticUpdates<AgentRunSettings>(() => this.listeners.notify())
  private readonly pendingChanges = new Map<string, Promise<unknown>>()
  /** Of the conversations that were shown: a Tarnbot's stands for another thread. */
  private readonly threadIds = new Map<string, string>()
  private readonly shownSettings = new Map<
    string,
    { runSettings: AgentRunSettings; displayName: string; settings: ChatSettings }
  >()
  private readonly listeners = new Listeners()
  private readonly stops: readonly Stop[]
  private isUninterrupted = () => false
  private readonly store: Pick<ComputerStore, 'read' | 'write'>
  private readonly computer: Computer

  constructor(store: Pick<ComputerStore, 'read' | 'write'>, computer: Computer) {
    this.store = store
    this.computer = computer
    this.stops = [
      computer.live.onThreadUpdate(thread => {
        this.updates.reconcile(id => (id === thread.id ? reportedSettings(thread) : undefined))
        if (!computer.live.hasSyncedLists) this.listeners.notify()
      }),
      computer.live.onShell(() => {
        if (computer.live.hasSyncedLists) this.reconcileWithThreadList()
        this.listeners.notify()
      }),
    ]
  }

  dispose(): void {
    for (const stop of this.stops) stop()
  }

  // ---- Showing

  /** Tells whenever `of` may give something else for the conversation. */
  subscribe(conversationId: string, listener: () => void): Stop {
    if (!this.threadIds.has(conversationId)) this.threadIds.set(conversationId, conversationId)
    this.refreshThreadId(conversationId)
    return this.listeners.add(listener)
  }

  /** One that begins afresh may go on in another thread. */
  refreshThreadIds(): void {
    for (const id of this.threadIds.keys()) this.refreshThreadId(id)
  }

  private refreshThreadId(conversationId: string): void {
    this.computer.threadIdFor(conversationId).then(
      threadId => {
        if (threadId === this.threadIds.get(conversationId)) return
        this.threadIds.set(conversationId, threadId)
        this.listeners.notify()
      },
      // Its list couldn't be read. The next one tells.
      () => {},
    )
  }

  /** The same object until something in it changed; null while the computer has told nothing of the chat. */
  settingsOf(conversationId: string): ChatSettings | null {
    const threadId = this.threadIds.get(conversationId) ?? conversationId
    const thread = this.computer.live.newestThreadVersion(threadId)
    if (!thread) return null
    const runSettings = this.effectiveSettings(thread)
    const displayName = modelName(this.computer, runSettings.modelSelection)
    const previous = this.shownSettings.get(conversationId)
    if (previous?.displayName === displayName && structuralEqual(previous.runSettings, runSettings))
      return previous.settings
    const { provider, instanceId, model, options } = runSettings.modelSelection
    const harness = harnessOf(provider)
    const settings: ChatSettings = {
      harness,
      model,
      modelName: displayName,
      modelSettings: modelSettingsFromOptions(options),
      accounts: new Map([...(previous?.settings.accounts ?? []), [harness, instanceId]]),
      runtimeMode: runtimeModeOf(runSettings.runtimeMode),
      plansFirst: runSettings.interactionMode === 'plan',
    }
    this.shownSettings.set(conversationId, { runSettings, displayName, settings })
    return settings
  }

  /** What was chosen for less and isn't known to the computer yet, for a chat of which it has told nothing so far. */
  pendingRestrictions(conversationId: string): Partial<Pick<ChatSettings, 'runtimeMode' | 'plansFirst'>> {
    const { runtimeMode, interactionMode } = this.restrictionsOf(conversationId)
    return {
      ...(runtimeMode && { runtimeMode: runtimeModeOf(runtimeMode) }),
      ...(interactionMode && { plansFirst: true }),
    }
  }

  // ---- Sending

  effectiveSettings(chat: Thread): AgentRunSettings {
    const restrictions = Object.entries(this.restrictionsOf(chat.id)).filter(
      ([field]) => !this.updates.isFieldUpdatePending(chat.id, field),
    )
    const settings = pickStricterSettings(
      this.updates.applyTo(chat.id, reportedSettings(chat)),
      Object.fromEntries(restrictions),
    )
    return {
      ...settings,
      modelSelection: this.computer.choices.resolveManagedModelSelection(settings.modelSelection),
    }
  }

  effectiveStartSettings(threadId: string, chosenSettings: AgentRunSettings): AgentRunSettings {
    const chat = this.computer.live.newestThreadVersion(threadId)
    return chat ? pickStricterSettings(chosenSettings, this.effectiveSettings(chat)) : chosenSettings
  }

  hasPendingChange(threadId: string): boolean {
    return this.pendingChanges.has(threadId)
  }

  async whenNoChangesPending(threadId: string): Promise<void> {
    while (this.pendingChanges.has(threadId)) await this.pendingChanges.get(threadId)
  }

  // ---- Choosing

  async applyChanges(threadId: string, changes: readonly SettingChangeRequest[]): Promise<EmptyResponse> {
    const chat = this.computer.live.newestThreadVersion(threadId)
    const reported = chat && reportedSettings(chat)
    const allowedModes = [reported, chat && this.effectiveSettings(chat)].map(
      settings => settings?.runtimeMode,
    )
    const isRestriction = (field: string, value: unknown) =>
      field === 'runtimeMode' ? allowedModes.some(mode => isAtMost(String(value), mode)) : value === 'plan'
    const isAsReported = (field: string, value: unknown) =>
      structuralEqual(value, reported && Reflect.get(reported, field))
    for (const [field, value] of changes.flatMap(({ settings }) => Object.entries(settings)))
      if (isRestriction(field, value)) this.setRestriction(threadId, field, value)
      // More than the computer tells needs its word. Until then less counts.
      else if (!reported || isAsReported(field, value)) this.setRestriction(threadId, field, null)
    const updates = changes.flatMap(({ settings }) =>
      this.updates.addFieldUpdates(threadId, reported ?? {}, settings),
    )
    return this.sendAfterPendingChanges(threadId, async () => {
      try {
        for (const [index, { send }] of changes.entries()) {
          await send()
          this.confirmSettingUpdate(updates[index]!)
        }
        return {}
      } catch (failure) {
        const unconfirmed = updates.filter(({ state }) => state === 'asked')
        const isSuperseded = !unconfirmed.some(choice => this.updates.isNewestUpdateOfField(choice))
        this.updates.rollBack(unconfirmed)
        // The user hears what becomes of the newer choice.
        if (isSuperseded) return {}
        if (deliveryStatus(failure) === 'refused') throw failure
        if (unconfirmed.some(choice => this.isStoredRestriction(choice))) throw new SettingNotSyncedError()
        if (!unconfirmed.every(({ field, value }) => isAsReported(field, value))) throw failure
        return {}
      }
    })
  }

  private sendAfterPendingChanges(
    threadId: string,
    send: () => Promise<EmptyResponse>,
  ): Promise<EmptyResponse> {
    const sending = Promise.resolve(this.pendingChanges.get(threadId)).then(send)
    const end = () => {
      if (this.pendingChanges.get(threadId) === ended) this.pendingChanges.delete(threadId)
    }
    const ended = sending.then(end, end)
    this.pendingChanges.set(threadId, ended)
    return sending
  }

  private confirmSettingUpdate(update: OptimisticUpdate): void {
    // Lists that are still coming may be older than this answer: less is kept until they tell it.
    const isKnown = this.computer.live.hasSyncedLists || !this.isStoredRestriction(update)
    if (isKnown && this.updates.isNewestUpdateOfField(update))
      this.setRestriction(update.id, update.field, null)
    this.updates.markAccepted([update])
  }

  // ---- Less, until the computer knows

  /** Read anew each time: another window may have written it. */
  private readRestrictions(): Readonly<Record<string, Restrictions>> {
    return this.store.read(STORAGE_NAME, storedRestrictions) ?? {}
  }

  private restrictionsOf(threadId: string): Restrictions {
    const all = this.readRestrictions()
    return (Object.hasOwn(all, threadId) && all[threadId]) || {}
  }

  private isStoredRestriction({ id, field, value }: OptimisticUpdate): boolean {
    return Reflect.get(this.restrictionsOf(id), field) === value
  }

  /** Null forgets it. */
  private setRestriction(threadId: string, field: string, value: unknown): void {
    const { [threadId]: previous, ...others } = this.readRestrictions()
    const restrictions = Object.entries({ ...previous, [field]: value }).filter(([, kept]) => kept !== null)
    this.store.write(STORAGE_NAME, {
      ...others,
      ...(restrictions.length > 0 && { [threadId]: Object.fromEntries(restrictions) }),
    })
  }

  private reconcileWithThreadList(): void {
    const { live } = this.computer
    const isNewConnection = !this.isUninterrupted()
    this.isUninterrupted = live.sync.createUninterruptedCheck()
    if (isNewConnection) this.updates.expireOnNextReport()
    this.updates.reconcile(id => {
      const chat = live.newestThreadVersion(id)
      return chat && reportedSettings(chat)
    })
    // What was chosen for less is brought to the computer once over each link.
    for (const [threadId, restrictions] of Object.entries(this.readRestrictions())) {
      const chat = live.threads.get(threadId)
      // Its copy of the project may still be made, or it is on its way.
      if (!chat || this.pendingChanges.has(threadId)) continue
      const [known, over] = [
        this.updates.applyTo(threadId, reportedSettings(chat)),
        this.effectiveSettings(chat),
      ]
      for (const [field, value] of Object.entries(restrictions))
        if (Reflect.get(known, field) === Reflect.get(over, field)) this.setRestriction(threadId, field, null)
        // What fails stays kept: every message carries it, and the next link tries again.
        else if (isNewConnection)
          this.applyChanges(
            threadId,
            createSettingChangeRequests(this.computer, threadId, { [field]: value }),
          ).catch(() => {})
    }
  }
}

const COMMANDS = {
  modelSelection: 'thread.meta.update',
  runtimeMode: 'thread.runtime-mode.set',
  interactionMode: 'thread.interaction-mode.set',
} as const

export const createSettingChangeRequests = (
  computer: Computer,
  threadId: string,
  settings: Partial<AgentRunSettings>,
): SettingChangeRequest[] =>
  Object.entries(settings).map(([field, value]) => {
    const command = { type: COMMANDS[field as keyof AgentRunSettings], threadId, [field]: value }
    return { settings: { [field]: value }, send: () => computer.dispatch(command as DesktopCommand) }
  })

const reportedSettings = ({ modelSelection, runtimeMode, interactionMode }: Thread): AgentRunSettings => ({
  modelSelection,
  runtimeMode,
  interactionMode: interactionMode ?? 'default',
})

/**
 * For what rests on how a chat is: `act` gets it as it is at the computer now, and sends with the options that it is given.
 * What hasn't left when the link is lost, or when the user chooses something else, is worked out anew.
 */
export async function withSyncedThread<Answer>(
  computer: Computer,
  threadId: string,
  limitMs: number,
  act: (chat: Thread | null, options: CheckedSendOptions) => Promise<Answer>,
): Promise<Answer> {
  const { link, live, runSettings } = computer
  return checkThenSend(
    computer,
    limitMs,
    async ({ sendWithinMs }) => {
      await runSettings.whenNoChangesPending(threadId)
      // In a tunnel a link looks open for a while.
      if (link.isComputerUnresponsive) await computer.receivePendingEvents(sendWithinMs)
      return live.getSyncedThread(threadId, sendWithinMs)
    },
    act,
    () => !runSettings.hasPendingChange(threadId),
  )
}
