// What the user changes of a new project while the computer is making it.
import type { ConnectionValue } from '@/features/connection/useConnection'
import type { ProjectAppearance } from '../appearance/ProjectIconColorPickerModal'

export interface NewHubForm extends ProjectAppearance {
  name: string
  instructions: string
}

const INSTRUCTIONS_FILE = 'instructions.md'

/** `made` is the project and what it was made of. */
export async function updateNewHub(
  command: ConnectionValue['command'],
  { hubId, form: before }: { hubId: string; form: NewHubForm },
  { name, instructions, icon, color }: NewHubForm,
): Promise<void> {
  if (name.trim() !== before.name.trim() || icon !== before.icon || color !== before.color)
    await command('projectHubs.configure', {
      hubId,
      name: name.trim(),
      coordinatorIcon: icon,
      coordinatorColor: color,
    })
  if (instructions.trim() === before.instructions.trim()) return
  const documentParams = { hubId, logicalPath: INSTRUCTIONS_FILE }
  const { content, revision } = await command('projectHubs.readDocument', documentParams)
  const oldInstructions = before.instructions.trim()
  // The computer may have put words of its own around them.
  const text =
    oldInstructions && content.includes(oldInstructions)
      ? content.replace(oldInstructions, () => instructions.trim())
      : instructions
  await command('projectHubs.writeDocument', { ...documentParams, content: text, revision })
}
