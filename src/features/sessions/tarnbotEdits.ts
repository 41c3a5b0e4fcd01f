// What a Tarnbot will be like after a change, for its rows to show it at once.
import type { Tarnbot, TarnbotChanges } from '@/tarn/adapter/records'
import { tarnbotInk } from '@/tarn/tarnbots/faces'

export type ChosenOfTarnbot = Pick<Tarnbot, 'name' | 'mascot' | 'color' | 'projectIds'>

export function chosenOf(
  tarnbot: ChosenOfTarnbot,
  { name, mascot, color, addProject, removeProject }: TarnbotChanges,
): Partial<ChosenOfTarnbot> {
  const projectIds = tarnbot.projectIds.filter(id => id !== removeProject)
  if (addProject && !projectIds.includes(addProject)) projectIds.push(addProject)
  return {
    ...(name !== undefined && { name: name.trim() }),
    ...(mascot !== undefined && { mascot }),
    ...inkAfter(tarnbot, mascot, color),
    ...((addProject || removeProject) && { projectIds }),
  }
}

/** A face that was left in its own tone brings its tone along. */
function inkAfter(tarnbot: ChosenOfTarnbot, mascot = tarnbot.mascot, color?: string | null) {
  if (color !== undefined) return { color: tarnbotInk(mascot, color) }
  const hasOwnTone = tarnbot.color === tarnbotInk(tarnbot.mascot, null)
  return hasOwnTone && mascot !== tarnbot.mascot ? { color: tarnbotInk(mascot, null) } : {}
}
