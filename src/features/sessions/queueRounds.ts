// Looks after the chats in which messages wait behind a turn, wherever the user is: of the chat on screen the phone
// knows how it stands, and of the others it asks the computer once they seem free.
import type { Stop } from '@/tarn/clock'
import { isApproval } from '@/tarn/conversation/question'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/types'
import type { Courier } from '@/tarn/outgoing/courier'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { SendQueued, Standing } from '@/tarn/outgoing/messageQueue'
import { queuedRoomOf, roomConversationId, wordsInRoom } from '@/tarn/outgoing/roomMessages'
import { currentPairingScope, fingerprintOf } from '@/tarn/pairing/pairingScope'
import { computerNow } from '@/ui/time/computerClock'
import { isRoomGone } from './courier'
import { tarnbotConversationId } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

/** After an answer that the lists would not correct: they don't tell of every chat. */
const CHAT_AGAIN_MS = 5000
const ROOM_AGAIN_MS = 1000
/** Of a turn that ended later, the phone may know only half: it can seem to have failed. */
const SETTLED_MS = 30_000

interface Answer {
  /** What it was asked for: it is asked again when something of that changed. */
  readonly about: string
  readonly standing: Standing
  readonly send?: SendQueued
  /** The lists tell when that changes. */
  readonly isListed?: boolean
}

type Asked = Omit<Answer, 'about'>

/** `isRemoved` for a chat that the user has archived or deleted. */
export function followQueues(
  core: WorkspaceCore,
  courier: Courier,
  isRemoved: (conversationId: string) => boolean,
): Stop {
  const rounds = new QueueRounds(core, courier, isRemoved)
  const stops = [
    core.connection.subscribe(rounds.look),
    core.conversations.subscribe(rounds.look),
    core.outgoing.queue.messages.subscribe(rounds.look),
    core.outgoing.outbox.messages.subscribe(rounds.look),
  ]
  rounds.look()
  return () => {
    for (const stop of stops) stop()
    rounds.end()
  }
}

class QueueRounds {
  private readonly answers = new Map<string, Answer>()
  private readonly timers = new Map<string, Stop>()
  private isOver = false
  private readonly core: WorkspaceCore
  private readonly courier: Courier
  private readonly isRemoved: (conversationId: string) => boolean

  constructor(core: WorkspaceCore, courier: Courier, isRemoved: QueueRounds['isRemoved']) {
    this.core = core
    this.courier = courier
    this.isRemoved = isRemoved
  }

  end(): void {
    this.isOver = true
    for (const stop of this.timers.values()) stop()
    for (const id of this.chats()) this.core.outgoing.queue.leave(id)
  }

  readonly look = (): void => {
    const { queue, outbox } = this.core.outgoing
    const online = this.courier.isOnline()
    // What was heard before the link broke may be over.
    if (!online) this.answers.clear()
    for (const conversationId of this.chats()) {
      if (this.isOver) return
      const roomId = queuedRoomOf(conversationId)
      const { standing, send = message => outbox.submitMessage(message) } = online
        ? this.answerOf(conversationId)
        : UNKNOWN
      const fingerprint = fingerprintOf(currentPairingScope())
      queue.follow({
        conversationId,
        standing,
        online,
        send,
        onRefused: failure => this.courier.onRefused(failure, conversationId),
        ...(roomId !== null && { draftKey: draftKey(fingerprint, roomConversationId(roomId)) }),
      })
    }
  }

  private chats(): Set<string> {
    return new Set(this.core.outgoing.queue.messages.own().map(({ conversationId }) => conversationId))
  }

  private answerOf(id: string): Asked {
    const { watches, current, outgoing } = this.core
    if (this.isRemoved(id)) return STUCK
    const listed = this.listed(id)
    const isOpen = current.has(id)
    if (!isOpen && watches.has(id)) return UNKNOWN
    const standing = isOpen ? this.shown(id) : listed?.isBusy ? 'busy' : 'free'
    if (standing === 'busy') {
      // Its agent may be told to rest until the turn is over.
      this.answers.delete(id)
      return { standing }
    }
    const waiting = outgoing.queue.messages.of(id).map(message => message.id)
    const about = JSON.stringify([waiting, isOpen && standing, listed])
    const answer = this.answers.get(id)
    if (answer?.about === about) return answer
    // Whoever writes on before the answer has seen that it is stuck.
    const asked: Answer = { about, standing: standing === 'stuck' ? 'resting' : 'unknown' }
    this.answers.set(id, asked)
    void this.ask(id, asked)
    return asked
  }

  private shown(id: string): Standing {
    const { turns, ...state } = this.core.conversations.get(id)
    return standingOf({ ...state, turns: turns ?? [] })
  }

  /** As the lists tell of it; undefined for one that is in none, as archived chats and rooms are. */
  private listed(id: string) {
    const { sessions, tarnbots, hubChats = [] } = this.core.connection.value().catalog
    const session = sessions.find(each => each.id === id)
    if (session) return { isBusy: session.busy, at: session.updatedAt }
    const hubChat = hubChats.find(each => each.id === id)
    if (hubChat) return { isBusy: hubChat.busy }
    const tarnbot = tarnbots.find(each => tarnbotConversationId(each.id) === id)
    return tarnbot && { isBusy: tarnbot.status === 'working', at: tarnbot.lastActiveAt }
  }

  private async ask(id: string, question: Answer): Promise<void> {
    const roomId = queuedRoomOf(id)
    const asked = roomId === null ? this.askChat(id) : this.askRoom(roomId)
    const answer = await asked.catch(() => UNKNOWN)
    if (this.isOver || this.answers.get(id) !== question) return
    const held: Answer = { ...answer, about: question.about }
    this.answers.set(id, held)
    this.look()
    if (held.isListed || this.answers.get(id) !== held) return
    // Where the message before is still on its way, a chat only seems free.
    if (held.standing === 'free' && !this.core.outgoing.queue.isGettingThrough(id)) return
    this.timers.get(id)?.()
    const askAgain = () => {
      this.answers.delete(id)
      this.look()
    }
    this.timers.set(id, this.core.clock.after(roomId === null ? CHAT_AGAIN_MS : ROOM_AGAIN_MS, askAgain))
  }

  private async askChat(conversationId: string): Promise<Asked> {
    const since = computerNow(this.core.outgoing.queue.lastWritten(conversationId))
    const { rest } = await this.core.command('projectHubs.restIn', { conversationId, since })
    if (rest !== null)
      return rest === 'paused' ? { standing: 'resting' } : { standing: 'stuck', isListed: true }
    // The phone knows how it stands, and looks whenever that changes.
    if (this.core.current.has(conversationId)) {
      const standing = this.shown(conversationId)
      return { standing, isListed: standing === 'stuck' }
    }
    const read = await this.core.command('conversation.read', { conversationId })
    const standing = standingOf(read)
    const session = this.core.connection.value().catalog.sessions.find(({ id }) => id === conversationId)
    if (!session || read.archived) return { standing, isListed: !session && read.archived }
    // Reading on, the phone would take the whole chat anew each minute.
    const isSettled = computerNow(this.core.clock.now()) - session.updatedAt > SETTLED_MS
    return { standing, isListed: standing === 'stuck' && !session.finished && isSettled }
  }

  private async askRoom(roomId: string): Promise<Asked> {
    const { outbox } = this.core.outgoing
    const room = await this.core.command('tarnbot.room', { roomId }).catch(async failure => {
      if (await isRoomGone(failure)) return null
      throw failure
    })
    // What is said to a group that is gone comes back.
    if (!room) {
      const conversationId = roomConversationId(roomId)
      return { standing: 'free', send: message => outbox.submitMessage({ ...message, conversationId }) }
    }
    const { question, deliveries, working } = room
    // Behind a member who waits for the user, a message would wait for ever.
    const isBusy = question ? deliveries.some(({ state }) => state === 'running') : working
    return {
      standing: isBusy ? 'busy' : 'free',
      send: message => outbox.submitMessage({ ...wordsInRoom(room, message), createdAt: message.createdAt }),
    }
  }
}

const UNKNOWN: Asked = { standing: 'unknown' }
const STUCK: Asked = { standing: 'stuck' }

interface Told {
  readonly busy: boolean
  readonly question: QuestionPrompt | null
  readonly usageLimit: UsageLimit | null
  readonly turns: readonly Turn[]
  readonly archived?: boolean
}

/** A message would be taken for a no by an agent that waits for consent. */
export function standingOf({ busy, question, usageLimit, turns, archived }: Told): Standing {
  if (busy || (question && isApproval(question))) return 'busy'
  // In an archived chat an agent would begin to work where nobody looks.
  return archived || usageLimit || hasFailed(turns.at(-1)) ? 'stuck' : 'free'
}

/** What the user stopped has not failed: what he wrote meanwhile is what he wants instead. */
const hasFailed = (turn?: Turn) =>
  turn?.items.some(item => item.type === 'outcome' && item.state !== 'stopped') ?? false
