// A new chat: where it works, what it runs with, and its first message. It can be asked for again after a lost
// link without the message arriving twice.

import { tarnRuntimeMode } from '../agentProviders'
import { inTime, pause } from '../clock'
import { copy } from '../copy'
import type { Done } from '../link/ask'
import { ChatArchived, ChatGone, deliveryAfter, ProjectGone, tooLate } from '../link/failures'
import type { DesktopProject } from '../live/records'
import type { StartChoice } from '../models/startChoice'
import { isChatContainer } from '../projects/chatHome'
import { id, nullable, record, text } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { clip } from '../tools/payload'
import { earlierAttempt } from './arrived'
import { branchesOf } from './branchLists'
import type { Computer } from './computer'
import type { RunSettings } from './desktopCommands'
import { expectOffered } from './expectOffered'
import { gitStatus } from './gitStatus'
import { lessOf, stepsTo } from './runsWith'
import { type OutgoingText, userMessage } from './sending'
import { afterStops } from './stops'
import { uploadAll } from './uploads'

export interface StartRequest extends Omit<OutgoingText, 'dispatchMode'> {
  /** Empty or absent for a chat without a project. */
  projectId?: string
  threadId: string
  messageId: string
  /** What it is to run with by now: a copy of a large project, or a file, may take minutes. */
  chosenNow(): StartChoice
}

/** An older computer asks one agent after the other for its models, and one that hangs must not hold up the message. */
const ACCOUNT_WAIT_MS = 10_000

export async function startSession(
  computer: Computer,
  request: StartRequest,
  commandId: string,
): Promise<Done> {
  const { live, phone, choices, models, runsWith } = computer
  const { threadId, messageId, text = '', retry, saidAt, chosenNow } = request
  const wantedAt = phone.clock.now()
  await live.whenShellReady()
  const projectId = request.projectId || (await computer.places.chatHome())
  const project = live.projects.get(projectId)
  if (request.projectId && !project) throw new ProjectGone()
  const earlier = retry ? await earlierAttempt(computer, threadId, messageId, saidAt) : null
  if (earlier?.archivedAt && !earlier.hasMessage) throw new ChatArchived()
  // The phone has seen what isn't there any more.
  if (retry && !earlier && live.cached(threadId)) throw new ChatGone()

  if (choices.isAccountOpen(chosenNow()))
    await inTime(phone.clock, ACCOUNT_WAIT_MS, models.loadModels(), tooLate).catch(() => null)
  const settingsNow = (): RunSettings => {
    const { runtimeMode, interactionMode, ...pick } = chosenNow()
    const settings: RunSettings = {
      modelSelection: choices.selectionFor(pick, project),
      // What another chat or a scheduled task may do is nothing that this one was given.
      runtimeMode: tarnRuntimeMode(runtimeMode),
      interactionMode: interactionMode === 'plan' ? 'plan' : 'default',
    }
    return lessOf(settings, earlier ?? {})
  }
  let title = earlier?.title
  if (!earlier) {
    await expectOffered(computer, settingsNow().modelSelection, chosenNow())
    const place = await workPlace(computer, request, project)
    title = chosenNow().title || titleFrom(text)
    const chat = { type: 'thread.create', threadId, projectId, title, ...settingsNow(), ...place } as const
    // Under its own id: a chat that was deleted since isn't made again.
    await computer.dispatch(chat, threadId, { once: true })
  }
  /** What was chosen when it left; null where an earlier attempt has brought it there. */
  let sentWith: RunSettings | null = null
  if (!earlier?.hasMessage) {
    const files = await uploadAll(computer, threadId, request.attachments)
    const message = userMessage(messageId, text, files, request.appMention)
    await afterStops(computer, { wantedAt, isDraftRestored: true })
    // It may have been found at the computer since it was made.
    const settingsOfTurn = () => runsWith.overStart(threadId, settingsNow())
    const settings = settingsOfTurn()
    // Should the user choose otherwise while it waits for the link, it is made anew.
    const isWanted = () => structuralEqual(settingsOfTurn(), settings) && request.isWanted?.() !== false
    const turn = { type: 'thread.turn.start', threadId, message, ...settings } as const
    sentWith = settingsNow()
    await computer.dispatch(turn, commandId, { once: true, isWanted })
  }

  // Of what was chosen after it left, the newest.
  const { title: called, modelAt, accessAt, planAt } = chosenNow()
  const chosenAt = { modelSelection: modelAt, runtimeMode: accessAt, interactionMode: planAt }
  const now = settingsNow()
  const isNews = (field: keyof RunSettings) =>
    sentWith ? !structuralEqual(sentWith[field], now[field]) : chosenAt[field]
  const news = Object.fromEntries(Object.entries(now).filter(([field]) => isNews(field as keyof RunSettings)))
  const steps = [
    called && called !== title && computer.dispatch({ type: 'thread.meta.update', threadId, title: called }),
    runsWith.choose(threadId, stepsTo(computer, threadId, news)),
  ]
  await Promise.all(steps).catch(failure => {
    // The chat is there all the same, and shows what it runs with.
    if (deliveryAfter(failure) !== 'refused') throw failure
  })
  return {}
}

/** A large repository takes its time. */
const COPY_MS = 300_000
const LOOK_AGAIN_MS = 2000

/** Without a path the agent would work in the project's own folder, which the user chose not to risk. */
const madeWorktree = record({ worktree: record({ path: id, branch: nullable(text) }) })

interface WorkPlace {
  branch: string | null
  worktreePath: string | null
}

async function workPlace(
  computer: Computer,
  { threadId, chosenNow, retry }: StartRequest,
  project: DesktopProject | undefined,
): Promise<WorkPlace> {
  const { worktreePath, workspaceMode } = chosenNow()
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
    if (left) {
      await untilWhole(computer, left)
      return { branch: newBranch, worktreePath: left }
    }
  }
  const request = { cwd, ref: 'HEAD', path: null, newBranch }
  // Whoever asks again looks for what the earlier attempt left.
  const { worktree } = await computer.set('git.createDetachedWorktree', request, madeWorktree, null, {
    timeoutMs: COPY_MS,
  })
  return { branch: worktree.branch || null, worktreePath: worktree.path }
}

/**
 * Git lists a copy from its first file on, and until its last one all that belongs there counts as deleted. Some projects
 * never look untouched: nobody waits for those longer than a copy may take.
 */
async function untilWhole(computer: Computer, cwd: string): Promise<void> {
  const { clock } = computer.phone
  for (const until = clock.now() + COPY_MS; clock.now() < until; await pause(clock, LOOK_AGAIN_MS)) {
    const { workingTree } = await computer.ask('git.status', { cwd }, gitStatus)
    if (workingTree.files.every(({ insertions, deletions }) => insertions > 0 || deletions === 0)) return
  }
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
