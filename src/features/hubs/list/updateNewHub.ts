// Saves what the user has changed in the form of a new project since the computer created it.
import type { ConnectionValue } from '@/features/connection/useConnection'
import type { ProjectAppearance } from '../appearance/ProjectIconColorPickerModal'

export interface NewHubForm extends ProjectAppearance {
  name: string
  instructions: string
}

const INSTRUCTIONS_FILE = 'instructions.md'

/** Sends only the values that differ from `before`, which were saved last. */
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
  // The computer may have added its own text around the instructions, so replace only the instructions.
  const text =
    oldInstructions && content.includes(oldInstructions)
      ? content.replace(oldInstructions, () => instructions.trim())
      : instructions
  await command('projectHubs.writeDocument', { ...documentParams, content: text, revision })
}
