// What a push takes, and where to, by git's own files: the computer's status names neither. A copy of a project beside
// its folder shares them.
import { addressName } from '@/i18n/names'
import type { Computer } from '../adapter/computer'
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

/** Rejects where git's files don't lie in the project's folder. */
export async function pushPlace(computer: Computer, projectId: string, branch: string): Promise<PushPlace> {
  const cwd = await computer.cwd(projectId)
  const read = async (relativePath: string) =>
    (await computer.ask('projects.readFile', { cwd, relativePath }, file)).contents
  const ifThere = (relativePath: string) =>
    read(relativePath).catch(failure => {
      if (deliveryAfter(failure) !== 'refused') throw failure
      return ''
    })
  const ref = `refs/heads/${branch}`
  // Git puts those together that haven't changed for long.
  const commitIn = (packed: string) => packed.split('\n').find(line => line.endsWith(` ${ref}`)) ?? ''
  const [config, commit] = await Promise.all([
    read('.git/config'),
    ifThere(`.git/${ref}`).then(async own => own || commitIn(await ifThere('.git/packed-refs'))),
  ])
  return {
    commit: commit.trim().split(' ', 1)[0] ?? '',
    config: config.replace(BRANCH, (own, name) => (unquoted(name) === branch ? own : '')),
    remotes: remotesIn(config, branch),
  }
}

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
