// The skills that services install, with instructions for agents. The texts are long, so this module is loaded only
// when the user opens the page of a service.
import { formatSkillFile } from '../official/officialPlugin'
import type { TarnServicePlugin } from './serviceTable'
import { leisureSkills } from './skills/leisure'
import { mapSkills } from './skills/maps'
import { noteSkills } from './skills/notes'
import { officeSkills } from './skills/office'
import { orderSkills } from './skills/orders'
import type { ServiceSkillText } from './skills/skillText'

const textById: ReadonlyMap<string, ServiceSkillText> = new Map(
  [mapSkills, orderSkills, officeSkills, noteSkills, leisureSkills].flatMap(Object.entries<ServiceSkillText>),
)

interface ServiceSkill extends ServiceSkillText {
  name: string
}

export function createServiceSkill({ id, skillName }: TarnServicePlugin): ServiceSkill {
  const text = textById.get(id)
  if (!text) throw new Error(`The service ${id} has no skill`)
  return { name: skillName, ...text }
}

/** Returns the HTML comment that marks a skill file as belonging to this service. */
export function tarnServiceSkillMarker(id: string): string {
  return `<!-- tarn-service-plugin:${id} -->`
}

export function tarnServiceSkillMarkdown(plugin: TarnServicePlugin): string {
  return formatSkillFile(createServiceSkill(plugin), tarnServiceSkillMarker(plugin.id))
}
