// The settings of a new chat, such as its model and folder. They are sent with the first message. If the chat can't be
// created, they return to the home page together with the text.
import { permissionModeRank, tarnRuntimeMode } from '../agentProviders'
import { entries, number, oneOf, optional, or, record, type ShapeValue, text } from '../shapes/shapes'

/** Stands for "no project" in addresses, and in the project id that the home screen stores with its draft. */
export const NO_PROJECT_ID = 'no-project'

export const newChatSettingsShape = record({
  harness: optional(text),
  model: optional(text),
  modelName: optional(text),
  modelSettings: optional(entries(text)),
  providerAccountId: optional(text),
  runtimeMode: optional(text),
  interactionMode: optional(text),
  workspaceMode: optional(text),
  worktreePath: optional(text),
  title: optional(text),
  /** The next three fields contain the times at which the model, the permissions and plan mode were last chosen. */
  modelAt: optional(number),
  accessAt: optional(number),
  planAt: optional(number),
})
export type NewChatSettings = ShapeValue<typeof newChatSettingsShape>

export const newChatProjectAndSettingsShape = record({
  projectId: or<string | null>(text, null),
  choice: or(newChatSettingsShape, {}),
  /**
   * Set while the phone deletes or archives the chat although its first message isn't confirmed yet. Stored, so that the
   * next start doesn't send this message again.
   */
  removal: optional(oneOf('delete', 'archive')),
})
export type NewChatProjectAndSettings = ShapeValue<typeof newChatProjectAndSettingsShape>

export const applyNewChatSettingsChange = (
  settings: NewChatSettings,
  change: NewChatSettings,
  now: number,
): NewChatSettings => ({
  ...settings,
  // An account belongs to one agent, so another agent can't use it.
  ...(change.harness !== undefined && { providerAccountId: undefined, modelAt: now }),
  ...(change.runtimeMode !== undefined && { accessAt: now }),
  ...(change.interactionMode !== undefined && { planAt: now }),
  ...change,
})

/** Converts the settings of a message back to those that the home page stores next to its draft. */
export function createDraftOptionsFromMessage({
  start,
  createdAt,
}: {
  start?: NewChatProjectAndSettings
  createdAt: number
}) {
  if (!start) return {}
  const { projectId, choice } = start
  const { interactionMode, workspaceMode, worktreePath } = choice
  const meaning = {
    // Only stored if true, so that a merged draft uses plan mode if either of the two drafts did.
    ...(interactionMode === 'plan' && { plan: true }),
    projectId: projectId ?? '',
    // The chat's git worktree: "new" to create one, or the path of an existing one.
    copy: workspaceMode === 'worktree' ? 'new' : worktreePath,
  }
  const next = { modelAt: createdAt, accessAt: createdAt, ...choice }
  return {
    meanings: { '.meaning': JSON.stringify(meaning), '.next': JSON.stringify({ [projectId ?? '']: next }) },
  }
}

/** How much an agent may do without asking, and when the user chose that. */
export type ChosenAccess = Pick<NewChatSettings, 'runtimeMode' | 'accessAt'>

/** Whether an access was chosen, and the user hasn't changed the default since. Otherwise, the default applies. */
export const isAccessCurrent = ({ runtimeMode, accessAt = 0 }: ChosenAccess, defaultAccess: ChosenAccess) =>
  runtimeMode !== undefined && accessAt >= (defaultAccess.accessAt ?? 0)

/**
 * Returns the access of a draft for a new chat after text of a chat or message was added to it. The agent gets no more
 * permissions than either text had, whichever was chosen last, and no more than the default.
 */
export function strictestAccess(
  addedTextAccess: ChosenAccess,
  draftAccess: ChosenAccess,
  defaultAccess: ChosenAccess,
): ChosenAccess {
  const added = addedTextAccess.runtimeMode === undefined ? defaultAccess : addedTextAccess
  const current = isAccessCurrent(draftAccess, defaultAccess) ? draftAccess : defaultAccess
  const strictest = [added, current, defaultAccess].reduce((one, other) =>
    permissionLevel(other) < permissionLevel(one) ? other : one,
  )
  return {
    runtimeMode: strictest.runtimeMode,
    accessAt: Math.max(current.accessAt ?? 0, added.accessAt ?? 0),
  }
}

const permissionLevel = ({ runtimeMode }: ChosenAccess) => permissionModeRank(tarnRuntimeMode(runtimeMode))
