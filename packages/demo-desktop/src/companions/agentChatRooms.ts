// Rooms are group chats in which Tarnbots reply to the user and to each other, one at a time. A Tarnbot that waits for
// the user doesn't block the others. Each Tarnbot has a separate thread for every room.
import { randomUUID } from 'node:crypto'
import type { AgentRunner } from '../agent/agentRunner.ts'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { RequestError } from '../service/requestError.ts'
import type { AttachmentReference, ThreadMessage } from '../workspace/workspaceTypes.ts'
import { createScriptedRoomReply } from './createScriptedRoomReply.ts'
import type { ProjectAgentRegistry } from './projectAgentRegistry.ts'

/**
 * Decides who replies to a message that addresses nobody: the first visible member, all visible
 * members, or no one.
 */
export type RoomResponderRule = 'lead' | 'everyone' | 'mentions'

export interface ChatRoom {
  id: string
  name: string
  section?: string
  responder: RoomResponderRule
  createdAt: string
  members: Member[]
  /** The messages in the room, oldest first. */
  lines: ChatRoomMessage[]
  /**
   * Finished replies are removed from this list, while failed ones stay with their error until the
   * user sends the next message.
   */
  deliveries: Delivery[]
  /** Replies that wait until the user resumes them. */
  held: ReplyRequest[]
}

interface Member {
  /** Id of the Tarnbot's project. All other member ids in this file are project ids, too. */
  id: string
  /** The member's thread for this room; empty until the member replies for the first time. */
  threadId: string
  /** The member has left the room. Its messages are still shown. */
  hidden: boolean
}

export interface ChatRoomMessage {
  id: string
  /**
   * Missing if the user wrote the message.
   */
  senderId?: string
  text: string
  attachments: AttachmentReference[]
  createdAt: string
}

/** A message that a member should reply to. */
interface ReplyRequest {
  memberId: string
  lineId: string
  /** Number of replies since the user's last message. */
  depth: number
}

interface Delivery extends ReplyRequest {
  id: string
  state: 'queued' | 'running' | 'failed'
  error?: string
  /** Index of the reply's first message in the member's thread. */
  from: number
}

type RoomEvent = { type: 'put'; room: ChatRoom } | { type: 'removed'; roomId: string }

const MAX_MEMBERS = 12
/**
 * Only checked when the user sends a message. Replies are still added to a room that has reached
 * the limit.
 */
const MAX_LINES = 1000
/**
 * Limits for discussions between Tarnbots. After every `REPLIES_BEFORE_HOLD` replies, the user must resume the
 * discussion. After `MAX_REPLIES` replies, it ends.
 */
const REPLIES_BEFORE_HOLD = 4
/**
 * Must be checked before the hold, because 12 is also a multiple of 4. A discussion is held after
 * replies 4 and 8, and ends after reply 12.
 */
const MAX_REPLIES = 12

export const createRoomError = (code: string) =>
  new RequestError(`tarnbot.${code}`, { code: `tarnbot.${code}` })

/**
 * Rooms are never changed in place: each step copies the room and saves it whole with `saveRoom`.
 * A room object is therefore outdated as soon as something else saves the same room, and code that
 * has waited must fetch it from the store again before saving. Otherwise it would undo messages
 * and deliveries added in the meantime.
 */
export class AgentChatRooms {
  private readonly store: PersistentStateStore<ChatRoom[], RoomEvent>
  private readonly projectAgents: ProjectAgentRegistry
  private readonly agents: AgentRunner

  constructor(
    storage: DesktopStateStorage,
    projectAgents: ProjectAgentRegistry,
    agents: AgentRunner,
    sample: () => ChatRoom[],
  ) {
    this.projectAgents = projectAgents
    this.agents = agents
    // The sample rooms are left out if one of their members isn't a known Tarnbot. The function
    // after that applies an event to the list and returns a new array: a known room keeps its
    // position, and a new one goes to the end.
    this.store = storage.openStore<ChatRoom[], RoomEvent>(
      'tarnbot-rooms',
      () => sample().filter(({ members }) => members.every(({ id }) => projectAgents.find(id))),
      (rooms, event) => {
        const id = event.type === 'put' ? event.room.id : event.roomId
        const index = rooms.findIndex(room => room.id === id)
        if (event.type === 'removed') return rooms.filter(room => room.id !== id)
        return index < 0 ? [...rooms, event.room] : rooms.with(index, event.room)
      },
    )
    // Saving replaces the store's array instead of changing it, so this loop can save rooms while
    // it goes through them.
    for (const room of this.store.current) this.holdInterruptedRepliesUntilResumed(room)
    // When a member starts waiting for the user, let the next member reply. When a Tarnbot is deleted, remove it from
    // its rooms.
    projectAgents.workspace.subscribe(change => {
      // A thread belongs to a room if its `subagentAgentId` is "room:" followed by the room's id.
      if (change.kind === 'thread-upserted') {
        const { hasPendingApprovals, hasPendingUserInput, subagentAgentId } = change.thread
        const room = this.store.current.find(({ id }) => subagentAgentId === `room:${id}`)
        if (room && (hasPendingApprovals || hasPendingUserInput)) this.startNextReply(room.id)
      }
    })
    projectAgents.store.subscribe(event => {
      if (event.type === 'removed') this.removeFromAllRooms(event.projectId)
    })
  }

  get allRooms(): readonly ChatRoom[] {
    return this.store.current
  }

  getRoom(id: string): ChatRoom {
    const room = this.store.current.find(each => each.id === id)
    if (!room) throw createRoomError('room_not_found')
    return room
  }

  hasAttachment(attachmentId: string): boolean {
    return this.store.current.some(({ lines }) =>
      lines.some(({ attachments }) => attachments.some(({ id }) => id === attachmentId)),
    )
  }

  createRoom(
    fields: Pick<ChatRoom, 'name' | 'section' | 'responder'>,
    memberIds: readonly string[],
  ): ChatRoom {
    this.validateMembers(memberIds)
    if (!fields.name) throw createRoomError('name_required')
    return this.saveRoom({
      ...fields,
      id: randomUUID(),
      createdAt: this.projectAgents.workspace.currentIsoTime(),
      members: memberIds.map(id => ({ id, threadId: '', hidden: false })),
      lines: [],
      deliveries: [],
      held: [],
    })
  }

  update(
    id: string,
    memberIds: readonly string[],
    expectedMemberIds: readonly string[],
    responder: RoomResponderRule,
  ): void {
    const room = this.getRoom(id)
    const visibleIds = room.members.filter(({ hidden }) => !hidden).map(member => member.id)
    // The caller sends the members it last saw. If they differ from the current ones, someone else
    // has changed the room, and saving would overwrite that change. The order doesn't matter here:
    // "a, b" equals "b, a".
    if ([...visibleIds].sort().join() !== [...expectedMemberIds].sort().join())
      throw createRoomError('members_changed')
    if (hasPendingReplies(room)) throw createRoomError('stop_first')
    this.validateMembers(memberIds, visibleIds)
    // Former members stay in the list with their `threadId`, so a member that returns continues in
    // its old thread. The new order follows `memberIds`, which matters because the first visible
    // member is the one that replies under the "lead" rule.
    const membersById = new Map(room.members.map(member => [member.id, member]))
    const members = memberIds.map(each => ({
      ...(membersById.get(each) ?? { id: each, threadId: '' }),
      hidden: false,
    }))
    const formerMembers = room.members
      .filter(({ id: each }) => !memberIds.includes(each))
      .map(member => ({ ...member, hidden: true }))
    const held = room.held.filter(({ memberId }) => memberIds.includes(memberId))
    this.saveRoom({ ...room, members: [...members, ...formerMembers], responder, held })
  }

  sendMessage(
    roomId: string,
    text: string,
    pickedMemberIds: readonly string[],
    attachments: AttachmentReference[],
  ): void {
    const room = this.getRoom(roomId)
    if (room.lines.length >= MAX_LINES) throw createRoomError('message_limit')
    const line: ChatRoomMessage = {
      id: randomUUID(),
      text,
      attachments,
      createdAt: this.projectAgents.workspace.currentIsoTime(),
    }
    // Throws if the message is ambiguous or its addressees can't reply. This must happen before
    // the room is saved, so that a refused message leaves no trace in it.
    const responderIds = this.selectResponderIds(room, text, pickedMemberIds)
    const pendingDeliveries = room.deliveries.filter(({ state }) => state !== 'failed')
    // A depth of 0 restarts the count, so each message from the user allows a full discussion
    // again.
    const requests = responderIds.map(memberId => ({ memberId, lineId: line.id, depth: 0 }))
    this.saveRoom({
      ...room,
      lines: [...room.lines, line],
      deliveries: [...pendingDeliveries, ...requests.map(createDelivery)],
      // Drop held replies of members that will now reply to the new message.
      held: room.held.filter(({ memberId }) => !responderIds.includes(memberId)),
    })
    this.startNextReply(roomId)
  }

  resumeHeldReply(roomId: string, memberId: string): void {
    const room = this.getRoom(roomId)
    // A member has at most one held reply per room, so its id is enough to find it. `holdReplies`,
    // `mentionedMemberIds` and `sendMessage` keep it that way.
    const request = room.held.find(each => each.memberId === memberId)
    if (!request) throw createRoomError('not_member')
    if (!this.projectAgents.canTarnbotReply(memberId)) throw createRoomError('assistant_unavailable')
    const held = room.held.filter(each => each !== request)
    // The request keeps its depth, so resuming doesn't reset the limit: a reply held after the
    // fourth one becomes the fifth.
    this.saveRoom({ ...room, held, deliveries: [...room.deliveries, createDelivery(request)] })
    this.startNextReply(roomId)
  }

  cancelReplies(roomId: string): void {
    const room = this.getRoom(roomId)
    if (!hasPendingReplies(room)) throw createRoomError('no_active_turn')
    const running = room.deliveries.filter(({ state }) => state === 'running')
    // The queued replies must be gone before the running ones are interrupted, or the end of an
    // interrupted reply would start the next one. Running deliveries stay in the room until
    // `generateAndPostReply` sees that their turn is over, and removes them.
    this.saveRoom({ ...room, deliveries: room.deliveries.filter(({ state }) => state !== 'queued') })
    for (const { memberId } of running) this.agents.interruptAndClearQueue(threadIdOf(room, memberId))
  }

  delete(id: string): void {
    const { members } = this.getRoom(id)
    // The room is removed before its threads are interrupted. A reply that is still being waited
    // for then finds no room and stops without saving anything. Saving would bring the deleted
    // room back.
    this.store.record({ type: 'removed', roomId: id })
    for (const { threadId } of members) {
      if (!threadId) continue
      this.agents.interruptAndClearQueue(threadId)
      this.projectAgents.workspace.removeThread(threadId)
    }
  }

  /** Returns the messages of unfinished replies. They are added to the room's `lines` when the reply is finished. */
  streamingReplies(room: ChatRoom): { memberId: string; message: ThreadMessage }[] {
    return room.deliveries.flatMap(delivery => {
      const { memberId, state } = delivery
      if (state !== 'running') return []
      return this.replyMessagesOfMember(room, delivery).map(message => ({ memberId, message }))
    })
  }

  isWaitingForUser(room: ChatRoom, { memberId, state }: Delivery): boolean {
    const thread = this.projectAgents.workspace.findThreadStore(threadIdOf(room, memberId))?.current
    return state === 'running' && (thread?.hasPendingApprovals || thread?.hasPendingUserInput || false)
  }

  // ---- Choosing who replies

  private validateMembers(memberIds: readonly string[], currentIds: readonly string[] = []): void {
    if (memberIds.length === 0 || memberIds.length > MAX_MEMBERS)
      throw new RequestError(`A room has 1 to ${MAX_MEMBERS} members.`)
    if (new Set(memberIds).size < memberIds.length) throw createRoomError('duplicate_member')
    // Members that are already in the room may stay while they are paused.
    if (!memberIds.every(id => currentIds.includes(id) || this.projectAgents.canTarnbotReply(id)))
      throw createRoomError('assistant_unavailable')
  }

  private selectResponderIds(room: ChatRoom, text: string, pickedMemberIds: readonly string[]): string[] {
    const visibleIds = room.members.filter(({ hidden }) => !hidden).map(({ id }) => id)
    if (!pickedMemberIds.every(id => visibleIds.includes(id))) throw createRoomError('not_member')
    const mentioned = visibleIds.filter(id =>
      mentionsName(text, this.nameOf(id), visibleIds.map(this.nameOf)),
    )
    const names = mentioned.map(this.nameOf)
    // Two members can have the same name. Then the phone lets the user pick one of them.
    const isAmbiguous = mentioned.some(
      id => !pickedMemberIds.includes(id) && names.filter(name => name === this.nameOf(id)).length > 1,
    )
    if (isAmbiguous && pickedMemberIds.length === 0) throw createRoomError('ambiguous_name')
    const addressedIds =
      pickedMemberIds.length > 0 && isAmbiguous
        ? pickedMemberIds
        : [...new Set([...pickedMemberIds, ...mentioned])]
    const byRule = { lead: visibleIds.slice(0, 1), everyone: visibleIds, mentions: [] }[room.responder]
    const selected = addressedIds.length > 0 ? [...addressedIds] : byRule
    const available = selected.filter(id => this.projectAgents.canTarnbotReply(id))
    // If the user addresses members directly, all of them must be able to reply. Under the
    // "everyone" rule, members that can't reply are skipped, and the message is refused only if
    // nobody is left. Under "mentions", a message without a mention selects no one, which is no
    // error: it is posted and gets no reply.
    if (available.length < selected.length && (addressedIds.length > 0 || available.length === 0))
      throw createRoomError('assistant_unavailable')
    return available
  }

  /**
   * An arrow function, because it is passed to `map` without its object. A deleted Tarnbot has an
   * empty name, which `mentionsName` never matches.
   */
  private readonly nameOf = (memberId: string): string =>
    this.projectAgents.find(memberId)?.coordinatorName ?? ''

  // ---- Replying

  /** Starts the next queued reply, unless another member is replying. Holds replies of members that can't reply now. */
  private startNextReply(roomId: string): void {
    const latestRoom = this.store.current.find(each => each.id === roomId)
    const room =
      latestRoom &&
      this.holdReplies(
        latestRoom,
        ({ state, memberId }) => state === 'queued' && !this.projectAgents.canTarnbotReply(memberId),
      )
    const isSomeoneReplying = room?.deliveries.some(
      each => each.state === 'running' && !this.isWaitingForUser(room, each),
    )
    // Includes members that wait for the user. They don't block others, but their own next reply
    // must wait, because it would use the same thread. If Ada waits and has another reply queued
    // before Moth's, Moth is next.
    const busyIds = room?.deliveries
      .filter(({ state }) => state === 'running')
      .map(({ memberId }) => memberId)
    const delivery = room?.deliveries.find(
      ({ state, memberId }) => state === 'queued' && !busyIds?.includes(memberId),
    )
    // Not awaited, but `generateAndPostReply` saves the delivery as running before it first waits.
    // A call right after this one therefore sees that someone is replying and doesn't start the
    // same delivery twice.
    if (room && delivery && !isSomeoneReplying) void this.generateAndPostReply(room, delivery)
  }

  private async generateAndPostReply(initialRoom: ChatRoom, delivery: Delivery): Promise<void> {
    const { memberId, lineId, depth } = delivery
    const agent = this.projectAgents.find(memberId)
    const line = initialRoom.lines.find(({ id }) => id === lineId)
    // Without the Tarnbot or the message there is nothing to reply to. Finishing with no messages
    // removes the delivery and lets the next one start, so the queue doesn't get stuck.
    if (!agent || !line) return this.finishReply(initialRoom.id, delivery, [])
    const threadId =
      threadIdOf(initialRoom, memberId) ||
      this.projectAgents.createRoomThread(agent, initialRoom.id, initialRoom.name)
    const threadStore = this.projectAgents.workspace.findThreadStore(threadId)!
    const members = initialRoom.members.map(each => (each.id === memberId ? { ...each, threadId } : each))
    // The message that is about to be sent takes the next index, and the reply follows it. In a
    // thread with 6 messages, the sent message gets index 6 and the reply starts at 7.
    const running: Delivery = { ...delivery, state: 'running', from: threadStore.current.messages.length + 1 }
    const room = this.saveRoom({
      ...initialRoom,
      members,
      deliveries: replaceDelivery(initialRoom.deliveries, running),
    })

    const others = members.filter(each => each.id !== memberId && !each.hidden)
    const script = createScriptedRoomReply({
      text: line.text,
      sender: line.senderId ? this.nameOf(line.senderId) : null,
      memberNames: members.map(({ id }) => this.nameOf(id)),
      otherMembers: others
        .filter(({ id }) => this.projectAgents.canTarnbotReply(id))
        .map(({ id }) => this.nameOf(id)),
      repliesSinceUser: depth,
      isForEveryone: room.responder === 'everyone',
    })
    const { text, attachments } = line
    // The thread still has the model that the Tarnbot used when the thread was created.
    const overrides = { modelSelection: agent.coordinatorModelSelection }
    this.agents.send(threadStore, { id: randomUUID(), text, attachments }, false, { script, overrides })
    await this.agents.waitUntilIdle(threadId)
    // The reply may have taken long. Meanwhile the room may have received messages, or may have
    // been deleted, so `room` is outdated by now.
    const latestRoom = this.store.current.find(({ id }) => id === room.id)
    if (!latestRoom) return
    const { latestTurn, session } = threadStore.current
    const newLines = this.replyMessagesOfMember(latestRoom, running).map(
      ({ id, text: lineText, createdAt }): ChatRoomMessage => ({
        id,
        senderId: memberId,
        text: lineText,
        attachments: [],
        createdAt,
      }),
    )
    if (latestTurn?.state === 'error') {
      this.finishReply(
        room.id,
        { ...running, state: 'failed', error: session?.lastError || 'tarnbot.member_turn_failed' },
        newLines,
      )
    } else {
      // Only a completed turn lets mentioned members reply. The text of an interrupted one is
      // still posted, but it doesn't continue the discussion.
      this.finishReply(room.id, running, newLines, latestTurn?.state === 'completed')
    }
  }

  /** Adds a finished reply to the room, and queues replies from the members that it mentions. */
  private finishReply(
    roomId: string,
    delivery: Delivery,
    newLines: ChatRoomMessage[],
    canContinue = false,
  ): void {
    const room = this.store.current.find(({ id }) => id === roomId)
    if (!room) return
    const last = newLines.at(-1)
    const depth = delivery.depth + 1
    // Only the last message of the reply is searched for mentions, even if the turn produced
    // several.
    const mentionedIds = last && canContinue ? this.mentionedMemberIds(room, last) : []
    const requests = mentionedIds.map(memberId => ({ memberId, lineId: last!.id, depth }))
    // A reply to the user has depth 0 and makes `depth` 1 here. The fourth reply in a row makes it
    // 4, so the replies it asks for are held. The twelfth makes it 12, and they are recorded as
    // failed, so that the room shows why the discussion stopped.
    const isOver = depth >= MAX_REPLIES
    const isHeld = !isOver && depth % REPLIES_BEFORE_HOLD === 0
    // Both branches create a new array, so the pushes below don't change the saved room.
    const deliveries =
      delivery.state === 'failed'
        ? replaceDelivery(room.deliveries, delivery)
        : room.deliveries.filter(({ id }) => id !== delivery.id)
    if (isOver) {
      deliveries.push(
        ...requests.map(
          (request): Delivery => ({
            ...createDelivery(request),
            state: 'failed',
            error: 'tarnbot.turn_limit',
          }),
        ),
      )
    } else if (!isHeld) deliveries.push(...requests.map(createDelivery))
    this.saveRoom({
      ...room,
      lines: [...room.lines, ...newLines],
      deliveries,
      held: isHeld ? [...room.held, ...requests] : room.held,
    })
    this.startNextReply(roomId)
  }

  private mentionedMemberIds({ members, held }: ChatRoom, { senderId, text }: ChatRoomMessage): string[] {
    const visibleIds = members.filter(({ hidden }) => !hidden).map(({ id }) => id)
    // A member whose reply is already held isn't asked again. The user decides about the held one
    // first.
    return visibleIds.filter(
      id =>
        id !== senderId &&
        this.projectAgents.canTarnbotReply(id) &&
        !held.some(({ memberId }) => memberId === id) &&
        mentionsName(text, this.nameOf(id), visibleIds.map(this.nameOf)),
    )
  }

  /**
   * Also used while the reply is still being written, so it may return unfinished messages. Blank
   * ones are left out, and without a thread the result is empty.
   */
  private replyMessagesOfMember(room: ChatRoom, { memberId, from }: Delivery): ThreadMessage[] {
    const thread = this.projectAgents.workspace.findThreadStore(threadIdOf(room, memberId))?.current
    return (thread?.messages.slice(from) ?? []).filter(
      ({ role, text }) => role === 'assistant' && text.trim(),
    )
  }

  // ---- Restarts and deleted members

  /**
   * Holds replies that were interrupted when the desktop was closed, so that the user can decide whether to resume
   * them.
   */
  private holdInterruptedRepliesUntilResumed(room: ChatRoom): void {
    this.holdReplies(room, ({ state }) => state !== 'failed')
  }

  /** Moves deliveries to the held replies. Only the latest one of each member is kept. */
  private holdReplies(room: ChatRoom, isHeld: (delivery: Delivery) => boolean): ChatRoom {
    // Drops the delivery's id, state and error. A resumed reply starts as a new delivery.
    const requests = room.deliveries
      .filter(isHeld)
      .map(({ memberId, lineId, depth }) => ({ memberId, lineId, depth }))
    if (requests.length === 0) return room
    // Later entries replace earlier ones with the same key. If Ada has replies to two messages
    // pending, only the one to the second message remains.
    const heldByMember = new Map([...room.held, ...requests].map(request => [request.memberId, request]))
    const deliveries = room.deliveries.filter(delivery => !isHeld(delivery))
    return this.saveRoom({ ...room, deliveries, held: [...heldByMember.values()] })
  }

  private removeFromAllRooms(memberId: string): void {
    const isOther = (each: { memberId: string }) => each.memberId !== memberId
    for (const room of this.store.current) {
      if (!room.members.some(({ id }) => id === memberId)) continue
      // Unlike a member that leaves through `update`, a deleted Tarnbot isn't kept as hidden. Its
      // messages stay in `lines`.
      const members = room.members.filter(({ id }) => id !== memberId)
      const deliveries = room.deliveries.filter(isOther)
      this.saveRoom({ ...room, members, deliveries, held: room.held.filter(isOther) })
    }
  }

  saveRoom(room: ChatRoom): ChatRoom {
    this.store.record({ type: 'put', room })
    return room
  }
}

/**
 * The new id tells apart several deliveries of the same member, for example after two messages in
 * quick succession. `from` is only set properly when the reply starts.
 */
const createDelivery = (request: ReplyRequest): Delivery => ({
  ...request,
  id: randomUUID(),
  state: 'queued',
  from: 0,
})

/**
 * If the delivery is no longer in the list, nothing is added. A reply that fails after its member
 * was deleted therefore doesn't reappear.
 */
const replaceDelivery = (deliveries: readonly Delivery[], delivery: Delivery) =>
  deliveries.map(each => (each.id === delivery.id ? delivery : each))

export const hasPendingReplies = ({ deliveries }: ChatRoom): boolean =>
  deliveries.some(({ state }) => state !== 'failed')

/**
 * Empty both for a member without a thread and for an id that isn't in the room.
 */
const threadIdOf = ({ members }: ChatRoom, memberId: string): string =>
  members.find(({ id }) => id === memberId)?.threadId ?? ''

/** If several names match, the longest one is meant: "@Ann Lee" doesn't mention Ann. */
function mentionsName(text: string, name: string, names: readonly string[]): boolean {
  const lowerText = text.toLowerCase()
  const mention = `@${name.toLowerCase()}`
  for (let at = lowerText.indexOf(mention); name && at >= 0; at = lowerText.indexOf(mention, at + 1)) {
    const isLonger = names.some(
      other => other.length > name.length && lowerText.startsWith(`@${other.toLowerCase()}`, at),
    )
    // Chinese text may continue after a name without a space, so a Chinese character doesn't make it a different name.
    if (!isLonger && !/(?!\p{Script=Han})[\p{L}\p{N}]/u.test(lowerText[at + mention.length] ?? ''))
      return true
  }
  return false
}
