// Makes a Tarnbot or a hub: a project in a folder of its own, and the agent that is set up in it. It can be asked for
// again after a lost link without a second project.

import { t } from '@/i18n'
import { onlyVisible } from '@/i18n/visibleText'
import type { Computer } from '../adapter/computer'
import { expectOffered } from '../adapter/expectOffered'
import { nextStep } from '../adapter/untilKnown'
import { inTime } from '../clock'
import { done, doneIf } from '../link/ask'
import { deliveryAfter, TarnRpcError, tooLate } from '../link/failures'
import { until } from '../listeners'
import type { ModelPick } from '../models/modelChoices'
import { duplicateProjectId } from '../projects/chatHome'
import { optional, record, text } from '../shapes/shapes'
import { agentNow } from '../tarnbots/agentList'
import { createHubInput, createTarnbotInput, selectionFrom } from '../tarnbots/configuration'
import { stateOf } from '../tarnbots/moduleState'

export interface NewAgentRequest extends ModelPick {
  /** A Tarnbot when left out. */
  kind?: 'hub'
  name: string
  instructions?: string
  /** The key of its face, as `mascot`. */
  face?: string
  mascot?: string
  /** A key of `TARNBOT_TONES`; empty and null leave the face in its own tone. */
  color?: string | null
}

const PROJECT_MS = 3000

/** Resolves to the new project's id, for a hub too. The same request id makes the same one. */
export async function create(
  computer: Computer,
  { kind, instructions = '', face, mascot = '', color, ...request }: NewAgentRequest,
  requestId: string,
): Promise<{ tarnbotId: string }> {
  const { live, phone } = computer
  const name = request.name.trim()
  const projectId = requestId
  const modelSelection = selectionFrom(computer, request)
  await expectOffered(computer, modelSelection, request)
  const agent = {
    ...{ projectId, requestId, name, modelSelection },
    instructions: onlyVisible(instructions),
    locale: locale(),
  }
  // What can't be set up must not leave a project behind.
  const setUp =
    kind === 'hub'
      ? createHubInput(agent)
      : createTarnbotInput({ ...agent, face: face ?? mascot, color: color || null })

  await live.whenShellReady()
  const isSecondTry = live.projects.has(projectId)
  if (!isSecondTry) await makeProject(computer, name, projectId)
  const look = async () => doneIf((await agentNow(computer, projectId))?.configured === true)
  try {
    // The answer to the first try may have been lost.
    if (!isSecondTry || !(await look()))
      await nextStep(options => computer.replace('projectAgent.configure', setUp, done, look, null, options))
  } catch (failure) {
    if (deliveryAfter(failure) === 'refused') {
      const removal = { requestId: phone.newId(), projectId, confirmName: name, requireEmpty: true }
      await computer.replace('projectAgent.delete', removal, done, null, null).catch(() => {})
    }
    throw failure
  }
  stateOf(computer).agents.changed()
  return { tarnbotId: projectId }
}

const desktopConfig = record({ groupsWorkspaceRoot: optional(text) })

async function makeProject(computer: Computer, title: string, projectId: string): Promise<void> {
  const { live, phone } = computer
  const { groupsWorkspaceRoot } = await computer.ask('server.getConfig', {}, desktopConfig)
  if (!groupsWorkspaceRoot)
    throw new TarnRpcError(t('Tarn has not loaded its workspace yet. Try again in a moment.'))
  const workspaceRoot = uniqueGroupWorkspaceRoot(computer, groupsWorkspaceRoot, title, projectId)
  const project = {
    projectId,
    kind: 'group',
    title,
    workspaceRoot,
    createWorkspaceRootIfMissing: true,
  } as const
  await computer.dispatch({ type: 'project.create', ...project }).catch(failure => {
    // An earlier try has made it.
    if (duplicateProjectId(String(failure.message)) === projectId) return
    if (deliveryAfter(failure) === 'refused')
      stateOf(computer).refusedRoots.add(normalizeRootKey(workspaceRoot))
    throw failure
  })
  const told = until(
    look => live.onShell(look),
    () => live.projects.has(projectId),
  )
  // It goes on without the project too: the computer may know it before it tells.
  await inTime(phone.clock, PROJECT_MS, told, tooLate).catch(() => {})
}

// ---- The folder

const MOST_NUMBERED = 99

export function uniqueGroupWorkspaceRoot(
  computer: Computer,
  groupsRoot: string,
  name: string,
  projectId: string,
): string {
  const taken = new Set(stateOf(computer).refusedRoots)
  for (const { workspaceRoot } of computer.live.projects.values()) taken.add(normalizeRootKey(workspaceRoot))
  const slug = slugifyGroupTitle(name)
  for (let number = 1; number <= MOST_NUMBERED; number++) {
    const root = joinWorkspacePath(groupsRoot, number === 1 ? slug : `${slug}-${number}`)
    if (!taken.has(normalizeRootKey(root))) return root
  }
  return joinWorkspacePath(groupsRoot, `${slug}-${projectId.slice(0, 8)}`)
}

/** Computers that don't tell capitals apart would give two projects one folder. */
export function normalizeRootKey(folder: string): string {
  return folder.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()
}

const LONGEST_SLUG = 72

export function slugifyGroupTitle(name: string): string {
  const slug = name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, LONGEST_SLUG)
    .replace(/-$/, '')
  return slug || 'group'
}

export function joinWorkspacePath(root: string, folder: string): string {
  const separator = root.includes('\\') && !root.includes('/') ? '\\' : '/'
  return [root.replace(/[\\/]+$/, ''), folder].filter(Boolean).join(separator)
}

/** The phone's own language, whatever the app speaks. */
function locale(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().locale.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en'
  } catch {
    return 'en'
  }
}
