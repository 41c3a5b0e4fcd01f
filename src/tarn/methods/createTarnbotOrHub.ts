// Creates a Tarnbot or a hub: a project with its own folder, and the agent that works in it. After a lost connection,
// the request can be repeated without creating a second project.

import { t } from '@/i18n'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import type { ComputerClient } from '../adapter/computerClient'
import { expectSelectionAvailable } from '../adapter/expectSelectionAvailable'
import { sendNextStep } from '../adapter/lostResponses'
import { withTimeout } from '../clock'
import { deliveryStatus, TarnRpcError, timeoutError } from '../link/requestErrors'
import { done, doneIf } from '../link/validatedRequests'
import { waitUntil } from '../listeners'
import type { ModelPick } from '../models/modelSelectionResolver'
import { duplicateProjectId } from '../projects/chatHomeProject'
import { optional, record, text } from '../shapes/shapes'
import { createHubInput, createTarnbotInput, selectionFrom } from '../tarnbots/agentConfigRequestInputs'
import { fetchAgentSummary } from '../tarnbots/agentSummaryCache'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'

export interface NewAgentRequest extends ModelPick {
  /** Creates a Tarnbot if omitted. */
  kind?: 'hub'
  name: string
  instructions?: string
  /** Key of the Tarnbot's avatar. Callers may pass `mascot` instead. */
  face?: string
  mascot?: string
  /** A key of `TARNBOT_TONES`. If empty or null, the avatar keeps its own color. */
  color?: string | null
}

const PROJECT_LISTED_TIMEOUT_MS = 3000

/**
 * Creates a Tarnbot or a hub. In both cases, `tarnbotId` is the id of its project. The same request id always creates
 * the same agent.
 */
export async function create(
  computer: ComputerClient,
  { kind, instructions = '', face, mascot = '', color, ...request }: NewAgentRequest,
  requestId: string,
): Promise<{ tarnbotId: string }> {
  const { live, phone } = computer
  const name = request.name.trim()
  const projectId = requestId
  // The default model is the one of the latest chat.
  await live.whenShellReady()
  const modelSelection = selectionFrom(computer, request)
  await expectSelectionAvailable(computer, modelSelection, request)
  const agent = {
    ...{ projectId, requestId, name, modelSelection },
    instructions: removeInvisibleCharacters(instructions),
    locale: locale(),
  }
  // Validate the configuration first, because a failure after this point would leave an unused project behind.
  const config =
    kind === 'hub'
      ? createHubInput(agent)
      : createTarnbotInput({ ...agent, face: face ?? mascot, color: color || null })

  const isRetry = live.projects.has(projectId)
  if (!isRetry) await createProject(computer, name, projectId)
  const checkOutcome = async () => doneIf((await fetchAgentSummary(computer, projectId))?.configured === true)
  try {
    // The first attempt may have worked even though its response was lost.
    if (!isRetry || !(await checkOutcome()))
      await sendNextStep(options =>
        computer.sendIfUnchanged('projectAgent.configure', config, done, checkOutcome, null, options),
      )
  } catch (failure) {
    if (deliveryStatus(failure) === 'refused') {
      const removal = { requestId: phone.newId(), projectId, confirmName: name, requireEmpty: true }
      await computer.sendIfUnchanged('projectAgent.delete', removal, done, null, null).catch(() => {})
    }
    throw failure
  }
  stateOf(computer).agents.invalidateCache()
  return { tarnbotId: projectId }
}

const configResponse = record({ groupsWorkspaceRoot: optional(text) })

async function createProject(computer: ComputerClient, title: string, projectId: string): Promise<void> {
  const { live, phone } = computer
  const { groupsWorkspaceRoot } = await computer.query('server.getConfig', {}, configResponse)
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
    // This error only means that an earlier attempt has already created the project.
    if (duplicateProjectId(String(failure.message)) === projectId) return
    if (deliveryStatus(failure) === 'refused')
      stateOf(computer).refusedFolders.add(normalizeRootKey(workspaceRoot))
    throw failure
  })
  const whenListed = waitUntil(
    listener => live.onShell(listener),
    () => live.projects.has(projectId),
  )
  // Continue even if the project isn't listed yet, because the computer may already know it.
  await withTimeout(phone.clock, PROJECT_LISTED_TIMEOUT_MS, whenListed, timeoutError).catch(() => {})
}

// ---- The folder

const MAX_FOLDER_NUMBER = 99

export function uniqueGroupWorkspaceRoot(
  computer: ComputerClient,
  groupsRoot: string,
  name: string,
  projectId: string,
): string {
  const unavailableFolders = new Set(stateOf(computer).refusedFolders)
  for (const { workspaceRoot } of computer.live.projects.values())
    unavailableFolders.add(normalizeRootKey(workspaceRoot))
  const slug = slugifyGroupTitle(name)
  for (let number = 1; number <= MAX_FOLDER_NUMBER; number++) {
    const root = joinWorkspacePath(groupsRoot, number === 1 ? slug : `${slug}-${number}`)
    if (!unavailableFolders.has(normalizeRootKey(root))) return root
  }
  return joinWorkspacePath(groupsRoot, `${slug}-${projectId.slice(0, 8)}`)
}

/**
 * Returns a key for comparing folders. It ignores case, because two folders that differ only in case are the same
 * folder on some computers.
 */
export function normalizeRootKey(workspaceRoot: string): string {
  return workspaceRoot.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()
}

const MAX_SLUG_CHARS = 72

export function slugifyGroupTitle(name: string): string {
  const slug = name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, MAX_SLUG_CHARS)
    .replace(/-$/, '')
  return slug || 'group'
}

export function joinWorkspacePath(root: string, folder: string): string {
  const separator = root.includes('\\') && !root.includes('/') ? '\\' : '/'
  return [root.replace(/[\\/]+$/, ''), folder].filter(Boolean).join(separator)
}

/** The phone's own language, regardless of the app's language. */
function locale(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().locale.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en'
  } catch {
    return 'en'
  }
}
