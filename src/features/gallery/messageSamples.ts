// Sample data for messages, cards and the ends of turns.

import type {
  FileEntry,
  LaunchedSession,
  MediaEntry,
  PluginSuggestion,
  Turn,
  UserMessageItem,
} from '@/tarn/conversation/conversationTypes'
import type { ThreadCreation, WorkerNotice } from '@/tarn/conversation/workerChatEvents'
import type { Attachment } from '@/tarn/outgoing/attachments'

/**
 * The name doubles as the entry's id and as its attachment id, so 'harbour.png' gives id
 * 'harbour.png' and ref { attachmentId: 'harbour.png' }. Two entries in one list need different
 * names, or their ids collide.
 */
export const createSampleFileEntry = (name: string): FileEntry => ({
  id: name,
  name,
  ref: { attachmentId: name },
})

/**
 * The given fields are spread last, so they win over the defaults and even over the id and text
 * arguments. Without them the message has the time 0, the start of the Unix epoch.
 */
export const createSampleUserMessage = (
  id: string,
  text: string,
  fields: Partial<UserMessageItem> = {},
): UserMessageItem => ({
  type: 'user',
  id,
  text,
  at: 0,
  ...fields,
})

export const SAMPLE_LONG_MESSAGE =
  'The list of chats jumps when a new message arrives while I scroll. It happens on the phone and in the browser, but only in projects with more than a few dozen chats. Please find out why, write a test that shows it, and mend it without making the first opening slower. If the drawer has the same fault, mend it there too.'

/**
 * Used twice in SAMPLE_CHAT_TURN, as the text of the reply and as the text to copy, so the two
 * can't drift apart. Backticks inside it need a backslash, because the string itself is a template
 * literal.
 */
export const SAMPLE_REPLY_TEXT = `The list told each listener twice. I changed \`subscribe\` in [list.ts](src/live/list.ts:12), so every row now moves once.

- The test that shows it: **14 ms**, red before, green now.
- The drawer uses the same list and is mended with it.`

/**
 * Months count from zero, so this turn ends on 5 January 2026 at 9:41 in the local time zone,
 * wherever it runs. It took 125,000 ms, which is 2 min 5 s. The cache percentage is written by
 * hand and has to follow the token counts: 148,000 / (148,000 + 12,300 + 2,000) is about 91%.
 */
export const SAMPLE_CHAT_TURN: Turn = {
  id: 'turn',
  copyText: SAMPLE_REPLY_TEXT,
  completedAt: new Date(2026, 0, 5, 9, 41).getTime(),
  durationMs: 125_000,
  footer: true,
  metrics: {
    inputTokens: 12_300,
    outputTokens: 3450,
    cacheReadTokens: 148_000,
    cacheWriteTokens: 2000,
    cacheHitPercent: 91,
  },
  items: [
    createSampleUserMessage('message', SAMPLE_LONG_MESSAGE),
    { type: 'text', id: 'reply', text: SAMPLE_REPLY_TEXT, fileScope: {} },
  ],
}

/** A small image as a data URI, so that thumbnails have something to show without a computer. */
const SAMPLE_IMAGE_URI =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 10 10'%3E%3Crect width='10' height='10' fill='%23577689'/%3E%3Ccircle cx='5' cy='6' r='3' fill='%23f0b429'/%3E%3C/svg%3E"

/**
 * Only the id and the name differ between attachments: 'a' becomes 'a.png', and each shows the
 * same inline picture.
 */
export const createSampleImageAttachment = (id: string): Attachment => ({
  id,
  name: `${id}.png`,
  mimeType: 'image/png',
  size: 1,
  uri: SAMPLE_IMAGE_URI,
  data: '',
})

/**
 * Each pair is a state and a title. The state is also the id, so a state can appear only once
 * here. Only the 'input' row gets the other harness. The empty defaults keep both values plain
 * strings when the compiler treats array items as possibly undefined.
 */
export const SAMPLE_LAUNCHED_SESSIONS: readonly LaunchedSession[] = [
  ['working', 'Find out why the list jumps'],
  ['input', 'Rename the settings'],
  ['failed', 'Move the pictures to the new cache'],
  ['done', 'Tidy up'],
].map(([state = '', title = '']) => ({
  id: state,
  title,
  state,
  projectId: 'tarn',
  project: 'Tarn for phones',
  harness: state === 'input' ? 'codex' : 'claude',
}))

/**
 * Only the ready entries have a file; the pending and the failed one have none. The sourceId of
 * each is the id of SAMPLE_CHAT_TURN, so both must change together.
 */
export const SAMPLE_MEDIA_ENTRIES: readonly MediaEntry[] = [
  { id: 'drawing', kind: 'image', aspectRatio: 16 / 9, sourceId: 'turn', status: 'pending' },
  {
    id: 'drawn',
    kind: 'image',
    aspectRatio: 1.5,
    sourceId: 'turn',
    status: 'ready',
    file: createSampleFileEntry('harbour.png'),
  },
  {
    id: 'film',
    kind: 'video',
    sourceId: 'turn',
    status: 'ready',
    file: createSampleFileEntry('harbour at night.mp4'),
  },
  { id: 'lost', kind: 'video', sourceId: 'turn', status: 'failed' },
]

/**
 * The id 'b' selects the second set of values: codex in a local environment. Any other id gives
 * claudeAgent in a worktree. The "as const" keeps the environment from widening to string, which
 * ThreadCreation might not accept.
 */
const createThread = (threadId: string, title: string) => ({
  threadId,
  title,
  provider: threadId === 'b' ? 'codex' : 'claudeAgent',
  model: threadId === 'b' ? 'gpt-5.2' : 'Sonnet 4.5',
  environment: threadId === 'b' ? ('local' as const) : ('worktree' as const),
  status: 'running',
})

export const SAMPLE_SUCCESSFUL_THREAD_CREATION: ThreadCreation = {
  operationId: 'one',
  requestedCount: 1,
  createdCount: 1,
  threads: [createThread('a', 'Find out why the list jumps')],
}
/**
 * One of the three requested threads is missing: createdCount is 2 and matches the length of the
 * list, which names only the threads that exist.
 */
export const SAMPLE_PARTLY_FAILED_THREAD_CREATION: ThreadCreation = {
  operationId: 'two',
  requestedCount: 3,
  createdCount: 2,
  threads: [createThread('a', 'Find out why the list jumps'), createThread('b', 'Measure the first opening')],
}

/**
 * Callers pass the same ids and titles as for createThread, so 'b' is the same piece of work in
 * both kinds of card.
 */
const createWorker = (threadId: string, title: string) => ({
  threadId,
  title,
  outcome: 'completed',
  result: null,
  pr: null,
  projectId: null,
})
export const SAMPLE_SILENT_WORKER_NOTICE: WorkerNotice = {
  id: 'silent',
  kind: 'single',
  eventType: 'worker.silent',
  phrase: null,
  threads: [createWorker('b', 'Measure the first opening')],
}
/**
 * The spread comes first, so that the id, kind and threads below replace those of the single
 * notice. A change to its other fields shows up here too.
 */
export const SAMPLE_FINISHED_WORKERS_NOTICE: WorkerNotice = {
  ...SAMPLE_SILENT_WORKER_NOTICE,
  id: 'all',
  kind: 'rollup',
  threads: [createWorker('a', 'Find out why the list jumps'), createWorker('b', 'Measure the first opening')],
}

/**
 * The plugin id is taken from the display name unless the fields bring their own: 'Release notes'
 * is both name and id. Give each suggestion one of the two, or several share the empty id.
 */
const createPluginSuggestion = (fields: Partial<PluginSuggestion>): PluginSuggestion => ({
  pluginId: fields.displayName ?? '',
  sourceKind: 'tarn-catalog',
  displayName: '',
  developerName: '',
  shortDescription: '',
  iconUrl: null,
  requiresAuth: false,
  ...fields,
})
export const SAMPLE_PLUGIN_SUGGESTIONS: readonly PluginSuggestion[] = [
  createPluginSuggestion({
    sourceKind: 'mcp-connector',
    displayName: 'Linear',
    developerName: 'Linear',
    shortDescription: 'Reads and files issues, so that nobody has to copy them into a chat by hand any more.',
    requiresAuth: true,
    connectorPresetId: 'linear',
  }),
  createPluginSuggestion({
    displayName: 'Release notes',
    developerName: 'Tarn',
    shortDescription: 'Writes what changed for the people who use it.',
  }),
]
