// The fields of a Tarnbot after a change, so that its rows can show the change at once.
import type { Tarnbot, TarnbotSettingsChanges } from '@/tarn/adapter/workspaceCatalog'
import { tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'

export type EditableTarnbotFields = Pick<Tarnbot, 'name' | 'mascot' | 'color' | 'projectIds'>

export function changedTarnbotFields(
  tarnbot: EditableTarnbotFields,
  { name, mascot, color, addProject, removeProject }: TarnbotSettingsChanges,
): Partial<EditableTarnbotFields> {
  const projectIds = tarnbot.projectIds.filter(id => id !== removeProject)
  if (addProject && !projectIds.includes(addProject)) projectIds.push(addProject)
  return {
    ...(name !== undefined && { name: name.trim() }),
    ...(mascot !== undefined && { mascot }),
    ...colorAfter(tarnbot, mascot, color),
    ...((addProject || removeProject) && { projectIds }),
  }
}

/**
 * Returns the new color, or no color if it doesn't change. If the Tarnbot has the default color of its face, a new face
 * comes with its own default color.
 */
function colorAfter(tarnbot: EditableTarnbotFields, mascot = tarnbot.mascot, color?: string | null) {
  if (color !== undefined) return { color: tarnbotInk(mascot, color) }
  const hasOwnTone = tarnbot.color === tarnbotInk(tarnbot.mascot, null)
  return hasOwnTone && mascot !== tarnbot.mascot ? { color: tarnbotInk(mascot, null) } : {}
}
