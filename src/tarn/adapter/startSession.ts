// A new chat: where it works, what it runs with, and its first message. It can be asked for again after a lost
// link without the message arriving twice.

import { tarnRuntimeMode } from '../agentProviders'
import { delay, withTimeout } from '../clock'
import { copy } from '../copy'
import type { EmptyResponse } from '../link/checkedLink'
import {
  ChatArchivedError,
  ChatGoneError,
  deliveryStatus,
  ProjectGoneError,
  timeoutError,
} from '../link/failures'
import type { DesktopProject } from '../live/records'
import type { NewChatSettings } from '../models/newChatSettings'
import { isChatContainer } from '../projects/chatHome'
import { id, nullable, record, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { truncate } from '../tools/payloadValues'
import { branchesOf } from './branchLists'
import { createSettingChangeRequests, pickStricterSettings } from './chatRunSettings'
import type { Computer } from './computer'
import type { AgentRunSettings } from './desktopCommands'
import { expectSelectionAvailable } from './expectSelectionAvailable'
import { findEarlierAttempt } from './findEarlierAttempt'
import { gitStatusShape } from './gitStatus'
import { waitForStops } from './pendingStops'
import { createUserMessage, type SendMessageParams } from './sendMessage'
import { uploadAll } from './uploads'

export interface StartRequest extends Omit<SendMessageParams, 'dispatchMode'> {
  /** Empty or absent for a chat without a project. */
  projectId?: string
  threadId: string
  messageId: string
  /** What it is to run with by now: a copy of a large project, or a file, may take minutes. */
  chosenNow(): NewChatSettings
}

/** An older computer asks one agent after the other for its models, and one that hangs must not hold up the message. */
const MODELS_TIMEOUT_MS = 10_000

export async function startSession(
  computer: Computer,
  request: StartRequest,
  commandId: string,
): Promise<EmptyResponse> {
  const { live, phone, choices, models, runSettings } = computer
  const { threadId, messageId, text = '', retry, saidAt, chosenNow } = request
  const requestedAt = phone.clock.now()
  await live.whenShellReady()
  const projectId = request.projectId || (await computer.folders.chatHome())
  const project = live.projects.get(projectId)
  if (request.projectId && !project) throw new ProjectGoneError()
  const earlier = retry ? await findEarlierAttempt(computer, threadId, messageId, saidAt) : null
  if (earlier?.archivedAt && !earlier.hasMessage) throw new ChatArchivedError()
  // The phone has seen what isn't there any more.
  if (retry && !earlier && live.cached(threadId)) throw new ChatGoneError()

  if (choices.needsModelListForAccount(chosenNow()))
    await withTimeout(phone.clock, MODELS_TIMEOUT_MS, models.loadModels(), timeoutError).catch(() => null)
  const settingsNow = (): AgentRunSettings => {
    const { runtimeMode, interactionMode, ...pick } = chosenNow()
    const settings: AgentRunSettings = {
      modelSelection: choices.selectionFor(pick, project),
      // What another chat or a scheduled task may do is nothing that this one was given.
      runtimeMode: tarnRuntimeMode(runtimeMode),
      interactionMode: interactionMode === 'plan' ? 'plan' : 'default',
    }
    return pickStricterSettings(settings, earlier ?? {})
  }
  let title = earlier?.title
  if (!earlier) {
    await expectSelectionAvailable(computer, settingsNow().modelSelection, chosenNow())
    const workspace = await prepareWorkspace(computer, request, project)
    title = chosenNow().title || titleFrom(text)
    const chat = {
      type: 'thread.create',
      threadId,
      projectId,
      title,
      ...settingsNow(),
      ...workspace,
    } as const
    // Under its own id: a chat that was deleted since isn't made again.
    await computer.dispatch(chat, threadId, { once: true })
  }
  /** What was chosen when it left; null where an earlier attempt has brought it there. */
  let sentWith: AgentRunSettings | null = null
  if (!earlier?.hasMessage) {
    const files = await uploadAll(computer, threadId, request.attachments)
    const message = createUserMessage(messageId, text, files, request.appMention)
    await waitForStops(computer, { wantedAt: requestedAt, isDraftRestored: true })
    // It may have been found at the computer since it was made.
    const settingsOfTurn = () => runSettings.effectiveStartSettings(threadId, settingsNow())
    const settings = settingsOfTurn()
    // Should the user choose otherwise while it waits for the link, it is made anew.
    const isWanted = () => structuralEqual(settingsOfTurn(), settings) && request.isWanted?.() !== false
    const turn = { type: 'thread.turn.start', threadId, message, ...settings } as const
    sentWith = settingsNow()
    await computer.dispatch(turn, commandId, { once: true, isWanted })
  }

  // Of what was chosen after it left, the newest.
  const { title: newTitle, modelAt, accessAt, planAt } = chosenNow()
  const chosenAt = { modelSelection: modelAt, runtimeMode: accessAt, interactionMode: planAt }
  const now = settingsNow()
  const isChanged = (field: keyof AgentRunSettings) =>
    sentWith ? !structuralEqual(sentWith[field], now[field]) : chosenAt[field]
  const changedSettings = Object.fromEntries(
    Object.entries(now).filter(([field]) => isChanged(field as keyof AgentRunSettings)),
  )
  const updates = [
    newTitle &&
      newTitle !== title &&
      computer.dispatch({ type: 'thread.meta.update', threadId, title: newTitle }),
    runSettings.applyChanges(threadId, createSettingChangeRequests(computer, threadId, changedSettings)),
  ]
  await Promise.all(updates).catch(failure => {
    // The chat is there all the same, and shows what it runs with.
    if (deliveryStatus(failure) !== 'refused') throw failure
  })
  return {}
}

/** A large repository takes its time. */
const WORKTREE_TIMEOUT_MS = 300_000
const POLL_INTERVAL_MS = 2000

/** Without a path the agent would work in the project's own folder, which the user chose not to risk. */
const createdWorktree = record({ worktree: record({ path: id, branch: nullable(text) }) })

interface ChatWorkspace {
  branch: string | null
  worktreePath: string | null
}

async function prepareWorkspace(
  computer: Computer,
  { threadId, chosenNow, retry }: StartRequest,
  project: DesktopProject | undefined,
): Promise<ChatWorkspace> {
  const { worktreePath, workspaceMode } = chosenNow()
  if (worktreePath?.trim()) {
    const existing = await computer.cwd(project?.id ?? '', worktreePath.trim())
    return { branch: await currentBranch(computer, existing), worktreePath: existing }
  }
  if (workspaceMode !== 'worktree' || !project || isChatContainer(project, computer.folders.paths)) {
    return { branch: null, worktreePath: null }
  }
  const cwd = project.workspaceRoot
  const newBranch = `tarn/${threadId.slice(0, 8)}`
  if (retry) {
    // The earlier attempt may have come as far as its worktree, and git makes no second one of that name.
    const { branches } = await branchesOf(computer, cwd, { fresh: true })
    const earlierWorktree = branches.find(({ name }) => name === newBranch)?.worktreePath
    if (earlierWorktree) {
      await waitForCheckout(computer, earlierWorktree)
      return { branch: newBranch, worktreePath: earlierWorktree }
    }
  }
  const request = { cwd, ref: 'HEAD', path: null, newBranch }
  // Whoever asks again looks for what the earlier attempt left.
  const { worktree } = await computer.sendOnce('git.createDetachedWorktree', request, createdWorktree, null, {
    timeoutMs: WORKTREE_TIMEOUT_MS,
  })
  return { branch: worktree.branch || null, worktreePath: worktree.path }
}

/**
 * Git lists a copy from its first file on, and until its last one all that belongs there counts as deleted. Some projects
 * never look untouched: nobody waits for those longer than a copy may take.
 */
async function waitForCheckout(computer: Computer, cwd: string): Promise<void> {
  const { clock } = computer.phone
  for (
    const deadline = clock.now() + WORKTREE_TIMEOUT_MS;
    clock.now() < deadline;
    await delay(clock, POLL_INTERVAL_MS)
  ) {
    const { workingTree } = await computer.query('git.status', { cwd }, gitStatusShape)
    if (workingTree.files.every(({ insertions, deletions }) => insertions > 0 || deletions === 0)) return
  }
}

/** A chat that names no branch goes on on the one that is there. */
async function currentBranch(computer: Computer, cwd: string): Promise<string | null> {
  const status = await computer.query('git.status', { cwd }, gitStatusShape).catch(() => null)
  return status?.branch || null
}

const MAX_TITLE_LENGTH = 60

/** The first line of the message. */
export function titleFrom(messageText: string): string {
  const [line = ''] = messageText.trim().split('\n')
  return truncate(line.trim(), MAX_TITLE_LENGTH) || copy.newChatTitle
}
