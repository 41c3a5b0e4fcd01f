// Starts a new chat: prepares its folder, creates it, and sends the first message. After a lost connection, all of this
// can be repeated without sending the message twice.

import { tarnRuntimeMode } from '../agentProviders'
import { delay, withTimeout } from '../clock'
import {
  ChatArchivedError,
  ChatGoneError,
  deliveryStatus,
  ProjectGoneError,
  timeoutError,
  WorktreeGoneError,
} from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'
import type { DesktopProject } from '../live/projectAndThreadRecords'
import type { NewChatSettings } from '../models/newChatSettings'
import { isChatContainer } from '../projects/chatHomeProject'
import { id, nullable, record, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { truncate } from '../tools/payloadValues'
import { copy } from '../words/userFacingCopy'
import { uploadAll } from './attachmentUploads'
import { branchesOf } from './branchLists'
import { createRunSettingChangeRequests, pickStricterSettings } from './chatRunSettings'
import type { ComputerClient } from './computerClient'
import type { AgentRunSettings } from './desktopCommands'
import { expectSelectionAvailable } from './expectSelectionAvailable'
import { findEarlierAttempt } from './findEarlierAttempt'
import { folderExists } from './folderExists'
import { gitStatusShape } from './gitStatus'
import { waitForStops } from './pendingStops'
import { createUserMessage, type SendMessageParams } from './sendMessage'

export interface StartRequest extends Omit<SendMessageParams, 'dispatchMode'> {
  /** Empty or absent for a chat without a project. */
  projectId?: string
  threadId: string
  messageId: string
  /**
   * Returns the settings as they are now. The user can still change them while a worktree is created or a file is
   * uploaded, which may take minutes.
   */
  chosenNow(): NewChatSettings
}

/**
 * Maximum time for loading the models. On older computers, a single agent that hangs would otherwise delay the message.
 */
const MODELS_TIMEOUT_MS = 10_000

export async function startSession(
  computer: ComputerClient,
  request: StartRequest,
  commandId: string,
): Promise<EmptyResponse> {
  const { live, phone, choices, models, runSettings } = computer
  const { threadId, messageId, text = '', retry, saidAt: sentAt, chosenNow } = request
  const requestedAt = phone.clock.now()
  await live.whenShellReady()
  const projectId = request.projectId || (await computer.folders.chatHome())
  const project = live.projects.get(projectId)
  if (request.projectId && !project) throw new ProjectGoneError()
  const earlier = retry ? await findEarlierAttempt(computer, threadId, messageId, sentAt) : null
  if (earlier?.archivedAt && !earlier.hasMessage) throw new ChatArchivedError()
  // The phone has a copy of this chat or has listed it, but the computer doesn't have the chat any more. So it was
  // deleted.
  if (retry && !earlier && (live.cached(threadId) || live.hasDisappeared(threadId))) throw new ChatGoneError()

  if (choices.needsModelListsToResolve(chosenNow()))
    await withTimeout(phone.clock, MODELS_TIMEOUT_MS, models.loadModels(), timeoutError).catch(() => null)
  const settingsNow = (): AgentRunSettings => {
    const { runtimeMode, interactionMode, ...pick } = chosenNow()
    const settings: AgentRunSettings = {
      modelSelection: choices.selectionFor(pick, project),
      // Only use the access that the user has granted to this chat, never that of another chat or a scheduled task.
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
    // The command has the same id as the chat. So if the chat was deleted since, the computer doesn't create it again.
    await computer.dispatch(chat, threadId, { once: true })
  }
  /** The settings that the message was sent with. Null if an earlier attempt has sent it. */
  let sentSettings: AgentRunSettings | null = null
  if (!earlier?.hasMessage) {
    const files = await uploadAll(computer, threadId, request.attachments)
    const message = createUserMessage(messageId, text, files, request.appMention)
    const isNotStopped = await waitForStops(computer, { requestedAt, isDraftRestored: true })
    // The user may have changed the chat's settings on the computer since it was created.
    const settingsOfTurn = () => runSettings.settingsForFirstMessage(threadId, settingsNow())
    const settings = settingsOfTurn()
    // If the user changes a setting while the message waits for the link, don't send the message. The next attempt uses
    // the new settings.
    const isWanted = () =>
      isNotStopped() && structuralEqual(settingsOfTurn(), settings) && request.isWanted?.() !== false
    const turn = { type: 'thread.turn.start', threadId, message, ...settings } as const
    sentSettings = settingsNow()
    await computer.dispatch(turn, commandId, { once: true, isWanted })
  }

  // Apply what the user has changed since the message was sent. If an earlier attempt has sent it, its settings aren't
  // known. Then apply everything that the user has chosen for this chat, but never a less strict access or plan mode
  // than the computer has.
  const { title: newTitle, modelAt, accessAt, planAt } = chosenNow()
  const chosenAt = { modelSelection: modelAt, runtimeMode: accessAt, interactionMode: planAt }
  const latestSettings = settingsNow()
  const isChanged = (field: keyof AgentRunSettings) =>
    sentSettings ? !structuralEqual(sentSettings[field], latestSettings[field]) : chosenAt[field]
  const changedSettings = Object.fromEntries(
    Object.entries(latestSettings).filter(([field]) => isChanged(field as keyof AgentRunSettings)),
  )
  const updates = [
    newTitle &&
      newTitle !== title &&
      computer.dispatch({ type: 'thread.meta.update', threadId, title: newTitle }),
    runSettings.applyChanges(threadId, createRunSettingChangeRequests(computer, threadId, changedSettings)),
  ]
  await Promise.all(updates).catch(failure => {
    // Ignore changes that the computer refuses. The chat exists in any case, and shows its actual settings.
    if (deliveryStatus(failure) !== 'refused') throw failure
  })
  return {}
}

/** Checking out a large repository may take minutes. */
const WORKTREE_TIMEOUT_MS = 300_000
const POLL_INTERVAL_MS = 2000

/** The path is required. Without it, the agent would work in the project's own folder. */
const createdWorktree = record({ worktree: record({ path: id, branch: nullable(text) }) })

interface ChatWorkspace {
  branch: string | null
  worktreePath: string | null
}

async function prepareWorkspace(
  computer: ComputerClient,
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
    // The earlier attempt may have already created the worktree. Git can't create a second one with the same name.
    const { branches } = await branchesOf(computer, cwd, { fresh: true })
    const earlierWorktree = branches.find(({ name }) => name === newBranch)?.worktreePath
    if (earlierWorktree) {
      await waitForCheckout(computer, earlierWorktree)
      return { branch: newBranch, worktreePath: earlierWorktree }
    }
  }
  const request = { cwd, ref: 'HEAD', path: null, newBranch }
  // No check of the outcome here: the next attempt looks for the worktree itself.
  const { worktree } = await computer.sendOnce('git.createDetachedWorktree', request, createdWorktree, null, {
    timeoutMs: WORKTREE_TIMEOUT_MS,
  })
  return { branch: worktree.branch || null, worktreePath: worktree.path }
}

/**
 * Waits until git has checked out all files. Until then, git reports the missing ones as deleted. Some projects always
 * have deleted files, so don't wait forever.
 */
async function waitForCheckout(computer: ComputerClient, cwd: string): Promise<void> {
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

/**
 * Returns null if the branch can't be read. The chat then uses whatever branch is checked out. Throws if the worktree
 * was deleted, because `computer.cwd` accepts the worktree of any other chat without a check.
 */
async function currentBranch(computer: ComputerClient, worktreePath: string): Promise<string | null> {
  try {
    return (await computer.query('git.status', { cwd: worktreePath }, gitStatusShape)).branch || null
  } catch (failure) {
    if (deliveryStatus(failure) === 'refused' && !(await folderExists(computer, worktreePath)))
      throw new WorktreeGoneError()
    return null
  }
}

const MAX_TITLE_LENGTH = 60

/** Returns the first line of the message, shortened if necessary. */
export function titleFrom(messageText: string): string {
  const [line = ''] = messageText.trim().split('\n')
  return truncate(line.trim(), MAX_TITLE_LENGTH) || copy.newChatTitle
}
