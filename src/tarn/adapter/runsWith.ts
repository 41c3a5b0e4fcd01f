// What each chat runs with: its agent and model, how much it may do without asking, whose account pays, and whether it
// plans first. Whatever shows, sends or changes that asks here. The newest word counts, whoever said it:
// - what the computer tells of the chat now;
// - over it what was chosen on this phone, until the computer has taken or refused it, or tells something newer;
// - over both a choice for less (fewer rights, planning first) that the computer may not know, also once the app has
//   ended, unless the phone is just asking for another: every message carries it, and it is brought there as soon as
//   there is a way. Nobody can tell whether more was allowed there before it or after it: less counts.
import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { harnessOf, type RuntimeMode, rightsOf, runtimeModeOf } from '../agentProviders'
import { Choices, type Chosen } from '../chosen'
import type { Stop } from '../clock'
import type { Remembered } from '../computerMemory'
import type { Done } from '../link/ask'
import { deliveryAfter } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import { settingsOf } from '../models/modelChoices'
import { entries, oneOf, optional, record, type Shaped } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { lookThenAct, type StillSeen } from './asSeen'
import type { Computer, SettingStep } from './computer'
import type { DesktopCommand, RunSettings } from './desktopCommands'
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

const careful = record({
  runtimeMode: optional(oneOf('approval-required', 'auto')),
  interactionMode: optional(oneOf('plan')),
})
type Careful = Shaped<typeof careful>
const KEPT_AS = 'choices for less'
const kept = entries(careful)

const fewer = (one: string, other: string | undefined) =>
  other !== undefined && rightsOf(other) < rightsOf(one) ? other : one
const isNoMore = (mode: string, allowed = 'auto') =>
  mode !== 'full-access' && rightsOf(mode) <= rightsOf(allowed)

/** Where nobody can tell which word is newer. */
export const lessOf = (
  settings: RunSettings,
  { runtimeMode, interactionMode }: Partial<Pick<Thread, 'runtimeMode' | 'interactionMode'>>,
): RunSettings => ({
  ...settings,
  runtimeMode: fewer(settings.runtimeMode, runtimeMode),
  ...(interactionMode === 'plan' && { interactionMode }),
})

/** Nothing is lost by it: whatever leaves this phone goes by what was chosen. */
export class ChosenHere extends OwnFailure {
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

export class RunsWith {
  private readonly chosen = new Choices<RunSettings>(() => this.listeners.tell())
  private readonly underWay = new Map<string, Promise<unknown>>()
  /** Of the conversations that were shown: a Tarnbot's stands for another thread. */
  private readonly threadIds = new Map<string, string>()
  private readonly seen = new Map<string, { of: RunSettings; named: string; settings: ChatSettings }>()
  private readonly listeners = new Listeners()
  private readonly stops: readonly Stop[]
  private isSameLink = () => false
  private readonly memory: Pick<Remembered, 'read' | 'keep'>
  private readonly computer: Computer

  constructor(memory: Pick<Remembered, 'read' | 'keep'>, computer: Computer) {
    this.memory = memory
    this.computer = computer
    this.stops = [
      computer.live.onThreadTold(thread => {
        this.chosen.hear(id => (id === thread.id ? toldOf(thread) : undefined))
        if (!computer.live.isTold) this.listeners.tell()
      }),
      computer.live.onShell(() => {
        if (computer.live.isTold) this.hearLists()
        this.listeners.tell()
      }),
    ]
  }

  dispose(): void {
    for (const stop of this.stops) stop()
  }

  // ---- Showing

  /** Tells whenever `of` may give something else for the conversation. */
  follow(conversationId: string, listener: () => void): Stop {
    if (!this.threadIds.has(conversationId)) this.threadIds.set(conversationId, conversationId)
    this.find(conversationId)
    return this.listeners.add(listener)
  }

  /** One that begins afresh may go on in another thread. */
  findAgain(): void {
    for (const id of this.threadIds.keys()) this.find(id)
  }

  private find(conversationId: string): void {
    this.computer.threadIdFor(conversationId).then(
      threadId => {
        if (threadId === this.threadIds.get(conversationId)) return
        this.threadIds.set(conversationId, threadId)
        this.listeners.tell()
      },
      // Its list couldn't be read. The next one tells.
      () => {},
    )
  }

  /** The same object until something in it changed; null while the computer has told nothing of the chat. */
  of(conversationId: string): ChatSettings | null {
    const threadId = this.threadIds.get(conversationId) ?? conversationId
    const thread = this.computer.live.newest(threadId)
    if (!thread) return null
    const of = this.over(thread)
    const named = modelName(this.computer, of.modelSelection)
    const held = this.seen.get(conversationId)
    if (held?.named === named && structuralEqual(held.of, of)) return held.settings
    const { provider, instanceId, model, options } = of.modelSelection
    const harness = harnessOf(provider)
    const settings: ChatSettings = {
      harness,
      model,
      modelName: named,
      modelSettings: settingsOf(options),
      accounts: new Map([...(held?.settings.accounts ?? []), [harness, instanceId]]),
      runtimeMode: runtimeModeOf(of.runtimeMode),
      plansFirst: of.interactionMode === 'plan',
    }
    this.seen.set(conversationId, { of, named, settings })
    return settings
  }

  /** What was chosen for less and isn't known to the computer yet, for a chat of which it has told nothing so far. */
  keptFor(conversationId: string): Partial<Pick<ChatSettings, 'runtimeMode' | 'plansFirst'>> {
    const { runtimeMode, interactionMode } = this.keptOf(conversationId)
    return {
      ...(runtimeMode && { runtimeMode: runtimeModeOf(runtimeMode) }),
      ...(interactionMode && { plansFirst: true }),
    }
  }

  // ---- Sending

  over(chat: Thread): RunSettings {
    const less = Object.entries(this.keptOf(chat.id)).filter(
      ([field]) => !this.chosen.isAsked(chat.id, field),
    )
    const settings = lessOf(this.chosen.over(chat.id, toldOf(chat)), Object.fromEntries(less))
    return {
      ...settings,
      modelSelection: this.computer.choices.resolveManagedModelSelection(settings.modelSelection),
    }
  }

  overStart(threadId: string, start: RunSettings): RunSettings {
    const chat = this.computer.live.newest(threadId)
    return chat ? lessOf(start, this.over(chat)) : start
  }

  isChoosing(threadId: string): boolean {
    return this.underWay.has(threadId)
  }

  async untilAnswered(threadId: string): Promise<void> {
    while (this.underWay.has(threadId)) await this.underWay.get(threadId)
  }

  // ---- Choosing

  async choose(threadId: string, steps: readonly SettingStep[]): Promise<Done> {
    const chat = this.computer.live.newest(threadId)
    const told = chat && toldOf(chat)
    const allowed = [told, chat && this.over(chat)].map(settings => settings?.runtimeMode)
    const isLess = (field: string, value: unknown) =>
      field === 'runtimeMode' ? allowed.some(mode => isNoMore(String(value), mode)) : value === 'plan'
    const isAsTold = (field: string, value: unknown) =>
      structuralEqual(value, told && Reflect.get(told, field))
    for (const [field, value] of steps.flatMap(({ sets }) => Object.entries(sets)))
      if (isLess(field, value)) this.keepLess(threadId, field, value)
      // More than the computer tells needs its word. Until then less counts.
      else if (!told || isAsTold(field, value)) this.keepLess(threadId, field, null)
    const choices = steps.flatMap(({ sets }) => this.chosen.add(threadId, told ?? {}, sets))
    return this.inTurn(threadId, async () => {
      try {
        for (const [place, { tell }] of steps.entries()) {
          await tell()
          this.take(choices[place]!)
        }
        return {}
      } catch (failure) {
        const left = choices.filter(({ state }) => state === 'asked')
        const isOverruled = !left.some(choice => this.chosen.isNewest(choice))
        this.chosen.refused(left)
        // The user hears what becomes of the newer choice.
        if (isOverruled) return {}
        if (deliveryAfter(failure) === 'refused') throw failure
        if (left.some(choice => this.isKept(choice))) throw new ChosenHere()
        if (!left.every(({ field, value }) => isAsTold(field, value))) throw failure
        return {}
      }
    })
  }

  private inTurn(threadId: string, ask: () => Promise<Done>): Promise<Done> {
    const asking = Promise.resolve(this.underWay.get(threadId)).then(ask)
    const end = () => {
      if (this.underWay.get(threadId) === ended) this.underWay.delete(threadId)
    }
    const ended = asking.then(end, end)
    this.underWay.set(threadId, ended)
    return asking
  }

  private take(choice: Chosen): void {
    // Lists that are still coming may be older than this answer: less is kept until they tell it.
    const isKnown = this.computer.live.isTold || !this.isKept(choice)
    if (isKnown && this.chosen.isNewest(choice)) this.keepLess(choice.id, choice.field, null)
    this.chosen.answered([choice])
  }

  // ---- Less, until the computer knows

  /** Read anew each time: another window may have written it. */
  private kept(): Readonly<Record<string, Careful>> {
    return this.memory.read(KEPT_AS, kept) ?? {}
  }

  private keptOf(threadId: string): Careful {
    const all = this.kept()
    return (Object.hasOwn(all, threadId) && all[threadId]) || {}
  }

  private isKept({ id, field, value }: Chosen): boolean {
    return Reflect.get(this.keptOf(id), field) === value
  }

  /** Null forgets it. */
  private keepLess(threadId: string, field: string, value: unknown): void {
    const { [threadId]: own, ...others } = this.kept()
    const less = Object.entries({ ...own, [field]: value }).filter(([, kept]) => kept !== null)
    this.memory.keep(KEPT_AS, { ...others, ...(less.length > 0 && { [threadId]: Object.fromEntries(less) }) })
  }

  private hearLists(): void {
    const { live } = this.computer
    const isNewLink = !this.isSameLink()
    this.isSameLink = live.told.mark()
    if (isNewLink) this.chosen.age()
    this.chosen.hear(id => {
      const chat = live.newest(id)
      return chat && toldOf(chat)
    })
    // What was chosen for less is brought to the computer once over each link.
    for (const [threadId, less] of Object.entries(this.kept())) {
      const chat = live.threads.get(threadId)
      // Its copy of the project may still be made, or it is on its way.
      if (!chat || this.underWay.has(threadId)) continue
      const [known, over] = [this.chosen.over(threadId, toldOf(chat)), this.over(chat)]
      for (const [field, value] of Object.entries(less))
        if (Reflect.get(known, field) === Reflect.get(over, field)) this.keepLess(threadId, field, null)
        // What fails stays kept: every message carries it, and the next link tries again.
        else if (isNewLink)
          this.choose(threadId, stepsTo(this.computer, threadId, { [field]: value })).catch(() => {})
    }
  }
}

const COMMANDS = {
  modelSelection: 'thread.meta.update',
  runtimeMode: 'thread.runtime-mode.set',
  interactionMode: 'thread.interaction-mode.set',
} as const

export const stepsTo = (
  computer: Computer,
  threadId: string,
  settings: Partial<RunSettings>,
): SettingStep[] =>
  Object.entries(settings).map(([field, value]) => {
    const command = { type: COMMANDS[field as keyof RunSettings], threadId, [field]: value }
    return { sets: { [field]: value }, tell: () => computer.dispatch(command as DesktopCommand) }
  })

const toldOf = ({ modelSelection, runtimeMode, interactionMode }: Thread): RunSettings => ({
  modelSelection,
  runtimeMode,
  interactionMode: interactionMode ?? 'default',
})

/**
 * For what rests on how a chat is: `act` gets it as it is at the computer now, and sends with the options that it is given.
 * What hasn't left when the link is lost, or when the user chooses something else, is worked out anew.
 */
export async function withChatNow<Answer>(
  computer: Computer,
  threadId: string,
  limitMs: number,
  act: (chat: Thread | null, options: StillSeen) => Promise<Answer>,
): Promise<Answer> {
  const { link, live, runsWith } = computer
  return lookThenAct(
    computer,
    limitMs,
    async ({ leavesWithinMs }) => {
      await runsWith.untilAnswered(threadId)
      // In a tunnel a link looks open for a while.
      if (link.isSilent) await computer.hearAll(leavesWithinMs)
      return live.threadNow(threadId, leavesWithinMs)
    },
    act,
    () => !runsWith.isChoosing(threadId),
  )
}
