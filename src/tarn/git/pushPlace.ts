// What a push takes, and where to, by git's own files: the computer's status names neither. All copies of a project
// share them.
import { addressName } from '@/i18n/names'
import type { Computer } from '../adapter/computer'
import { grantFor } from '../adapter/grantFor'
import { baseName, callsAnotherHost, pathFrom, relativeInsideDir } from '../files/paths'
import { deliveryAfter } from '../link/failures'
import { or, record, text } from '../shapes/shapes'
import { type Setting, wholeConfig } from './gitConfig'

export interface PushPlace {
  /** At which the branch stands. Empty where git keeps it in another way. */
  commit: string
  /** All that decides where a push of the branch goes, and what runs then. */
  config: string
  /** As people know them, without who signs in. Null where nobody can tell from here. */
  remotes: string[] | null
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
  const [{ folder, own, copy }, commitThere, home] = await Promise.all([
    ownFiles(cwd, read, ifThere),
    commitAt(usual),
    computer.workspacePaths().then(
      ({ homeDir }) => homeDir,
      () => null,
    ),
  ])
  const whole = (path: string, text: string) => wholeConfig(path, text, home, ifThere)
  const shared = home ? [`${home}/.config/git/config`, `${home}/.gitconfig`] : []
  const configs = await Promise.all([
    ...shared.map(async path => whole(path, await ifThere(path))),
    whole(`${folder}/config`, own),
  ])
  const hasOwn = configs.at(-1)?.settings.findLast(({ name }) => name === 'extensions.worktreeconfig')
  if (hasOwn && !/^(?:false|no|off|0)$/i.test(hasOwn.value)) {
    const path = `${copy}/config.worktree`
    configs.push(await whole(path, await ifThere(path)))
  }
  const commit = folder === usual ? commitThere : await commitAt(folder)
  const config = configs.flatMap(({ texts }) => texts).join('\n')
  return {
    commit: commit.trim().split(' ', 1)[0] ?? '',
    config: config.replace(BRANCH, (own, name) => (unquoted(name) === branch ? own : '')),
    remotes: configs.some(({ isUnsure }) => isUnsure)
      ? null
      : remotesIn(
          configs.flatMap(({ settings }) => settings),
          branch,
        ),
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
async function ownFiles(cwd: string, read: Read, ifThere: Read): Promise<OwnFiles> {
  for (const at of withThoseAbove(cwd)) {
    const own = await ifThere(`${at}/.git/config`)
    if (own) return { folder: `${at}/.git`, copy: `${at}/.git`, own }
    const [, place, worktree = ''] = LEADS_ON.exec(await ifThere(`${at}/.git`)) ?? []
    if (!place) continue
    const folder = pathFrom(at, place)
    return { folder, copy: folder + worktree, own: await read(`${folder}/config`) }
  }
  return { folder: `${cwd}/.git`, copy: `${cwd}/.git`, own: await read(`${cwd}/.git/config`) }
}

interface OwnFiles {
  folder: string
  /** What belongs to this copy of the project alone. */
  copy: string
  /** The settings. */
  own: string
}

function withThoseAbove(folder: string): string[] {
  const ends = [...folder.matchAll(/[\\/]+/g)].map(({ index }) => index)
  return [folder, ...ends.toReversed().map(end => folder.slice(0, end))]
}

const LEADS_ON = /^gitdir: (.+?)([\\/]worktrees[\\/][^\\/]+?)?\s*$/

/** As git itself notes where a branch comes from, which agents have it do all the time. Any other form counts. */
const BRANCH = /^\[branch "((?:[^"\\\n]|\\.)*)"\]\n(?:\t(?:remote|merge) = [\w./-]+\n)+(?![^[])/gm

export function remotesIn(settings: readonly Setting[], branch: string): string[] {
  const all = (name: string) => settings.filter(each => each.name === name).map(({ value }) => value)
  const last = (name: string) => all(name).at(-1)
  const remote =
    last(`branch.${branch}.pushremote`) ??
    last('remote.pushdefault') ??
    last(`branch.${branch}.remote`) ??
    'origin'
  /** The address with the beginning that git writes for the longest one that fits; undefined where none does. */
  const rewritten = (address: string, rule: 'insteadof' | 'pushinsteadof') => {
    const rules = settings.flatMap(({ name, value }) => {
      const base = name.startsWith('url.') && name.endsWith(`.${rule}`) && name.slice(4, -rule.length - 1)
      return base && address.startsWith(value) ? [{ base, value }] : []
    })
    const [longest] = rules.sort((a, b) => b.value.length - a.value.length)
    return longest && longest.base + address.slice(longest.value.length)
  }
  const own = all(`remote.${remote}.pushurl`)
  const asUsual = (address: string) => rewritten(address, 'insteadof') ?? address
  const goals =
    own.length > 0
      ? own.map(asUsual)
      : all(`remote.${remote}.url`).map(address => rewritten(address, 'pushinsteadof') ?? asUsual(address))
  return goals.map(goal => addressName(goal.replace(SHORT, 'ssh://$1/')))
}

/** "git@github.com:harbour/lamps": git knows it from a folder by the colon before any slash. */
const SHORT = /^([^/:]+):(?!\/\/)/

const unquoted = (text: string) => text.replace(/\\(.)|"/g, '$1')
