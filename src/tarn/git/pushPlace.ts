// What a push takes, and where to, by git's own files: the computer's status names neither. All copies of a project
// share them.
import { addressName } from '@/i18n/names'
import type { Computer } from '../adapter/computer'
import { grantFor } from '../adapter/grantFor'
import { baseName, callsAnotherHost, pathFrom, relativeInsideDir } from '../files/paths'
import { deliveryAfter } from '../link/failures'
import { or, record, text } from '../shapes/shapes'

export interface PushPlace {
  /** At which the branch stands. Empty where git keeps it in another way. */
  commit: string
  /** All that decides where a push of the branch goes, and what runs then. */
  config: string
  /** As people know them, without who signs in. */
  remotes: string[]
}

const file = record({ contents: or(text, '') })

export async function pushPlace(computer: Computer, projectId: string, branch: string): Promise<PushPlace> {
  const cwd = await computer.cwd(projectId)
  const read = (path: string) => readFile(computer, cwd, path)
  const ifThere = (path: string) =>
    read(path).catch(failure => {
      if (deliveryAfter(failure) !== 'refused') throw failure
      return ''
    })
  const ref = `refs/heads/${branch}`
  // Git puts those together that haven't changed for long.
  const commitIn = (packed: string) => packed.split('\n').find(line => line.endsWith(` ${ref}`)) ?? ''
  const commitAt = async (folder: string) =>
    (await ifThere(`${folder}/${ref}`)) || commitIn(await ifThere(`${folder}/packed-refs`))
  const usual = `${cwd}/.git`
  const [{ folder, own }, commitThere] = await Promise.all([ownFiles(cwd, read, ifThere), commitAt(usual)])
  const included = settingsIn(own)
    .filter(({ name }) => /^include(?:if\..*)?\.path$/.test(name))
    .map(({ value }) => ifThere(pathFrom(folder, value)))
  const config = [own, ...(await Promise.all(included))].join('\n')
  const commit = folder === usual ? commitThere : await commitAt(folder)
  return {
    commit: commit.trim().split(' ', 1)[0] ?? '',
    config: config.replace(BRANCH, (own, name) => (unquoted(name) === branch ? own : '')),
    remotes: remotesIn(config, branch),
  }
}

async function readFile(computer: Computer, cwd: string, path: string): Promise<string> {
  // Agents can write where git is to look.
  if (callsAnotherHost(path, cwd)) return ''
  const relativePath = relativeInsideDir(path, cwd)
  const question =
    relativePath === null
      ? {
          cwd: pathFrom(path, '..'),
          relativePath: baseName(path),
          previewGrant: await grantFor(computer, path),
        }
      : { cwd, relativePath }
  return (await computer.ask('projects.readFile', question, file)).contents
}

type Read = (path: string) => Promise<string>

/**
 * Where git keeps what it knows, and its settings there. A project may be a folder of its repository, or a copy beside
 * it: a file then says where the rest lies.
 */
async function ownFiles(cwd: string, read: Read, ifThere: Read): Promise<{ folder: string; own: string }> {
  for (const at of withThoseAbove(cwd)) {
    const own = await ifThere(`${at}/.git/config`)
    if (own) return { folder: `${at}/.git`, own }
    const [, place] = LEADS_ON.exec(await ifThere(`${at}/.git`)) ?? []
    if (place) return { folder: pathFrom(at, place), own: await read(`${pathFrom(at, place)}/config`) }
  }
  return { folder: `${cwd}/.git`, own: await read(`${cwd}/.git/config`) }
}

function withThoseAbove(folder: string): string[] {
  const ends = [...folder.matchAll(/[\\/]+/g)].map(({ index }) => index)
  return [folder, ...ends.toReversed().map(end => folder.slice(0, end))]
}

const LEADS_ON = /^gitdir: (.+?)(?:[\\/]worktrees[\\/][^\\/]+)?\s*$/

/** As git itself notes where a branch comes from, which agents have it do all the time. Any other form counts. */
const BRANCH = /^\[branch "((?:[^"\\\n]|\\.)*)"\]\n(?:\t(?:remote|merge) = [\w./-]+\n)+(?![^[])/gm

export function remotesIn(config: string, branch: string): string[] {
  const settings = settingsIn(config)
  const all = (name: string) => settings.filter(each => each.name === name).map(({ value }) => value)
  const last = (name: string) => all(name).at(-1)
  const remote =
    last(`branch.${branch}.pushremote`) ??
    last('remote.pushdefault') ??
    last(`branch.${branch}.remote`) ??
    'origin'
  const own = all(`remote.${remote}.pushurl`)
  const addresses = own.length > 0 ? own : all(`remote.${remote}.url`)
  // The longest that fits is what git writes another beginning for.
  const rewritten = settings
    .flatMap(({ name, value }) => {
      const base = /^url\.(.*)\.(?:push)?insteadof$/.exec(name)?.[1]
      return base ? [{ base, value }] : []
    })
    .sort((a, b) => b.value.length - a.value.length)
  return addresses.map(address => {
    const { base = '', value = '' } = rewritten.find(each => address.startsWith(each.value)) ?? {}
    const goal = base + address.slice(value.length)
    return addressName(goal.replace(SHORT, 'ssh://$1/'))
  })
}

/** "git@github.com:harbour/lamps": git knows it from a folder by the colon before any slash. */
const SHORT = /^([^/:]+):(?!\/\/)/

const SECTION = /^\s*\[\s*([\w.-]+)(?:\s+"((?:[^"\\]|\\.)*)")?\s*\]/
const SETTING = /^\s*([a-z][a-z\d-]*)\s*=\s*((?:"(?:[^"\\]|\\.)*"|\\.|[^"\\#;])*)/i

/** In order, by names as "remote.origin.url". */
function settingsIn(config: string): { name: string; value: string }[] {
  let section = ''
  return config
    .replace(/\\\r?\n/g, '')
    .split('\n')
    .flatMap(line => {
      const [head = '', group = '', part] = SECTION.exec(line) ?? []
      if (head) section = group.toLowerCase() + (part === undefined ? '' : `.${unquoted(part)}`)
      const [, name = '', value = ''] = SETTING.exec(line.slice(head.length)) ?? []
      return name ? [{ name: `${section}.${name.toLowerCase()}`, value: unquoted(value.trim()) }] : []
    })
}

const unquoted = (text: string) => text.replace(/\\(.)|"/g, '$1')
