// Which pictures were made from which: those that a picture came from and those that came from it are its versions.
import type { MediaJob } from './jobs'

interface Version {
  job: MediaJob
  parent: Version | null
  children: Version[] | null
  /** How many it came from. */
  before: number
  /** Itself and all that came from it. */
  size: number
}

function versionsIn(jobs: readonly MediaJob[]): ReadonlyMap<string, Version> {
  const versions = new Map<string, Version>()
  for (const job of jobs) versions.set(job.jobId, { job, parent: null, children: null, before: 0, size: 1 })
  versions.forEach((version, jobId) => {
    const { parentJobId } = version.job
    const parent = parentJobId && parentJobId !== jobId ? versions.get(parentJobId) : undefined
    if (!parent) return
    version.parent = parent
    if (parent.children) parent.children.push(version)
    else parent.children = [version]
  })
  return versions
}

/** From the first version to the last; empty for a job that isn't among them. */
export function buildVersionChain(jobs: readonly MediaJob[], jobId: string): MediaJob[] {
  const target = versionsIn(jobs).get(jobId)
  return target ? chainOf(target).map(({ job }) => job) : []
}

function chainOf(target: Version): Version[] {
  // What the computer tells may go round in a circle.
  const seen = new Set([target])
  const unseen = (version: Version) => !seen.has(version) && seen.add(version)
  const ancestors: Version[] = []
  for (let next = target.parent; next && unseen(next); next = next.parent) ancestors.push(next)
  const descendants = (target.children ?? []).filter(unseen)
  for (const { children } of descendants) if (children) descendants.push(...children.filter(unseen))
  return [...ancestors.reverse(), target, ...descendants.sort(byTime)]
}

function byTime({ job: one }: Version, { job: other }: Version): number {
  return Date.parse(one.createdAt) - Date.parse(other.createdAt) || one.jobId.localeCompare(other.jobId)
}

/** Tells the length of any job's chain, for a whole list at the price of a look at each of its jobs. */
export function countVersions(jobs: readonly MediaJob[]): (jobId: string) => number {
  const versions = versionsIn(jobs)
  const fromFirst: Version[] = []
  versions.forEach(version => {
    if (version.children && !version.parent) fromFirst.push(version)
  })
  for (const { children, before } of fromFirst) {
    for (const child of children ?? []) {
      child.before = before + 1
      fromFirst.push(child)
    }
  }
  for (let place = fromFirst.length - 1; place >= 0; place--) {
    const version = fromFirst[place]
    if (version?.parent) version.parent.size += version.size
  }
  return jobId => {
    const version = versions.get(jobId)
    if (!version) return 0
    // A circle has no first version from which it could have been reached.
    return version.parent && version.before === 0 ? chainOf(version).length : version.before + version.size
  }
}
