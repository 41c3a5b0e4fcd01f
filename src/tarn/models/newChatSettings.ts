// The settings of a new chat, such as its model and folder. They are sent with the first message. If the chat can't be
// created, they return to the home page together with the text.
import { tarnRuntimeMode } from '../agentProviders'
import { entries, number, optional, or, record, type ShapeValue, text } from '../shapes/shapes'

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

/**
 * From the fewest permissions to the most. `undefined` stands for the default of new chats, which is never more than
 * full access.
 */
const RUNTIME_MODES_BY_PERMISSIONS = ['approval-required', 'auto', undefined, 'full-access']
const permissionLevel = ({ runtimeMode }: NewChatSettings) =>
  RUNTIME_MODES_BY_PERMISSIONS.indexOf(runtimeMode && tarnRuntimeMode(runtimeMode))

/**
 * Merges the settings of two drafts. The merged message gets no more permissions than were chosen for either of them,
 * whichever was chosen last. If nothing was chosen for one of them, it can get more than the default.
 */
export function mergeNewChatSettings(
  returnedMessageSettings: NewChatSettings,
  currentDraftSettings: NewChatSettings,
): NewChatSettings {
  const { runtimeMode } =
    permissionLevel(currentDraftSettings) < permissionLevel(returnedMessageSettings)
      ? currentDraftSettings
      : returnedMessageSettings
  return {
    ...returnedMessageSettings,
    runtimeMode,
    accessAt: Math.max(currentDraftSettings.accessAt ?? 0, returnedMessageSettings.accessAt ?? 0),
  }
}

/** Returns the settings with no more permissions than `limit`. All other settings stay. */
export function restrictAccess(
  settings: NewChatSettings,
  limit: string | undefined,
  now: number,
): NewChatSettings {
  const runtimeMode = limit && tarnRuntimeMode(limit)
  if (runtimeMode === 'approval-required') return { ...settings, runtimeMode, accessAt: now }
  // "auto" replaces only full access, and keeps its time. Otherwise, it could replace a default with fewer permissions.
  return runtimeMode === 'auto' && settings.runtimeMode === 'full-access'
    ? { ...settings, runtimeMode }
    : settings
}
