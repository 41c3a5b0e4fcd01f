// A new chat: where it works, what it runs with, and its first message. It can be asked for again after a lost
// link without the message arriving twice.

import { tarnRuntimeMode } from '../agentProviders'
import { inTime } from '../clock'
import { copy } from '../copy'
import { ProjectGone, tooLate } from '../link/failures'
import type { DesktopProject } from '../live/records'
import type { ModelPick } from '../models/modelChoices'
import { isChatContainer } from '../projects/chatHome'
import { id, nullable, record, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { clip } from '../tools/payload'
import { branchesOf } from './branchLists'
import type { Computer } from './computer'
import type { RunSettings } from './desktopCommands'
import { expectOffered } from './expectOffered'
import { gitStatus } from './gitStatus'
import { lessOf } from './runsWith'
import { earlierAttempt, type OutgoingText, userMessage } from './sending'
import { afterStops } from './stops'
import { uploadAll } from './uploads'

export interface StartRequest extends Omit<OutgoingText, 'dispatchMode'>, ModelPick {
  /** Empty or absent for a chat without a project. */
  projectId?: string | null
  /** The phone's own word for the mode. */
  runtimeMode?: string
  interactionMode?: string
  threadId?: string
  /** An existing worktree to work in. */
  worktreePath?: string
  /** "worktree" asks for a new one. */
  workspaceMode?: string
  /** What was chosen for it since: a copy of a large project, or a file, may take minutes. */
  chosenNow?: () => ChosenForStart
}

export interface ChosenForStart extends ModelPick, Pick<StartRequest, 'runtimeMode' | 'interactionMode'> {
  title?: string
}

export interface StartedSession {
  sessionId: string
  projectId: string
}

/** An older computer asks one agent after the other for its models, and one that hangs must not hold up the message. */
const ACCOUNT_WAIT_MS = 10_000

export async function startSession(
  computer: Computer,
  request: StartRequest,
  commandId: string,
): Promise<StartedSession> {
  const wantedAt = computer.phone.clock.now()
  await computer.live.whenShellReady()
  const projectId = request.projectId || (await computer.places.chatHome())
  const project = computer.live.projects.get(projectId)
  if (request.projectId && !project) throw new ProjectGone()

  // What waits in the outbox is looked for before it goes again.
  const once = request.messageId !== undefined
  const threadId = request.threadId || computer.phone.newId()
  const messageId = request.messageId || computer.phone.newId()
  const earlier = request.retry ? await earlierAttempt(computer, threadId, messageId) : null
  const started = { sessionId: threadId, projectId: earlier?.projectId ?? projectId }
  if (earlier?.hasMessage) return started

  const text = request.text ?? ''
  const { choices, models, phone } = computer
  if (choices.isAccountOpen(request))
    await inTime(phone.clock, ACCOUNT_WAIT_MS, models.loadModels(), tooLate).catch(() => null)
  const settingsNow = (): RunSettings => {
    const chosen = { ...request, ...request.chosenNow?.() }
    return {
      modelSelection: choices.selectionFor(chosen, project),
      // What another chat or a scheduled task may do is nothing that this one was given.
      runtimeMode: tarnRuntimeMode(chosen.runtimeMode),
      interactionMode: chosen.interactionMode === 'plan' ? 'plan' : 'default',
    }
  }
  if (!earlier) {
    await expectOffered(computer, settingsNow().modelSelection, request)
    const place = await workPlace(computer, request, project, threadId)
    const title = request.chosenNow?.().title || titleFrom(text)
    const chat = { type: 'thread.create', threadId, projectId, title, ...settingsNow(), ...place } as const
    await computer.dispatch(chat, undefined, { once })
  }
  const files = await uploadAll(computer, threadId, request.attachments)
  const message = userMessage(messageId, text, files, request.appMention)
  await afterStops(computer, threadId, wantedAt)
  // It may have been found at the computer since it was made.
  const settingsOfTurn = () => computer.runsWith.overStart(threadId, lessOf(settingsNow(), earlier ?? {}))
  const settings = settingsOfTurn()
  // Should the user choose otherwise while it waits for the link, it is made anew.
  const isWanted = () => structuralEqual(settingsOfTurn(), settings)
  const turn = { type: 'thread.turn.start', threadId, message, ...settings } as const
  await computer.dispatch(turn, commandId, { once, isWanted })
  return started
}

/** A large repository takes its time. */
const COPY_MS = 300_000

/** Without a path the agent would work in the project's own folder, which the user chose not to risk. */
const madeWorktree = record({ worktree: record({ path: id, branch: nullable(text) }) })

interface WorkPlace {
  branch: string | null
  worktreePath: string | null
}

async function workPlace(
  computer: Computer,
  { worktreePath, workspaceMode, retry }: StartRequest,
  project: DesktopProject | undefined,
  threadId: string,
): Promise<WorkPlace> {
  if (worktreePath?.trim()) {
    const existing = await computer.cwd(project?.id ?? '', worktreePath.trim())
    return { branch: await branchAt(computer, existing), worktreePath: existing }
  }
  if (workspaceMode !== 'worktree' || !project || isChatContainer(project, computer.places.paths)) {
    return { branch: null, worktreePath: null }
  }
  const cwd = project.workspaceRoot
  const newBranch = `tarn/${threadId.slice(0, 8)}`
  if (retry) {
    // The earlier attempt may have come as far as its worktree, and git makes no second one of that name.
    const { branches } = await branchesOf(computer, cwd, { fresh: true })
    const left = branches.find(({ name }) => name === newBranch)?.worktreePath
    if (left) return { branch: newBranch, worktreePath: left }
  }
  const request = { cwd, ref: 'HEAD', path: null, newBranch }
  // Whoever asks again looks for what the earlier attempt left.
  const { worktree } = await computer.set('git.createDetachedWorktree', request, madeWorktree, null, {
    timeoutMs: COPY_MS,
  })
  return { branch: worktree.branch || null, worktreePath: worktree.path }
}

/** A chat that names no branch goes on on the one that is there. */
async function branchAt(computer: Computer, cwd: string): Promise<string | null> {
  const status = await computer.ask('git.status', { cwd }, gitStatus).catch(() => null)
  return status?.branch || null
}

const TITLE_LENGTH = 60

/** The first line of the message. */
export function titleFrom(text: string): string {
  const [line = ''] = text.trim().split('\n')
  return clip(line.trim(), TITLE_LENGTH) || copy.newChatTitle
}
