// Validates the desktop's records. `projectAndThreadRecords.ts` describes their fields.
import {
  anything,
  entries,
  flag,
  INVALID,
  id,
  list,
  lossless,
  nullable,
  number,
  oneOf,
  optional,
  or,
  record,
  type ShapeValidator,
  type ShapeValue,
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
} from './projectAndThreadRecords'

/**
 * Lists no fields, so it asks only for an object and leaves the contents to whoever reads them.
 */
const anyObject = record({})
/**
 * Tests the type and not the truth of the value, so false and an empty string are valid settings.
 * Numbers, null and objects are not.
 */
const optionValueShape: ShapeValidator<string | boolean> = value =>
  typeof value === 'string' || typeof value === 'boolean' ? value : INVALID

/**
 * Only `provider` has no fallback. A selection of just { provider: "codex" } is read with the
 * model "default". A thread can't be read without a selection, but a project can.
 */
export const modelSelectionShape = lossless(
  record<ModelSelection>({
    provider: id,
    instanceId: optional(text),
    model: or(text, 'default'),
    options: optional(entries(optionValueShape)),
  }),
)

// ---- Agents

export const providerStatusShape = record<ProviderStatus>({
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

/** A response without a list of providers must not be mistaken for an empty list. */
export const providerStatusesResponseShape = record({ providers: list(providerStatusShape) })

// ---- One thread

export const messageAttachmentShape = record<MessageAttachment>({
  type: or(text, 'file'),
  id,
  name: or(text, ''),
  mimeType: or(text, ''),
  sizeBytes: or(number, 0),
})

/**
 * `id` is the only field without a fallback, so { id: "b", text: null } is still read, with an
 * empty text. A missing role becomes an empty string, which is neither "user" nor "assistant".
 */
const messageShape = record<ThreadMessage>({
  id,
  role: or(text, ''),
  text: or(text, ''),
  attachments: optional(list(messageAttachmentShape)),
  dispatchMode: optional(oneOf('steer', 'queue')),
  startsNewTurn: optional(flag),
  turnId: nullable(text),
  streaming: or(flag, false),
  dispatchOrigin: optional(text),
  createdAt: or(text, ''),
  updatedAt: or(text, ''),
})

/** Each agent formats the payload in its own way. `tools/payloadValues.ts` reads it. */
const activityShape = record<ThreadActivity>({
  id,
  kind: text,
  summary: or(text, ''),
  payload: anything,
  turnId: nullable(text),
  createdAt: or(text, ''),
})

/**
 * An unreadable state becomes an empty string, which equals none of the known states, so the turn
 * counts as neither running nor completed.
 */
const turnShape = record<ThreadTurn>({
  turnId: id,
  state: or(text, ''),
  requestedAt: nullable(text),
  startedAt: nullable(text),
  completedAt: nullable(text),
})

/**
 * Unlike a turn's state, `status` has no fallback. The shape serves both the session inside a
 * thread and the payload of a session update.
 */
const sessionShape = record<ThreadSession>({
  status: text,
  activeTurnId: nullable(text),
  lastError: nullable(text),
})

/**
 * `requestId` has no fallback, because an answer can't be matched to its question without it. A
 * missing status becomes an empty string and not "pending", so such an interaction doesn't look
 * open.
 */
const interactionShape = record<PendingInteraction>({
  requestId: id,
  status: or(text, ''),
  resolvedAt: nullable(text),
  lifecycleGeneration: nullable(text),
})

/**
 * `number` is shorthand here: the field and its validator share the name, as with `id` in other
 * shapes. It has no fallback.
 */
const pullRequestShape = record<PullRequest>({
  number,
  title: or(text, ''),
  url: or(text, ''),
  state: or(text, ''),
  mergeQueued: optional(flag),
})

/**
 * Used for full threads and for the shell's summaries, which is why messages and activities are
 * optional. Only `id`, `projectId` and `modelSelection` can make a thread unreadable. An
 * unreadable permission mode becomes "approval-required", so it is never taken for "full-access".
 */
export const threadShape = record<Thread>({
  id,
  projectId: id,
  title: or(text, ''),
  modelSelection: modelSelectionShape,
  runtimeMode: or(text, 'approval-required'),
  interactionMode: nullable(text),
  branch: nullable(text),
  worktreePath: nullable(text),
  latestTurn: nullable(turnShape),
  session: nullable(sessionShape),
  messages: optional(list(messageShape)),
  activities: optional(list(activityShape)),
  pendingInteractions: nullable(list(interactionShape)),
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
  spaceItem: nullable(anyObject),
  listedAfterFirstSend: optional(flag),
  canvasEditedAt: nullable(text),
  lastKnownPr: nullable(pullRequestShape),
})

/** `snapshotSequence` is the sequence number of the newest event that the thread includes. */
const threadDetailShape = record({ thread: threadShape, snapshotSequence: or(number, 0) })
/**
 * Derived from the shape, so the type changes with the validator. The response shape below makes
 * both fields optional, so check `thread` before using it.
 */
export type ThreadDetail = ShapeValue<typeof threadDetailShape>

/** The response of "orchestration.getThreadDetailSnapshot". Empty if the computer has no such thread. */
export const threadDetailResponseShape = or<Partial<ThreadDetail>>(threadDetailShape, {})

/**
 * Checks only that the payload is an object, because its fields depend on `type`. The payload
 * shapes below validate it further. `sequence` may be missing.
 */
const threadEventShape = record<ThreadEvent>({
  type: text,
  payload: nullable(anyObject),
  sequence: optional(number),
})

/** One item of "orchestration.subscribeThread". */
export const threadStreamItemShape = record({
  kind: optional(text),
  snapshot: optional(threadDetailShape),
  events: optional(list(threadEventShape)),
  event: optional(threadEventShape),
})

/** While `streaming`, `text` has only what was added since the last event. The final event has the full text. */
export const messageSentPayloadShape = record({
  messageId: id,
  role: or(text, ''),
  text: or(text, ''),
  attachments: optional(list(messageAttachmentShape)),
  turnId: optional(id),
  streaming: or(flag, false),
  dispatchMode: optional(oneOf('steer', 'queue')),
  startsNewTurn: optional(flag),
  dispatchOrigin: optional(text),
  createdAt: optional(text),
  updatedAt: optional(text),
})
/**
 * Differs from `ThreadMessage`: the id is in `messageId`, and the times may be missing. A missing
 * `streaming` is read as false, which marks the text as the full text.
 */
export type MessageSentPayload = ShapeValue<typeof messageSentPayloadShape>

/**
 * The activity has no fallback, so a payload without a valid one is invalid.
 */
export const activityAppendedPayloadShape = record({ activity: activityShape })
/**
 * Null is a valid session here, so an update can also say that the thread has none.
 */
export const sessionUpdatedPayloadShape = record({ session: nullable(sessionShape) })

// ---- The shell

const projectShape = record<DesktopProject>({
  id,
  title: or(text, ''),
  workspaceRoot: or(text, ''),
  kind: optional(text),
  defaultModelSelection: nullable(modelSelectionShape),
  isPinned: optional(flag),
  updatedAt: or(text, ''),
})

/**
 * `key` has no fallback because it carries the thread's id. A missing `itemType` or `destination`
 * becomes an empty string, which `isPinnedThread` rejects. `sectionId` must keep null and a
 * missing value apart, since only null counts as being in no section.
 */
const sidebarItemShape = record<SidebarOrderItem>({
  itemType: or(text, ''),
  key: text,
  destination: or(text, ''),
  sectionId: nullable(text),
  sortOrder: or(number, 0),
})

/**
 * Shared by snapshots and events, so `takeSidebarOrder` can read either. Without items, an event
 * keeps the known order, but a snapshot resets it to null.
 */
const sidebarFields = {
  sidebarOrderItems: nullable(list(sidebarItemShape)),
  sidebarOrderRevision: anything,
}

/**
 * Neither list has a fallback. If a missing list were read as an empty one, `applySnapshot` would
 * remove everything that is shown.
 */
export const projectsAndThreadsSnapshotShape = record({
  projects: list(projectShape),
  threads: list(threadShape),
  ...sidebarFields,
})
/**
 * Both lists are present in this type, so code that applies a snapshot can go through them without
 * checks.
 */
export type ShellSnapshot = ShapeValue<typeof projectsAndThreadsSnapshotShape>

/** One item of "orchestration.subscribeShell". `kind` determines which of the other fields is set. */
export const projectsAndThreadsEventShape = record({
  kind: optional(text),
  snapshot: optional(projectsAndThreadsSnapshotShape),
  project: optional(projectShape),
  projectId: optional(text),
  thread: optional(threadShape),
  threadId: optional(text),
  ...sidebarFields,
})
/**
 * Checking `kind` doesn't narrow this type, so the code that applies an event must still expect
 * the matching field to be undefined.
 */
export type ProjectsAndThreadsEvent = ShapeValue<typeof projectsAndThreadsEventShape>

// ---- Guest shares

export const guestShareShape = record<GuestShare>({
  id: or(text, ''),
  threadId: id,
  inviteUrl: nullable(text),
  guestName: nullable(text),
  relayStatus: nullable(text),
  messages: nullable(list(record({ id, text: or(text, ''), status: nullable(text) }))),
})

/** One item of "guestShare.subscribe". */
export const guestShareEventShape = record({
  type: text,
  shares: optional(list(guestShareShape)),
  share: optional(guestShareShape),
  threadId: optional(text),
  shareId: optional(text),
})
/**
 * As with shell events, every field except `type` may be undefined, even the one that the type
 * calls for.
 */
export type GuestShareEvent = ShapeValue<typeof guestShareEventShape>
