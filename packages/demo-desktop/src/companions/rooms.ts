// Rooms in which Tarnbots answer the user and each other. One speaks after the other; a Tarnbot that waits for the user
// keeps nobody else waiting. Each has a thread of its own for every room.
import { randomUUID } from 'node:crypto'
import type { Agents } from '../agent/agents.ts'
import type { Kept, Memory } from '../keep.ts'
import { Refusal } from '../service/refusal.ts'
import type { AttachmentRef, ThreadMessage } from '../workspace/records.ts'
import type { ProjectAgents } from './projectAgents.ts'
import { roomTalk } from './roomTalk.ts'

/**
 * Decides who answers a line of the user that names nobody: the first member that is shown, all
 * that are shown, or no one.
 */
export type Responder = 'lead' | 'everyone' | 'mentions'

export interface Room {
  id: string
  name: string
  section?: string
  responder: Responder
  createdAt: string
  /**
   * The order counts, because the first one that isn't hidden is the lead.
   */
  members: Member[]
  /** Oldest first. */
  lines: Line[]
  /**
   * Answers that are due, under way or failed. One that succeeded is taken out, while a failed one
   * stays until the user sends the next line.
   */
  deliveries: Delivery[]
  /** Answers that wait until the user lets them go on. */
  held: Cue[]
}

interface Member {
  /**
   * The id of the Tarnbot's project, by which `ProjectAgents` finds it.
   */
  id: string
  /** Its thread here, once it was asked for something. */
  threadId: string
  /** It left the room, but what it said is still there. */
  hidden: boolean
}

export interface Line {
  id: string
  /**
   * The member that said it; left out for the user.
   */
  senderId?: string
  text: string
  attachments: AttachmentRef[]
  createdAt: string
}

/** A line that a member should answer. */
interface Cue {
  memberId: string
  lineId: string
  /** How many answers there were since the user spoke. */
  depth: number
}

interface Delivery extends Cue {
  /**
   * Stays the same while the state changes, so that `settle` finds the entry again in a room that
   * has changed meanwhile.
   */
  id: string
  state: 'queued' | 'running' | 'failed'
  error?: string
  /** How many messages its thread had before. */
  from: number
}

type RoomEvent = { type: 'put'; room: Room } | { type: 'removed'; roomId: string }

const MOST_MEMBERS = 12
/**
 * Only `send` compares with this, so answers are still added once it is reached.
 */
const MOST_LINES = 1000
/** After so many answers the next one waits for the user, and after so many there is none at all. */
const BREATH = 4
const MOST_ANSWERS = 12

/**
 * The code is the message as well.
 */
export const refused = (code: string) => new Refusal(`tarnbot.${code}`, { code: `tarnbot.${code}` })

/**
 * A line leads to cues, and a cue becomes a queued delivery. `next` picks one, `answer` runs it in
 * the member's thread, and `settle` turns the result into lines and new cues, then calls `next`
 * again. Rooms are never changed in place: each step puts a new one. As `put` replaces the whole
 * room, it must build on a room that was read after the last await, or it would undo what happened
 * in between.
 */
export class Rooms {
  private readonly kept: Kept<Room[], RoomEvent>
  private readonly companions: ProjectAgents
  private readonly agents: Agents

  constructor(memory: Memory, companions: ProjectAgents, agents: Agents, sample: () => Room[]) {
    this.companions = companions
    this.agents = agents
    this.kept = memory.keep<Room[], RoomEvent>(
      'tarnbot-rooms',
      () => sample().filter(({ members }) => members.every(({ id }) => companions.find(id))),
      (rooms, event) => {
        const id = event.type === 'put' ? event.room.id : event.roomId
        const place = rooms.findIndex(room => room.id === id)
        if (event.type === 'removed') return rooms.filter(room => room.id !== id)
        return place < 0 ? [...rooms, event.room] : rooms.with(place, event.room)
      },
    )
    // Deliveries that were stored as running have no `answer` waiting for them any more, and would
    // block the room for good.
    for (const room of this.kept.now) this.holdWhatStopped(room)
    // Whoever begins to wait for the user lets the next one speak, and a member that is deleted leaves its rooms.
    companions.workspace.follow(change => {
      if (change.kind === 'thread-upserted') {
        const { hasPendingApprovals, hasPendingUserInput, subagentAgentId } = change.thread
        const room = this.kept.now.find(({ id }) => subagentAgentId === `room:${id}`)
        // `next` does nothing when no one is queued or somebody else is speaking, so it may be
        // called at every such change.
        if (room && (hasPendingApprovals || hasPendingUserInput)) this.next(room.id)
      }
    })
    companions.kept.follow(event => {
      if (event.type === 'removed') this.leaveAll(event.projectId)
    })
  }

  get all(): readonly Room[] {
    return this.kept.now
  }

  get(id: string): Room {
    const room = this.kept.now.find(each => each.id === id)
    if (!room) throw refused('room_not_found')
    return room
  }

  /** Whether a file was sent into a room. */
  holds(attachmentId: string): boolean {
    return this.kept.now.some(({ lines }) =>
      lines.some(({ attachments }) => attachments.some(({ id }) => id === attachmentId)),
    )
  }

  /**
   * Members get no thread yet; `answer` begins one when a member first has to speak.
   */
  create(fields: Pick<Room, 'name' | 'section' | 'responder'>, memberIds: readonly string[]): Room {
    this.check(memberIds)
    if (!fields.name) throw refused('name_required')
    return this.put({
      ...fields,
      id: randomUUID(),
      createdAt: this.companions.workspace.at(),
      members: memberIds.map(id => ({ id, threadId: '', hidden: false })),
      lines: [],
      deliveries: [],
      held: [],
    })
  }

  update(id: string, memberIds: readonly string[], expected: readonly string[], responder: Responder): void {
    const room = this.get(id)
    const shown = room.members.filter(({ hidden }) => !hidden).map(member => member.id)
    // The caller names the members it knew of. If somebody else changed them since, its list is
    // outdated and is refused. Both sides are sorted, so a different order alone is no conflict.
    if ([...shown].sort().join() !== [...expected].sort().join()) throw refused('members_changed')
    if (isWorking(room)) throw refused('stop_first')
    this.check(memberIds, shown)
    // Hidden members are included, so one that comes back gets its old thread again.
    const known = new Map(room.members.map(member => [member.id, member]))
    const members = memberIds.map(each => ({
      ...(known.get(each) ?? { id: each, threadId: '' }),
      hidden: false,
    }))
    // They stay as hidden members, which keeps their threads known to `remove`.
    const left = room.members
      .filter(({ id: each }) => !memberIds.includes(each))
      .map(member => ({ ...member, hidden: true }))
    const held = room.held.filter(({ memberId }) => memberIds.includes(memberId))
    this.put({ ...room, members: [...members, ...left], responder, held })
  }

  send(id: string, text: string, picked: readonly string[], attachments: AttachmentRef[]): void {
    const room = this.get(id)
    if (room.lines.length >= MOST_LINES) throw refused('message_limit')
    const line: Line = { id: randomUUID(), text, attachments, createdAt: this.companions.workspace.at() }
    // Throws before anything is put, so a refused line leaves the room as it was.
    const asked = this.addressed(room, text, picked)
    // Holds the deliveries that have not failed: what is queued or running goes on, and earlier
    // failures disappear with the new line.
    const failed = room.deliveries.filter(({ state }) => state !== 'failed')
    // With the rule `mentions` and nobody named this is empty, and the line is added without an
    // answer. The depth begins at 0 again for each line of the user.
    const cues = asked.map(memberId => ({ memberId, lineId: line.id, depth: 0 }))
    this.put({
      ...room,
      lines: [...room.lines, line],
      deliveries: [...failed, ...cues.map(queued)],
      // The user moved on.
      held: room.held.filter(({ memberId }) => !asked.includes(memberId)),
    })
    this.next(id)
  }

  /**
   * The cue keeps its depth, so the count goes on: one held at 4 leads to cues of depth 5.
   */
  resume(id: string, memberId: string): void {
    const room = this.get(id)
    const cue = room.held.find(each => each.memberId === memberId)
    if (!cue) throw refused('not_member')
    if (!this.companions.isAvailable(memberId)) throw refused('assistant_unavailable')
    // Compares the object and not the member, so another held cue of the same member stays.
    const held = room.held.filter(each => each !== cue)
    this.put({ ...room, held, deliveries: [...room.deliveries, queued(cue)] })
    this.next(id)
  }

  cancel(id: string): void {
    const room = this.get(id)
    if (!isWorking(room)) throw refused('no_active_turn')
    const running = room.deliveries.filter(({ state }) => state === 'running')
    // The queue is emptied before anyone is interrupted, so that `next` finds nobody to start when
    // an interrupted answer settles. The running deliveries stay until then.
    this.put({ ...room, deliveries: room.deliveries.filter(({ state }) => state !== 'queued') })
    for (const { memberId } of running) this.agents.interrupt(threadOf(room, memberId))
  }

  remove(id: string): void {
    const { members } = this.get(id)
    // The room goes first, so an `answer` that still waits finds no room afterwards and ends
    // without putting it back.
    this.kept.record({ type: 'removed', roomId: id })
    for (const { threadId } of members) {
      if (!threadId) continue
      this.agents.interrupt(threadId)
      this.companions.workspace.removeThread(threadId)
    }
  }

  /** What members say that is no line yet. */
  replies(room: Room): { memberId: string; message: ThreadMessage }[] {
    // Only running deliveries count: `settle` moves the same messages into the lines and ends the
    // running state in one step, so nothing shows up twice.
    return room.deliveries.flatMap(delivery => {
      const { memberId, state } = delivery
      if (state !== 'running') return []
      return this.saidFor(room, delivery).map(message => ({ memberId, message }))
    })
  }

  isWaiting(room: Room, { memberId, state }: Delivery): boolean {
    const thread = this.companions.workspace.thread(threadOf(room, memberId))?.now
    return state === 'running' && (thread?.hasPendingApprovals || thread?.hasPendingUserInput || false)
  }

  // ---- Who answers

  private check(memberIds: readonly string[], earlier: readonly string[] = []): void {
    if (memberIds.length === 0 || memberIds.length > MOST_MEMBERS)
      throw new Refusal(`A room has 1 to ${MOST_MEMBERS} members.`)
    if (new Set(memberIds).size < memberIds.length) throw refused('duplicate_member')
    // One that was there before may stay while it is paused.
    if (!memberIds.every(id => earlier.includes(id) || this.companions.isAvailable(id)))
      throw refused('assistant_unavailable')
  }

  /**
   * Picked and mentioned members are both asked; the room's rule applies only if there are none.
   * An unavailable member is refused when it was named. By rule it is passed over as long as
   * another can answer: with `everyone` and one of three paused, two are asked.
   */
  private addressed(room: Room, text: string, picked: readonly string[]): string[] {
    const shown = room.members.filter(({ hidden }) => !hidden).map(({ id }) => id)
    if (!picked.every(id => shown.includes(id))) throw refused('not_member')
    const mentioned = shown.filter(id => mentions(text, this.nameOf(id), shown.map(this.nameOf)))
    const names = mentioned.map(this.nameOf)
    const isDoubtful = mentioned.some(
      id => !picked.includes(id) && names.filter(name => name === this.nameOf(id)).length > 1,
    )
    if (isDoubtful && picked.length === 0) throw refused('ambiguous_name')
    // If one Ann is picked, the pick settles the doubt, and then only the picked members are
    // asked. Without doubt, those picked and those mentioned are joined, each once.
    const named = picked.length > 0 && isDoubtful ? picked : [...new Set([...picked, ...mentioned])]
    const byRule = { lead: shown.slice(0, 1), everyone: shown, mentions: [] }[room.responder]
    const asked = named.length > 0 ? [...named] : byRule
    const able = asked.filter(id => this.companions.isAvailable(id))
    if (able.length < asked.length && (named.length > 0 || able.length === 0))
      throw refused('assistant_unavailable')
    return able
  }

  /**
   * An arrow function, so that it keeps `this` when it is passed to `map`. A deleted member gets
   * an empty name, which `mentions` never finds.
   */
  private readonly nameOf = (memberId: string): string =>
    this.companions.find(memberId)?.coordinatorName ?? ''

  // ---- Answering

  /** Lets the next one speak, unless somebody does. */
  private next(id: string): void {
    const room = this.kept.now.find(each => each.id === id)
    // A member that waits for the user is still running, but doesn't count as speaking.
    const isSpoken = room?.deliveries.some(each => each.state === 'running' && !this.isWaiting(room, each))
    // Includes members that wait for the user. Their thread is taken, so a second cue for one of
    // them is passed over and the next member in the queue gets its turn.
    const busy = room?.deliveries.filter(({ state }) => state === 'running').map(({ memberId }) => memberId)
    const delivery = room?.deliveries.find(
      ({ state, memberId }) => state === 'queued' && !busy?.includes(memberId),
    )
    // Not awaited, but `answer` marks the delivery as running before its first await, so a later
    // call doesn't start it again.
    if (room && delivery && !isSpoken) void this.answer(room, delivery)
  }

  private async answer(before: Room, delivery: Delivery): Promise<void> {
    const { memberId, lineId, depth } = delivery
    const agent = this.companions.find(memberId)
    const line = before.lines.find(({ id }) => id === lineId)
    // The member or the line is gone. Settling without lines drops the delivery and lets the next
    // one speak.
    if (!agent || !line) return this.settle(before.id, delivery, [])
    const threadId =
      threadOf(before, memberId) || this.companions.beginRoomThread(agent, before.id, before.name)
    const kept = this.companions.workspace.thread(threadId)!
    const members = before.members.map(each => (each.id === memberId ? { ...each, threadId } : each))
    // One more than the messages so far, which leaves out the line that is sent below. With four
    // messages this is 5, so replies are read from the sixth on.
    const running: Delivery = { ...delivery, state: 'running', from: kept.now.messages.length + 1 }
    const room = this.put({ ...before, members, deliveries: replaced(before.deliveries, running) })

    const others = members.filter(each => each.id !== memberId && !each.hidden)
    const script = roomTalk({
      text: line.text,
      sender: line.senderId ? this.nameOf(line.senderId) : null,
      others: others.filter(({ id }) => this.companions.isAvailable(id)).map(({ id }) => this.nameOf(id)),
      depth,
      toAll: room.responder === 'everyone',
    })
    const { text, attachments } = line
    this.agents.send(kept, { id: randomUUID(), text, attachments }, false, { script })
    await this.agents.quiet(threadId)
    // The room may have changed or been removed during the answer, so the one from before must not
    // be used from here on.
    const now = this.kept.now.find(({ id }) => id === room.id)
    if (!now) return
    const { latestTurn, session } = kept.now
    const said = this.saidFor(now, running).map(
      ({ id, text: words, createdAt }): Line => ({
        id,
        senderId: memberId,
        text: words,
        attachments: [],
        createdAt,
      }),
    )
    // Whatever was said before the error still becomes lines, but it brings nobody in.
    if (latestTurn?.state === 'error') {
      this.settle(
        room.id,
        { ...running, state: 'failed', error: session?.lastError || 'tarnbot.member_turn_failed' },
        said,
      )
    } else {
      // Only a completed turn may call others; after one that ended in another way the discussion
      // stops here.
      this.settle(room.id, running, said, latestTurn?.state === 'completed')
    }
  }

  /** Takes what was said into the room, and brings in whoever it speaks to. */
  private settle(roomId: string, delivery: Delivery, said: Line[], goesOn = false): void {
    const room = this.kept.now.find(({ id }) => id === roomId)
    if (!room) return
    // Only the last message can call others; names in earlier ones have no effect.
    const last = said.at(-1)
    const depth = delivery.depth + 1
    const called = last && goesOn ? this.calledBy(room, last) : []
    const cues = called.map(memberId => ({ memberId, lineId: last!.id, depth }))
    // A cue of depth 3 settles at 4, where the new cues are held. The same happens at 8. At 12 the
    // limit is reached, and it has to be checked first because 12 is a multiple of 4 too.
    const isOver = depth >= MOST_ANSWERS
    const isHeld = !isOver && depth % BREATH === 0
    const deliveries =
      delivery.state === 'failed'
        ? replaced(room.deliveries, delivery)
        : room.deliveries.filter(({ id }) => id !== delivery.id)
    if (isOver) {
      // Beyond the limit the cues are kept as failed deliveries, so the room still shows who would
      // have been next.
      deliveries.push(
        ...cues.map((cue): Delivery => ({ ...queued(cue), state: 'failed', error: 'tarnbot.turn_limit' })),
      )
    } else if (!isHeld) deliveries.push(...cues.map(queued))
    this.put({
      ...room,
      lines: [...room.lines, ...said],
      deliveries,
      held: isHeld ? [...room.held, ...cues] : room.held,
    })
    this.next(roomId)
  }

  /**
   * Leaves out the speaker, so nobody answers itself, and members that already have a held cue, so
   * they don't collect several. Unlike in `addressed`, a name that two members share calls both.
   */
  private calledBy({ members, held }: Room, { senderId, text }: Line): string[] {
    const shown = members.filter(({ hidden }) => !hidden).map(({ id }) => id)
    return shown.filter(
      id =>
        id !== senderId &&
        this.companions.isAvailable(id) &&
        !held.some(({ memberId }) => memberId === id) &&
        mentions(text, this.nameOf(id), shown.map(this.nameOf)),
    )
  }

  private saidFor(room: Room, { memberId, from }: Delivery): ThreadMessage[] {
    const thread = this.companions.workspace.thread(threadOf(room, memberId))?.now
    // Messages of other roles and blank ones are no replies.
    return (thread?.messages.slice(from) ?? []).filter(
      ({ role, text }) => role === 'assistant' && text.trim(),
    )
  }

  // ---- What happens around it

  /** This desktop was closed in the middle of it: the user decides whether it goes on. */
  private holdWhatStopped(room: Room): void {
    const stopped = room.deliveries.filter(({ state }) => state !== 'failed')
    if (stopped.length === 0) return
    // Only the cue is kept, with its depth; `queued` gives it a new id and state when the user
    // resumes it.
    const cues = stopped.map(({ memberId, lineId, depth }) => ({ memberId, lineId, depth }))
    const deliveries = room.deliveries.filter(({ state }) => state === 'failed')
    this.put({ ...room, deliveries, held: [...room.held, ...cues] })
  }

  /**
   * Unlike in `update`, the member is taken out completely, as its record is gone. Its lines stay.
   * An answer that is still running finds no thread for it when it settles, and adds nothing.
   */
  private leaveAll(memberId: string): void {
    const isOther = (each: { memberId: string }) => each.memberId !== memberId
    for (const room of this.kept.now) {
      if (!room.members.some(({ id }) => id === memberId)) continue
      const members = room.members.filter(({ id }) => id !== memberId)
      const deliveries = room.deliveries.filter(isOther)
      this.put({ ...room, members, deliveries, held: room.held.filter(isOther) })
    }
  }

  put(room: Room): Room {
    this.kept.record({ type: 'put', room })
    return room
  }
}

const queued = (cue: Cue): Delivery => ({ ...cue, id: randomUUID(), state: 'queued', from: 0 })

const replaced = (deliveries: readonly Delivery[], delivery: Delivery) =>
  deliveries.map(each => (each.id === delivery.id ? delivery : each))

/**
 * True while anything is queued or running, even if the member waits for the user. Held cues don't
 * count, so members can be changed during a pause.
 */
export const isWorking = ({ deliveries }: Room): boolean => deliveries.some(({ state }) => state !== 'failed')

/**
 * Empty for somebody who is no member and for a member without a thread, so callers test it with
 * `||`.
 */
const threadOf = ({ members }: Room, memberId: string): string =>
  members.find(({ id }) => id === memberId)?.threadId ?? ''

/** The longest name that fits is meant: "@Ann Lee" is not Ann. */
function mentions(text: string, name: string, names: readonly string[]): boolean {
  const said = text.toLowerCase()
  const wanted = `@${name.toLowerCase()}`
  for (let at = said.indexOf(wanted); name && at >= 0; at = said.indexOf(wanted, at + 1)) {
    const isLonger = names.some(
      other => other.length > name.length && said.startsWith(`@${other.toLowerCase()}`, at),
    )
    // Chinese goes on without a blank.
    if (!isLonger && !/(?!\p{Script=Han})[\p{L}\p{N}]/u.test(said[at + wanted.length] ?? '')) return true
  }
  return false
}
