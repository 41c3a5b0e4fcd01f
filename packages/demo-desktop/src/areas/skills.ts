// Skills: files with instructions that agents read when a task needs them.
import type { DemoDisk } from '../machine/demoDisk.ts'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import { sampleSkills } from '../samples/skills.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { readOptionalTextField, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'

/**
 * Stores skills as SKILL.md files on the demo disk, one folder per skill under each scope, and
 * serves them to clients. Setting up the endpoints first writes the samples. Listing then reads
 * the disk on each request, so skills that other code writes with `writeSkillFile` show up without
 * being registered. `parseSkill` reads back the format that `writeSkillFile` produces, so the two
 * have to change together.
 */
const skillsFolderOf = (scope: string) => `${DEMO_HOME_FOLDER}/.${scope}/skills`
export const TARN_SKILLS_FOLDER = skillsFolderOf('tarn')
/**
 * Also the order in which the catalog lists the skills.
 */
const SCOPES = ['claude', 'codex', 'tarn', 'system'] as const

interface SkillFile {
  name: string
  title?: string
  description: string
  body?: string
  manualOnly?: boolean
}

export function writeSkillFile(disk: DemoDisk, folder: string, skill: SkillFile): void {
  const { name, title, description, body = `# ${name}`, manualOnly } = skill
  // `parseSkill` finds each field on a line of its own. Encoding the description as JSON keeps it
  // on one line even if it contains line breaks.
  const frontmatterLines = [
    `name: ${name}`,
    ...(title ? [`title: ${title}`] : []),
    `description: ${JSON.stringify(description)}`,
    ...(manualOnly ? ['disable-model-invocation: true'] : []),
  ]
  disk.write(`${folder}/SKILL.md`, `---\n${frontmatterLines.join('\n')}\n---\n\n${body.trim()}\n`)
}

export function skillEndpoints(disk: DemoDisk): ApiEndpoints {
  for (const scope of SCOPES) {
    // An existing folder is left as it is, so samples that were changed or removed don't come back
    // while the folder remains.
    if (disk.isFolder(skillsFolderOf(scope))) continue
    for (const skill of sampleSkills.filter(each => each.scope === scope))
      writeSkillFile(disk, `${skillsFolderOf(scope)}/${skill.name}`, skill)
  }
  const listSkills = () =>
    SCOPES.flatMap(scope => {
      const folder = skillsFolderOf(scope)
      if (!disk.isFolder(folder)) return []
      return disk.listFolder(folder).flatMap(({ name }) => {
        const path = `${folder}/${name}/SKILL.md`
        // Entries without a SKILL.md are passed over.
        return disk.isFile(path) ? [parseSkill(disk.readText(path), name, path, scope)] : []
      })
    })

  return {
    requests: {
      'provider.listSkillsCatalog'(payload) {
        // The folder is only checked for existence; it doesn't narrow the list.
        assertFolderExists(disk, readOptionalTextField(payload, 'cwd'))
        return { skills: listSkills() }
      },
      'provider.readSkill'(payload) {
        readTextField(payload, 'provider')
        assertFolderExists(disk, readTextField(payload, 'cwd'))
        const [name, path] = [readTextField(payload, 'name'), readTextField(payload, 'path')]
        // The path comes from the request, so it is read only if it belongs to a listed skill. The
        // name must be the one in the file, which may differ from the folder's.
        if (!listSkills().some(skill => skill.name === name && skill.path === path))
          throw new RequestError(`There is no skill ${name}.`, { code: 'NOT_FOUND' })
        return { contents: disk.readText(path) }
      },
    },
  }
}

/**
 * An undefined folder passes, for requests where it is optional.
 */
export function assertFolderExists(disk: DemoDisk, folder: string | undefined): void {
  if (folder !== undefined && !disk.isFolder(folder)) throw new RequestError(`There is no folder ${folder}.`)
}

function parseSkill(content: string, folderName: string, path: string, scope: string) {
  // A file without this block still counts as a skill: it takes its folder's name and is enabled.
  const [, frontmatter = ''] = /^---\n(.*?)\n---\n/s.exec(content) ?? []
  const field = (name: string) => new RegExp(`^${name}: (.+)$`, 'm').exec(frontmatter)?.[1]
  const title = field('title')
  return {
    name: field('name') ?? folderName,
    path,
    scope,
    enabled: field('disable-model-invocation') !== 'true',
    description: parseDescription(field('description')),
    ...(title && { interface: { displayName: title } }),
  }
}

/**
 * Reads the description in a skill's file. It is written as a JSON string, but the user may have replaced it with plain
 * text.
 */
function parseDescription(text = ''): string {
  try {
    // Plain text can happen to be valid JSON: `42` parses to a number, which is turned back into
    // text.
    return String(JSON.parse(text))
  } catch {
    // Plain text that isn't JSON is kept as written.
    return text
  }
}
