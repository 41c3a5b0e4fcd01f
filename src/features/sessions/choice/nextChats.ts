// What was chosen for the next new chat of a place and isn't what every new chat starts with: its account, and what another
// chat has prepared for it. It holds while the app runs, until what new chats start with is chosen anew, here, on another
// page or in another window. What another chat has prepared is spent by the first message.
import type { RuntimeMode } from '@/tarn/agentProviders'
import type { Stop } from '@/tarn/clock'
import { createListeners } from '@/ui/listeners'
import { type DefaultModels, defaultsOf, type NamedPick } from './defaultModels'

export interface NextChat {
  readonly model: NamedPick | null
  readonly access: RuntimeMode | null
  /** The provider account chosen for each harness. */
  readonly accounts: ReadonlyMap<string, string>
  /** Those of them that the user chose for new chats themselves. */
  readonly ownAccounts: ReadonlyMap<string, string>
  /** It was prepared by another chat. */
  readonly isPrepared: boolean
}

const NONE: ReadonlyMap<string, string> = new Map()
const NOTHING: NextChat = { model: null, access: null, accounts: NONE, ownAccounts: NONE, isPrepared: false }

const modelOf = ({ harness, models }: DefaultModels) =>
  harness !== null && Object.hasOwn(models, harness) ? models[harness] : undefined

export class NextChats {
  private readonly chats = new Map<string, NextChat>()
  private readonly followed = new Map<string, Stop>()
  private readonly listeners = createListeners()

  readonly subscribe = this.listeners.subscribe

  read(key: string): NextChat {
    return this.chats.get(key) ?? NOTHING
  }

  /** `deviceId` names the computer whose new chats it is about. */
  choose(deviceId: string, key: string, change: Partial<NextChat>): void {
    this.follow(deviceId)
    this.chats.set(key, { ...this.read(key), ...change })
    this.listeners.notify()
  }

  /** Its first message is on its way. */
  spend(key: string): void {
    const { isPrepared, ownAccounts } = this.read(key)
    if (!isPrepared) return
    this.chats.set(key, { ...NOTHING, accounts: ownAccounts, ownAccounts })
    this.listeners.notify()
  }

  /** The same chat will begin in another place: what was chosen for it holds there. */
  move(from: string, to: string): void {
    const chat = this.chats.get(from)
    if (!chat) return
    this.chats.delete(from)
    this.chats.set(to, chat)
    this.listeners.notify()
  }

  forget(key: string): void {
    if (this.chats.delete(key)) this.listeners.notify()
  }

  private follow(deviceId: string): void {
    if (this.followed.has(deviceId)) return
    const defaults = defaultsOf(deviceId)
    let before = defaults.latest()
    const giveWay = () => {
      const now = defaults.get()
      const change = {
        ...(modelOf(now) !== modelOf(before) && { model: null }),
        ...(now.runtimeMode !== before.runtimeMode && { access: null }),
      }
      before = now
      for (const [key, chat] of this.chats) this.chats.set(key, { ...chat, ...change })
      this.listeners.notify()
    }
    this.followed.set(deviceId, defaults.subscribe(giveWay))
  }
}

export const nextChats = new NextChats()

const NOWHERE = '\u0000'

/** Chats without a project or a computer share one marker, whoever asks. */
export const nextChatKey = (fingerprint = NOWHERE, projectId = NOWHERE) => `${fingerprint}\n${projectId}`
