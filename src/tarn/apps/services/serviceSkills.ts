// The skills that services install, with instructions for agents. The texts are long, so this module is loaded only
// when the user opens the page of a service.
import { formatSkillFile } from '../official/officialPlugin'
import { LEISURE_SERVICE_SKILLS } from './skills/leisure'
import { MAP_SERVICE_SKILLS } from './skills/maps'
import { NOTE_TAKING_SERVICE_SKILLS } from './skills/notes'
import { OFFICE_SERVICE_SKILLS } from './skills/office'
import { SHOPPING_SERVICE_SKILLS } from './skills/shopping'
import type { SkillDescriptionAndBody } from './skills/skillText'
import type { TarnServicePlugin } from './thirdPartyServiceTable'

const textById: ReadonlyMap<string, SkillDescriptionAndBody> = new Map(
  [
    MAP_SERVICE_SKILLS,
    SHOPPING_SERVICE_SKILLS,
    OFFICE_SERVICE_SKILLS,
    NOTE_TAKING_SERVICE_SKILLS,
    LEISURE_SERVICE_SKILLS,
  ].flatMap(Object.entries<SkillDescriptionAndBody>),
)

interface ServiceSkill extends SkillDescriptionAndBody {
  name: string
}

export function createServiceSkill({ id, skillName }: TarnServicePlugin): ServiceSkill {
  const text = textById.get(id)
  if (!text) throw new Error(`The service ${id} has no skill`)
  return { name: skillName, ...text }
}

/** Returns the HTML comment that marks a skill file as belonging to this service. */
export function tarnServiceSkillMarker(owningServiceId: string): string {
  return `<!-- tarn-service-plugin:${owningServiceId} -->`
}

export function tarnServiceSkillMarkdown(plugin: TarnServicePlugin): string {
  return formatSkillFile(createServiceSkill(plugin), tarnServiceSkillMarker(plugin.id))
}
