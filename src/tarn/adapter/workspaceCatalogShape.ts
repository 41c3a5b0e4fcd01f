// Shape of the lists that the phone stores for each computer. The first frame is drawn from them.
import { entries, flag, id, list, number, oneOf, optional, or, record, text } from '../shapes/shapes'
import type { Catalog, HubChat, Project, SessionSummary, Tarnbot } from './workspaceCatalog'

/**
 * `id` is the one field with neither a fallback nor `optional`. `container` and `hasChats` accept
 * just `true`, as in `Project`: their other case is absence, not false.
 */
const project = record<Project>({
  id,
  name: or(text, ''),
  path: or(text, ''),
  machine: or(text, ''),
  branch: or(text, ''),
  color: or(text, ''),
  additions: or(number, 0),
  deletions: or(number, 0),
  busy: or(flag, false),
  container: optional(oneOf(true)),
  hasChats: optional(oneOf(true)),
  defaultHarness: optional(text),
  defaultModel: optional(text),
  defaultModelName: optional(text),
  defaultModelSettings: optional(entries(text)),
  defaultAccountId: optional(text),
})

/**
 * `saidAt` stays optional although `updatedAt` falls back to 0: a `saidAt` of 0 would claim that
 * nobody has written in the chat, which differs from not knowing. `runtimeMode` lists the phone's
 * names, so the desktop's "approval-required" doesn't match.
 */
const session = record<SessionSummary>({
  id,
  projectId: or(text, ''),
  title: or(text, ''),
  harness: or(text, ''),
  model: or(text, ''),
  modelName: optional(text),
  modelSettings: optional(entries(text)),
  providerAccountId: optional(text),
  branch: or(text, ''),
  worktreePath: optional(text),
  runtimeMode: optional(oneOf('supervised', 'auto', 'full-access')),
  plansFirst: optional(flag),
  updatedAt: or(number, 0),
  saidAt: optional(number),
  busy: or(flag, false),
  pinned: optional(flag),
  waiting: optional(oneOf('approval', 'question')),
  finished: optional(flag),
  tarnbotId: optional(text),
  hubId: optional(id),
})

/**
 * Must stay below `session`, which `asking` reads as soon as the module loads. The status falls
 * back to "idle", so that a lost value doesn't ask for the user's attention.
 */
const tarnbot = record<Tarnbot>({
  id,
  chatId: optional(text),
  name: or(text, ''),
  mascot: or(text, ''),
  color: or(text, ''),
  projectIds: or(list(text), []),
  unread: or(number, 0),
  status: or(oneOf('needs-you', 'working', 'idle'), 'idle'),
  asking: optional(list(session)),
  paused: optional(flag),
  lastMessage: or(text, ''),
  lastActiveAt: or(number, 0),
  saidAt: optional(number),
  isLastMessageOwn: optional(flag),
  finished: optional(flag),
  asOf: optional(text),
  harness: optional(text),
  model: optional(text),
})

/**
 * Both ids are required here, unlike `hubId` in a session. Without `own`, the chat counts as a
 * worker's.
 */
const hubChat = record<HubChat>({
  id,
  hubId: id,
  name: or(text, ''),
  own: or(flag, false),
  busy: or(flag, false),
  waiting: optional(oneOf('approval', 'question')),
  finished: optional(flag),
})

/**
 * The three main lists have no fallback, so even an empty one has to be stored.
 */
export const workspaceCatalogShape = record<Catalog>({
  projects: list(project),
  tarnbots: list(tarnbot),
  tarnbotsUnread: optional(text),
  tarnbotTools: optional(flag),
  tarnbotFiles: optional(flag),
  sessions: list(session),
  open: optional(session),
  hubChats: optional(list(hubChat)),
  push: optional(flag),
})
