// What the user changes of a new project while the computer is making it.
import type { ConnectionValue } from '@/features/connection/useConnection'
import type { ProjectLook } from '../appearance/ProjectIconColorPickerModal'

export interface NewHub extends ProjectLook {
  name: string
  instructions: string
}

const INSTRUCTIONS = 'instructions.md'

/** `made` is the project and what it was made of. */
export async function changeNewHub(
  command: ConnectionValue['command'],
  { hubId, form: before }: { hubId: string; form: NewHub },
  { name, instructions, icon, color }: NewHub,
): Promise<void> {
  if (name.trim() !== before.name.trim() || icon !== before.icon || color !== before.color)
    await command('projectHubs.configure', {
      hubId,
      name: name.trim(),
      coordinatorIcon: icon,
      coordinatorColor: color,
    })
  if (instructions.trim() === before.instructions.trim()) return
  const place = { hubId, logicalPath: INSTRUCTIONS }
  const { content, revision } = await command('projectHubs.readDocument', place)
  const old = before.instructions.trim()
  // The computer may have put words of its own around them.
  const text = old && content.includes(old) ? content.replace(old, () => instructions.trim()) : instructions
  await command('projectHubs.writeDocument', { ...place, content: text, revision })
}
