// What a new chat is to run with, and where. Its first message takes it along, with all that is chosen for the chat until
// it has begun. Where it doesn't begin, the home has it again with the words.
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
  /** When its model, what it may do, and whether it plans first were chosen anew. */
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
  choice: NewChatSettings,
  change: NewChatSettings,
  now: number,
): NewChatSettings => ({
  ...choice,
  // Another agent can't run with the account of the one before it.
  ...(change.harness !== undefined && { providerAccountId: undefined, modelAt: now }),
  ...(change.runtimeMode !== undefined && { accessAt: now }),
  ...(change.interactionMode !== undefined && { planAt: now }),
  ...change,
})

/** What the home kept beside the words when they were sent from there. */
export function draftOptionsFromMessage({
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
    // Where words come together, those that are to be planned first decide.
    ...(interactionMode === 'plan' && { plan: true }),
    projectId: projectId ?? '',
    copy: workspaceMode === 'worktree' ? 'new' : worktreePath,
  }
  const next = { modelAt: createdAt, accessAt: createdAt, ...choice }
  return {
    meanings: { '.meaning': JSON.stringify(meaning), '.next': JSON.stringify({ [projectId ?? '']: next }) },
  }
}

/** The least first. Where nothing was chosen it is what new chats start with, which is never more than full access. */
const RUNTIME_MODES_BY_PERMISSIONS = ['approval-required', 'auto', undefined, 'full-access']
const permissionLevel = ({ runtimeMode }: NewChatSettings) =>
  RUNTIME_MODES_BY_PERMISSIONS.indexOf(runtimeMode && tarnRuntimeMode(runtimeMode))

/** Where words come together they may do no more than each of them, whenever that was chosen. */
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
