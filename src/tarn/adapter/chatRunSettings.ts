// The settings of each chat: its model, account, access and plan mode. `ChatRunSettingsStore` combines what the
// computer reports with changes that were made on this phone.
//
// Restrictions (less access, plan mode) are also stored on the phone until the computer has them. Until then, every
// message carries them. If it is unknown whether the computer's value is newer, the restriction counts.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import {
  harnessOf,
  permissionModeRank,
  type RuntimePermissionMode,
  runtimeModeOf,
  tarnRuntimeMode,
} from '../agentProviders'
import type { Stop } from '../clock'
import { deliveryStatus } from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import type { Thread } from '../live/projectAndThreadRecords'
import { modelSettingsFromOptions } from '../models/modelSelectionResolver'
import type { NewChatProjectAndSettings, NewChatSettings } from '../models/newChatSettings'
import { type OptimisticUpdate, OptimisticUpdates } from '../optimisticUpdates'
import { type ComputerStore, UNCONFIRMED_CHOICES } from '../perComputerStorage'
import { entries, oneOf, optional, record, type ShapeValue } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import type { ChatRunSettingChange, ComputerClient } from './computerClient'
import type { AgentRunSettings, DesktopCommand } from './desktopCommands'
import { type ConditionalSendOptions, checkThenSend, trackTimeToSend } from './expectUnchanged'
import { modelName } from './listedProjectsAndChats'

/** Settings of a chat, as screens show them. */
export interface ChatRunSettings {
  harness: string
  model: string
  modelName: string
  modelSettings: Record<string, string>
  /**
   * The account that this chat has used for each agent. If the user returns to an agent, it continues with the same
   * account.
   */
  accounts: ReadonlyMap<string, string | undefined>
  runtimeMode: RuntimePermissionMode
  /** True in plan mode. */
  plansFirst: boolean
}

const accessRestrictionsShape = record({
  runtimeMode: optional(oneOf('approval-required', 'auto')),
  interactionMode: optional(oneOf('plan')),
})
type AccessRestrictions = ShapeValue<typeof accessRestrictionsShape>
const STORAGE_NAME = UNCONFIRMED_CHOICES.chatRestrictions
const accessRestrictionsByThreadShape = entries(accessRestrictionsShape)

const stricterMode = (one: string, other: string | undefined) =>
  other !== undefined && permissionModeRank(other) < permissionModeRank(one) ? other : one
/** Whether the mode is less than full access, and grants no more than `allowed`. */
const isAtMost = (mode: string, allowed = 'auto') =>
  mode !== 'full-access' && permissionModeRank(mode) <= permissionModeRank(allowed)

/**
 * Combines two versions of the settings, with the stricter value of each. For cases in which nobody knows which version
 * is newer.
 */
export const pickStricterSettings = (
  settings: AgentRunSettings,
  { runtimeMode, interactionMode }: Partial<Pick<Thread, 'runtimeMode' | 'interactionMode'>>,
): AgentRunSettings => ({
  ...settings,
  runtimeMode: stricterMode(settings.runtimeMode, runtimeMode),
  ...(interactionMode === 'plan' && { interactionMode }),
})

/**
 * The computer couldn't be reached. The setting isn't lost, because everything that this phone sends already uses it.
 */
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

export class ChatRunSettingsStore {
  private readonly updates = new OptimisticUpdates<AgentRunSettings>(() => this.listeners.notify())
  private readonly pendingChanges = new Map<string, Promise<unknown>>()
  /** Thread ids by conversation id. They differ for Tarnbots. Contains the conversations that screens have shown. */
  private readonly threadIds = new Map<string, string>()
  /** The last result of `settingsOf` for each conversation, and what it was built from. */
  private readonly shownSettings = new Map<
    string,
    { runSettings: AgentRunSettings; displayName: string; settings: ChatRunSettings }
  >()
  private readonly listeners = new ListenerSet()
  private readonly stops: readonly Stop[]
  private isUninterrupted = () => false
  private readonly store: Pick<ComputerStore, 'read' | 'write'>
  private readonly computer: ComputerClient

  constructor(store: Pick<ComputerStore, 'read' | 'write'>, computer: ComputerClient) {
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

  // ---- For screens

  /** Calls `listener` whenever `settingsOf` may return something else for the conversation. */
  subscribe(conversationId: string, listener: () => void): Stop {
    if (!this.threadIds.has(conversationId)) this.threadIds.set(conversationId, conversationId)
    this.refreshConversationThreadId(conversationId)
    return this.listeners.add(listener)
  }

  /** Finds the threads of all conversations again. A Tarnbot that was restarted may continue in another thread. */
  refreshConversationThreadIds(): void {
    for (const id of this.threadIds.keys()) this.refreshConversationThreadId(id)
  }

  private refreshConversationThreadId(conversationId: string): void {
    this.computer.threadIdFor(conversationId).then(
      threadId => {
        if (threadId === this.threadIds.get(conversationId)) return
        this.threadIds.set(conversationId, threadId)
        this.listeners.notify()
      },
      // Ignore the failure. The thread is looked up again when the list of Tarnbots is next read.
      () => {},
    )
  }

  /** Returns the same object until one of the settings changes. Null until the computer has reported the chat. */
  settingsOf(conversationId: string): ChatRunSettings | null {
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
    const settings: ChatRunSettings = {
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

  /** Project, access and plan mode of a chat, even if it was deleted since the app started. */
  lastReportedSettings(conversationId: string): NewChatProjectAndSettings | undefined {
    const threadId = this.threadIds.get(conversationId) ?? conversationId
    const thread = this.computer.live.lastThreadVersion(threadId)
    if (!thread) return undefined
    const { runtimeMode, interactionMode } = this.effectiveSettings(thread)
    const choice = {
      runtimeMode: runtimeModeOf(runtimeMode),
      ...(interactionMode === 'plan' && { interactionMode }),
    }
    return { projectId: thread.projectId, choice }
  }

  /** Returns the stored restrictions (less access, plan mode) of a chat that the computer hasn't reported so far. */
  pendingAccessRestrictions(
    conversationId: string,
  ): Partial<Pick<ChatRunSettings, 'runtimeMode' | 'plansFirst'>> {
    const { runtimeMode, interactionMode } = this.accessRestrictionsOf(conversationId)
    return {
      ...(runtimeMode && { runtimeMode: runtimeModeOf(runtimeMode) }),
      ...(interactionMode && { plansFirst: true }),
    }
  }

  // ---- For commands

  effectiveSettings(chat: Thread): AgentRunSettings {
    const restrictions = Object.entries(this.accessRestrictionsOf(chat.id)).filter(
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

  settingsForFirstMessage(threadId: string, chosenSettings: AgentRunSettings): AgentRunSettings {
    const chat = this.computer.live.newestThreadVersion(threadId)
    return chat ? pickStricterSettings(chosenSettings, this.effectiveSettings(chat)) : chosenSettings
  }

  hasPendingChange(threadId: string): boolean {
    return this.pendingChanges.has(threadId)
  }

  async whenNoChangesPending(threadId: string): Promise<void> {
    while (this.pendingChanges.has(threadId)) await this.pendingChanges.get(threadId)
  }

  // ---- Changing settings

  async applyChanges(threadId: string, changes: readonly ChatRunSettingChange[]): Promise<EmptyResponse> {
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
      if (isRestriction(field, value)) this.storeAccessRestriction(threadId, field, value)
      // If the user gives the agent more access than the computer reports, keep the restriction until the computer has
      // confirmed the change.
      else if (!reported || isAsReported(field, value)) this.storeAccessRestriction(threadId, field, null)
    const updates = changes.flatMap(({ settings }) =>
      this.updates.addFieldUpdates(threadId, reported ?? {}, settings),
    )
    const timeToSend = trackTimeToSend(this.computer.phone.clock)
    return this.sendAfterPendingChanges(threadId, async () => {
      try {
        for (const [index, { send }] of changes.entries()) {
          await send(timeToSend())
          this.markUpdateAccepted(updates[index]!)
        }
        return {}
      } catch (failure) {
        const unconfirmed = updates.filter(({ state }) => state === 'asked')
        const isSuperseded = !unconfirmed.some(update => this.updates.isNewestUpdateOfField(update))
        this.updates.rollBack(unconfirmed)
        // If the user has changed the setting again, ignore this failure. The user will see the result of the newer
        // change.
        if (isSuperseded) return {}
        if (deliveryStatus(failure) === 'refused') throw failure
        if (unconfirmed.some(update => this.matchesStoredRestriction(update)))
          throw new SettingNotSyncedError()
        if (!unconfirmed.every(({ field, value }) => isAsReported(field, value))) throw failure
        return {}
      }
    })
  }

  /** Applies the access and plan mode in `settings`, but only where they are stricter than the chat's own. */
  async restrict(
    threadId: string,
    { runtimeMode, interactionMode }: NewChatSettings,
  ): Promise<EmptyResponse> {
    const { live } = this.computer
    // The lists may not contain a new chat yet. Without its settings, "auto" could give the agent more access.
    const chat = live.newestThreadVersion(threadId) ?? (await live.getSyncedThread(threadId))
    if (!chat) return {}
    const current = this.effectiveSettings(chat)
    const allowedMode = stricterMode(current.runtimeMode, runtimeMode && tarnRuntimeMode(runtimeMode))
    const restrictions: Partial<AgentRunSettings> = {
      ...(allowedMode !== current.runtimeMode && { runtimeMode: allowedMode }),
      ...(interactionMode === 'plan' && current.interactionMode !== 'plan' && { interactionMode }),
    }
    return this.applyChanges(threadId, createRunSettingChangeRequests(this.computer, threadId, restrictions))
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

  private markUpdateAccepted(update: OptimisticUpdate): void {
    // If the lists aren't synced, they may still contain the old value. Keep the restriction until they show the new
    // one.
    const isKnown = this.computer.live.hasSyncedLists || !this.matchesStoredRestriction(update)
    if (isKnown && this.updates.isNewestUpdateOfField(update))
      this.storeAccessRestriction(update.id, update.field, null)
    this.updates.markAccepted([update])
  }

  // ---- Restrictions that the computer may not know yet

  /** Reads the store each time, because another window may have written it. */
  private readAccessRestrictionsByThread(): Readonly<Record<string, AccessRestrictions>> {
    return this.store.read(STORAGE_NAME, accessRestrictionsByThreadShape) ?? {}
  }

  private accessRestrictionsOf(threadId: string): AccessRestrictions {
    const all = this.readAccessRestrictionsByThread()
    return (Object.hasOwn(all, threadId) && all[threadId]) || {}
  }

  private matchesStoredRestriction({ id, field, value }: OptimisticUpdate): boolean {
    return Reflect.get(this.accessRestrictionsOf(id), field) === value
  }

  /** Deletes the restriction if `value` is null. */
  private storeAccessRestriction(threadId: string, restrictedSetting: string, value: unknown): void {
    const { [threadId]: previous, ...others } = this.readAccessRestrictionsByThread()
    const restrictions = Object.entries({ ...previous, [restrictedSetting]: value }).filter(
      ([, restriction]) => restriction !== null,
    )
    this.store.write(STORAGE_NAME, {
      ...others,
      ...(restrictions.length > 0 && { [threadId]: Object.fromEntries(restrictions) }),
    })
  }

  private reconcileWithThreadList(): void {
    const { live } = this.computer
    const isNewConnection = !this.isUninterrupted()
    this.isUninterrupted = live.sync.createConnectionContinuityCheck()
    if (isNewConnection) this.updates.expireAcceptedUpdates()
    this.updates.reconcile(id => {
      const chat = live.newestThreadVersion(id)
      return chat && reportedSettings(chat)
    })
    // Send the stored restrictions to the computer once per connection.
    for (const [threadId, restrictions] of Object.entries(this.readAccessRestrictionsByThread())) {
      const chat = live.threads.get(threadId)
      // Skip chats that the computer doesn't list yet, and chats whose settings are just being changed.
      if (!chat || this.pendingChanges.has(threadId)) continue
      const [withoutRestrictions, withRestrictions] = [
        this.updates.applyTo(threadId, reportedSettings(chat)),
        this.effectiveSettings(chat),
      ]
      for (const [field, value] of Object.entries(restrictions))
        if (Reflect.get(withoutRestrictions, field) === Reflect.get(withRestrictions, field))
          this.storeAccessRestriction(threadId, field, null)
        // If this fails, the restriction stays stored, and the next connection tries again.
        else if (isNewConnection)
          this.applyChanges(
            threadId,
            createRunSettingChangeRequests(this.computer, threadId, { [field]: value }),
          ).catch(() => {})
    }
  }
}

const COMMANDS = {
  modelSelection: 'thread.meta.update',
  runtimeMode: 'thread.runtime-mode.set',
  interactionMode: 'thread.interaction-mode.set',
} as const

export const createRunSettingChangeRequests = (
  computer: ComputerClient,
  threadId: string,
  settings: Partial<AgentRunSettings>,
): ChatRunSettingChange[] =>
  Object.entries(settings).map(([field, value]) => {
    const command = { type: COMMANDS[field as keyof AgentRunSettings], threadId, [field]: value }
    return {
      settings: { [field]: value },
      send: timeLimit => computer.dispatch(command as DesktopCommand, undefined, timeLimit),
    }
  })

const reportedSettings = ({ modelSelection, runtimeMode, interactionMode }: Thread): AgentRunSettings => ({
  modelSelection,
  runtimeMode,
  interactionMode: interactionMode ?? 'default',
})

/**
 * For commands that depend on the current state of a chat, which `act` receives. If the connection is lost or a setting
 * changes before the command is sent, `act` is called again with the new state.
 */
export async function withSyncedThread<ResponseData>(
  computer: ComputerClient,
  threadId: string,
  limitMs: number,
  act: (chat: Thread | null, options: ConditionalSendOptions) => Promise<ResponseData>,
): Promise<ResponseData> {
  const { link, live, runSettings } = computer
  const currentSettings = () => {
    const chat = live.newestThreadVersion(threadId)
    return chat && runSettings.effectiveSettings(chat)
  }
  let checkedSettings: AgentRunSettings | undefined
  return checkThenSend(
    computer,
    limitMs,
    async ({ sendWithinMs }) => {
      await runSettings.whenNoChangesPending(threadId)
      // A link may look open for a while after the network is gone, so check that the computer responds.
      if (link.isComputerUnresponsive) await computer.receivePendingEvents(sendWithinMs)
      const chat = await live.getSyncedThread(threadId, sendWithinMs)
      checkedSettings = currentSettings()
      return chat
    },
    act,
    () => !runSettings.hasPendingChange(threadId) && structuralEqual(currentSettings(), checkedSettings),
  )
}
