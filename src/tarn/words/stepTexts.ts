// Describes each step of an agent's work, either as a sentence or as the verb and object of a row.
import { getLanguage, type Language, t, tMaybe } from '@/i18n'
import type { WorkStep } from '@/tarn/conversation/conversationTypes'
import { baseName } from '@/tarn/files/paths'
import { truncate } from '@/tarn/tools/payloadValues'
import { deriveCommandReadTargets } from '@/tarn/tools/shell/commandLineDisplay'
import { hostWithoutWww, humanizeToolIdentifier } from '@/tarn/tools/toolNames'
import { turnWorkMessage } from './agentProgress'
import { summarizeCommandDisplay } from './commandSummary'
import {
  commandRowParts,
  failedReadRowParts,
  failedReadRowText,
  formatPathForSentence,
  isNotFoundToolFailureText,
  joinFileNames,
} from './shellCommandDescriptions'
import { isTarnAppsServer, TARN_APPS_DISPLAY_NAME } from './tarnAppsToolLabels'
import {
  localizeTarnAppsToolAction,
  localizeToolHeading,
  TOOL_ACTION_VERBS,
  type ToolVerbForms,
} from './toolHeadings'

/**
 * Without an object, `verb` holds the whole text of the row.
 */
interface StepVerbAndObject {
  verb: string
  object?: string
  /** Set if the object is a command line or file names, which are drawn in a monospaced font. */
  mono?: true
}

/**
 * The "…" counts toward this limit: of 100 characters, 71 are kept.
 */
const MAX_ROW_CHARS = 72
const truncateForRow = (text: string) => truncate(text, MAX_ROW_CHARS)

// Targets that only repeat the kind of step, and therefore add nothing.
const GENERIC_TARGETS: ReadonlyMap<string, RegExp> = new Map([
  ['read', /^(?:read|reading|read[_\s-]?file|read a file|view|view[_\s-]?file|读取|正在读取|读取文件)$/i],
  ['edit', /^(?:edit|editing|edited|edit[_\s-]?file|edited a file|编辑|正在编辑)$/i],
  ['write', /^(?:write|writing|write[_\s-]?file|created|created a file|新建|写入)$/i],
  ['search', /^(?:search|searching|searched|grep|glob|find|ls|搜索|查找)$/i],
  ['run', /^(?:run|running|bash|shell|exec|command|ran a command|运行)$/i],
])

/**
 * Returns the trimmed target, or undefined if it is blank or generic for this action. A read step
 * with the target "read file" therefore falls back to its path or to "Read a file". Actions
 * without an entry in the table keep any target.
 */
function targetOf({ target, action }: WorkStep): string | undefined {
  const text = target?.trim()
  return text && !GENERIC_TARGETS.get(action)?.test(text) ? text : undefined
}

/**
 * A text that isn't a complete URL, such as "example.org/page", has no host to extract and is
 * shown whole.
 */
const browsedSite = ({ browserUrl }: WorkStep) => browserUrl && (hostWithoutWww(browserUrl) ?? browserUrl)

/** The file that the step is about, or all files that it changed. */
function fileOf(step: WorkStep): string | undefined {
  if (step.edits && step.edits.length > 1) return joinFileNames(step.edits.map(edit => edit.path))
  // The target comes before the path, but a generic one has been removed by then: with "READ_FILE"
  // and "/p/src/a.ts", the result is "a.ts".
  const path = targetOf(step) ?? step.filePath
  return path ? baseName(path) : undefined
}

const isFailedOrStopped = ({ failed, stopped }: WorkStep) => !!failed || !!stopped

/**
 * Returns the verb of a step in the current language. Rows say "Reading" for a running step. Sentences say "Read", as
 * for a finished step.
 */
function verbOfStep([done, running, failed = done]: ToolVerbForms, step: WorkStep, inRow = false): string {
  // In a row, running comes before failed or stopped. Verbs without a form for failure use the
  // finished form, so the text then doesn't mention the failure.
  const verb = inRow && step.running ? running : isFailedOrStopped(step) ? failed : done
  return localizeToolHeading(verb, getLanguage())
}

function editVerb({ action, edits }: WorkStep): ToolVerbForms {
  // An edit without a kind counts as a kind of its own. One added file and one without a kind make
  // two, so the step is described as an edit and not as a creation.
  const kinds = new Set(edits?.map(edit => edit.kind))
  if (kinds.size > 1) return TOOL_ACTION_VERBS.edit
  if (kinds.has('delete')) return TOOL_ACTION_VERBS.delete
  return kinds.has('add') || action === 'write' ? TOOL_ACTION_VERBS.create : TOOL_ACTION_VERBS.edit
}

/**
 * Matches a whole tool name or the part after "__", as in `LS` and `mcp__fs__list_directory`.
 * Names that go on differently, such as `list_issues`, don't match.
 */
const LISTING_TOOL = /(?:^|__)(?:ls|list(?:_?(?:dir|directory|files))?)$/i

/**
 * Reads the raw target, because without one the tool lists the current folder. Undefined means
 * that the tool doesn't list folders.
 */
function listedFolder({ toolName, target }: WorkStep): string | undefined {
  return LISTING_TOOL.test(toolName ?? '')
    ? formatPathForSentence(target?.trim() || '.', getLanguage())
    : undefined
}

function appToolOf({ mcpServer, mcpTool }: WorkStep): string | undefined {
  // Either part may be missing. If both are, the empty text becomes undefined, so that `??` in the
  // callers moves on.
  return [mcpServer, mcpTool].filter(Boolean).join(' · ') || undefined
}

/** Whether the agent used its built-in tool to ask the user. The question itself was shown in a card. */
function isUserQuestion({ mcpServer, toolName = '' }: WorkStep): boolean {
  // A tool of an MCP server with the same name is not the built-in one and is described as an app.
  return !mcpServer && /^(?:ask_?(?:user_?)?question|question|clarify)$/i.test(toolName)
}

/**
 * Prefers the server and its tool, then the target, and last the tool's name in readable form:
 * `ToolSearch` becomes "tool search".
 */
function appNameOf(step: WorkStep): string | undefined {
  return appToolOf(step) ?? targetOf(step) ?? (step.toolName && humanizeToolIdentifier(step.toolName))
}

// Returns a heading such as "Tarn Apps: Find app actions", because users wouldn't understand the names of the server's
// tools.
function connectedAppHeading({ mcpServer, mcpTool }: WorkStep): string | undefined {
  if (!mcpTool || !isTarnAppsServer(mcpServer)) return undefined
  const action = localizeTarnAppsToolAction(mcpTool, getLanguage())
  return { en: `${TARN_APPS_DISPLAY_NAME}: ${action}`, zh: `Tarn 应用：${action}` }[getLanguage()]
}

export function formatMessageRowLine(senderName: string, language: Language): string {
  const name = senderName.trim()
  // A name of spaces counts as missing, so the text doesn't end in "from".
  if (!name) return { en: 'Received message', zh: '已收到消息' }[language]
  return { en: `Received message from ${name}`, zh: `已收到来自 ${name} 的消息` }[language]
}

/**
 * Returns the names of the files that the step reads, or an empty text if they are unknown. Undefined if the step
 * doesn't read files.
 */
export function readStepTarget(maybeFileReadingStep: WorkStep): string | undefined {
  // The command is checked first, whatever the action is. A run step with `cat a.md b.md`
  // therefore counts as a read of two files.
  const files = maybeFileReadingStep.command ? deriveCommandReadTargets(maybeFileReadingStep.command) : null
  if (files?.length) return joinFileNames(files)
  // The empty text and undefined mean different things here, so callers must compare with
  // undefined and not test for truth.
  return maybeFileReadingStep.action === 'read' ? (fileOf(maybeFileReadingStep) ?? '') : undefined
}

export function isFailedReadStep(step: WorkStep): boolean {
  // Steps with `tarnLabel` are left out because they keep their own heading even if they fail.
  return !!step.failed && !step.declined && !step.tarnLabel && readStepTarget(step) !== undefined
}

const isMissingFile = ({ output, detail }: WorkStep) => isNotFoundToolFailureText(output, detail)

/**
 * The order matters. A declined command must not be described as if it had run, and a failed read
 * has to be caught before its command is described, or `cat a.md` would be "Read a.md".
 * `stepRowParts` checks in the same order, so both have to change together.
 */
export function stepText(step: WorkStep): string {
  if (step.declined) return t("Not run: you didn't allow it")
  if (step.message) return formatMessageRowLine(step.message.sender, getLanguage())
  if (step.tarnLabel) return [step.tarnLabel, browsedSite(step)].filter(Boolean).join(' · ')
  if (isFailedReadStep(step))
    return failedReadRowText(readStepTarget(step) ?? '', isMissingFile(step), getLanguage())
  // Passes on whether the step is running, so a sentence with a command says "Running". The
  // sentences made by `verbOfStep` don't.
  const command = step.command && commandRowParts(step.command, !!step.running, getLanguage())
  if (command) return command.object ? `${command.heading} ${command.object}` : command.heading
  return stepSentence(step)
}

// Tools that manage an agent's to-do list. Some have "task" in their names, but they don't start any tasks.
const TO_DO_TOOL = /^(?:todo(?:_?(?:read|write))?|task_?(?:create|update|list|get))$/i

function stepSentence(step: WorkStep): string {
  const target = targetOf(step)
  // For pages, a target wins over the address. Without either, the sentence names no site.
  const site = target ?? browsedSite(step)
  const file = fileOf(step)
  const folder = listedFolder(step)
  switch (step.action === 'task' && TO_DO_TOOL.test(step.toolName ?? '') ? 'plan' : step.action) {
    case 'run':
      return ranSentence(target)
    // `stepText` has already handled failed reads, so the failed form of the verb appears here for
    // stopped ones.
    case 'read':
      return file ? `${verbOfStep(TOOL_ACTION_VERBS.read, step)} ${file}` : t('Read a file')
    case 'edit':
      return file ? `${verbOfStep(editVerb(step), step)} ${file}` : t('Edited a file')
    case 'write':
      return file ? `${verbOfStep(editVerb(step), step)} ${file}` : t('Created a file')
    case 'search':
      // Comes before the search texts, which would present the listed folder as a query.
      if (folder) return `${verbOfStep(TOOL_ACTION_VERBS.list, step)} ${folder}`
      return target ? t('Searched for “{query}”', { query: target }) : t('Searched the files')
    case 'web':
      return target ? t('Searched the web for “{query}”', { query: target }) : t('Searched the web')
    case 'fetch':
      // This condition and the one for "fetch" in `isFailureInText` belong together. If they
      // differ, a failed step says so twice or not at all.
      if (site && step.failed) return `${verbOfStep(TOOL_ACTION_VERBS.read, step)} ${site}`
      return site ? t('Read a page on {site}', { site }) : t('Read a web page')
    case 'browser':
      return site ? t('Browser preview: {target}', { target: site }) : t('Browser preview')
    case 'computer':
      return target ? t('Computer control: {target}', { target }) : t('Controlled the computer')
    case 'agent':
      return target ? `${target} ${agentStatus(step)}` : agentStatus(step)
    case 'task':
      return target ? t('Background task: {task}', { task: target }) : t('Ran a background task')
    case 'skill':
      return target ? t('Used skill: {skill}', { skill: target }) : t('Used a skill')
    case 'plan':
      return target ? t('Updated plan: {target}', { target }) : t('Updated plan')
    case 'app': {
      // Has to come first, because the tool's name would otherwise make this "Used an app".
      if (isUserQuestion(step)) return t('Asked you a question')
      const tool = appNameOf(step)
      // The heading for connected apps wins over the raw names, so `GMAIL_SEND_EMAIL` appears as
      // "Gmail send email".
      return connectedAppHeading(step) ?? (tool ? t('Used an app: {tool}', { tool }) : t('Used an app'))
    }
    case 'image':
      return isFailedOrStopped(step) ? t('Couldn’t make this image') : t('Made an image')
    case 'video':
      return isFailedOrStopped(step) ? t('Couldn’t make this video') : t('Made a video')
    case 'look':
      return t('Looked at an image')
    case 'think':
      return t('Thought it through')
    case 'event':
      return eventSentence(target)
    case 'tool': {
      const tool = appToolOf(step)
      if (tool) return t('Used an app: {tool}', { tool })
      return step.label ? tMaybe(step.label) : t('Used a tool')
    }
  }
}

/**
 * Used for steps that have a target but no usable command. The summary is a finished sentence, a
 * literal command to insert, or missing. In the last case, the command is cut to the length of a
 * row.
 */
function ranSentence(command: string | undefined): string {
  if (!command) return t('Ran a command')
  const summary = summarizeCommandDisplay(command)
  if (summary && 'sentence' in summary) return summary.sentence
  return t('Ran {command}', { command: summary?.literal ?? truncateForRow(command) })
}

function agentStatus({ running, failed, stopped }: WorkStep): string {
  // A step that both failed and was stopped is reported as failed, unless it is still running.
  if (stopped && !failed) return t('Stopped')
  const status = running ? 'working' : failed ? 'failed' : 'done'
  // The key is built from the status, so each of the three values needs a message under this path.
  return turnWorkMessage(getLanguage(), `zarovezConversations.subagents.status.${status}`)
}

function eventSentence(event: string | undefined): string {
  if (event === 'context-compaction') return t('Made room in the conversation')
  if (event === 'model.rerouted') return t('Switched to another model')
  return t('Something changed in the conversation')
}

/** Whether the text of a failed step says so, as in "Couldn't edit a.ts". */
function isFailureInText(step: WorkStep): boolean {
  const { action } = step
  // Without a file, the sentence is "Edited a file" or "Created a file", which doesn't mention the
  // failure. The step then needs the extra label.
  if (action === 'edit' || action === 'write') return !!fileOf(step)
  if (action === 'fetch') return !!(targetOf(step) ?? browsedSite(step))
  return action === 'agent' || action === 'image' || action === 'video'
}

/** Returns "Failed" for a step whose text doesn't mention that it failed. */
export function failedStepLabel(step: WorkStep): string | undefined {
  const { failed, declined, action, tarnLabel } = step
  // Filters out steps that didn't fail, were declined or already mention the failure. Without
  // this, a row could read "Couldn't edit a.ts · Failed".
  if (!failed || declined || isFailedReadStep(step) || isFailureInText(step)) return undefined
  // The headings of browser tools don't say whether the tool failed, so they need the label.
  return tarnLabel && action !== 'browser' ? undefined : t('Failed')
}

export function stepRowParts(step: WorkStep): StepVerbAndObject {
  if (step.declined || step.message) return { verb: stepText(step) }
  if (step.tarnLabel) return rowParts(step.tarnLabel, browsedSite(step))
  if (isFailedReadStep(step)) {
    const target = readStepTarget(step) ?? ''
    const failed = failedReadRowParts(target, isMissingFile(step), getLanguage())
    // Without a file name, "Couldn't read file" goes into the verb as a whole, and the row has no
    // object.
    return failed.object ? rowParts(failed.heading, failed.object, true) : { verb: stepText(step) }
  }
  const command = step.command && commandRowParts(step.command, !!step.running, getLanguage())
  if (!command) return actionRowParts(step)
  return command.literal && step.description
    ? rowParts(command.heading, truncateForRow(step.description))
    : rowParts(command.heading, command.object, command.mono)
}

function rowParts(verb: string, object: string | undefined, mono = false): StepVerbAndObject {
  // Leaves out the keys that don't apply instead of setting them to undefined or false.
  return object ? { verb, object, ...(mono && { mono: true }) } : { verb }
}

/**
 * Splits the text into verb and object where the action allows it. All other steps end at the last
 * line, with their whole sentence as the verb.
 */
function actionRowParts(step: WorkStep): StepVerbAndObject {
  const { action } = step
  const target = targetOf(step)
  const file = fileOf(step)
  const folder = action === 'search' && listedFolder(step)
  if (file && action === 'read') return rowParts(verbOfStep(TOOL_ACTION_VERBS.read, step, true), file, true)
  if (file && (action === 'edit' || action === 'write'))
    return rowParts(verbOfStep(editVerb(step), step, true), file, true)
  // The description wins over the target and isn't monospaced, because it is prose and not a
  // command.
  if (action === 'run' && step.description)
    return rowParts(verbOfStep(TOOL_ACTION_VERBS.run, step, true), truncateForRow(step.description))
  if (target && action === 'run')
    return rowParts(verbOfStep(TOOL_ACTION_VERBS.run, step, true), truncateForRow(target), true)
  // Comes before the search row for the same step, which would say "Searched" for a folder that
  // was listed.
  if (folder) return rowParts(verbOfStep(TOOL_ACTION_VERBS.list, step, true), folder)
  if (target && action === 'search') return rowParts(verbOfStep(TOOL_ACTION_VERBS.search, step, true), target)
  if (target && action === 'web') return rowParts(t('Searched the web'), target)
  // Headings of connected apps and questions to the user are complete texts. They must not be
  // split into "Used" and a name, so they go on to `stepText`.
  const showsAppName = action === 'app' && !connectedAppHeading(step) && !isUserQuestion(step)
  const tool = showsAppName && appNameOf(step)
  if (tool) return rowParts(t({ en: 'Used', zh: '已使用' }), tool)
  return { verb: stepText(step) }
}

/** Returns the command of a step, and the text before it. Undefined if the step doesn't show its command literally. */
export function commandStepParts(step: WorkStep): { prefix: string; command: string } | undefined {
  if (step.action !== 'run' || step.declined || step.tarnLabel) return undefined
  // If the step has a command, its target is ignored. A command that is described as a read or a
  // search gives undefined.
  if (step.command) {
    const row = commandRowParts(step.command, !!step.running, getLanguage())
    return row?.literal ? { prefix: `${row.heading} `, command: row.object } : undefined
  }
  const target = targetOf(step)
  const summary = target ? summarizeCommandDisplay(target) : null
  // Covers a generic target such as "bash", which `targetOf` has removed, and a target with a
  // readable sentence, such as `git log`.
  if (!target || (summary && 'sentence' in summary)) return undefined
  // Inserts a NUL character in place of the command and splits there, which finds the text before
  // the command in any language. In English, this gives "Ran " and an empty suffix. If a
  // translation has no placeholder, there is no suffix, and "Ran a command " becomes the prefix.
  const [prefix, suffix] = t('Ran {command}', { command: '\0' }).split('\0')
  return {
    prefix: suffix === undefined || prefix === undefined ? `${t('Ran a command')} ` : prefix,
    command: summary?.literal ?? truncateForRow(target),
  }
}
