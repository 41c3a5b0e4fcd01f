// Shape of the turns that are stored on the phone. An older version of the app may have written them.
import type {
  ConversationNoticeItem,
  DoneTurnHeaderItem,
  EditedFile,
  InterSessionMessage,
  LiveTurnHeaderItem,
  MediaEntry,
  MessageFilesItem,
  PluginSuggestion,
  ReplyTextItem,
  StructuredInputEntry,
  ToolCallGroup,
  ToolFileChangeSummary,
  Turn,
  TurnHeaderItem,
  TurnItem,
  TurnMetrics,
  TurnOutcomeItem,
  UserMessageItem,
  WorkEntry,
  WorkStep,
} from '../conversation/conversationTypes'
import { fileEntryShape, fileScopeShape } from '../files/fileShapes'
import {
  either,
  flag,
  INVALID,
  id,
  list,
  number,
  oneOf,
  optional,
  or,
  record,
  type ShapeValidator,
  text,
  variant,
} from '../shapes/shapes'
import { STEP_ICONS, TOOL_ROW_ICON_NAMES } from '../words/stepAndGroupIcons'

/**
 * For marks that are either true or absent; `false` is not among the accepted values.
 */
const optionalTrue = optional(oneOf(true))

/**
 * Shared by both forms of a media entry, which differ in `status` and `file`.
 */
const mediaFields = {
  id,
  kind: oneOf('image', 'video'),
  aspectRatio: optional(number),
  sourceId: or(text, ''),
}
/**
 * A file is required exactly when the status is `ready`. The statuses of the two forms don't
 * overlap, so an entry can't fit both, and a ready one without its file fits neither.
 */
const media: ShapeValidator<MediaEntry> = either(
  record({ ...mediaFields, status: oneOf('ready'), file: fileEntryShape }),
  record({ ...mediaFields, status: oneOf('pending', 'failed') }),
)

// ---- Work

const kind = oneOf('run', 'edit', 'research', 'agent', 'think', 'other')
/**
 * Taken from the keys of the icon table, so an action added there is accepted here without another
 * change. The set is of `unknown` so that `has` can be asked about unchecked values.
 */
const actions = new Set<unknown>(Object.keys(STEP_ICONS))
/**
 * The cast to `'run'` is for the type checker alone: the value is returned as it came. Unknown
 * actions give `INVALID`, for which `step` names `'tool'` as the fallback.
 */
const action: ShapeValidator<WorkStep['action']> = value => (actions.has(value) ? (value as 'run') : INVALID)
/**
 * `'tarn'` is added by hand to the names from the table.
 */
const rowIcons = new Set<unknown>(['tarn', ...Object.keys(TOOL_ROW_ICON_NAMES)])
/**
 * `NonNullable` because a step without an icon is dealt with by `optional` where this is used.
 */
const rowIcon: ShapeValidator<NonNullable<WorkStep['icon']>> = value =>
  rowIcons.has(value) ? (value as 'tarn') : INVALID

/**
 * Apart from `id`, each field is optional or has a fallback, so a step with little more than its
 * id can still be shown. Inside the nested records some fields are required: a `message` needs its
 * sender and body, and an `input` entry its key and value.
 */
const step = record<WorkStep>({
  id,
  label: or(text, ''),
  action: or(action, 'tool'),
  running: optionalTrue,
  taskId: optional(text),
  failed: optionalTrue,
  declined: optionalTrue,
  stopped: optionalTrue,
  edits: optional(
    list(record<ToolFileChangeSummary>({ path: id, kind: optional(oneOf('add', 'delete', 'update')) })),
  ),
  message: optional(record<InterSessionMessage>({ sender: text, body: text, at: or(number, 0) })),
  tarnLabel: optional(text),
  target: optional(text),
  detail: optional(text),
  command: optional(text),
  output: optional(text),
  exitCode: optional(number),
  filePath: optional(text),
  diff: optional(text),
  additions: optional(number),
  deletions: optional(number),
  mcpServer: optional(text),
  mcpTool: optional(text),
  browserUrl: optional(text),
  icon: optional(rowIcon),
  toolName: optional(text),
  description: optional(text),
  input: optional(list(record<StructuredInputEntry>({ key: text, value: text }))),
})

/**
 * Used in two places: among the entries of a header and as the phases of a `work` item, so a
 * change here affects both. `kind` and `steps` have no fallback. In the summary, `failed` is a
 * text, unlike the mark of the same name on a step.
 */
const phase = record<ToolCallGroup>({
  type: oneOf('phase'),
  id,
  kind,
  title: or(text, ''),
  steps: list(step),
  summary: optional(record({ label: text, failed: optional(text) })),
})

const task = record({ task: text, status: oneOf('pending', 'inProgress', 'completed') })

/**
 * The key chooses the record by the entry's `type`, and the record checks that `type` again, so
 * the two must be spelled alike. A new kind of entry needs its own branch here.
 */
const workEntry: ShapeValidator<WorkEntry> = variant('type', {
  prose: record({ type: oneOf('prose'), id, text }),
  phase,
  todo: record({ type: oneOf('todo'), id, tasks: list(task) }),
  narration: record({ type: oneOf('narration'), id, line: text }),
})

/**
 * What finished and running headers have in common. Missing entries fall back to an empty list, so
 * the header itself doesn't depend on them.
 */
const headerFields = {
  type: oneOf('header'),
  id,
  startedAt: or(number, 0),
  model: or(text, ''),
  harness: or(text, ''),
  entries: or(list(workEntry), []),
}
/**
 * `live` tells the two forms apart and therefore has no fallback: with one, a header that lacks it
 * could pass as either. For example, `live: true` can't fit the first form, whatever its other
 * fields contain.
 */
const header: ShapeValidator<TurnHeaderItem> = either(
  record<DoneTurnHeaderItem>({
    ...headerFields,
    live: oneOf(false),
    durationMs: or(number, 0),
    summaryLine: optional(text),
    additions: optional(number),
    deletions: optional(number),
  }),
  record<LiveTurnHeaderItem>({
    ...headerFields,
    live: oneOf(true),
    label: or(text, ''),
    turnId: optional(text),
    lastEventAt: or(number, 0),
    workedMs: or(number, 0),
    safetyHold: optionalTrue,
    waitingFor: optional(oneOf('approval', 'question')),
  }),
)

// ---- Rows

const suggestion = record<PluginSuggestion>({
  pluginId: id,
  sourceKind: oneOf('tarn-app', 'tarn-service-plugin', 'mcp-connector', 'tarn-catalog', 'tarn-bundled'),
  displayName: or(text, ''),
  developerName: or(text, ''),
  shortDescription: or(text, ''),
  iconUrl: or<string | null>(text, null),
  requiresAuth: or(flag, false),
  toolkitSlug: optional(text),
  signIn: optional(oneOf('managed', 'credentials', 'setup')),
  connectorPresetId: optional(text),
  servicePluginId: optional(text),
  marketplaceName: optional(text),
  pluginName: optional(text),
})

/**
 * `state` is accepted as any text, not checked against a list of known states. Only `id` lacks a
 * fallback.
 */
const session = record({
  id,
  title: or(text, ''),
  state: or(text, ''),
  projectId: or(text, ''),
  project: or(text, ''),
  harness: or(text, ''),
})

/**
 * Chosen by `type`, like the work entries. Fields that an item can't do without, such as the
 * `text` of a user message or the `state` of an outcome, have no fallback; titles and labels
 * mostly fall back to an empty text. An outcome's `turnId` falls back to null, so code that reads
 * it has to expect that. A `work` item without `live` counts as not running.
 */
const item: ShapeValidator<TurnItem> = variant('type', {
  files: record<MessageFilesItem>({
    type: oneOf('files'),
    id,
    files: list(fileEntryShape),
    own: optionalTrue,
  }),
  user: record<UserMessageItem>({
    type: oneOf('user'),
    id,
    text,
    at: or(number, 0),
    attachments: optional(number),
    origin: optional(oneOf('automation', 'forwarded')),
    pending: optional(oneOf('waiting', 'uploading', 'behind', 'sending', 'unsure')),
  }),
  header,
  text: record<ReplyTextItem>({
    type: oneOf('text'),
    id,
    text,
    fileScope: or(fileScopeShape, {}),
    streaming: optionalTrue,
    agent: optional(text),
  }),
  media: record({ type: oneOf('media'), id, media: list(media) }),
  elsewhere: record({ type: oneOf('elsewhere'), id, what: oneOf('visual', 'app'), title: optional(text) }),
  secret: record({ type: oneOf('secret'), id, label: or(text, '') }),
  pluginSuggestion: record({
    type: oneOf('pluginSuggestion'),
    id,
    suggestionId: or(text, ''),
    suggestions: list(suggestion),
  }),
  outcome: record<TurnOutcomeItem>({
    type: oneOf('outcome'),
    id,
    turnId: or<string | null>(text, null),
    state: oneOf('not-sent', 'start-failed', 'stopped', 'busy-service', 'failed', 'rate-limited'),
    retry: optional(oneOf('resend', 'continue')),
    detail: optional(text),
    retryAt: optional(number),
    byUser: optionalTrue,
  }),
  notice: record<ConversationNoticeItem>({
    type: oneOf('notice'),
    id,
    text,
    error: optionalTrue,
    unread: optionalTrue,
  }),
  work: record({ type: oneOf('work'), id, live: or(flag, false), phases: list(phase) }),
  sessions: record({ type: oneOf('sessions'), id, sessions: list(session) }),
  choices: record({ type: oneOf('choices'), id, options: list(text), chosen: optional(text) }),
  document: record({
    type: oneOf('document'),
    id,
    documentId: id,
    title: or(text, ''),
    kind: or(text, ''),
  }),
})

/**
 * The counts fall back to 0 here, whereas on a step they stay absent. The path is held to the same
 * check as an id.
 */
const editedFile = record<EditedFile>({
  path: id,
  name: or(text, ''),
  additions: or(number, 0),
  deletions: or(number, 0),
})

/**
 * Every number is optional, so an absent one can be told from a real 0, and an empty record fits.
 */
const metrics = record<TurnMetrics>({
  inputTokens: optional(number),
  outputTokens: optional(number),
  cacheReadTokens: optional(number),
  cacheWriteTokens: optional(number),
  cacheHitPercent: optional(number),
})

/**
 * The turn cache reads its stored text through this shape, and removes the record if no turns come
 * out of it. Just `id` and `items` are required. A field added to `Turn` later should be optional
 * or have a fallback here, because text stored before then doesn't contain it. `footer` may be
 * false, while `isLong` is true or absent.
 */
export const turnsShape = list(
  record<Turn>({
    id,
    items: list(item),
    completedAt: optional(number),
    footer: optional(flag),
    durationMs: optional(number),
    metrics: optional(metrics),
    copyText: or(text, ''),
    knownAbsolutePaths: optional(list(text)),
    editedFiles: optional(list(editedFile)),
    stampAt: optional(number),
    isLong: optionalTrue,
  }),
)
