// Skills: files that agents read when a task calls for them.
import type { Disk } from '../machine/disk.ts'
import { HOME } from '../machine/disk.ts'
import { sampleSkills } from '../samples/skills.ts'
import type { Area } from '../service/area.ts'
import { optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

const folderOf = (scope: string) => `${HOME}/.${scope}/skills`
export const SKILLS_FOLDER = folderOf('tarn')
const SCOPES = ['claude', 'codex', 'tarn', 'system'] as const

interface SkillFile {
  name: string
  title?: string
  description: string
  body?: string
  manualOnly?: boolean
}

export function writeSkill(disk: Disk, folder: string, skill: SkillFile): void {
  const { name, title, description, body = `# ${name}`, manualOnly } = skill
  const head = [
    `name: ${name}`,
    ...(title ? [`title: ${title}`] : []),
    `description: ${JSON.stringify(description)}`,
    ...(manualOnly ? ['disable-model-invocation: true'] : []),
  ]
  disk.write(`${folder}/SKILL.md`, `---\n${head.join('\n')}\n---\n\n${body.trim()}\n`)
}

export function skillsArea(disk: Disk): Area {
  for (const scope of SCOPES) {
    if (disk.isFolder(folderOf(scope))) continue
    for (const skill of sampleSkills.filter(each => each.scope === scope))
      writeSkill(disk, `${folderOf(scope)}/${skill.name}`, skill)
  }
  const catalog = () =>
    SCOPES.flatMap(scope => {
      const folder = folderOf(scope)
      if (!disk.isFolder(folder)) return []
      return disk.list(folder).flatMap(({ name }) => {
        const path = `${folder}/${name}/SKILL.md`
        return disk.isFile(path) ? [entryOf(disk.text(path), name, path, scope)] : []
      })
    })

  return {
    requests: {
      'provider.listSkillsCatalog'(payload) {
        checkFolder(disk, optionalText(payload, 'cwd'))
        return { skills: catalog() }
      },
      'provider.readSkill'(payload) {
        text(payload, 'provider')
        checkFolder(disk, text(payload, 'cwd'))
        const [name, path] = [text(payload, 'name'), text(payload, 'path')]
        if (!catalog().some(skill => skill.name === name && skill.path === path))
          throw new Refusal(`There is no skill ${name}.`, { code: 'NOT_FOUND' })
        return { contents: disk.text(path) }
      },
    },
  }
}

export function checkFolder(disk: Disk, cwd: string | undefined): void {
  if (cwd !== undefined && !disk.isFolder(cwd)) throw new Refusal(`There is no folder ${cwd}.`)
}

function entryOf(file: string, folder: string, path: string, scope: string) {
  const [, head = ''] = /^---\n(.*?)\n---\n/s.exec(file) ?? []
  const field = (name: string) => new RegExp(`^${name}: (.+)$`, 'm').exec(head)?.[1]
  const title = field('title')
  return {
    name: field('name') ?? folder,
    path,
    scope,
    enabled: field('disable-model-invocation') !== 'true',
    description: quoted(field('description')),
    ...(title && { interface: { displayName: title } }),
  }
}

/** A file that somebody changed by hand may have anything there. */
function quoted(text = ''): string {
  try {
    return String(JSON.parse(text))
  } catch {
    return text
  }
}
