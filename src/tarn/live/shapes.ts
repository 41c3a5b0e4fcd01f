// What the desktop's records have to look like to be shown: `records.ts` says what each field means.
import {
  anything,
  entries,
  flag,
  id,
  list,
  nullable,
  number,
  ODD,
  oneOf,
  optional,
  or,
  record,
  returned,
  type Shape,
  type Shaped,
  text,
} from '../shapes/shapes'
import type {
  DesktopProject,
  GuestShare,
  MessageAttachment,
  ModelSelection,
  PendingInteraction,
  ProviderStatus,
  PullRequest,
  SidebarOrderItem,
  Thread,
  ThreadActivity,
  ThreadEvent,
  ThreadMessage,
  ThreadSession,
  ThreadTurn,
} from './records'

/**
 * Names no field, so it demands nothing of what is inside the object. It serves where the content
 * isn't read by this shape: `spaceItem` of a thread, and the payload of a thread event, whose
 * content depends on the event's type.
 */
const fields = record({})
/**
 * The value is judged by its type and not by its truth, so `false` and an empty string pass as
 * settings. A number or null gives `ODD`.
 */
const optionValue: Shape<string | boolean> = value =>
  typeof value === 'string' || typeof value === 'boolean' ? value : ODD

/**
 * Without a provider there is no selection, so `provider` has no fallback. A missing model becomes
 * "default", which counts as a model. Threads demand a selection of this shape, while a project
 * may do without one.
 */
export const modelSelection = returned(
  record<ModelSelection>({
    provider: id,
    instanceId: optional(text),
    model: or(text, 'default'),
    options: optional(entries(optionValue)),
  }),
)

// ---- Agents

export const providerStatus = record<ProviderStatus>({
  provider: id,
  instanceId: id,
  enabled: optional(flag),
  readiness: nullable(record({ state: text, reason: nullable(text) })),
  status: nullable(text),
  available: optional(flag),
  authStatus: nullable(text),
  version: nullable(text),
  displayName: nullable(text),
  authLabel: nullable(text),
})

/** A reply that names no providers at all must not pass for "there are none". */
export const providerStatuses = record({ providers: list(providerStatus) })

// ---- One thread

export const messageAttachment = record<MessageAttachment>({
  type: or(text, 'file'),
  id,
  name: or(text, ''),
  mimeType: or(text, ''),
  sizeBytes: or(number, 0),
})

/**
 * Only `id`, `role`, `text`, `streaming` and the two times are certain to be filled, and `id`
 * alone has no fallback. A record with nothing but an id becomes a finished message with an empty
 * text and an empty role, which is neither "user" nor "assistant".
 */
const message = record<ThreadMessage>({
  id,
  role: or(text, ''),
  text: or(text, ''),
  attachments: optional(list(messageAttachment)),
  dispatchMode: optional(oneOf('steer', 'queue')),
  startsNewTurn: optional(flag),
  turnId: nullable(text),
  streaming: or(flag, false),
  dispatchOrigin: optional(text),
  createdAt: or(text, ''),
  updatedAt: or(text, ''),
})

/** What agents put into the payload is read by `tools/payload`. */
const activity = record<ThreadActivity>({
  id,
  kind: text,
  summary: or(text, ''),
  payload: anything,
  turnId: nullable(text),
  createdAt: or(text, ''),
})

/**
 * An empty `state` equals none of the states that `ThreadTurn` names, so a turn without a readable
 * state passes neither for running nor for completed.
 */
const turn = record<ThreadTurn>({
  turnId: id,
  state: or(text, ''),
  requestedAt: nullable(text),
  startedAt: nullable(text),
  completedAt: nullable(text),
})

const session = record<ThreadSession>({
  status: text,
  activeTurnId: nullable(text),
  lastError: nullable(text),
})

/**
 * `requestId` ties the interaction to the activity that asked, so nothing can stand in for it. The
 * fallback for `status` differs from "pending", so an interaction without a readable status
 * doesn't count as open.
 */
const interaction = record<PendingInteraction>({
  requestId: id,
  status: or(text, ''),
  resolvedAt: nullable(text),
  lifecycleGeneration: nullable(text),
})

const pullRequest = record<PullRequest>({
  number,
  title: or(text, ''),
  url: or(text, ''),
  state: or(text, ''),
  mergeQueued: optional(flag),
})

/**
 * One shape serves both the summaries of the shell and complete threads, which is why `messages`
 * and `activities` may be absent. The fields without a fallback are `id`, `projectId` and
 * `modelSelection`, the same ones that `readThread` insists on. An unreadable permission mode
 * becomes "approval-required", so that the phone never presents such a thread as having full
 * access.
 */
export const thread = record<Thread>({
  id,
  projectId: id,
  title: or(text, ''),
  modelSelection,
  runtimeMode: or(text, 'approval-required'),
  interactionMode: nullable(text),
  branch: nullable(text),
  worktreePath: nullable(text),
  latestTurn: nullable(turn),
  session: nullable(session),
  messages: optional(list(message)),
  activities: optional(list(activity)),
  pendingInteractions: nullable(list(interaction)),
  hasPendingApprovals: optional(flag),
  hasPendingUserInput: optional(flag),
  createdAt: or(text, ''),
  updatedAt: or(text, ''),
  latestUserMessageAt: nullable(text),
  isPinned: optional(flag),
  archivedAt: nullable(text),
  parentThreadId: nullable(text),
  subagentAgentId: nullable(text),
  sidechatSourceThreadId: nullable(text),
  spaceItem: nullable(fields),
  listedAfterFirstSend: optional(flag),
  canvasEditedAt: nullable(text),
  lastKnownPr: nullable(pullRequest),
})

/** The sequence is that of the newest event that the thread contains. */
const threadDetail = record({ thread, snapshotSequence: or(number, 0) })
/**
 * `threadReply` makes these fields partial, so its readers have to check that `thread` is there
 * before they use it.
 */
export type ThreadDetail = Shaped<typeof threadDetail>

/** The reply of "orchestration.getThreadDetailSnapshot": empty when the computer has no such thread. */
export const threadReply = or<Partial<ThreadDetail>>(threadDetail, {})

/**
 * An absent `sequence` stays distinct from 0, whereas `snapshotSequence` falls back to 0.
 */
const threadEvent = record<ThreadEvent>({
  type: text,
  payload: nullable(fields),
  sequence: optional(number),
})

/** One item of "orchestration.subscribeThread". */
export const threadItem = record({
  kind: optional(text),
  snapshot: optional(threadDetail),
  events: optional(list(threadEvent)),
  event: optional(threadEvent),
})

/** While `streaming`, `text` is what came since the last event, and then all of it. */
export const messageSent = record({
  messageId: id,
  role: or(text, ''),
  text: or(text, ''),
  attachments: optional(list(messageAttachment)),
  turnId: optional(id),
  streaming: or(flag, false),
  dispatchMode: optional(oneOf('steer', 'queue')),
  startsNewTurn: optional(flag),
  createdAt: optional(text),
  updatedAt: optional(text),
})
/**
 * The times are optional here and have no empty fallback as in `ThreadMessage`, so whoever builds
 * a message from this has to supply them when they are absent.
 */
export type MessageSent = Shaped<typeof messageSent>

/**
 * Uses the same shape as the list in a thread, so an appended activity gets the same fallbacks as
 * one from a snapshot.
 */
export const activityAppended = record({ activity })
export const sessionSet = record({ session: nullable(session) })

// ---- The shell

const project = record<DesktopProject>({
  id,
  title: or(text, ''),
  workspaceRoot: or(text, ''),
  kind: optional(oneOf('project', 'chat', 'group')),
  defaultModelSelection: nullable(modelSelection),
  isPinned: optional(flag),
  updatedAt: or(text, ''),
})

/**
 * `pinnedThreadIds` cuts the thread's id out of `key`, so an entry is of no use without it.
 * `isPinnedThread` accepts only a null `sectionId`; a fallback to null here would also pin threads
 * whose section is missing. Entries that share the fallback 0 as `sortOrder` are ordered by key.
 */
const sidebarItem = record<SidebarOrderItem>({
  itemType: or(text, ''),
  key: text,
  destination: or(text, ''),
  sectionId: nullable(text),
  sortOrder: or(number, 0),
})

/**
 * A plain object and not a record, so that snapshots and single items can both spread it and
 * `takeSidebarOrder` can read either. Null items leave the known order in place, while an empty
 * list replaces it.
 */
const sidebar = {
  sidebarOrderItems: nullable(list(sidebarItem)),
  sidebarOrderRevision: anything,
}

/**
 * Neither list has a fallback. With an empty list in place of a missing one, `applySnapshot` would
 * replace everything the phone holds with nothing.
 */
export const shellSnapshot = record({ projects: list(project), threads: list(thread), ...sidebar })
export type ShellSnapshot = Shaped<typeof shellSnapshot>

/** One item of "orchestration.subscribeShell": what it tells lies in the field of its kind. */
export const shellItem = record({
  kind: optional(text),
  snapshot: optional(shellSnapshot),
  project: optional(project),
  projectId: optional(text),
  thread: optional(thread),
  threadId: optional(text),
  ...sidebar,
})
/**
 * The type doesn't tie `kind` to its field: an item of kind "project-removed" may lack
 * `projectId`. Readers have to check the field even after they have checked the kind.
 */
export type ShellItem = Shaped<typeof shellItem>

// ---- Guest shares

export const guestShare = record<GuestShare>({
  id: or(text, ''),
  threadId: id,
  inviteUrl: nullable(text),
  guestName: nullable(text),
  relayStatus: nullable(text),
  messages: nullable(list(record({ id, text: or(text, ''), status: nullable(text) }))),
})

/** One item of "guestShare.subscribe". */
export const guestShareItem = record({
  type: text,
  shares: optional(list(guestShare)),
  share: optional(guestShare),
  threadId: optional(text),
  shareId: optional(text),
})
export type GuestShareItem = Shaped<typeof guestShareItem>
